// A row of a module's commands.h: one command of its processor as the manual lists it, with how each number travels,
// its range and its value after a reset. CommandPort runs the rows; the simulated modules take their numbers from them.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>

namespace modules {

/// How a number travels to the module and back.
enum class Form { none, integer, real, nanoseconds };

inline constexpr double kNoLimit = std::numeric_limits<double>::infinity();

struct Number {
    Form form = Form::none;
    double lowest = -kNoLimit, highest = kNoLimit;
    double atReset = 0;
    const char* outside = nullptr; // recorded for a value outside, with it in place of "%d"; null: `failure`

    /// Not-a-number is outside.
    constexpr bool allows(double value) const { return lowest <= value && value <= highest; }
};

/// Some commands do several things: their first parameter says which, and stands here beside the number.
struct CommandNumber {
    static constexpr std::int32_t kNoOperation = -1;

    constexpr CommandNumber(std::uint16_t command, std::int32_t operation = kNoOperation)
        : command(command), operation(operation) {}
    std::uint16_t command;
    std::int32_t operation;
};

/// The numbers of a command; a double holds every one of 32 bits.
using Values = std::array<double, 4>;

template <typename... Numbers>
constexpr Values valuesOf(Numbers... numbers) {
    return {static_cast<double>(numbers)...};
}

/// Its texts may name a place (error_sys.h), which is the row's own.
struct Command {
    CommandNumber number;
    const char* failure; // recorded when the module refuses
    Number parameters[Values().size()] = {};
    std::uint16_t query = 0;            // the command that gives them back; 0: the driver keeps them
    const char* queryFailure = nullptr; // null: `failure` with "_Q" before its parentheses
    int line = __builtin_LINE();

    constexpr std::uint16_t code() const { return number.command; }

    constexpr std::size_t count() const {
        std::size_t count = 0;
        while (count < Values().size() && parameters[count].form != Form::none)
            ++count;
        return count;
    }
    constexpr Values atReset() const {
        Values values{};
        for (std::size_t i = 0; i < values.size(); ++i)
            values[i] = parameters[i].atReset;
        return values;
    }
};

/// The commands by which a module learns of segments and sequences (ModuleStore).
struct StoreCommands {
    enum Dialect {
        createsEmpty, // size and content follow when it is loaded; a segment is named by type, then number
        createsSized, // a segment comes with its values, a sequence with its size; number (16 bits), then type
    } dialect;
    std::uint16_t createSequence, loadSequence, deleteSequence;
    std::uint16_t createSegment, loadSegment, deleteSegment;
    std::uint16_t deleteSequences = 0, deleteSegments = 0; // 0: only a restart of the processor forgets them all
};

} // namespace modules
