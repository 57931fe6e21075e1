// Read channel: its sequence and the segments of it.
#include "core/module/read_channel.h"

#include "core/module/read_channel/words.h"
#include "core/module/segment.h"
#include "core/module/sequence.h"
#include "core/module/two_families.h"

namespace core {

namespace {

constexpr auto& older = bertFunctionSlots;
constexpr auto& newer = bertK7167CFunctionSlots;

auto registerFunctions(const ModuleDriver& driver, std::int16_t registers) {
    auto either = [&](const auto& olderFunction, const auto& newerFunction) {
        return [=, &olderFunction, &newerFunction, isOlder = driver.isOlder()](
                   std::uint32_t session, auto segment, std::int16_t count, const auto*... lists) {
            return isOlder ? olderFunction(session, segment, registers, count,
                                           narrowed<std::int16_t>(lists, count).data()...)
                           : newerFunction(session, segment, registers, count, lists...);
        };
    };
    return SegmentFunctions{either(older.seqSegReadChanMultReg, newer.seqSegReadChanReg),
                            either(older.seqSegReadChanMultRegRedef, newer.seqSegReadChanRegRedef),
                            driver.choose(older.seqSegReadChanMultRegDel, newer.seqSegReadChanRegDel)};
}

} // namespace

std::int16_t CBertModule::qryBertOperType(BertOperType operation) const {
    auto code = static_cast<std::int32_t>(operation);
    return static_cast<std::int16_t>(code == 1 || code == 3 || code == 4 ? code : 2);
}

// The driver's functions for a kind of segment, and where its handles are kept.
#define SEGMENT(kind, name) Segment(driver_, BOTH_SEGMENTS(name, name), id->kind, shared_.kind)
#define NEWER_SEGMENT(kind, name) Segment(driver_, SEGMENT_FUNCTIONS(newer, name), id->kind, shared_.kind)

void CBertModule::setBertSegOper(CBertSegId* id, int count, const std::int16_t* operations) {
    SEGMENT(oper, seqSegOper).setAndKeep(count, operations);
}

void CBertModule::setBertSegDataSeg(CBertSegId* id, int count, const std::int16_t* patterns) {
    id->dataSeg.setInvalid(); // the same number may name another pattern by now
    SEGMENT(dataSeg, seqSegDataSeg).set(count, patterns);
}

void CBertModule::setBertSegReadChanReg(CBertSegId* id, std::int16_t registers, int count,
                                        const std::int32_t* addresses, const std::int32_t* upperBits,
                                        const std::int32_t* lowerBits, const std::int32_t* values) {
    if (count < 1) registers = 1;
    id->regs.updateForm(registers);
    Segment(driver_, registerFunctions(driver_, registers), id->regs, shared_.regs)
        .setAndKeep(count, addresses, upperBits, lowerBits, values);
}

void CBertModule::setBertSegExtWritGateDel(CBertSegId* id, int count, const double* delays) {
    if (!driver_.isOlder()) NEWER_SEGMENT(extWritGateDel, seqSegExtWritGateDel).setAndKeep(count, delays);
}
void CBertModule::setBertSegExtWritGateAper(CBertSegId* id, int count, const double* apertures) {
    if (!driver_.isOlder()) NEWER_SEGMENT(extWritGateAper, seqSegExtWritGateAper).setAndKeep(count, apertures);
}

void CBertModule::delBertSegOper(CBertSegId* id) { SEGMENT(oper, seqSegOper).remove(); }
void CBertModule::delBertSegDataSeg(CBertSegId* id) { SEGMENT(dataSeg, seqSegDataSeg).remove(); }
void CBertModule::delBertSegReadChanReg(CBertSegId* id) {
    Segment(driver_, registerFunctions(driver_, 1), id->regs, shared_.regs).remove();
}
void CBertModule::delBertSegExtWritGateDel(CBertSegId* id) {
    if (!driver_.isOlder()) NEWER_SEGMENT(extWritGateDel, seqSegExtWritGateDel).remove();
}
void CBertModule::delBertSegExtWritGateAper(CBertSegId* id) {
    if (!driver_.isOlder()) NEWER_SEGMENT(extWritGateAper, seqSegExtWritGateAper).remove();
}

void CBertModule::setBertSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                             const std::uint32_t* oper, const std::uint32_t* dataSeg, const std::uint32_t* regs,
                             const std::uint32_t* extWritGateDel, const std::uint32_t* extWritGateAper) {
    Sequence hardware(driver_, sequence);
    if (driver_.isOlder())
        hardware.defineIfUsed(older.seq, steps, points, oper, dataSeg, regs);
    else
        hardware.defineIfUsed(newer.seq, steps, points, oper, dataSeg, regs, extWritGateDel, extWritGateAper);
}

void CBertModule::delBertSeq(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(BOTH(seqDel)); }

void CBertModule::bertInitImm(const CTestSeqId* sequence) {
    if (sequence->pointCount > 0) driver_.call(BOTH(initImmSeq))(sequence->driverId);
}

void CBertModule::bertWai(const CTestSeqId* sequence) {
    if (sequence->pointCount > 0) driver_.call(BOTH(wai))();
}

void CBertModule::bertAbor() { driver_.call(BOTH(abor))(); }

} // namespace core
