#include "spinstand/pmac/link.h"
#include "platform/recovery.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <utility>

namespace spinstand {

using namespace std::chrono_literals;
using platform::Clock;

namespace {

constexpr char kAck = 0x06;
constexpr char kBell = 0x07;
constexpr auto kLongestWait = 25s;
constexpr std::uint32_t kReadTimeoutMs = CPmacLink::kReadTimeoutMs;
constexpr std::uint32_t kQuietMs = 500; // silence that shows that the controller has said all
constexpr std::uint32_t kBufferSize = 20480;

/// How long the reads of one answer take. None counts for more than its time-out: the rest is a held-up thread's.
class ReadingTime {
public:
    Clock::duration afterRead() {
        const auto before = std::exchange(last_, Clock::now());
        return sum_ += std::min<Clock::duration>(last_ - before, std::chrono::milliseconds(kReadTimeoutMs));
    }

private:
    Clock::time_point last_ = Clock::now();
    Clock::duration sum_{};
};

/// Another time-out of one read, for as long as this lives.
class ReadTimeout {
public:
    ReadTimeout(ViSession session, std::uint32_t ms) : session_(session) {
        if (viSetAttribute(session, VI_ATTR_TMO_VALUE, ms) < 0) throw Failure{kCommunication};
    }
    ~ReadTimeout() { viSetAttribute(session_, VI_ATTR_TMO_VALUE, kReadTimeoutMs); }
    ReadTimeout(const ReadTimeout&) = delete;
    ReadTimeout& operator=(const ReadTimeout&) = delete;

private:
    ViSession session_;
};

/// Takes the number off the beginning of the text.
std::optional<double> takeNumber(std::string_view& text, std::chars_format format) {
    text.remove_prefix(std::min(text.find_first_not_of(" +"), text.size()));
    double number = 0;
    const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number, format);
    text.remove_prefix(static_cast<std::size_t>(rest - text.data()));
    return error == std::errc() && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

/// Anything behind the number may be a damaged digit of it.
std::optional<double> onlyNumber(std::string_view text) {
    const auto number = takeNumber(text, std::chars_format::general);
    return text.find_first_not_of(' ') == text.npos ? number : std::nullopt;
}

} // namespace

std::optional<double> leadingNumber(std::string_view text, std::chars_format format) {
    return takeNumber(text, format);
}

std::string realText(double value) {
    char digits[320]; // the longest double has 309 digits before the point
    return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 6).ptr};
}

void CPmacLink::open(const char* resource) {
    struct {
        ViAttr attribute;
        ViAttrState value;
    } const settings[] = {
        {VI_ATTR_ASRL_FLOW_CNTRL, VI_ASRL_FLOW_XON_XOFF},
        {VI_ATTR_ASRL_PARITY, VI_ASRL_PAR_NONE},
        {VI_ATTR_TMO_VALUE, kReadTimeoutMs},
        {VI_ATTR_USER_DATA, reinterpret_cast<ViAttrState>(this)},
    };
    std::lock_guard lock(mutex_);
    bool good = resource && viOpenDefaultRM(&resourceManager_) >= 0 &&
                viOpen(resourceManager_, resource, VI_NULL, VI_NULL, &session_) >= 0;
    for (const auto& [attribute, value] : settings)
        good = good && viSetAttribute(session_, attribute, value) >= 0;
    for (ViUInt16 buffer : {VI_READ_BUF, VI_WRITE_BUF})
        good = good && viSetBuf(session_, buffer, kBufferSize) >= 0;
    if (good) return;
    close();
    throw Failure{kResourceNotFound};
}

void CPmacLink::close() {
    std::lock_guard lock(mutex_);
    for (ViSession* session : {&session_, &resourceManager_}) {
        if (*session != VI_NULL) viClose(*session);
        *session = VI_NULL;
    }
}

bool CPmacLink::command(std::string_view text) { return command(text, Patience::read); }

bool CPmacLink::commandTolerant(std::string_view text) { return command(text, Patience::whole); }

void CPmacLink::require(std::string_view text) {
    if (!command(text)) throw Failure{kInvalidAnswer};
}

bool CPmacLink::command(std::string_view text, Patience patience) {
    std::lock_guard lock(mutex_);
    send(text);
    if (awaitAnswer(patience, [](char) {}) == Answer::ack) return true;
    resync();
    return false;
}

void CPmacLink::write(std::string_view text) {
    std::lock_guard lock(mutex_);
    send(text);
}

std::string CPmacLink::query(std::string_view text) {
    std::lock_guard lock(mutex_);
    const auto start = Clock::now();
    do {
        send(text);
        std::string reply = readReply();
        if (!reply.empty()) return reply.substr(0, kLongestReply);
        resync();
    } while (Clock::now() - start <= kLongestWait);
    throw Failure{kCommunication};
}

double CPmacLink::queryNumber(std::string_view text, std::chars_format format, NoNumber noNumber) {
    if (noNumber == NoNumber::isZero) return leadingNumber(query(text), format).value_or(0);
    for (int attempt = 0; attempt < 2; ++attempt)
        if (const auto number = onlyNumber(query(text))) return *number;
    throw Failure{kInvalidAnswer};
}

