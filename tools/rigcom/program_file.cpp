#include "tools/rigcom/program_file.h"

#include "platform/recovery.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <ranges>
#include <span>

namespace rigcom {

using namespace std::chrono_literals;
using platform::Clock;

namespace {

constexpr auto kLongestTransfer = 60s;
constexpr auto kLinePause = 10ms;
constexpr std::size_t kLongestListing = 65533;
constexpr std::size_t kIndent = 4;

std::string kindOf(Program program) { return program.isMotion ? "PROG" : "PLC"; }

std::string openAndClear(Program program) {
    return "OPEN " + kindOf(program) + ' ' + std::to_string(program.number) + " CLEAR";
}

bool containsAny(std::string_view line, std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [line](std::string_view word) { return line.find(word) != line.npos; });
}

std::string indented(std::string_view listing) {
    std::string text;
    for (std::size_t level = 0; !listing.empty();) {
        const std::string_view line = listing.substr(0, listing.find('\r'));
        listing.remove_prefix(std::min(line.size() + 1, listing.size()));
        if (level > 0 && containsAny(line, {"ENDW", "ENDI", "ELSE"})) --level;
        text.append(kIndent * level, ' ').append(line) += '\n';
        if (containsAny(line, {"WHILE", "IF", "ELSE"})) ++level;
    }
    return text;
}

/// All digits of the line count as one number.
bool namesNumber(std::string line, std::int16_t wanted) {
    std::erase_if(line, [](char c) { return c < '0' || c > '9'; });
    std::int16_t number = 0;
    const auto error = std::from_chars(line.data(), line.data() + line.size(), number).ec;
    return error != std::errc::result_out_of_range && number == wanted;
}

/// A line as the controller takes it: squeezed, and without its comment.
std::string commandsOf(std::string_view line) { return squeezed(line.substr(0, line.find(';'))); }

bool opensBuffer(const std::string& line) {
    const std::string commands = commandsOf(line);
    return platform::equalNoCase(line.substr(0, 4), "OPEN") || commands.starts_with("openplc") ||
           commands.starts_with("openprog");
}

/// Nothing, or what a file has before it opens its program, as far as the file goes.
bool isPreamble(const std::string& line) {
    const auto isBegun = [commands = commandsOf(line)](std::string_view word) { return word.starts_with(commands); };
    return isBegun("close") || isBegun("deletegather") || isBegun("openplc") || isBegun("openprog");
}

/// The controller ends a program with a RET that its source need not have. An earlier one has more program behind it.
bool isFinalReturn(std::span<const std::string> restOfUpload) {
    std::string rest;
    for (const std::string& line : restOfUpload)
        rest += squeezed(line);
    return rest == "retclose" || rest == "returnclose";
}

} // namespace

std::string uploadProgram(ServiceLink& link, Program program) {
    const std::string number = std::to_string(program.number);
    link.resync();
    link.write("LIST " + kindOf(program) + number);
    const std::string listing = link.readListing(kLongestListing, kMemory, kLongestTransfer);
    link.resync();

    std::string text = program.isMotion ? "; Upload of PMAC Motion Program #" : "; Upload of PMAC PLC Program #";
    text += number + ".\n; Executed - " + timeLine() + ";\nCLOSE\nDELETE GATHER\n;\n";
    return text + openAndClear(program) + '\n' + indented(listing) + "CLOSE\n; ** End of Upload **";
}

PmacProgramFile::PmacProgramFile(Program program, std::string_view path) : program_(program), lines_(readLines(path)) {
    const auto opening = std::ranges::find_if(lines_, opensBuffer);
    if (opening == lines_.end()) return;
    // Motion and PLC programs share their numbers: a download would erase the one and replace the other.
    const bool isOtherKind = commandsOf(*opening).starts_with(program.isMotion ? "openplc" : "openprog");
    if (isOtherKind || !namesNumber(*opening, program.number)) throw Failure{kNumberMismatch};
}

void PmacProgramFile::requireSendable() const {
    if (std::ranges::all_of(lines_, isPreamble) || leavesBufferOpen()) throw Failure{kDataError};
    for (const std::string& line : lines_)
        if (withoutLineEnd(line).size() > ServiceLink::kLongestCommand) throw Failure{kDataError};
}

void PmacProgramFile::downloadProgram(ServiceLink& link) const {
    const auto finish = [&link](bool mustClose) {
        if (mustClose) link.command("CLOSE"); // else all later commands would go into the program
        link.pause();
        link.resync();
    };
    link.resync();
    platform::undoingOnFailure([&] { send(link); }, [&] { finish(true); });
    finish(false);
}

void PmacProgramFile::send(ServiceLink& link) const {
    const auto start = Clock::now();
    if (!link.command(openAndClear(program_) + " CLOSE")) throw Failure{kDataError};
    link.pause();
    for (const std::string& line : lines_) {
        // A controller that has gathered nothing may refuse to delete it.
        if (!link.command(withoutLineEnd(line)) && !squeezed(line).starts_with("deletegather"))
            throw Failure{kDataError};
        platform::sleepFor(kLinePause);
        if (Clock::now() - start > kLongestTransfer) throw Failure{VI_ERROR_TMO};
    }
}

bool PmacProgramFile::leavesBufferOpen() const {
    for (const std::string& line : lines_ | std::views::reverse) {
        const std::string commands = commandsOf(line);
        if (commands.starts_with("close") || commands.ends_with("close")) return false;
        if (containsAny(commands, {"openplc", "openprog"})) return true;
    }
    return false;
}

void PmacProgramFile::verifyProgram(ServiceLink& link) const {
    Lines listed = linesIn(uploadProgram(link, program_));
    listed.emplace_back(); // the file must end here, too
    for (std::size_t i = 0; i < listed.size(); ++i) {
        const std::string_view line = i < lines_.size() ? lines_[i] : std::string_view();
        if (platform::equalNoCase(line, listed[i])) continue;
        if (commandsOf(line) == "close" && isFinalReturn(std::span(listed).subspan(i))) break;
        throw Failure{kVerifyError};
    }
    link.pause();
    link.resync();
}

} // namespace rigcom
