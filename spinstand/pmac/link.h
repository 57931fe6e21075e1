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

/// With six decimals, as the controller is sent a real number.
std::string realText(double value);

/// Every transaction is atomic, also between threads.
class CPmacLink {
public:
    static constexpr std::size_t kLongestCommand = 250;
    static constexpr std::size_t kLongestReply = 250;
    static constexpr std::uint32_t kReadTimeoutMs = 5000;

    /// What a question for a number does with any other answer. A driver can't take 0 for it: that would be a disk at
    /// rest, or a hub without size.
    enum class NoNumber {
        fails,  // it is asked once more, then kInvalidAnswer is thrown
        isZero, // the answer is the number that it begins with, or 0
    };

    /// `outOfRange` is thrown for a variable number outside 0..1023, before anything is sent.
    explicit CPmacLink(Status outOfRange = kInvalidParameter, NoNumber noNumber = NoNumber::fails)
        : outOfRange_(outOfRange), noNumber_(noNumber) {}
    ~CPmacLink() { close(); }
    CPmacLink(const CPmacLink&) = delete;
    CPmacLink& operator=(const CPmacLink&) = delete;

    void open(const char* resource);
    void close();

    /// A command that the controller refuses raises nothing; it gives false.
    bool command(std::string_view text);
    /// The same for commands that take the controller long, such as SAVE.
    bool commandTolerant(std::string_view text);
    /// Throws kInvalidAnswer for a refusal, as the assignments do: else the caller would go on with another machine
    /// than it thinks.
    void require(std::string_view text);
    /// Waits for no answer.
    void write(std::string_view text);
    /// Asks again while the answer is empty, for up to 25 s.
    std::string query(std::string_view text);
    double queryNumber(std::string_view text) { return queryNumber(text, std::chars_format::general, noNumber_); }
    /// The whole part of the answer.
    std::int32_t queryWholeNumber(std::string_view text) { return queryWholeNumber(text, noNumber_); }
    /// One reply without its line ends; empty when the controller refused, or sent more than 255 characters. Throws
    /// kCommunication after so long a silence.
    std::string readReply(std::uint32_t silenceMs = kReadTimeoutMs);
    /// For answers of many lines: all that comes before the next ACK. `tooLong` is thrown for more than `longest`
    /// characters, VI_ERROR_TMO after `limit`.
    std::string readListing(std::size_t longest, Status tooLong, platform::Clock::duration limit);
    /// Ends whatever was under way and waits until the line is quiet.
    void resync();
    void pause();
    /// Resets the controller with `text` ("$$$") and brings it back into the ACK and BELL mode.
    void resetController(std::string_view text);

    void setVariable(Variable variable, std::int32_t value);
    void setVariableReal(Variable variable, double value);
    /// Passes over a refusal. For what is awaited anyway, and for steps of stopping, behind which others must follow.
    void request(Variable variable, std::int32_t value);
    /// The whole part of the value.
    std::int32_t getVariable(Variable variable) { return getVariable(variable, noNumber_); }
    std::int32_t getVariable(Variable variable, NoNumber noNumber) {
        return queryWholeNumber(name(variable), noNumber);
    }
    double getVariableReal(Variable variable);

protected:
    /// "P101"; throws for a number that no variable has.
    std::string name(Variable variable) const;

private:
    enum class Answer { ack, bell };
    enum class Patience { read, whole }; // which time-out ends the wait: that of one byte, or only the 25 s for all
    bool command(std::string_view text, Patience patience);
    double queryNumber(std::string_view text, std::chars_format format, NoNumber noNumber);
    std::int32_t queryWholeNumber(std::string_view text, NoNumber noNumber);
    char readByte();
    void dropLateAnswers();
    void send(std::string_view text);
    Answer awaitAnswer(Patience patience, const std::function<void(char)>& take);
    [[noreturn]] void fail(Status status);

    const Status outOfRange_;
    const NoNumber noNumber_;
    std::recursive_mutex mutex_; // guards the line for a whole transaction
    ViSession resourceManager_ = VI_NULL;
    ViSession session_ = VI_NULL;
};

} // namespace spinstand