std::string CPmacLink::readReply(std::uint32_t silenceMs) {
    constexpr std::size_t kLongestLine = 255;
    std::lock_guard lock(mutex_);
    const ReadTimeout silence(session_, silenceMs);
    std::string reply;
    Answer answer = awaitAnswer(Patience::read, [&reply](char c) {
        if (c != '\r' && c != '\n' && reply.size() <= kLongestLine) reply += c;
    });
    if (answer == Answer::bell) resync();
    return answer == Answer::bell || reply.size() > kLongestLine ? std::string() : reply;
}

std::string CPmacLink::readListing(std::size_t longest, Status tooLong, Clock::duration limit) {
    std::lock_guard lock(mutex_);
    const auto start = Clock::now();
    std::string listing;
    for (char byte; (byte = readByte()) != kAck; listing += byte) {
        if (listing.size() == longest) fail(tooLong);
        if (Clock::now() - start > limit) fail(VI_ERROR_TMO);
    }
    return listing;
}

char CPmacLink::readByte() {
    ViUInt8 byte = 0;
    ViUInt32 count = 0;
    if (viRead(session_, &byte, 1, &count) < 0) fail(kCommunication);
    return static_cast<char>(byte);
}

void CPmacLink::resync() {
    std::lock_guard lock(mutex_);
    const ViUInt8 lineEnd = '\r';
    ViUInt32 count = 0;
    if (viWrite(session_, &lineEnd, 1, &count) < 0) throw Failure{kCommunication};

    const ReadTimeout quiet(session_, kQuietMs);
    ViUInt8 last = kAck;
    ReadingTime reading;
    for (;;) {
        ViUInt8 byte = 0;
        ViStatus status = viRead(session_, &byte, 1, &count);
        if (status == VI_ERROR_TMO) break;
        if (status < 0) throw Failure{kCommunication};
        last = byte;
        if (reading.afterRead() > kLongestWait) throw Failure{VI_ERROR_TMO};
    }
    if (last != kAck && last != '\r' && last != '\n') throw Failure{kCommunication};
}

void CPmacLink::pause() { platform::sleepFor(200ms); }

void CPmacLink::resetController(std::string_view text) {
    write(text);
    for (int i = 0; i < 3; ++i)
        pause();
    resync();
    write("I3=2");
    resync();
}

/// What came after its question had been given up would pass for the answer to the next one.
void CPmacLink::dropLateAnswers() {
    const ReadTimeout none(session_, 0);
    ViUInt8 byte = 0;
    ViUInt32 count = 0;
    for (std::uint32_t dropped = 0; dropped < kBufferSize; ++dropped)
        if (viRead(session_, &byte, 1, &count) < 0) return;
}

void CPmacLink::send(std::string_view text) {
    dropLateAnswers();
    std::string line(text.substr(0, kLongestCommand));
    line += '\r';
    ViUInt32 written = 0;
    const auto* data = reinterpret_cast<const ViUInt8*>(line.data());
    if (viWrite(session_, data, static_cast<ViUInt32>(line.size()), &written) < 0 || written != line.size())
        fail(kCommunication);
}

CPmacLink::Answer CPmacLink::awaitAnswer(Patience patience, const std::function<void(char)>& take) {
    ReadingTime reading;
    for (;;) {
        ViUInt8 byte = 0;
        ViUInt32 count = 0;
        ViStatus status = viRead(session_, &byte, 1, &count);
        if (status >= 0) {
            if (byte == kAck) return Answer::ack;
            if (byte == kBell) return Answer::bell;
            take(static_cast<char>(byte));
        } else if (!(patience == Patience::whole && status == VI_ERROR_TMO)) {
            fail(kCommunication);
        }
        if (reading.afterRead() > kLongestWait) fail(VI_ERROR_TMO);
    }
}

/// What went wrong first is what the caller hears, also when the line does not come back into step.
void CPmacLink::fail(Status status) {
    platform::ignoreErrors([this] { resync(); });
    throw Failure{status};
}

std::string CPmacLink::name(Variable variable) const {
    if (!(0 <= variable.number && variable.number <= 1023)) throw Failure{outOfRange_};
    return variable.letter + std::to_string(variable.number);
}

void CPmacLink::setVariable(Variable variable, std::int32_t value) {
    require(name(variable) + '=' + std::to_string(value));
}

void CPmacLink::request(Variable variable, std::int32_t value) {
    command(name(variable) + '=' + std::to_string(value));
}

void CPmacLink::setVariableReal(Variable variable, double value) {
    if (!std::isfinite(value)) throw Failure{outOfRange_};
    require(name(variable) + '=' + realText(value));
}

std::int32_t CPmacLink::queryWholeNumber(std::string_view text, NoNumber noNumber) {
    using Limits = std::numeric_limits<std::int32_t>;
    const double whole = std::trunc(queryNumber(text, std::chars_format::fixed, noNumber));
    return static_cast<std::int32_t>(std::clamp<double>(whole, Limits::min(), Limits::max()));
}

double CPmacLink::getVariableReal(Variable variable) { return queryNumber(name(variable)); }

} // namespace spinstand
