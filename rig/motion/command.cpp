#include "rig/motion/command.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace rig::motion {

namespace {

/// Words are tried in this order, so a longer one stands before its beginning.
constexpr struct {
    std::string_view text;
    Command::Verb verb;
    bool takesNumber;
} kWords[] = {
    {"$$$***", Command::clearAndReset, false},
    {"$$$", Command::reset, false},
    {"SAVE", Command::save, false},
    {"OPEN PLC", Command::openPlc, true},
    {"OPEN PROG", Command::openProgram, true},
    {"CLEAR", Command::clearBuffer, false},
    {"CLOSE", Command::closeBuffer, false},
    {"LIST PLC", Command::listPlc, true},
    {"LIST PROG", Command::listProgram, true},
    {"DELETE GATHER", Command::deleteGather, false},
    {"#", Command::chooseMotor, true},
    {"&", Command::chooseCoordinates, true},
    {"B", Command::chooseProgram, true},
    {"R", Command::runProgram, false},
    {"J/", Command::jogStop, false},
    {"J+", Command::jogForward, false},
    {"J-", Command::jogBackward, false},
    {"K", Command::kill, false},
    {"O", Command::openLoop, true},
};

class Cursor {
public:
    explicit Cursor(std::string_view text) : rest_(text) {}

    bool atEnd() {
        rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\n"), rest_.size()));
        return rest_.empty();
    }
    bool take(std::string_view word) {
        if (!rest_.starts_with(word)) return false;
        rest_.remove_prefix(word.size());
        return true;
    }
    template <typename Number>
    bool takeNumber(Number& number) {
        auto [end, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), number);
        if (error != std::errc()) return false;
        rest_.remove_prefix(static_cast<std::size_t>(end - rest_.data()));
        return true;
    }
    std::string takeRest() { return atEnd() ? std::string() : std::string(std::exchange(rest_, {})); }
    char peek() const { return rest_.empty() ? '\0' : rest_.front(); }

private:
    std::string_view rest_;
};

/// What follows an arrow defines; an arrow alone asks.
Command parseDefinition(Cursor& cursor, Command command, Command::Verb tell, Command::Verb define) {
    command.definition = cursor.takeRest();
    command.verb = command.definition.empty() ? tell : define;
    return command;
}

std::optional<Command> parseWord(Cursor& cursor) {
    if (cursor.take("->")) return parseDefinition(cursor, {}, Command::tellAxis, Command::defineAxis);
    for (const auto& word : kWords) {
        if (!cursor.take(word.text)) continue;
        Command command{word.verb};
        if (word.takesNumber && (cursor.atEnd() || !cursor.takeNumber(command.number))) return std::nullopt;
        return command;
    }
    return std::nullopt;
}

/// "P101", "P101=-15.25", or "P" alone: where the chosen motor is.
std::optional<Command> parseVariable(Cursor& cursor) {
    Command command{Command::query};
    command.variable.letter = cursor.peek();
    cursor.take(std::string_view(&command.variable.letter, 1));
    if (!cursor.takeNumber(command.variable.number)) {
        if (command.variable.letter != 'P') return std::nullopt;
        return Command{Command::tellPosition};
    }
    if (command.variable.number < 0 || command.variable.number >= kVariables) return std::nullopt;
    if (command.variable.letter == 'M' && cursor.take("->"))
        return parseDefinition(cursor, command, Command::tellDefinition, Command::define);
    if (cursor.take("=")) {
        command.verb = Command::assign;
        if (!cursor.takeNumber(command.number)) return std::nullopt;
    }
    return command;
}

} // namespace

std::string normalised(std::string_view line) {
    constexpr std::string_view blanks = " \t\n";
    line = line.substr(0, line.find(';'));
    line.remove_prefix(std::min(line.find_first_not_of(blanks), line.size()));
    std::string text(line.substr(0, line.find_last_not_of(blanks) + 1));
    for (char& c : text)
        if ('a' <= c && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    return text;
}

std::optional<std::vector<Command>> parse(std::string_view line) {
    std::vector<Command> commands;
    Cursor cursor(line);
    while (!cursor.atEnd()) {
        bool isVariable = std::string_view("IPQM").find(cursor.peek()) != std::string_view::npos;
        std::optional<Command> command = isVariable ? parseVariable(cursor) : parseWord(cursor);
        if (!command) return std::nullopt;
        commands.push_back(*command);
    }
    return commands;
}

} // namespace rig::motion
