// Sequences, and the starts and ends of the output.
#include "modules/vmxt7163/module.h"

#include <algorithm>

namespace modules::k7163 {

using platform::Status;

namespace {

enum Start : std::uint32_t {
    kStartSequence = 900,
    kSelectSequence = 901,
    kStartImmediate = 1070,
    kPrepareImmediate = 1074,
};

constexpr std::int32_t kEndless = -1, kMostTriggers = 1000000;

} // namespace

std::uint32_t CVmxt7163::seq(std::int16_t steps, const std::int16_t* points,
                             SegmentArrays<const std::uint32_t> segments) {
    require(seqSet_.stepsFit(steps), "seq(); number_of_segments");
    require(std::all_of(points, points + steps, [](std::int16_t count) { return 0 <= count && count <= 1024; }),
            "seq(); points_in_segment");
    Sequence sequence = Sequence::from(steps, points, segments);
    require(seqSet_.pointsFit(sequence.counts), "seq(); total of points_in_segment");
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
    require(count == kEndless || (1 <= count && count <= kMostTriggers), "trig_count(); ");
    triggerCount_ = count;
}

/// Also runs on the thread of the module's signals, when continuous initiation starts the next output.
Status CVmxt7163::startImmediate() {
    CDspExecParam list(dsp_);
    if (Status status = list.exec(kPrepareImmediate)) return status;
    return list.pushParam(triggerCount_.load()).exec(kStartImmediate);
}

/// Sets a flag for what `start` starts. It holds before the module hears of it and afterwards, so that an abort from
/// another thread at any time leaves nothing running without its flag.
template <typename Start>
void CVmxt7163::flagging(std::atomic<bool>& flag, Start start) {
    const bool before = flag.exchange(true);
    try {
        start();
    } catch (const DriverError&) {
        flag = before;
        throw;
    }
    flag = true;
}

void CVmxt7163::startOutput(const char* text, std::function<Status()> routine) {
    if (trigger_.initCont_Q()) errorReport(driver_status::kStartIgnored, text);
    if (isInitiated_) trigger_.wai();
    flagging(isInitiated_, [&] { start(text, std::move(routine)); });
}

void CVmxt7163::init_imm() {
    startOutput("init_imm();", [this] { return startImmediate(); });
}

void CVmxt7163::init_imm_seq(std::uint32_t sequence) {
    constexpr char text[] = "init_imm_seq();";
    const std::int32_t dspHandle = errors_.reporting(text, [&] { return seqSet_.queryDspHndl(sequence); });
    startOutput(text, [this, dspHandle] {
        CDspExecParam list(dsp_);
        if (Status status = list.pushParam(dspHandle).exec(kSelectSequence)) return status;
        return list.pushParam(dspHandle).exec(kStartSequence);
    });
}

/// Switched off, the running output comes to its end; the next start waits for it.
void CVmxt7163::init_cont(bool on) {
    if (on == trigger_.initCont_Q()) return;
    if (on) trigger_.setSeq([this] { return startImmediate(); });
    flagging(isInitiated_, [&] { check(trigger_.initCont(on), "init_cont();"); });
}

void CVmxt7163::init_frun() {
    flagging(isFreeRunning_, [&] { run(initFrun); });
}

void CVmxt7163::abort_frun() {
    const bool before = isFreeRunning_.exchange(false);
    try {
        run(aborFrun);
    } catch (const DriverError&) {
        isFreeRunning_ = before;
        throw;
    }
}

void CVmxt7163::abort() {
    trigger_.initCont(false);
    if (isInitiated_.exchange(false)) trigger_.abor();
    if (isFreeRunning_) abort_frun();
}

} // namespace modules::k7163
