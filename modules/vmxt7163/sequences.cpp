// Sequences, and the starts and ends of the output.
#include "modules/vmxt7163/module.h"

#include <algorithm>

namespace modules::k7163 {

using platform::Status;

namespace {

constexpr std::int32_t kEndless = -1, kMostTriggers = 1000000;

} // namespace

std::uint32_t CVmxt7163::seq(std::int16_t steps, const std::int16_t* points,
                             SegmentArrays<const std::uint32_t> segments) {
    errors_.require(seqSet_.stepsFit(steps), "seq(); number_of_segments");
    errors_.require(std::all_of(points, points + steps, [](std::int16_t count) { return 0 <= count && count <= 1024; }),
                    "seq(); points_in_segment");
    Sequence sequence = Sequence::from(steps, points, segments);
    errors_.require(seqSet_.pointsFit(sequence.counts), "seq(); total of points_in_segment");
    return errors_.reporting("seq(); defineSeq", [&] { return seqSet_.defineSeq(std::move(sequence)); });
}

void CVmxt7163::seq_Q(std::uint32_t sequence, std::int16_t* steps, std::int16_t* points,
                      SegmentArrays<std::uint32_t> segments) {
    errors_.reporting("seq_Q(); ", [&] { seqSet_.querySeq(sequence).copyTo(steps, points, segments); });
}

void CVmxt7163::seq_del(std::uint32_t sequence) {
    errors_.reporting("seq_del(); ", [&] { seqSet_.deleteSeq(sequence); });
}

void CVmxt7163::trig_count(std::int32_t count) {
    errors_.require(count == kEndless || (1 <= count && count <= kMostTriggers), "trig_count(); ");
    triggerCount_ = count;
}

/// Also runs on the thread of the module's signals, when continuous initiation starts the next output.
Status CVmxt7163::startImmediate() {
    if (const Status status = port_.attempt(prepareImm).status()) return status;
    return port_.attempt(startImm, valuesOf(triggerCount_.load())).status();
}

/// Gives a flag the value that `change` brings about, unless that fails. A start's flag holds before the module hears
/// of it and afterwards, so that an abort from another thread at any time leaves nothing running without its flag.
template <typename Change>
void CVmxt7163::flagging(std::atomic<bool>& flag, bool value, Change change) {
    const bool before = flag.exchange(value);
    try {
        change();
    } catch (const platform::Failure&) {
        flag = before;
        throw;
    }
    if (value) flag = true;
}

void CVmxt7163::startOutput(const char* text, std::function<Status()> routine) {
    if (trigger_.initCont_Q()) errorReport(driver_status::kStartIgnored, text);
    if (isInitiated_) trigger_.wai();
    flagging(isInitiated_, true, [&] { port_.start(text, std::move(routine)); });
}

void CVmxt7163::init_imm() {
    startOutput("init_imm();", [this] { return startImmediate(); });
}

void CVmxt7163::init_imm_seq(std::uint32_t sequence) {
    constexpr char text[] = "init_imm_seq();";
    const std::int32_t dspHandle = errors_.reporting(text, [&] { return seqSet_.queryDspHndl(sequence); });
    startOutput(text, [this, dspHandle] {
        if (const Status status = port_.attempt(selectSeq, valuesOf(dspHandle)).status()) return status;
        return port_.attempt(startSeq, valuesOf(dspHandle)).status();
    });
}

/// Switched off, the running output comes to its end; the next start waits for it.
void CVmxt7163::init_cont(bool on) {
    if (on == trigger_.initCont_Q()) return;
    if (on) port_.setStart([this] { return startImmediate(); });
    flagging(isInitiated_, true, [&] { check(trigger_.initCont(on), "init_cont();"); });
}

void CVmxt7163::init_frun() {
    flagging(isFreeRunning_, true,
             [&] { check(dsp_.startOwn([&] { return port_.attempt(initFrun).status(); }), initFrun.failure); });
}

void CVmxt7163::abort_frun() {
    flagging(isFreeRunning_, false, [&] { port_.run(aborFrun); });
}

/// Stops what this session puts out, and nothing that another one has started since.
void CVmxt7163::abort() {
    trigger_.initCont(false);
    if (isInitiated_ || dsp_.isStartInDoubt()) flagging(isInitiated_, false, [&] { trigger_.abor(); });
    if (!isFreeRunning_) return;
    const CDspCore::Hold held = dsp_.hold();
    if (dsp_.startedLast())
        abort_frun();
    else
        isFreeRunning_ = false;
}

} // namespace modules::k7163
