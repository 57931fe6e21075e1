// The console program k7849setup: one option, and the directory of the INF file if it is not the installation's.
#include "tools/k7849setup/installer.h"

#include <cstdio>
#include <string_view>

using namespace k7849setup;

namespace {

struct Option {
    std::string_view name;
    Result (Installer::*operation)() const;
    bool endsWithResult; // else with 0, whatever has happened
};

// clang-format off
constexpr Option kOptions[] = {
    {"-preinstall",    &Installer::preinstallDriver,    false},
    {"-reinstall",     &Installer::reinstallDevices,    false},
    {"-chkplugged",    &Installer::checkPlugged,        false},
    {"-chkinfpath",    &Installer::checkInfPath,        true},
    {"-copyoeminf",    &Installer::copyOemInf,          true},
    {"-updatedrv",     &Installer::updateDrivers,       true},
    {"-removedrv",     &Installer::removeDrivers,       true},
    {"-rmvandpreinst", &Installer::removeAndPreinstall, true},
};
// clang-format on

void printUsage() {
    std::puts("\n\n"
              "  ===========================================================\n"
              "    Commandline utility to install/reinstall K7849A drivers  \n"
              "    Revision: 0.02 (" __DATE__ "  " __TIME__ ")\n"
              "\n"
              "    usage: k7849setup.exe <options> [\"installation path\"] \n"
              "  ===========================================================");
}

void printHelp() {
    std::puts("\n"
              "   option              meaning                                       \n"
              "----------------- -----------------------------------------------------------\n"
              " -h               :prints this help info\n"
              " -preinstall      :pre-install drivers\n"
              " -reinstall       :mark for r-installation if device is unplugged\n"
              " -chkplugged      :checks if k7849 is plugged in\n"
              " -chkinfpath      :checks if the k7849.inf file exists at expected location\n"
              " -copyeoeminf     :copies the k7849.inf file to winnt\\inf directory \n"
              " -updatedrv       :attempts to forcefully update drivers for k7849ldr and k7849\n"
              " -removedrv       :attempts to remove k7849ldr and k7849\n"
              " -rmvandpreinst   ;removes driver and preinstalls");
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        printUsage();
        return kSuccess;
    }
    const std::string_view name = argv[1];
    for (const Option& option : kOptions) {
        if (option.name != name) continue;
        const Result result = (Installer(argc > 2 ? argv[2] : "").*option.operation)();
        return option.endsWithResult ? result : kSuccess;
    }
    printHelp();
    return name == "-h" ? kSuccess : kInvalid;
}
