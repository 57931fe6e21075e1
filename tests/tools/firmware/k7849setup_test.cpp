#include "platform/settings.h"
#include "tests/support/environment.h"
#include "tests/support/program.h"

#include <gmock/gmock.h>

#include <string>

namespace {

using platform::readRegText;
using testing::HasSubstr;

const std::string kDevice = "USB\\Vid_FC7A&Pid_0903";
const std::string kLoader = "USB\\Vid_FC7A&Pid_0902";
const std::string kDevices = "SOFTWARE\\Corvane\\Devices\\usb\\";

class K7849Setup : public testing::Test {
protected:
    static void add(const std::string& name, const std::string& id, bool isAttached, const char* flags = "4") {
        platform::createRegKey(kDevices + name);
        platform::writeRegText(kDevices + name, "HardwareID", id);
        platform::writeRegText(kDevices + name, "Attached", isAttached ? "1" : "0");
        if (flags) platform::writeRegText(kDevices + name, "ConfigFlags", flags);
    }

    static std::string run(const std::vector<std::string>& arguments, int exitCode = 0) {
        const test::Outcome outcome = test::runProgram(K7849SETUP, arguments);
        EXPECT_EQ(outcome.exitCode, exitCode) << outcome.output;
        return outcome.output;
    }

    /// Gives the directory.
    std::string writeInf(const std::string& content) const {
        return environment_.write("other drivers/k7849.inf", content).parent_path();
    }

