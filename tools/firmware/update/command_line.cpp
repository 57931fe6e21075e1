#include "tools/firmware/update/command_line.h"

#include "platform/text.h"

#include <cstdint>
#include <string_view>

namespace firmware {

namespace {

constexpr char kUsage[] = R"(
--------------------------------------------------------------
  usage:
    syntax:
      update.exe ladr [-fovh] <directory>

    options: (no difference lower/higher letter)
      -f: user specified file
          at using this option, not need directory entry
      -o: user specified operation
            BOOT ... boot program only
            FIRM ... firmware only
            PLD  ... PLD configration data only
      -v: verify (not update)
      -h: command help (this text)

    example:
      update.exe 5 ..\dsp
        * update all data of the module assigned address '5'

      update.exe 7 -f ..\dsp\myboot.mod -v -o BOOT
        * compare only boot program of the module assigned
          address '7' with user specified file.
--------------------------------------------------------------
)";

bool isDigit(char c) { return c >= '0' && c <= '9'; }

/// Paths begin with a slash, too: it makes an option of one letter only.
bool isOption(const std::string& argument) {
    if (argument.starts_with('-')) return true;
    if (argument.size() != 2 || argument[0] != '/') return false;
    const char letter = platform::lowerCase(argument[1]);
    return letter == '?' || (letter >= 'a' && letter <= 'z');
}

/// The low 16 bits of the leading number.
std::uint16_t addressOf(std::string_view argument) {
    std::uint16_t address = 0;
    for (std::size_t i = 0; i < argument.size() && isDigit(argument[i]); ++i)
        address = static_cast<std::uint16_t>(10 * address + (argument[i] - '0'));
    return address;
}

OpeType operationNamed(const std::string& name) {
    if (name == "BOOT") return OpeType::boot;
    if (name == "FIRM") return OpeType::firmware;
    if (name == "PLD") return OpeType::pld;
    throw Stop{"Invalid Option: " + name};
}

} // namespace

Run parseCommandLine(std::span<const char* const> arguments) {
    Run run;
    std::uint16_t address = 0;
    bool hasPath = false;
    auto next = arguments.begin();
    const auto subParameter = [&] {
        if (next == arguments.end()) throw Stop{"no sub parameter"};
        return std::string(*next++);
    };
    const auto setPath = [&](const std::string& path, bool isUserFile) {
        if (hasPath) throw Stop{"File is already defined"};
        hasPath = true;
        run.path = path;
        run.isUserFile = isUserFile;
    };

    while (next != arguments.end()) {
        const std::string argument = *next++;
        if (isDigit(argument[0]))
            address = addressOf(argument);
        else if (!isOption(argument))
            setPath(argument, false);
        else if (const char letter = platform::lowerCase(argument[1]); letter == 'f')
            setPath(subParameter(), true);
        else if (letter == 'o')
            run.only = operationNamed(subParameter());
        else if (letter == 'v')
            run.onlyVerifies = true;
        else if (letter == 'h' || letter == '?')
            throw Stop{.line = "", .before = kUsage};
        else
            throw Stop{"Invalid Option: " + argument};
    }

    if (address == 0) throw Stop{"There is no logical address"};
    if (run.path.empty()) throw Stop{"There is no directory or user file definition."};
    if (run.isUserFile && !run.only) throw Stop{"Filename is specified, but Operation Type is no defined."};
    run.rsrc = "VXI0::" + std::to_string(address) + "::INSTR";
    return run;
}

} // namespace firmware
