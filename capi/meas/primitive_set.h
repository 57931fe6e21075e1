// The repertoire from which jobs build their sequences: primitives, the patterns that they write, and a few prepared
// segments. It is made in the core whenever the defaults are loaded. Jobs share it, so they add these objects to their
// own segments and sequences and never change them; what follows a setting is changed by that setting's rule.
#pragma once

#include "capi/meas/core_objects.h"
#include "capi/meas/patterns.h"
#include "capi/meas/settings/settings.h"

#include <array>

namespace capi {

class CMeasPrimitiveSet {
    using Kind = OptPatternKind;
    static constexpr std::int16_t kSelected = pattern::kSelected;

    Core& core_;

public:
    CMeasPrimitiveSet(Core&, const Settings&);
    ~CMeasPrimitiveSet();

    /// Puts the band moves at -2 to +2 half pitches of the core's data area.
    void dataArea() const;
    /// Adds the erasure of the band around the track to a segment.
    void addStandardPrimitives(std::uint32_t segment) const;
    /// A segment of nothing else.
    Segment createStandardEraseSegment() const;

    // Settings that live in the primitives.
    static Gate readGateOf(const Stability&);
    static Gate readGateOf(const Shnr&);
    void stabilityGates(const Stability&) const;
    void shnrGates(const Shnr&) const;
    void shnrWriteCurrent(double current) const;
    double shnrWriteCurrentQ() const;
    void burstFrequency(double frequency) const;
    void burstGate(const BurstGate&) const;
    void markPitch(double pitch) const;
    void markGates(const MarkGates&) const;
    void profileMarkGates(const MarkGates&) const;
    /// For a segment that writes the two neighbours of a triple track.
    static void squeeze(const Segment& neighbours, double position);

    OptionalPatterns patterns{core_};

    // Moves. `moveTrack` goes where its segment's track offset says; the fives lie across the band around the track.
    const Primitive moveTrack = moves().follows(parameter::kTrackOffset);
    const Primitive moveReadOffset = Primitive::moveToReadOffset(core_);
    const Primitive moveWriteOffset = Primitive::moveToWriteOffset(core_);
    const Primitive moveTrackModule7 = Primitive::move(core_, instrument::kNone).absolute(parameter::kTrackOffset, 0);
    const std::array<Primitive, 5> moveOffsetStandard{moves(), moves(), moves(), moves(), moves()};
    const std::array<Primitive, 5> moveOffset{moves(), moves(), moves(), moves(), moves()};

    // An ordinary step ends 0.4 ms before the index, but the read channel writes up to it. A full turn would run on
    // into the marks that may lie behind it.
    const Primitive eraseStandard = erases();
    const Primitive eraseFullTurn = erases().gated({gate::kFractions, 0, 1.001});
    const Primitive eraseNearFullTurn = erases().gated({gate::kFractions, 0, 0.9997});

    const Primitive write = writes(kSelected);
    const Primitive writeFullTurn = writes(kSelected).gated({gate::kFractions, 0, 1.001});
    const Primitive writeNearFullTurn = writes(kSelected).gated({gate::kFractions, 0, 0.9997});
    const Primitive writeGateA = writes(kSelected).gated({gate::kFractions, 0, 0.4});
    const Primitive writeGateB = writes(kSelected).gated({gate::kFractions, 0.4, 0.4});
    const Primitive writeGateC = writes(kSelected).gated({gate::kFractions, 0.6, 0.4});
    const Primitive writePattern0 = writes(pattern::kHighFrequency);
    const Primitive writePattern1 = writes(pattern::kLowFrequency);
    const Primitive writePattern2 = writes(pattern::kIsolatedPulse);
    const Primitive writePattern5 = writes(pattern::kNlts5th);
    const Primitive writePattern6 = writes(pattern::kOverwriteHf);
    const Primitive writePattern7 = writes(pattern::kOverwriteLf);
    const Primitive writePeriod1 = writes(patterns[Kind::period1]);
    const Primitive writePeriod3 = writes(patterns[Kind::period3]);
    const Primitive writePeriod15 = writes(patterns[Kind::period15]);
    const Primitive writeAbsolutePolarity = writes(patterns[Kind::absolutePolarity]);

