// Head interface: its six sequences, their segments, and the free run.
#include "core/module/head_interface.h"

#include "core/module/segment.h"
#include "core/module/sequence.h"
#include "core/module/two_families.h"

namespace core {

namespace {

constexpr auto& older = ssifFunctionSlots;
constexpr auto& newer = ssifK7161BFunctionSlots;

/// The newer driver could add each position to a base segment; the core uses none.
auto positionFunctions(const ModuleDriver& driver) {
    auto withoutBase = [&](const auto& olderFunction, const auto& newerFunction) {
        return [&olderFunction, &newerFunction, isOlder = driver.isOlder()](
                   std::uint32_t session, auto segment, std::int16_t count, const double* positions) {
            return isOlder ? olderFunction(session, segment, count, positions)
                           : newerFunction(session, segment, count, positions, nullptr);
        };
    };
    return SegmentFunctions{withoutBase(older.seqSegHeadPosFine, newer.seqSegHeadPosFine),
                            withoutBase(older.seqSegHeadPosFineRedef, newer.seqSegHeadPosFineRedef),
                            driver.choose(older.seqSegHeadPosFineDel, newer.seqSegHeadPosFineDel)};
}

auto stimulusFunctions(const ModuleDriver& driver, std::int16_t mode) {
    auto functions =
        driver.isOlder() ? SEGMENT_FUNCTIONS(older, seqSegSensStim) : SEGMENT_FUNCTIONS(newer, seqSegSensStim);
    return SegmentFunctions{withForm(functions.define, mode), withForm(functions.redefine, mode), functions.remove};
}

} // namespace

void CSsIfModule::setSsIfSegLoopMode(std::uint16_t mode) { driver_.call(IF_NEWER(segLoopMode))(mode); }

// The driver's functions for a kind of segment, and where its handles are kept.
#define SEGMENT(functions, member, kind) Segment(driver_, BOTH_SEGMENTS(functions, functions), id->member, shared_.kind)

void CSsIfModule::setSsIfSegTrigInt(CTrigSegId* id, int count, const std::int32_t* intervals) {
    SEGMENT(seqSegTrigInt, trigInt, trigInt).set(count, intervals);
}
void CSsIfModule::setSsIfSegTrigPat(CTrigSegId* id, int count, const std::int16_t* patterns) {
    SEGMENT(seqSegTrigPat, trigPat, trigPat).set(count, patterns);
}
void CSsIfModule::setSsIfSegWritCurr(CWritCurrSegId* id, int count, const double* currents) {
    SEGMENT(seqSegWritCurr, writCurr, writCurr).set(count, currents);
}
void CSsIfModule::setSsIfSegBnc1(CBncSegId* id, int count, const double* delays, const double* widths) {
    SEGMENT(seqSegTrigBNC1, bnc, bnc1).set(count, delays, widths);
}
void CSsIfModule::setSsIfSegBnc2(CBncSegId* id, int count, const double* delays, const double* widths) {
    SEGMENT(seqSegTrigBNC2, bnc, bnc2).set(count, delays, widths);
}
void CSsIfModule::setSsIfSegHeadPos(CHeadPosSegId* id, int count, const double* positions) {
    Segment(driver_, positionFunctions(driver_), id->headPos, shared_.headPos).set(count, positions);
}

void CSsIfModule::setSsIfSegSensCurr(CSensCurrSegId* id, int count, const double* values, std::int16_t mode) {
    if (!driver_.present()) return;
    id->sensCurr.updateForm(sensStimModeTo35(mode));
    Segment(driver_, stimulusFunctions(driver_, mode), id->sensCurr, shared_.sensStim[mode], shared_.sensStim)
        .set(count, values);
}

void CSsIfModule::delSsIfSegTrigInt(CTrigSegId* id) { SEGMENT(seqSegTrigInt, trigInt, trigInt).remove(); }
void CSsIfModule::delSsIfSegTrigPat(CTrigSegId* id) { SEGMENT(seqSegTrigPat, trigPat, trigPat).remove(); }
void CSsIfModule::delSsIfSegWritCurr(CWritCurrSegId* id) { SEGMENT(seqSegWritCurr, writCurr, writCurr).remove(); }
void CSsIfModule::delSsIfSegBnc1(CBncSegId* id) { SEGMENT(seqSegTrigBNC1, bnc, bnc1).remove(); }
void CSsIfModule::delSsIfSegBnc2(CBncSegId* id) { SEGMENT(seqSegTrigBNC2, bnc, bnc2).remove(); }
void CSsIfModule::delSsIfSegHeadPos(CHeadPosSegId* id) {
    Segment(driver_, positionFunctions(driver_), id->headPos, shared_.headPos).remove();
}
void CSsIfModule::delSsIfSegSensCurr(CSensCurrSegId* id) {
    Segment(driver_, stimulusFunctions(driver_, 0), id->sensCurr, shared_.sensStim[0], shared_.sensStim).remove();
}

void CSsIfModule::setSsIfSeqTrig(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                                 const std::uint32_t* intervals, const std::uint32_t* patterns) {
    Sequence(driver_, sequence).define(BOTH(seqTrig), steps, points, intervals, patterns);
}
void CSsIfModule::setSsIfSeqHeadPos(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                                    const std::uint32_t* segments) {
    Sequence(driver_, sequence).define(BOTH(seqHeadPos), steps, points, segments);
}
void CSsIfModule::setSsIfSeqWritCurr(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                                     const std::uint32_t* segments) {
    Sequence(driver_, sequence).define(BOTH(seqWritCurr), steps, points, segments);
}
void CSsIfModule::setSsIfSeqSensCurr(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                                     const std::uint32_t* segments) {
    Sequence(driver_, sequence).define(BOTH(seqSensStim), steps, points, segments);
}
void CSsIfModule::setSsIfSeqBnc1(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                                 const std::uint32_t* segments) {
    Sequence(driver_, sequence).define(BOTH(seqTrigBNC1), steps, points, segments);
}
void CSsIfModule::setSsIfSeqBnc2(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                                 const std::uint32_t* segments) {
    Sequence(driver_, sequence).define(BOTH(seqTrigBNC2), steps, points, segments);
}

void CSsIfModule::delSsIfSeqTrig(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqTrigDel)); }
void CSsIfModule::delSsIfSeqHeadPos(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqHeadPosDel)); }
void CSsIfModule::delSsIfSeqWritCurr(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqWritCurrDel)); }
void CSsIfModule::delSsIfSeqSensCurr(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqSensStimDel)); }
void CSsIfModule::delSsIfSeqBnc1(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqTrigBNC1Del)); }
void CSsIfModule::delSsIfSeqBnc2(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqTrigBNC2Del)); }

