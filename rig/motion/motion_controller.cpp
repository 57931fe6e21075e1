#include "rig/motion/motion_controller.h"

#include "rig/models.h"
#include "rig/signal/signal_model.h"

#include <charconv>
#include <limits>
#include <sstream>
#include <stdexcept>
#include <utility>

namespace rig {

using namespace std::chrono_literals;

namespace {

constexpr char kAcknowledge = 0x06;
constexpr char kReject = 0x07;
constexpr motion::Variable kHandshake{'I', 3};
constexpr int kNoEnd = std::numeric_limits<int>::max();

double numberIn(std::string_view text) {
    double value = 0;
    const char* end = text.data() + text.size();
    auto [rest, error] = std::from_chars(text.data(), end, value);
    if (error != std::errc() || rest != end) throw std::runtime_error("not a number: " + std::string(text));
    return value;
}

motion::Variable variableIn(std::string_view name) {
    auto variable = motion::variableNamed(name);
    if (!variable) throw std::runtime_error("not a variable of the motion controller: " + std::string(name));
    return *variable;
}

/// "20,500" in micrometres.
std::pair<double, double> metresIn(std::string_view text) {
    const std::size_t comma = text.find(',');
    if (comma == std::string_view::npos) throw std::runtime_error("not a pair of numbers: " + std::string(text));
    return {numberIn(text.substr(0, comma)) * 1e-6, numberIn(text.substr(comma + 1)) * 1e-6};
}

const motion::Wiring& wiringIn(const std::string& type) {
    const motion::Wiring* wiring = motion::wiringOf(type);
    if (!wiring) throw std::runtime_error("no spinstand type (k, h, n, g): " + type);
    return *wiring;
}

const Model<MotionController> kModel("K7840");

} // namespace

MotionController::MotionController(const BenchEntry& entry)
    : SerialInstrument(entry), machine_(wiringIn(option("type", "k")), [this](std::string_view text) { harm(text); }),
      delay_(motion::seconds(numberIn(option("delay", "0")) / 1000)), lastLine_(kNoEnd) {
    const auto [spindleX, spindleY] = metresIn(option("spindle", "0,0"));
    machine_.displaceSpindle(spindleX, spindleY);
    const auto [gapX, gapY] = metresIn(option("reader", "0,0"));
    signalModel().setReaderGap(gapX, gapY);

    // Checksums follow the data, unless a setting is a checksum itself.
    for (bool settled : {false, true}) {
        std::istringstream settings(option("set", ""));
        for (std::string setting; std::getline(settings, setting, ',');) {
            const std::size_t equals = std::min(setting.find('='), setting.size() - 1);
            set(setting.substr(0, equals), numberIn(std::string_view(setting).substr(equals + 1)));
        }
        if (!settled) machine_.updateChecksums();
    }
    const std::string disk = option("disk", "");
    machine_.mountDisk(disk.empty() ? std::nullopt : std::optional(numberIn(disk) * 0.001));
}

void MotionController::set(std::string_view variable, double value) {
    std::lock_guard lock(mutex_);
    const auto now = Clock::now();
    machine_.catchUp(now);
    machine_.set(variableIn(variable), value);
    machine_.catchUp(now); // the interlock stops the spindle at once
}

void MotionController::release(std::string_view variable) {
    std::lock_guard lock(mutex_);
    machine_.catchUp(Clock::now());
    machine_.release(variableIn(variable));
}

double MotionController::value(std::string_view variable) {
    std::lock_guard lock(mutex_);
    machine_.catchUp(Clock::now());
    return machine_.value(variableIn(variable));
}

motion::Head MotionController::head() {
    std::lock_guard lock(mutex_);
    machine_.catchUp(Clock::now());
    return machine_.head();
}

int MotionController::restsOnDisk() {
    std::lock_guard lock(mutex_);
    machine_.catchUp(Clock::now());
    return machine_.restsOnDisk();
}

std::string MotionController::execute(std::string_view line) {
    std::lock_guard lock(mutex_);
    const motion::Machine::Reply reply = machine_.execute(line, Clock::now());
    if (!reply.accepted) throw std::runtime_error("the motion controller refuses " + std::string(line));
    return reply.text;
}

void MotionController::missTargetBy(double counts) {
    std::lock_guard lock(mutex_);
    machine_.missTargetBy(counts);
}

void MotionController::damageAnswers(std::string question, int times) {
    std::lock_guard lock(mutex_);
    damagedAnswers_[std::move(question)] = times;
}

void MotionController::setAfter(std::string start, std::string_view variable, double value) {
    std::lock_guard lock(mutex_);
    dueSettings_[std::move(start)] = {variableIn(variable), value};
}

void MotionController::pullCableAfter(int lines) {
    std::lock_guard lock(mutex_);
    lastLine_ = lines_ + lines;
}

void MotionController::pullCableAt(std::string start) {
    std::lock_guard lock(mutex_);
    pullAt_ = std::move(start);
}

void MotionController::plugCable() {
    std::lock_guard lock(mutex_);
    pullAt_.reset();
    lastLine_ = kNoEnd;
}

int MotionController::linesReceived() const {
    std::lock_guard lock(mutex_);
    return lines_;
}

void MotionController::sessionClosed() { signalModel().setHeadLifted(false); }

void MotionController::receive(std::string_view bytes) {
    std::lock_guard lock(mutex_);
    for (char byte : bytes) {
        if (byte != '\r')
            line_ += byte;
        else
            answer(std::exchange(line_, {}));
    }
    signalModel().setHeadLifted(!machine_.head().isLowered);
}

void MotionController::answer(const std::string& line) {
    const Fault fault = command(line);
    const auto now = Clock::now();
    if (pullAt_ && line.starts_with(*pullAt_)) lastLine_ = std::min(lastLine_, lines_);
    if (lines_++ >= lastLine_ || now < machine_.readyAt() || fault == Fault::timeOut) return;
    if (fault == Fault::garbage) return babble();

    motion::Machine::Reply reply{.accepted = false, .text = {}};
    if (fault != Fault::refuse) reply = machine_.execute(line, now);
    std::erase_if(dueSettings_, [&](const auto& due) {
        if (!line.starts_with(due.first)) return false;
        machine_.set(due.second.variable, due.second.value);
        machine_.catchUp(now);
        return true;
    });
    if (auto damaged = damagedAnswers_.find(line); damaged != damagedAnswers_.end() && !reply.text.empty())
        if (damaged->second-- > 0) reply.text[0] ^= 0x40;
    if (now < machine_.readyAt()) return; // it starts anew and says nothing
    if (fault == Fault::lost) return;
    if (fault == Fault::cut) return send(reply.text.substr(0, reply.text.size() / 2), delay_);
    const char acknowledge = machine_.value(kHandshake) == 2 ? kAcknowledge : '\n';
    send(reply.text + (reply.accepted ? acknowledge : kReject), delay_ + reply.after);
}

/// A minute of characters without a gap: longer than anybody waits.
void MotionController::babble() {
    const auto start = Clock::now();
    for (Clock::duration after = 0s; after < 60s; after += 100ms)
        send("?", start + after - Clock::now());
}

} // namespace rig