    const Primitive readTaa = reads(option::kTaa);
    const Primitive readTaaPattern0 = reads(option::kTaa, pattern::kHighFrequency);
    const Primitive readTaaPattern1 = reads(option::kTaa, pattern::kLowFrequency);
    const Primitive readTaaPattern2 = reads(option::kTaa, pattern::kIsolatedPulse);
    const Primitive readAbsolutePolarity = reads(option::kTaa, patterns[Kind::absolutePolarity]);
    const Primitive readPw = reads(option::kPulseWidth);
    const Primitive readPwPattern2 = reads(option::kPulseWidth, pattern::kIsolatedPulse);
    const Primitive readBaseline = reads(option::kBaseline);
    const Primitive readBaselinePattern2 = reads(option::kBaseline, pattern::kIsolatedPulse);
    const Primitive readModule5Option7 = readsBy(instrument::kSpectrumAnalyser, option::kLevel);
    const Primitive readModule5Option13 = readsBy(instrument::kSpectrumAnalyser, option::kSpectrum);
    const Primitive readModule4Option8 = readsBy(instrument::kOscilloscope, option::kWaveform);
    const Primitive readModule10Option7 = readsBy(instrument::kOptionalAnalyser, option::kLevel);
    const Primitive readModule10Option13 = readsBy(instrument::kOptionalAnalyser, option::kSpectrum);

    // For sweeps of the write current: these take it from their segment, like the next groups their parameter.
    const Primitive writeParam2 = writes(kSelected).follows(parameter::kWriteCurrent);
    const Primitive writePattern5Param2 = writes(pattern::kNlts5th).follows(parameter::kWriteCurrent);
    const Primitive writePattern6Param2 = writes(pattern::kOverwriteHf).follows(parameter::kWriteCurrent);
    const Primitive writePattern7Param2 = writes(pattern::kOverwriteLf).follows(parameter::kWriteCurrent);
    const Primitive writePeriod15Param2 = writes(patterns[Kind::period15]).follows(parameter::kWriteCurrent);

    // For sweeps of the sense stimulus.
    const Primitive readTaaParams = reads(option::kTaa).followsStimulus();
    const Primitive readPwParams = reads(option::kPulseWidth).followsStimulus();
    const Primitive readModule5Option7Params = readsBy(instrument::kSpectrumAnalyser, option::kLevel).followsStimulus();

    // For sweeps of the bit rate.
    const Primitive eraseParam0 = erases().follows(parameter::kBitRate);
    const Primitive writeParam0 = writes(kSelected).follows(parameter::kBitRate);
    const Primitive writePattern5Param0 = writes(pattern::kNlts5th).follows(parameter::kBitRate);
    const Primitive writePattern6Param0 = writes(pattern::kOverwriteHf).follows(parameter::kBitRate);
    const Primitive writePattern7Param0 = writes(pattern::kOverwriteLf).follows(parameter::kBitRate);
    const Primitive writePeriod1Param0 = writes(patterns[Kind::period1]).follows(parameter::kBitRate);
    const Primitive writePeriod15Param0 = writes(patterns[Kind::period15]).follows(parameter::kBitRate);
    const Primitive writeRollOff = writes(patterns[Kind::rollOff]).follows(parameter::kBitRate);
    const Primitive readTaaParam0 = reads(option::kTaa).follows(parameter::kBitRate);
    const Primitive readTaaPeriod1 = reads(option::kTaa, patterns[Kind::period1]).follows(parameter::kBitRate);
    const Primitive readPwParam0 = reads(option::kPulseWidth).follows(parameter::kBitRate);
    const Primitive readModule5Option7Param0 =
        readsBy(instrument::kSpectrumAnalyser, option::kLevel).follows(parameter::kBitRate);
    const Primitive readModule10Option7Param0 =
        readsBy(instrument::kOptionalAnalyser, option::kLevel).follows(parameter::kBitRate);

    // For sweeps of the precompensation.
    const Primitive writePattern5Param4 = writes(pattern::kNlts5th).follows(parameter::kPrecompDelay1);
    const Primitive writePeriod15Param4 = writes(patterns[Kind::period15]).follows(parameter::kPrecompDelay1);

    // Stability, SHNR and burst.
    const Primitive writeReadStabilityTaa =
        writesAndReads(Kind::stability, instrument::kParametric, option::kTaa, Acts::inEachSector);
    const Primitive writeReadStabilityPw =
        writesAndReads(Kind::stability, instrument::kParametric, option::kPulseWidth, Acts::inEachSector);
    const Primitive writeReadStabilityModule5 =
        writesAndReads(Kind::stability, instrument::kSpectrumAnalyser, option::kLevel, Acts::once);
    const Primitive writeReadShnr =
        writesAndReads(Kind::shnr, instrument::kSpectrumAnalyser, option::kLevel, Acts::once).followsStimulus();
    const Primitive writeBurst =
        Primitive::write(core_, patterns[Kind::burst], instrument::kDataGenerator, Acts::inEachSector);

