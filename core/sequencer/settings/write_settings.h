// What drives the head: the channel bit rate, write and erase current, and the stimulus of the read element with its
// polarity. Their limits are the head amplifier's, and follow it when it is changed.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class WriteSettings {
public:
    explicit WriteSettings(SequencerContext& context) : context_(context), system_(context.system) {}

    /// Chooses the first stimulus mode that the head amplifier has, and reads all limits.
    void reset();
    /// Reads the head amplifier's limits again and brings every value into them.
    void followHeadAmp();

    void channelBitRate(double bitsPerSecond);
    double channelBitRateQ() const { return context_.bitRate.qryValue(); }
    void channelBitRateRangeQ(double* min, double* max) const { bitRates().copyTo(min, max); }

    void writeCurrent(double amperes) { context_.set(context_.writeCurrent, amperes); }
    double writeCurrentQ() const { return context_.writeCurrent.qryValue(); }
    Range writeCurrents() const { return context_.limits(TestParameterType::writeCurrent); }
    void writeCurrentRangeQ(double* min, double* max) const { writeCurrents().copyTo(min, max); }
    void writeCurrentImmediate(double amperes);
    void eraseCurrent(double amperes) { context_.set(context_.eraseCurrent, amperes); }
    double eraseCurrentQ() const { return context_.eraseCurrent.qryValue(); }

    void writeReferenceDcr(double ohms) { system_.setWritRefDcr(checkedResistance(ohms)); }
    double writeReferenceDcrQ() const { return system_.qryWritRefDcr(); }
    void senseReferenceDcr(double ohms) { system_.setSensRefDcr(checkedResistance(ohms)); }
    double senseReferenceDcrQ() const { return system_.qrySensRefDcr(); }

    /// A mode that is not calibrated is reported as an error, but is in force.
    void senseStimulusMode(std::int16_t mode);
    std::int16_t senseStimulusMode_Q() const { return mode_; }
    void senseStimulus(std::int16_t mode, double stimulus) { context_.set(context_.senseStimuli.at(mode), stimulus); }
    void senseStimulus(double stimulus) { senseStimulus(mode_, stimulus); }
    double senseStimulusQ() const { return context_.senseStimuli[mode_].qryValue(); }
    Range senseStimuli(std::int16_t mode) const;
    void senseStimulusRangeQ(std::int16_t mode, double* min, double* max) const { senseStimuli(mode).copyTo(min, max); }
    void senseStimulusImmediate(double stimulus) { applyStimulus(mode_, stimulus); }
    void senseCurrent(double amperes) { senseStimulus(kSenseCurrentMode, amperes); }
    double senseCurrentQ() const { return context_.senseStimuli[kSenseCurrentMode].qryValue(); }
    void senseCurrentRangeQ(double* min, double* max) const { senseStimulusRangeQ(kSenseCurrentMode, min, max); }
    void senseCurrentImmediate(double amperes) { applyStimulus(kSenseCurrentMode, amperes); }

    void senseCurrentPolarityMode(std::int16_t mode) { system_.setDefaultSensCurrPolMode(sensePolarityOf(mode)); }
    std::int16_t senseCurrentPolarityModeQ() const {
        return static_cast<std::int16_t>(system_.qryDefaultSensCurrPolMode());
    }
    std::int16_t senseCurrentPolarityModeDefaultQ() const {
        return static_cast<std::int16_t>(system_.qrySensCurrPolModeDefault());
    }
    bool senseCurrentPolarityModeSupportQ(std::int16_t mode) const {
        return system_.qrySensCurrPolModeSupport(sensePolarityOf(mode));
    }
    bool writeDataPolarityModeSupportQ(std::int16_t mode) const {
        return system_.qryWritDataPolModeSupport(writePolarityOf(mode));
    }

private:
    Range bitRates() const;
    static double checkedResistance(double ohms);
    void readHeadAmpLimits();
    void applyStimulus(std::int16_t modeOfLimits, double stimulus);

    SequencerContext& context_;
    CSysModule& system_;
    std::int16_t mode_ = kSenseCurrentMode;
};

} // namespace core
