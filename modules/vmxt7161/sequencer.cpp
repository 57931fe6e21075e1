#include "modules/vmxt7161/sequencer.h"

#include <bit>
#include <functional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

namespace modules::k7161 {

namespace {

using Words = std::vector<std::uint32_t>;

constexpr Number kIntervals = whole(-1000000, 128); // 0: each sector; n: after n revolutions; -n: n times
constexpr Number kPositions = real(-1e-4, 1e-4);

bool isPulse(const Pulse& pulse) { return kBncDelay.allows(pulse.delay) && kBncWidth.allows(pulse.width); }

auto anyOf(Number range) { return std::bind_front(&Number::allows, range); }

void append(Words& words, const Pulse& pulse) {
    words.insert(words.end(), {toDspWord(pulse.delay), toDspWord(pulse.width)});
}
void append(Words& words, auto number) { words.push_back(toDspWord(number)); }

/// In a segment's message each value follows the module's handle of its base segment.
template <typename T>
typename CSegList<T>::Rules rules(SegmentType type, std::type_identity_t<std::function<bool(const T&)>> allowed,
                                  const CSegBase* base = nullptr) {
    auto encode = [base](const typename CSegList<T>::Segment& segment) {
        Words words;
        for (std::size_t i = 0; i < segment.values.size(); ++i) {
            const bool hasBase = i < segment.links.size() && segment.links[i] != 0;
            append(words, static_cast<std::int16_t>(hasBase ? base->queryDspHndl(segment.links[i]) : kNoHandle));
            append(words, segment.values[i]);
        }
        return words;
    };
    return {.type = type,
            .capacity = kMostSegments,
            .allowed = std::move(allowed),
            .encode = encode,
            .redefinition = CSegList<T>::Refused::restoresOldValues};
}

CSegList<double>::Rules baseRules() {
    auto base = rules<double>(kHeadPositionSegment, anyOf(kPositions));
    base.encode = [](const CSegList<double>::Segment& segment) { return Words{toDspWord(segment.values.front())}; };
    return base;
}

SegmentTexts textsOf(const std::string& name) {
    return {.define = name + "()", .redefine = name + "Redef()", .query = name + "_Q()", .remove = name + "Del()"};
}

SegmentTexts stimulusTexts() {
    SegmentTexts texts = textsOf("seqSegSensStim");
    texts.define = "seqSegSensCurr()";
    return texts;
}

} // namespace

// clang-format off
Sequencer::Sequencer(CommandPort& port, Positioner& positioner, Currents& currents)
    : port_(port), positioner_(positioner), currents_(currents),
      segmentStore_(port, SegmentStore::Sort::lists), baseStore_(port, SegmentStore::Sort::baseSegments),

      basePositions(textsOf("seqBaseSegHeadPosFine"), port.errors, baseRules(), baseStore_),
      intervals    (textsOf("seqSegTrigInt"),  port.errors, rules<std::int32_t>(kIntervalSegment, anyOf(kIntervals)), segmentStore_),
      patterns     (textsOf("seqSegTrigPat"),  port.errors, rules<std::int16_t>(kPatternSegment, anyOf(whole())), segmentStore_),
      bnc1Pulses   (textsOf("seqSegTrigBNC1"), port.errors, rules<Pulse>(kBnc1Segment, isPulse), segmentStore_),
      bnc2Pulses   (textsOf("seqSegTrigBNC2"), port.errors, rules<Pulse>(kBnc2Segment, isPulse), segmentStore_),
      positions    (textsOf("seqSegHeadPosFine"), port.errors,
                    rules<double>(kHeadPositionSegment, anyOf(kPositions), &basePositions.list), segmentStore_, &basePositions.list),
      writeCurrents(textsOf("seqSegWritCurr"), port.errors, rules<double>(kWriteCurrentSegment, anyOf(kWidestWriteCurrent)), segmentStore_),
      stimuli      (stimulusTexts(),           port.errors, rules<double>(kSenseStimulusSegment, anyOf(real())), segmentStore_),

