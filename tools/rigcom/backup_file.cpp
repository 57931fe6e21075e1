#include "tools/rigcom/backup_file.h"

#include <algorithm>
#include <charconv>

namespace rigcom {

namespace {

constexpr std::int16_t kVariables = 1024;
constexpr std::size_t kLongestLine = 255;

/// The link sets these itself; from a file they would cut it off, or leave the PLC programs stopped.
constexpr Variable kModes[] = {kIoMode, kPlcMode, kPlcStatus};

/// A line of the file taken apart.
struct Entry {
    explicit Entry(std::string_view line) : text(line.substr(std::min(line.find_first_not_of(' '), line.size()))) {
        const std::string bare = squeezed(text);
        if (bare.empty()) return;
        variable.letter = text.front();
        const char* end = bare.data() + bare.size();
        rest.assign(std::from_chars(bare.data() + 1, end, variable.number).ptr, end);
    }
    bool isMode() const { return std::ranges::count(kModes, variable) != 0; }
    bool isDefinition() const { return variable.letter == 'M' && rest.find("->") != rest.npos; }
    bool isValue() const {
        return std::string_view("IPQMipqm").find(variable.letter) != rest.npos && rest.starts_with('=');
    }
    bool namesVariable() const { return variable.number >= 0 && (isValue() || isDefinition()); }

    std::string_view text; // from the first character that is no blank
    Variable variable{' ', -1};
    std::string rest; // squeezed: "=160" or "->y:$ffc2,4"
};

/// `valueOf` gives what follows the variable's name on its line.
template <typename ValueOf>
std::string section(std::string title, char letter, ValueOf valueOf) {
    constexpr std::size_t kWidth = 50;
    const std::string ruler = ';' + std::string(kWidth - 1, '-') + '\n';
    title.resize(kWidth, ' ');
    std::string text = '\n' + ruler + title + '\n' + ruler;
    for (std::int16_t number = 0; number < kVariables; ++number)
        text += letter + std::to_string(number) + valueOf(Variable{letter, number}) + '\n';
    return text;
}

/// The file holds six decimals of a value.
bool holds(ServiceLink& link, const Entry& entry) {
    if (entry.isDefinition()) return entry.rest == "->" + squeezed(link.getMDefinition(entry.variable.number));
    const auto stored = spinstand::leadingNumber(entry.rest.substr(1));
    const auto rounded = [](double value) { return spinstand::leadingNumber(spinstand::realText(value)); };
    return stored && rounded(*stored) == rounded(link.getVariableReal(entry.variable));
}

} // namespace

std::string backupVariables(ServiceLink& link) {
    const auto whole = [&](Variable variable) { return '=' + std::to_string(link.getVariable(variable)); };
    const auto real = [&](Variable variable) { return '=' + spinstand::realText(link.getVariableReal(variable)); };
    const auto definition = [&](Variable variable) { return "->" + link.getMDefinition(variable.number); };

    link.resync();
    std::string text = ";Pmac Backup Data: " + timeLine() + "\n; IO Mode / PLC Status Variables\n";
    for (Variable mode : kModes)
        text += "; I" + std::to_string(mode.number) + whole(mode) + '\n';
    text += section("; I Variables", 'I', real);
    text += section("; P Variables", 'P', real);
    text += section("; Q Variables", 'Q', real);
    text += section("; M Variables Definition", 'M', definition);
    text += section("; M Variables", 'M', whole);
    link.resync();
    return text;
}

PmacBackupFile::PmacBackupFile(std::string_view path) : lines_(readLines(path)) {
    for (const std::string& line : lines_)
        if (line.size() > kLongestLine || squeezed(line).starts_with("open")) throw Failure{kDataError};
    if (std::ranges::none_of(lines_, [](const std::string& line) { return Entry(line).namesVariable(); }))
        throw Failure{kDataError};
}

bool PmacBackupFile::restoreVariables(ServiceLink& link, std::span<const int> mValues) const {
    bool isWhole = true;
    link.resync();
    for (const std::string& line : lines_) {
        const Entry entry(line);
        const bool isM = entry.variable.letter == 'M';
        if (entry.isMode() || (isM && !entry.isDefinition() && std::ranges::count(mValues, entry.variable.number) == 0))
            continue;
        const auto isRestored = [&] {
            return link.command(isM ? line : entry.text) || !entry.namesVariable() || holds(link, entry);
        };
        isWhole = (isRestored() || isRestored()) && isWhole; // twice, since a line may be damaged on its way
    }
    return isWhole;
}

void PmacBackupFile::verifyVariables(ServiceLink& link) const {
    link.resync();
    for (const std::string& line : lines_) {
        const Entry entry(line);
        const bool isSetting = entry.variable.letter == 'I' && entry.isValue() && !entry.isMode();
        if ((isSetting || entry.isDefinition()) && !holds(link, entry)) throw Failure{kVerifyError};
    }
}

} // namespace rigcom
