// The serial line to the spinstand's motion controller: one ASCII command at a time, each answered by ACK, or by
// BELL when the controller refuses it. The controller libraries and the service programs drive the spinstand
// through it. Failures are thrown as spinstand::Failure; the line is quiet again before one leaves.
#pragma once

#include "platform/clock.h"
#include "platform/visa/visa.h"
#include "spinstand/statuses.h"

#include <charconv>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace spinstand {

/// A variable of the controller: I (set-up), P and Q (general), M (memory and inputs or outputs).
struct Variable {
    char letter;
    std::int16_t number;
    bool operator==(const Variable&) const = default;
};

/// The number that a reply begins with.
std::optional<double> leadingNumber(std::string_view text, std::chars_format format = std::chars_format::general);

/// Every transaction is atomic, also between threads.
class CPmacLink {
public:
    static constexpr std::size_t kLongestCommand = 250;
    static constexpr std::size_t kLongestReply = 250;

    /// `outOfRange` is thrown for a variable number outside 0..1023, before anything is sent.
    explicit CPmacLink(Status outOfRange = kInvalidParameter) : outOfRange_(outOfRange) {}
    ~CPmacLink() { close(); }
    CPmacLink(const CPmacLink&) = delete;
    CPmacLink& operator=(const CPmacLink&) = delete;

    void open(const char* resource);
    void close();

    /// A command that the controller refuses raises nothing.
    void command(std::string_view text);
    /// For commands that take the controller long, such as SAVE.
    void commandTolerant(std::string_view text);
    /// Waits for no answer.
    void write(std::string_view text);
    /// Asks again while the answer is empty, for up to 25 s.
    std::string query(std::string_view text);
    /// One reply without its line ends; empty when the controller refused, or sent more than 255 characters.
    std::string readReply();
    /// Ends whatever was under way and waits until the line is quiet.
    void resync();
    void pause();
    /// Resets the controller with `text` ("$$$") and brings it back into the ACK and BELL mode.
    void resetController(std::string_view text);

    void setVariable(Variable variable, std::int32_t value);
    void setVariableReal(Variable variable, double value);
    // What the reply begins with, 0 when that is no number; of the first also no more than its whole part.
    std::int32_t getVariable(Variable variable);
    double getVariableReal(Variable variable);

private:
    enum class Answer { ack, bell };
    enum class Patience { read, whole }; // which time-out ends the wait: that of one byte, or only the 25 s for all
    void command(std::string_view text, Patience patience);
    void dropLateAnswers();
    void send(std::string_view text);
    Answer awaitAnswer(Patience patience, const std::function<void(char)>& take);
    [[noreturn]] void fail(Status status);
    std::string name(Variable variable) const;

    const Status outOfRange_;
    std::recursive_mutex mutex_; // guards the line for a whole transaction
    ViSession resourceManager_ = VI_NULL;
    ViSession session_ = VI_NULL;
};

} // namespace spinstand