      triggerSequences     (port, kTriggerSequence,       "seqTrig",     {&intervals.list, &patterns.list}),
      bnc1Sequences        (port, kBnc1Sequence,          "seqTrigBNC1", {&bnc1Pulses.list}),
      bnc2Sequences        (port, kBnc2Sequence,          "seqTrigBNC2", {&bnc2Pulses.list}),
      positionSequences    (port, kHeadPositionSequence,  "seqHeadPos",  {&positions.list}),
      writeCurrentSequences(port, kWriteCurrentSequence,  "seqWritCurr", {&writeCurrents.list}),
      stimulusSequences    (port, kSenseStimulusSequence, "seqSensStim", {&stimuli.list}) {}
// clang-format on

std::array<CSeq7161*, 6> Sequencer::sets() {
    return {&triggerSequences,  &bnc1Sequences,         &bnc2Sequences,
            &positionSequences, &writeCurrentSequences, &stimulusSequences};
}

/// The base segments come last, when nothing refers to them any more.
template <typename Action>
void Sequencer::forLists(Action action) {
    auto all = [&](auto&... kinds) { (action(kinds.list), ...); };
    all(intervals, patterns, bnc1Pulses, bnc2Pulses, positions, writeCurrents, stimuli, basePositions);
}

void Sequencer::forget() {
    mayRunFree_ = false;
    for (CSeq7161* kind : sets())
        kind->set.clear();
    forLists([](auto& list) { list.clear(); });
}

void Sequencer::reset() {
    port_.errors.reporting("reset()", [this] {
        for (CSeq7161* kind : sets())
            kind->set.deleteSeqAll();
        forLists([](auto& list) { list.deleteSegAll(); });
    });
    port_.setDefaults({&command::indPol, &command::indSour, &command::indTrigDel, &command::trackTime,
                       &command::sectCoun, &command::sectTime, &command::measTrigDest, &command::measTrigDel,
                       &command::segLoopMode});
}

void Sequencer::measTrigDest(std::int32_t line) {
    port_.errors.require(line == 0 || std::has_single_bit(static_cast<std::uint32_t>(line)));
    port_.set(command::measTrigDest, valuesOf(line));
}

std::uint32_t Sequencer::seqTrig(std::int16_t steps, const std::int16_t* counts, const std::uint32_t* intervals,
                                 const std::uint32_t* patterns) {
    return triggerSequences.defineSeq(steps, counts, {intervals, patterns});
}

void Sequencer::seqTrig_Q(std::uint32_t sequence, std::int16_t* steps, std::int16_t* counts, std::uint32_t* intervals,
                          std::uint32_t* patterns) {
    triggerSequences.querySeq(sequence, steps, counts, {intervals, patterns});
}

void Sequencer::start(const Handles& sequences, bool isRepeated, const char* text) {
    currents_.requireReady(text);
    Words dspHandles;
    port_.errors.reporting(text, [&] {
        for (std::size_t i = 0; i < sequences.size(); ++i)
            append(dspHandles, sequences[i] == 0 ? kNoHandle : sets()[i]->set.queryDspHndl(sequences[i]));
    });
    port_.start(text,
                [=, this] { return port_.attempt(command::initImmSeq, valuesOf(isRepeated), dspHandles).status(); });
}

void Sequencer::initImmSeqFrun(Handles sequences) {
    mayRunFree_ = true;
    start(sequences, true, "initImmSeqFrun()");
}

void Sequencer::check(const FreeRun& run) {
    port_.checkRange(command::initFreeRun, valuesOf(run.interval));
    if (run.pattern & kBnc1Bit) port_.errors.require(isPulse(run.bnc1));
    if (run.pattern & kBnc2Bit) port_.errors.require(isPulse(run.bnc2));
    if (run.pattern & kWriteCurrentBit) currents_.chkWritCurrRange(run.writeCurrent);
    if (run.pattern & kSenseStimulusBit) currents_.chkSensStimRange(run.stimulusMode, run.stimulus);
}

void Sequencer::initFreeRunSensStim(const FreeRun& run) {
    port_.errors.reporting("initFreeRun()", [&] { check(run); });
    currents_.requireReady("initFreeRun()");
    if (run.pattern & kWriteCurrentBit) currents_.writCurrImm(run.writeCurrent);
    if (run.pattern & kSenseStimulusBit) currents_.sensStimImm(run.stimulusMode, run.stimulus);
    if (run.pattern & kHeadPositionBit) positioner_.headPosFineImm(run.headPosition);

    Words times;
    append(times, run.bnc1);
    append(times, run.bnc2);
    const auto held = port_.dsp.hold(); // an abort that finds the flag comes after the start
    mayRunFree_ = true;
    port_.run(command::initFreeRun, valuesOf(run.interval, run.pattern), times);
}

void Sequencer::aborFreeRun() {
    port_.trigger.abor();
    const auto held = port_.dsp.hold();
    port_.run(command::aborFreeRun);
    mayRunFree_ = false;
}

void Sequencer::aborOwn() {
    if (mayRunFree_)
        aborFreeRun();
    else
        port_.dsp.abortOwn();
}

void Sequencer::abor() {
    if (mayRunFree_)
        aborFreeRun();
    else
        port_.trigger.abor();
}

} // namespace modules::k7161
