#include "core/system/system_module.h"

#include <algorithm>
#include <functional>
#include <type_traits>
#include <utility>
#include <vector>

namespace core {

namespace {

using M = ModuleSet;

/// The points of lists of values without the repeats of the last one, which the modules make themselves. A point has
/// `width` entries in each list.
template <typename... Values>
int withoutRepeats(int points, int width, const Values*... lists) {
    const auto repeats = [&](const auto* list) {
        const auto* last = list + (points - 1) * width;
        return std::equal(last - width, last, last);
    };
    while (points > 1 && (repeats(lists) && ...))
        --points;
    return points;
}

/// Hands `use` the identifier of one kind of segment and the operations that set and delete it.
template <typename Use>
void withSegment(CTestSegmentId& id, ModuleSegTypeList kind, Use use) {
#define SEGMENT(kind, member, name)                                                                                    \
    case ModuleSegTypeList::kind:                                                                                      \
        return use(&id.member, &M::set##name, &M::del##name)
    switch (kind) {
        SEGMENT(triggerInterval, trig, SsIfSegTrigInt);
        SEGMENT(triggerPattern, trig, SsIfSegTrigPat);
        SEGMENT(bnc1, bnc1, SsIfSegBnc1);
        SEGMENT(bnc2, bnc2, SsIfSegBnc2);
        SEGMENT(headPosition, headPos, SsIfSegHeadPos);
        SEGMENT(writeCurrent, writCurr, SsIfSegWritCurr);
        SEGMENT(senseCurrent, sensCurr, SsIfSegSensCurr);
        SEGMENT(dataPattern, datGen, DatGenSegDatPat);
        SEGMENT(dataGeneratorBitRate, datGen, DatGenSegBitRate);
        SEGMENT(precompensation0, datGen, DatGenSegPrecVal0);
        SEGMENT(precompensation1, datGen, DatGenSegPrecVal1);
        SEGMENT(precompensation2, datGen, DatGenSegPrecVal2);
        SEGMENT(precompensation3, datGen, DatGenSegPrecVal3);
        SEGMENT(gateDelay, datGen, DatGenSegGateDel);
        SEGMENT(dataDelay, datGen, DatGenSegDataDel);
        SEGMENT(gateAperture, datGen, DatGenSegGateAper);
        SEGMENT(dataAperture, datGen, DatGenSegDataAper);
        SEGMENT(repetitionPeriod, param, ParamSegRepPer);
        SEGMENT(parametricBitRate, param, ParamSegBitRate);
        SEGMENT(measurement, param, ParamSegMeasPar);
        SEGMENT(range, param, ParamSegRang);
        SEGMENT(parametricTriggerDelay, param, ParamSegTrigDel);
        SEGMENT(parametricAperture, param, ParamSegAper);
        SEGMENT(readChannelOperation, bert, BertSegOper);
        SEGMENT(readChannelDataSegment, bert, BertSegDataSeg);
        SEGMENT(readChannelRegisters, bert, BertSegReadChanReg);
        SEGMENT(writeGateDelay, bert, BertSegExtWritGateDel);
        SEGMENT(writeGateAperture, bert, BertSegExtWritGateAper);
    default:
        return; // the instrument keeps no values
    }
#undef SEGMENT
}

/// A kind that takes values of another type is left alone.
template <typename... Arguments>
void setSegment(M* modules, CTestSegmentId* id, ModuleSegTypeList kind, Arguments... arguments) {
    withSegment(*id, kind, [&](auto* segment, auto set, auto) {
        if constexpr (std::is_invocable_v<decltype(set), M*, decltype(segment), Arguments...>)
            std::invoke(set, modules, segment, arguments...);
    });
}

} // namespace

void CSysModule::setSeg(CTestSegmentId* id, int points, const std::int16_t* values, ModuleSegTypeList kind) {
    setSegment(this, id, kind, withoutRepeats(points, 1, values), values);
}

void CSysModule::setSeg(CTestSegmentId* id, int points, const std::int32_t* values, ModuleSegTypeList kind) {
    setSegment(this, id, kind, withoutRepeats(points, 1, values), values);
}

void CSysModule::setSeg(CTestSegmentId* id, int points, const double* values, ModuleSegTypeList kind) {
    const int count = withoutRepeats(points, 1, values);
    if (kind == ModuleSegTypeList::senseCurrent)
        return setSsIfSegSensCurr(&id->sensCurr, count, values, path_.stimulusMode);
    setSegment(this, id, kind, count, values);
}

void CSysModule::setSeg(CTestSegmentId* id, int points, const double* delays, const double* widths,
                        ModuleSegTypeList kind) {
    setSegment(this, id, kind, withoutRepeats(points, 1, delays, widths), delays, widths);
}

void CSysModule::setSeg(CTestSegmentId* id, int registers, int points, const std::int32_t* addresses,
                        const std::int32_t* highBits, const std::int32_t* lowBits, const std::int32_t* values,
                        ModuleSegTypeList kind) {
    const int count = registers * withoutRepeats(points, registers, addresses, highBits, lowBits, values);
    setSegment(this, id, kind, static_cast<std::int16_t>(registers), count, addresses, highBits, lowBits, values);
}

void CSysModule::delSeg(CTestSegmentId* id, ModuleSegTypeList kind) {
    withSegment(*id, kind, [&](auto* segment, auto, auto remove) { std::invoke(remove, this, segment); });
}

void CSysModule::setSeq(CTestSequenceId* id, std::int16_t count, const std::int16_t* steps,
                        const CTestSegmentId* const* segments, ModuleSeqTypeList kind) {
    // Calls a module's operation with one list of the segments' driver handles for each of the values.
    const auto program = [&](auto operation, auto module, auto... values) {
        [[maybe_unused]] const auto handles = [&](auto value) {
            std::vector<std::uint32_t> list;
            for (int i = 0; i < count; ++i)
                list.push_back((segments[i]->*module.*value).driverId);
            return list;
        };
        std::invoke(operation, this, &(*id)[kind], count, steps, handles(values).data()...);
    };
    using Id = CTestSegmentId;
    using Write = CDatGenSegId;
    using Measure = CParamSegId;
    using Read = CBertSegId;
    switch (kind) {
    case ModuleSeqTypeList::trigger:
        return program(&M::setSsIfSeqTrig, &Id::trig, &CTrigSegId::trigInt, &CTrigSegId::trigPat);
    case ModuleSeqTypeList::bnc1:
        return program(&M::setSsIfSeqBnc1, &Id::bnc1, &CBncSegId::bnc);
    case ModuleSeqTypeList::bnc2:
        return program(&M::setSsIfSeqBnc2, &Id::bnc2, &CBncSegId::bnc);
    case ModuleSeqTypeList::headPosition:
        return program(&M::setSsIfSeqHeadPos, &Id::headPos, &CHeadPosSegId::headPos);
    case ModuleSeqTypeList::writeCurrent:
        return program(&M::setSsIfSeqWritCurr, &Id::writCurr, &CWritCurrSegId::writCurr);
    case ModuleSeqTypeList::senseCurrent:
        return program(&M::setSsIfSeqSensCurr, &Id::sensCurr, &CSensCurrSegId::sensCurr);
    case ModuleSeqTypeList::dataGenerator:
        return program(&M::setDatGenSeq, &Id::datGen, &Write::bitRate, &Write::datPat, &Write::gateAper,
                       &Write::dataAper, &Write::precVal0, &Write::precVal1, &Write::precVal2, &Write::precVal3,
                       &Write::gateDel, &Write::dataDel);
    case ModuleSeqTypeList::parametric:
        return program(&M::setParamSeq, &Id::param, &Measure::measPar, &Measure::bitRate, &Measure::repPer,
                       &Measure::aper, &Measure::trigDel, &Measure::range);
    case ModuleSeqTypeList::readChannel:
        return program(&M::setBertSeq, &Id::bert, &Read::oper, &Read::dataSeg, &Read::regs, &Read::extWritGateDel,
                       &Read::extWritGateAper);
    case ModuleSeqTypeList::oscilloscope:
        return setDsoSeq(&(*id)[kind], count, steps);
    case ModuleSeqTypeList::spectrumAnalyser:
        return setSaSeq(&(*id)[kind], count, steps);
    case ModuleSeqTypeList::dualCounter:
        return setDualCounSeq(&(*id)[kind], count, steps);
    case ModuleSeqTypeList::optSpectrumAnalyser:
        return setOptSaSeq(&(*id)[kind], count, steps);
    }
}

void CSysModule::delSeq(CTestSequenceId* id, ModuleSeqTypeList kind) {
    const std::pair<ModuleSeqTypeList, void (M::*)(CTestSeqId*)> rows[] = {
        {ModuleSeqTypeList::trigger, &M::delSsIfSeqTrig},
        {ModuleSeqTypeList::bnc1, &M::delSsIfSeqBnc1},
        {ModuleSeqTypeList::bnc2, &M::delSsIfSeqBnc2},
        {ModuleSeqTypeList::headPosition, &M::delSsIfSeqHeadPos},
        {ModuleSeqTypeList::writeCurrent, &M::delSsIfSeqWritCurr},
        {ModuleSeqTypeList::senseCurrent, &M::delSsIfSeqSensCurr},
        {ModuleSeqTypeList::dataGenerator, &M::delDatGenSeq},
        {ModuleSeqTypeList::parametric, &M::delParamSeq},
        {ModuleSeqTypeList::readChannel, &M::delBertSeq},
    };
    for (auto [rowKind, remove] : rows)
        if (rowKind == kind) std::invoke(remove, this, &(*id)[kind]);
}

std::uint32_t CSysModule::defBertChanOptHndl(BertOptCategType category, const CTestSegmentId* segment) {
    return CBertModule::defBertChanOptHndl(category, &segment->bert);
}

} // namespace core