void CSsIfModule::ssIfInitImm(const CTestSeqId* trigger, const CTestSeqId* writCurr, const CTestSeqId* sensStim,
                              const CTestSeqId* headPos, const CTestSeqId* bnc1, const CTestSeqId* bnc2) {
    if (!driver_.present() || trigger->pointCount <= 0) return;
    freeRun_ = trigger->spectrum != 0;
    auto start = driver_.call(freeRun_ ? BOTH(initImmSeqFrun) : BOTH(initImmSeq));
    if (driver_.isOlder())
        start(trigger->driverId, writCurr->driverId, sensStim->driverId, headPos->driverId, bnc1->driverId,
              bnc2->driverId);
    else
        start(trigger->driverId, bnc1->driverId, bnc2->driverId, headPos->driverId, writCurr->driverId,
              sensStim->driverId);
}

void CSsIfModule::ssIfWai(const CTestSeqId* trigger) {
    if (trigger->pointCount > 0) driver_.call(BOTH(wai))();
}

void CSsIfModule::ssIfAbor() { driver_.call(BOTH(abor))(); }

void CSsIfModule::ssIfInitFrun(std::int16_t selector, std::int16_t enable, double bnc1Delay, double bnc1Width,
                               double bnc2Delay, double bnc2Width, double writeCurrent, std::int16_t mode,
                               double stimulus, double position) {
    if (!driver_.present()) return;
    driver_.call(BOTH(initFreeRunSensStim))(selector, enable, bnc1Delay, bnc1Width, bnc2Delay, bnc2Width, writeCurrent,
                                            sensStimModeTo35(mode), stimulus, position);
    freeRun_ = true;
}

void CSsIfModule::ssIfAborFrun() {
    if (!freeRun_) return;
    driver_.call(BOTH(aborFreeRun))();
    freeRun_ = false;
}

} // namespace core
