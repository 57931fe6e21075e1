#include "capi/meas/jobs/sweeps/sweep.h"

#include "capi/meas/evaluation/curve.h"

#include <algorithm>
#include <cassert>
#include <initializer_list>
#include <optional>
#include <span>
#include <utility>

namespace capi {

using Set = CMeasPrimitiveSet;

/// What is swept, and the primitives that take it from their segment. The others keep to the session's value.
struct SweepKind {
    using Step = const Primitive Set::*;

    MeasJobType type;
    std::int16_t parameter; // kSenseCurrent stands for the stimulus in any of its units
    std::initializer_list<std::int16_t> functions;

    Step erase = &Set::eraseStandard;
    Step write = &Set::write;
    Step overwritten = &Set::writePattern7, overwriting = &Set::writePattern6;
    Step shifted = &Set::writePattern5, unshifted = &Set::writePeriod15;
    Step taa = &Set::readTaa, pulseWidth = &Set::readPw, level = &Set::readModule5Option7;
    const Analyser* analyser = &kAnalyser;

    /// It writes a transition in each bit.
    bool rollsOff() const { return write == &Set::writeRollOff; }
};

namespace {

using namespace meas_func;

constexpr std::int16_t kMostPoints = 101;
constexpr double kLowestRollOffRate = 4e6;
constexpr Range kPrecompensations{-1.9e-9, 1.9e-9};

// clang-format off
const SweepKind kKinds[] = {
    {.type = MeasJobType::writeCurrentSweep, .parameter = parameter::kWriteCurrent,
     .functions = {kTaa, kPulseWidth, kOverwrite, kNlts, kNarrowBand},
     .write = &Set::writeParam2,
     .overwritten = &Set::writePattern7Param2, .overwriting = &Set::writePattern6Param2,
     .shifted = &Set::writePattern5Param2, .unshifted = &Set::writePeriod15Param2},

    {.type = MeasJobType::senseStimulusSweep, .parameter = parameter::kSenseCurrent,
     .functions = {kTaa, kPulseWidth, kOverwrite, kNlts, kNarrowBand},
     .taa = &Set::readTaaParams, .pulseWidth = &Set::readPwParams, .level = &Set::readModule5Option7Params},

    {.type = MeasJobType::channelBitRateSweep, .parameter = parameter::kBitRate,
     .functions = {kTaa, kPulseWidth, kOverwrite, kNlts, kNarrowBand},
     .erase = &Set::eraseParam0, .write = &Set::writeParam0,
     .overwritten = &Set::writePattern7Param0, .overwriting = &Set::writePattern6Param0,
     .shifted = &Set::writePattern5Param0, .unshifted = &Set::writePeriod15Param0,
     .taa = &Set::readTaaParam0, .pulseWidth = &Set::readPwParam0, .level = &Set::readModule5Option7Param0},

    {.type = MeasJobType::channelBitRateSweepOptSa, .parameter = parameter::kBitRate,
     .functions = {kNarrowBand},
     .erase = &Set::eraseParam0, .write = &Set::writeParam0,
     .level = &Set::readModule10Option7Param0, .analyser = &kSecondAnalyser},

    {.type = MeasJobType::rollOff, .parameter = parameter::kBitRate,
     .functions = {kTaa, kNarrowBand},
     .write = &Set::writeRollOff,
     .taa = &Set::readTaaPeriod1, .level = &Set::readModule5Option7Param0},

    {.type = MeasJobType::rollOffOptSa, .parameter = parameter::kBitRate,
     .functions = {kNarrowBand},
     .write = &Set::writeRollOff,
     .level = &Set::readModule10Option7Param0, .analyser = &kSecondAnalyser},

    {.type = MeasJobType::precompSweep, .parameter = parameter::kPrecompDelay1,
     .functions = {kNlts},
     .shifted = &Set::writePattern5Param4, .unshifted = &Set::writePeriod15Param4},
};
// clang-format on

const SweepKind& kindOf(MeasJobType type, std::int16_t measFunc) {
    const SweepKind* kind = std::ranges::find(kKinds, type, &SweepKind::type);
    assert(kind != std::end(kKinds));
    kJobSource.require(std::ranges::count(kind->functions, measFunc) > 0);
    return *kind;
}

Range limitsOf(const SweepKind& kind, Core& core, const StimulusUnit& stimulus) {
    if (kind.parameter == parameter::kWriteCurrent) return rangeOf(core, &Core::writeCurrentRangeQ);
    if (kind.parameter == parameter::kSenseCurrent) return stimulus.range();
    if (kind.parameter == parameter::kPrecompDelay1) return kPrecompensations;
    const Range rates = rangeOf(core, &Core::channelBitRateRangeQ);
    return {kind.rollsOff() ? kLowestRollOffRate : rates.min, rates.max};
}

bool readsLevels(std::int16_t measFunc) { return measFunc != kTaa && measFunc != kPulseWidth; }

void append(Readings& all, const Readings& more) {
    all.values.insert(all.values.end(), more.values.begin(), more.values.end());
    all.valuesPerPoint = more.valuesPerPoint;
    all.status = graverOf(all.status, more.status);
}

} // namespace

CSweepSeq::CSweepSeq(CTkr7300MeasBase& meas, MeasJobType type, std::int16_t measFunc, std::int16_t points,
                     const double* list)
    : CMeasSeq(meas, type), kind_(kindOf(type, measFunc)), measFunc_(measFunc), stimulus_(meas.core),
      list_(checkedList(points, kMostPoints, "points", list, limitsOf(kind_, meas.core, stimulus_), "sweep list[]")),
      segment_(meas.core, runsPointByPoint() ? 1 : points) {
    addPoint();
    segment_.list(sweptParameter(), std::span(list_).first(segment_.loops()));
    const std::uint32_t segment = sequence.add(segment_);
    for (ReadAddress& read : reads_)
        read.segment = segment;
    sequence.setup();
}

// The analyser is tuned for a whole run, so it can't follow a list of bit rates; and a long list of overwrites has more
// steps than the head interface takes in a segment.
bool CSweepSeq::runsPointByPoint() const {
    return measFunc_ == kOverwrite || (kind_.parameter == parameter::kBitRate && readsLevels(measFunc_));
}

std::int16_t CSweepSeq::sweptParameter() const {
    return kind_.parameter == parameter::kSenseCurrent ? stimulus_.parameter() : kind_.parameter;
}

void CSweepSeq::addPoint() {
    const Set& set = meas.primitives();
    const auto writeAndRead = [&](bool erasing, SweepKind::Step write, SweepKind::Step read) {
        segment_.add(set.moveWriteOffset);
        if (erasing) segment_.add(set.*kind_.erase);
        segment_.add(set.*write);
        segment_.add(set.moveReadOffset);
        reads_.push_back({.read = segment_.add(set.*read)});
    };
    switch (measFunc_) {
    case kTaa:
        return writeAndRead(true, kind_.write, kind_.taa);
    case kPulseWidth:
        return writeAndRead(true, kind_.write, kind_.pulseWidth);
    case kNarrowBand:
        return writeAndRead(true, kind_.write, kind_.level);
    case kOverwrite:
        sideErasures_.emplace(meas, segment_, set.*kind_.erase);
        writeAndRead(false, kind_.overwritten, kind_.level);
        return writeAndRead(false, kind_.overwriting, kind_.level);
    case kNlts:
        writeAndRead(true, kind_.shifted, kind_.level);
        return writeAndRead(true, kind_.unshifted, kind_.level);
    }
}

double CSweepSeq::frequencyAt(double bitRate) const {
    if (measFunc_ == kOverwrite) return overwriteFrequency(meas.core, bitRate);
    if (measFunc_ == kNlts) return nltsFrequency(bitRate);
    if (kind_.rollsOff()) return bitRate / 2;
    const bool fixed = kind_.analyser == &kAnalyser && meas.settings.narrowBandFrequencyMode != 0;
    return fixed ? meas.settings.narrowBandFrequency : patternFrequency(meas.core, kNarrowBandPattern, bitRate);
}

void CSweepSeq::measure(double bitRate, std::vector<Readings>& results) const {
    if (readsLevels(measFunc_)) kind_.analyser->tune(meas, sequence, frequencyAt(bitRate));
    meas.runner.runSequence(sequence.handle());
    for (std::size_t i = 0; i < reads_.size(); ++i)
        append(results[i], sequence.results(reads_[i]));
}

void CSweepSeq::run() {
    results_.reset();
    if (kind_.parameter == parameter::kSenseCurrent) stimulus_.requireUnchanged();
    if (sideErasures_) sideErasures_->place(meas);
    std::vector<Readings> results(reads_.size());
    const double sessionRate = answer(meas.core, &Core::channelBitRateQ);
    if (runsPointByPoint()) {
        for (const double& value : list_) {
            segment_.list(sweptParameter(), {&value, 1});
            measure(kind_.parameter == parameter::kBitRate ? value : sessionRate, results);
        }
    } else {
        measure(sessionRate, results);
    }
    results_ = std::move(results);
}

Series CSweepSeq::series(std::int16_t dataType) const {
    requireWithin(dataTypesOf(measFunc_), dataType, "", kJobSource);
    const std::vector<Readings>& reads = completed(results_);
    return reads.size() == 1 ? seriesOf(dataType, reads[0]) : seriesOf(dataType, reads[0], reads[1]);
}

std::int32_t CSweepSeq::d50Q(std::int16_t dataType, double* bitRate) const {
    const Series amplitudes = series(dataType);
    const Curve curve(list_, amplitudes.values);
    const std::optional<double> half = curve.fallsTo(curve.peak().y / 2, Side::right);
    if (!half) kJobSource.raise(tkr7300_ERROR_D50_NOT_FOUND);
    *bitRate = *half;
    return amplitudes.status;
}

} // namespace capi
