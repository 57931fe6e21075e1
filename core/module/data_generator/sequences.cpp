// Data generator: its sequence and the segments of it.
#include "core/module/data_generator.h"

#include "core/errors/recovery.h"
#include "core/module/segment.h"
#include "core/module/sequence.h"
#include "core/module/two_families.h"

namespace core {

namespace {

constexpr auto& older = dgenFunctionSlots;
constexpr auto& newer = dgenK7163CFunctionSlots;

} // namespace

void CDatGenModule::setDatGenSegLoopMode(std::uint16_t mode) { driver_.call(IF_NEWER(segLoopMode))(mode); }

// The driver's functions for a kind of segment, and where its handles are kept.
#define SEGMENT(kind, olderName, newerName)                                                                            \
    Segment(driver_, BOTH_SEGMENTS(olderName, newerName), id->kind, shared_.kind)
#define NEWER_SEGMENT(kind, name) Segment(driver_, SEGMENT_FUNCTIONS(newer, name), id->kind, shared_.kind)
#define PREC_SEGMENT(kind) Segment(driver_, SEGMENT_FUNCTIONS(older, seqSegPrecVal), id->kind, shared_.precVal)

void CDatGenModule::setDatGenSegDatPat(CDatGenSegId* id, int count, const std::int16_t* patterns) {
    if (!driver_.present()) return;
    if (count >= 1) {
        id->datPat.setInvalid(); // the same number may name another pattern by now
        return SEGMENT(datPat, seqSegDataSeg, seqSegDataSeg).set(count, patterns);
    }
    // The module has no default pattern, so the default segment needs one made for it.
    if (shared_.datPat == 0) setDatGenPatRep(1, &shared_.pattern);
    Segment segment(driver_, BOTH_SEGMENTS(seqSegDataSeg, seqSegDataSeg), id->datPat, shared_.datPat, {},
                    "seqSegDataSeg");
    auto freeUnusedPattern = [this] {
        if (shared_.datPat == 0) freeDatGenPat(&shared_.pattern);
    };
    undoingOnFailure([&] { segment.setDefault(shared_.pattern); }, freeUnusedPattern);
}

void CDatGenModule::setDatGenSegBitRate(CDatGenSegId* id, int count, const double* rates) {
    SEGMENT(bitRate, seqSegChanBitRate, seqSegChanBitRate).set(count, rates);
}
void CDatGenModule::setDatGenSegGateDel(CDatGenSegId* id, int count, const double* delays) {
    SEGMENT(gateDel, seqSegTrigDel, seqSegGateDel).set(count, delays);
}
void CDatGenModule::setDatGenSegGateAper(CDatGenSegId* id, int count, const double* apertures) {
    SEGMENT(gateAper, seqSegAper, seqSegGateAper).set(count, apertures);
}
void CDatGenModule::setDatGenSegDataDel(CDatGenSegId* id, int count, const double* delays) {
    if (!driver_.isOlder()) NEWER_SEGMENT(dataDel, seqSegDataDel).set(count, delays);
}
void CDatGenModule::setDatGenSegDataAper(CDatGenSegId* id, int count, const double* apertures) {
    if (!driver_.isOlder()) NEWER_SEGMENT(dataAper, seqSegDataAper).set(count, apertures);
}
void CDatGenModule::setDatGenSegPrecVal0(CDatGenSegId* id, int count, const double* values) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal0).set(count, values);
}
void CDatGenModule::setDatGenSegPrecVal1(CDatGenSegId* id, int count, const double* values) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal1).set(count, values);
}
void CDatGenModule::setDatGenSegPrecVal2(CDatGenSegId* id, int count, const double* values) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal2).set(count, values);
}
void CDatGenModule::setDatGenSegPrecVal3(CDatGenSegId* id, int count, const double* values) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal3).set(count, values);
}

void CDatGenModule::delDatGenSegDatPat(CDatGenSegId* id) { SEGMENT(datPat, seqSegDataSeg, seqSegDataSeg).remove(); }
void CDatGenModule::delDatGenSegBitRate(CDatGenSegId* id) {
    SEGMENT(bitRate, seqSegChanBitRate, seqSegChanBitRate).remove();
}
void CDatGenModule::delDatGenSegGateDel(CDatGenSegId* id) { SEGMENT(gateDel, seqSegTrigDel, seqSegGateDel).remove(); }
void CDatGenModule::delDatGenSegGateAper(CDatGenSegId* id) { SEGMENT(gateAper, seqSegAper, seqSegGateAper).remove(); }
void CDatGenModule::delDatGenSegDataDel(CDatGenSegId* id) {
    if (!driver_.isOlder()) NEWER_SEGMENT(dataDel, seqSegDataDel).remove();
}
void CDatGenModule::delDatGenSegDataAper(CDatGenSegId* id) {
    if (!driver_.isOlder()) NEWER_SEGMENT(dataAper, seqSegDataAper).remove();
}
void CDatGenModule::delDatGenSegPrecVal0(CDatGenSegId* id) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal0).remove();
}
void CDatGenModule::delDatGenSegPrecVal1(CDatGenSegId* id) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal1).remove();
}
void CDatGenModule::delDatGenSegPrecVal2(CDatGenSegId* id) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal2).remove();
}
void CDatGenModule::delDatGenSegPrecVal3(CDatGenSegId* id) {
    if (driver_.isOlder()) PREC_SEGMENT(precVal3).remove();
}

void CDatGenModule::setDatGenSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                                 const std::uint32_t* bitRate, const std::uint32_t* datPat,
                                 const std::uint32_t* gateAper, const std::uint32_t* dataAper,
                                 const std::uint32_t* prec0, const std::uint32_t* prec1, const std::uint32_t* prec2,
                                 const std::uint32_t* prec3, const std::uint32_t* gateDel,
                                 const std::uint32_t* dataDel) {
    Sequence hardware(driver_, sequence);
    if (driver_.isOlder())
        hardware.defineIfUsed(older.seq, steps, points, bitRate, datPat, gateAper, prec0, prec1, prec2, prec3, gateDel);
    else
        hardware.defineIfUsed(newer.seq, steps, points, bitRate, datPat, gateDel, gateAper, dataDel, dataAper);
}

void CDatGenModule::delDatGenSeq(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqDel)); }

void CDatGenModule::datGenInitImm(const CTestSeqId* sequence) {
    if (sequence->pointCount <= 0) return;
    const auto& olderStart = sequence->spectrum ? older.initImmSeqFrun : older.initImmSeq;
    driver_.call(driver_.choose(olderStart, newer.initImmSeq))(sequence->driverId);
}

void CDatGenModule::datGenWai(const CTestSeqId* sequence) {
    if (sequence->pointCount > 0 && !sequence->spectrum) datGenWai();
}

void CDatGenModule::datGenAbor() { driver_.call(BOTH(abor))(); }

} // namespace core
