#include "rig/motion/program_memory.h"

#include <algorithm>

namespace rig::motion {

namespace {

constexpr int kLastPlc = 31;
constexpr int kLastProgram = 32767;

std::string lineOf(const std::map<int, std::string>& texts, int number, const char* undefined) {
    const auto found = texts.find(number);
    return (found == texts.end() ? undefined : found->second) + '\r';
}

} // namespace

bool ProgramMemory::run(const Command& command, int motor, std::string& answer) {
    const bool isMotion = command.verb == Command::openProgram || command.verb == Command::listProgram;
    const bool exists = (isMotion ? 1 : 0) <= command.number && command.number <= (isMotion ? kLastProgram : kLastPlc);
    if (!exists) return false;
    const Program program{isMotion, static_cast<int>(command.number)};
    switch (command.verb) {
    case Command::tellDefinition:
        answer += lineOf(definitions_, command.variable.number, "*");
        return true;
    case Command::define:
        definitions_[command.variable.number] = command.definition;
        return true;
    case Command::tellAxis:
        answer += lineOf(axes_, motor, "0");
        return true;
    case Command::defineAxis:
        axes_[motor] = command.definition;
        return true;
    case Command::openPlc:
    case Command::openProgram:
        open_ = program;
        return true;
    case Command::clearBuffer:
        if (open_) programs_.erase(*open_);
        return isOpen();
    case Command::closeBuffer:
        open_.reset();
        return true;
    case Command::listPlc:
    case Command::listProgram:
        answer += listing(program);
        return true;
    default:
        return command.verb == Command::deleteGather; // nothing is ever gathered
    }
}

bool ProgramMemory::add(const std::string& line) {
    if (line.starts_with("OPEN") || std::ranges::count(line, '(') != std::ranges::count(line, ')')) return false;
    programs_[*open_].push_back(line);
    return true;
}

std::string ProgramMemory::listing(Program program) {
    const std::vector<std::string>& lines = programs_[program];
    std::string text;
    for (const std::string& line : lines)
        text += line + '\r';
    if (program.isMotion && (lines.empty() || lines.back() != "RET")) text += "RET\r";
    return text;
}

} // namespace rig::motion
