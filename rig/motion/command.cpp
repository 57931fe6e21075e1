#include "rig/motion/command.h"

#include <charconv>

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
    {"#", Command::chooseMotor, true},
    {"&", Command::chooseCoordinates, true},
    {"B", Command::chooseProgram, true},
    {"R", Command::runProgram, false},
    {"J/", Command::jogStop, false},
    {"J+", Command::jogForward, false},
    {"J-", Command::jogBackward, false},
    {"K", Command::kill, false},
    {"O", Command::openLoop, true},
    {"o", Command::openLoop, true},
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
    char peek() const { return rest_.empty() ? '\0' : rest_.front(); }

private:
    std::string_view rest_;
};

std::optional<Command> parseWord(Cursor& cursor) {
    for (const auto& word : kWords) {
        if (!cursor.take(word.text)) continue;
        Command command{word.verb};
        if (word.takesNumber && !cursor.takeNumber(command.number)) return std::nullopt;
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
    if (cursor.take("=")) {
        command.verb = Command::assign;
        if (!cursor.takeNumber(command.number)) return std::nullopt;
    }
    return command;
}

} // namespace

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