    // The marks of position control, and what is written behind them.
    const std::array<Primitive, 3> markMove{moves(), moves(), moves()};
    const std::array<Primitive, 4> markWrite{
        writes(patterns[Kind::positionControlMark]), writes(patterns[Kind::positionControlMark]),
        writes(patterns[Kind::positionControlMark]), writes(patterns[Kind::positionControlMark])};
    const Primitive markWriteDefault = writes(kSelected);
    const Primitive markErase = erases();
    const Primitive markRead = reads(option::kTaa, patterns[Kind::positionControlMark]).gated({gate::kDelayOnly, 0});
    const Primitive markReadDefault = reads(option::kTaa).gated({gate::kDelayOnly, 0});
    const std::array<Primitive, 2> profileMarkWrite{writes(kSelected), writes(kSelected)};
    const Primitive profileMarkWriteAdjacent = writes(patterns[Kind::tripleTrackAdjacent]);
    const Primitive profileMarkWriteLast = writes(kSelected);

    // The neighbours of triple tracks.
    const Primitive writeTripleTrackAdjacent = writes(patterns[Kind::tripleTrackAdjacent]);
    const std::array<Primitive, 3> writeSnrTripleTrackAdjacent{
        writes(patterns[Kind::snrTripleTrackAdjacent]).gated({gate::kFractions, 0.4, 0.6}),
        writes(patterns[Kind::snrTripleTrackAdjacent]).gated({gate::kFractions, 0.2, 0.2}),
        writes(patterns[Kind::snrTripleTrackAdjacent]).gated({gate::kFractions, 0.6, 0.2})};
    const Primitive writeSnrTripleTrackNsAdjacent = writes(patterns[Kind::snrTripleTrackNsAdjacent]);

    // The read channel. Option 0 is a read without results, 11 counts errors, 12 gives the channel quality.
    const Primitive bertWrite = Primitive::write(core_, kSelected, instrument::kReadChannel).followsRegisters();
    const Primitive bertReadOption0 = readsBy(instrument::kReadChannel, option::kBerWithoutResults);
    const Primitive bertReadOption11 = readsBy(instrument::kReadChannel, option::kBer).followsRegisters();
    const Primitive bertReadOption11B = readsBy(instrument::kReadChannel, option::kBer).followsRegisters();
    const Primitive bertReadOption12 = readsBy(instrument::kReadChannel, option::kChannelQuality);
    const Primitive bertReadOption12B = readsBy(instrument::kReadChannel, option::kChannelQuality).followsRegisters();

    // Prepared segments. The `Neighbours` write at plus and minus the squeeze position of their form; the jobs say
    // where the other writes of the triple tracks go.
    const Segment berCompensation{core_, 1, {moveReadOffset, bertReadOption0}};
    const Segment tripleTrackNeighbours{core_, 2, {moveTrack, writeTripleTrackAdjacent}};
    const Segment tripleTrackWrites{core_, 2, {moveTrack, write}};
    const Segment tripleTrackMarkedNeighbours{core_, 2, {moveTrack, profileMarkWriteAdjacent}};
    const Segment tripleTrackMarkedWrites{core_, 2, {moveTrack, profileMarkWriteLast}};
    const Segment snrTripleTrackNeighbours{
        core_, 2, {moveTrack, writeSnrTripleTrackAdjacent[1], writeSnrTripleTrackAdjacent[2]}};
    const Segment snrTripleTrackWriteB{core_, 1, {moveTrack, writeGateB}};
    const Segment snrTripleTrackWriteC{core_, 1, {moveTrack, writeGateC}};
    const Segment snrTripleTrackNsNeighbours{core_, 2, {moveTrack, writeSnrTripleTrackNsAdjacent}};
    const Segment snrTripleTrackNsWrites{core_, 2, {moveTrack, write}};

private:
    Primitive moves() const { return Primitive::move(core_); }
    Primitive erases() const { return Primitive::erase(core_); }
    Primitive writes(std::int16_t number) const { return Primitive::write(core_, number); }
    Primitive reads(std::int16_t measurement, std::int16_t number = kSelected) const {
        return Primitive::read(core_, number, instrument::kParametric, measurement);
    }
    Primitive readsBy(std::int16_t module, std::int16_t measurement) const {
        return Primitive::read(core_, kSelected, module, measurement);
    }
    Primitive writesAndReads(Kind kind, std::int16_t module, std::int16_t measurement, Acts acts) const {
        return Primitive::writeRead(core_, patterns[kind], module, measurement, acts);
    }
};

} // namespace capi