    test::Environment environment_;
};

TEST_F(K7849Setup, ExplainsItself) {
    EXPECT_THAT(run({}), testing::ContainsRegex("\n    Revision: 0.02 \\([A-Z][a-z]{2} .. 2...  ..:..:..\\)\n\n"));
    EXPECT_THAT(run({"-h"}), HasSubstr("\n -rmvandpreinst   ;removes driver and preinstalls\n"));
    EXPECT_EQ(run({"-Preinstall"}, 255), run({"-h"}));
}

TEST_F(K7849Setup, LooksForTheInfFile) {
    const std::string found = "checking inf path\nInf File Exists and can be opened by setupApi\nClosing Inf file\n";
    const std::string missing = "checking inf path\nInvalid Handle while trying to open inf file\n";
    EXPECT_EQ(run({"-chkinfpath"}), found);
    EXPECT_EQ(run({"-chkinfpath", environment_.directory()}, 255), missing);
    EXPECT_EQ(run({"-chkinfpath", writeInf("Class = Net\n; Class = USB\n")}, 255), missing);
    EXPECT_EQ(run({"-chkinfpath", writeInf("[Version]\r\nclass=\"USB\"\r\n"), "ignored"}), found);
}

TEST_F(K7849Setup, FindsItsInstallationWhenStartedThroughThePath) {
    const std::string path = "PATH=" + std::filesystem::path(K7849SETUP).parent_path().string();
    const test::Outcome outcome = test::runProgram(
        "/usr/bin/env", {"-C", environment_.directory(), "-u", "K7300_HOME", path, "k7849setup", "-chkinfpath"});
    EXPECT_THAT(outcome.output, HasSubstr("Inf File Exists"));
}

TEST_F(K7849Setup, StoresTheInfFileOnce) {
    const std::string copied = "SetupCopyOEMInf SUCCEEDED. Destination Inf Filename is : oem0.inf\n";
    EXPECT_EQ(run({"-copyoeminf"}, 156), "copying oem inf\ncopoeminf failed\n") << "it only replaces";
    EXPECT_EQ(run({"-preinstall", "nowhere"}), "preinstalling\npreinstall failed\n");
    EXPECT_EQ(run({"-preinstall"}), "preinstalling\n" + copied);
    EXPECT_EQ(run({"-preinstall"}), "preinstalling\nFile Exists as oem0.inf\n");
    const std::string other = writeInf("Class=USB\nDriverVer=2\n");
    EXPECT_EQ(run({"-copyoeminf", other}), "copying oem inf\n" + copied);
    EXPECT_EQ(readRegText("SOFTWARE\\Corvane\\Drivers\\oem0.inf", "Source"), other);
    EXPECT_EQ(run({"-preinstall"}), "preinstalling\n" + copied);
}

TEST_F(K7849Setup, UpdatesTheDriversOfAttachedDevices) {
    const std::string checking = "checking if device " + kDevice + " is unplugged\n";
    add("absent", kDevice, false);
    EXPECT_EQ(run({"-chkplugged"}), checking + "DEVICE NOT PLUGGED IN\n");
    add("device", kDevice + "&Rev_0100", true, "36");
    add("loader", kLoader, true);
    EXPECT_EQ(run({"-chkplugged", "nowhere"}), checking + "Inf file NOT FOUND\n");
    EXPECT_EQ(run({"-chkplugged", writeInf("Class=USB\n")}),
              checking + "Can't update driver " + kDevice + " GetLastError: 3758096936\n");
    EXPECT_EQ(run({"-chkplugged"}), checking + "The device is plugged in, driver updated\n");
    EXPECT_EQ(readRegText(kDevices + "device", "Driver"), "k7849 1.0.1");
    EXPECT_EQ(readRegText(kDevices + "device", "ConfigFlags"), "4");
    EXPECT_THROW(readRegText(kDevices + "absent", "Driver"), platform::CErr);

    EXPECT_EQ(run({"-updatedrv"}), "forced updating device " + kDevice + "\nDriver updated\nforced updating device " +
                                       kLoader + "\nDriver updated\n");
    EXPECT_EQ(readRegText(kDevices + "loader", "Driver"), "k7849ldr 1.0.1");
}

TEST_F(K7849Setup, MarksOnlyUnpluggedDevicesForReinstallation) {
    add("attached", kDevice, true);
    add("other case", "usb\\vid_fc7a&pid_0903", false);
    add("unplugged", kDevice + "&Rev_0100", false);
    add("without flags", kLoader, false, nullptr);
    // clang-format off
    EXPECT_EQ(run({"-reinstall"}),
              "reinstalling\n"
              "found a match: hwid= " + kDevice + "\nthe device seems to be attached\n"
              "Device is attached, Can NOT reinstall: " + kDevice + "\n"
              "found a match: hwid= " + kDevice + "&Rev_0100\nthis device is not attached\n"
              "Marked device for reinstall " + kDevice + "\nno more items\n"
              "found a match: hwid= " + kLoader + "\nthis device is not attached\n"
              "Can't read registry property. " + kLoader + " GetLastError: 2\nno more items\n");
    // clang-format on
    EXPECT_EQ(readRegText(kDevices + "attached", "ConfigFlags"), "4");
    EXPECT_EQ(readRegText(kDevices + "unplugged", "ConfigFlags"), "36");
}

TEST_F(K7849Setup, RemovesEveryMatch) {
    add("first", kDevice, true);
    add("second", kDevice, false);
    add("stranger", "USB\\Vid_FC7A&Pid_0904", true);
    add("loader", kLoader, true);
    platform::createRegKey(kDevices + "loader\\child");
    const std::string removed = "found a match: hwid= " + kDevice + "\nRemoved device: " + kDevice + "\n";
    const std::string kept = "no more items\nfound a match: hwid= " + kLoader + "\nCan't remove device " + kLoader +
                             " GetLastError: 5\nno more items\n";
    EXPECT_EQ(run({"-removedrv"}), removed + removed + kept);
    EXPECT_EQ(run({"-rmvandpreinst", "nowhere"}, 156), kept + "preinstalling\npreinstall failed\n");
    EXPECT_EQ(readRegText(kDevices + "stranger", "Attached"), "1");
}

TEST_F(K7849Setup, ADamagedStoreEndsTheWalk) {
    environment_.write("registry.txt", "damaged");
    EXPECT_EQ(run({"-reinstall"}), "reinstalling\nSetupDiGetClassDevs for enumerator:usb Failed\n"
                                   "failed to re-install device " +
                                       kDevice + "\n");
    EXPECT_THAT(run({"-chkplugged"}), testing::EndsWith(" GetLastError: 1009\n"));
}

} // namespace
