// The settings of a test system after it is opened or reset. Their order matters: gains come before the references
// that are scaled by them, patterns before their selection.
#include "core/errors/recovery.h"
#include "core/facade/facade.h"

namespace core {
namespace {

constexpr double kAmpGain = 150.0;
constexpr double kAmplitude = 0.35 / kAmpGain; // volts at the head that make 0.35 V at the instruments

/// A head amplifier that is unknown or has lost its calibration must not keep the system from opening.
template <typename Step>
void ifHeadAmpAllows(Step step) {
    tolerating({tkr7300_ERROR_INV_PARAMETER, tkr7300_ERROR_MEMORY}, step);
}

} // namespace

void CTkr7300::setDefault() {
    ReadSettings& read = sequencer.read;
    drive.reset();
    sequencer.reset();
    ber.reset();
    tolerating({tkr7300_ERROR_INV_PARAMETER}, [&] { modules.outputState(false); });
    modules.inpSectCoun(512);
    modules.sectSourExt(false);
    double inputRange = 0.0, pwReference = 0.0;
    drive.setDriveDefault(&inputRange, &pwReference);
    sequencer.context.updateSpindleSpeed();

    setPatternDefaults();
    sequencer.write.channelBitRate(1e8);
    sequencer.patterns.eraseType(0);
    sequencer.patterns.eraseAcFrequency(2e8);
    triggers.triggerDelayTime(system_.qryTriggerDelayMin());
    read.waveOverSampleRate(4);
    read.waveAverage(20);
    read.waveDelayTime(2e-4);
    triggers.setDefaultPorts();

    ifHeadAmpAllows([&] { read.ampGain(kAmpGain); });
    ifHeadAmpAllows([&] { read.measurementMode(0); });
    ifHeadAmpAllows([&] { read.isolatedPulseReference(kAmplitude, 5e-7); });
    ifHeadAmpAllows([&] { read.inputRange(inputRange); });
    setCurrentDefaults();
    read.taaReference(kAmplitude);
    read.pwThreshold(0.5, 1);
    ifHeadAmpAllows([&] { read.pwReference(pwReference); });
    read.baselineReference(0.0);
    read.baselineSamplePhase(0.0);
    read.baselinePllThreshold(0.5, 1);

    sequencer.position.trackOffsetCompValue(0.0);
    sequencer.position.writeTrackOffset(0.0);
    sequencer.position.readTrackOffset(0.0);
    sequencer.results.readErrorRepetition(1);
}

void CTkr7300::setPatternDefaults() {
    DataPatterns& patterns = sequencer.patterns;
    patterns.hfPattern(2);
    patterns.lfPattern(6);
    patterns.isolatedPulsePattern(20);
    patterns.prbsPattern(137);
    patterns.repetitivePattern(10);
    patterns.nlts5thPattern();
    patterns.overwriteHfPattern(3);
    patterns.overwriteLfPattern(8);
    patterns.userPattern(kBinaryText, 2, "11");
    for (std::int16_t slot = pattern::kRepetitive2; slot <= pattern::kRepetitive4; ++slot)
        patterns.repetitivePatternEx(slot, 10);
    for (std::int16_t slot = pattern::kUser + 1; slot <= pattern::kLastUser; ++slot)
        patterns.userPatternEx(slot, kBinaryText, 2, "11");
    tolerating({tkr7300_ERROR_NSUP_PREC}, [&] { sequencer.precompensation.clearPrecomp(); });
    patterns.selectPattern(pattern::kIsolatedPulse);
    sequencer.bertPatterns.selectBertPattern(pattern::kFirstBert);
}

// As near to no current as the head amplifier allows.
void CTkr7300::setCurrentDefaults() {
    WriteSettings& write = sequencer.write;
    const double current = write.writeCurrents().clamp(0.0);
    write.eraseCurrent(current);
    write.writeCurrent(current);
    for (const std::int16_t mode : {kSenseCurrentMode, kSenseVoltageMode, kSensePowerMode})
        write.senseStimulus(mode, write.senseStimuli(mode).clamp(0.0));
}

} // namespace core
