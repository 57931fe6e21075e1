// Operations on single instruments that no sequence has to hear of: identification, outputs, the sector source,
// resistances of the head, calibration, and the displays of the spectrum analysers.
#pragma once

#include "core/facade/source.h"
#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class ModuleOperations {
public:
    explicit ModuleOperations(SequencerContext& sequencer) : system_(sequencer.system), sequencer_(sequencer) {}

    void instrRevisionQ(std::int16_t instrument, char* driver, char* firmware) const {
        system_.qryInstrRevision(getInstrType(instrument), driver, firmware);
    }
    void subModuleIdnQ(std::int16_t subModule, char* text1, char* text2, char* text3) const {
        kFacadeSource.require(subModule >= 0 && SubModuleType{subModule} <= SubModuleType::readChannel);
        system_.qrySubModuleIdn(SubModuleType{subModule}, text1, text2, text3);
    }
    std::uint32_t instrSessionQ(std::int16_t instrument) const {
        return system_.qryInstrSession(getInstrType(instrument));
    }

    void measureReadHeadDcr(double stimulus) { idle().measReadHeadDcr(stimulus); }
    void measureReadHeadDcrEx(std::int16_t mode, double stimulus) { idle().measReadHeadDcrEx(mode, stimulus); }
    std::int32_t readHeadDcrQ(double* ohms) const { return system_.qryReadHeadDcr(ohms); }
    void measureWriteHeadDcr(double amperes) {
        kFacadeSource.require(sequencer_.limits(TestParameterType::writeCurrent).holds(amperes));
        idle().measWriteHeadDcr(amperes);
    }
    std::int32_t writeHeadDcrQ(double* ohms) const { return system_.qryWriteHeadDcr(ohms); }
    void measureHeadAmpReadDcv() { system_.measHeadAmpReadDcv(); }
    std::int32_t headAmpReadDcv_Q(double* volts) const { return system_.qryHeadAmpReadDcv(volts); }

    void outputState(bool on) {
        CSysModule& system = idle();
        if (!on && system.takeExpectedCut()) return system.cutOutput();
        system.setOutputState(on);
    }
    std::uint16_t outputStateQ() const { return system_.qryOutputState(); }
    void outpFlipFlop(bool on) { idle().setOutpFlipFlop(on); }
    std::uint16_t outpFlipFlopQ() const { return system_.qryOutpFlipFlop(); }
    void sectSourExt(bool external) { idle().setSectSourExt(external); }
    std::uint16_t sectSourExtQ() const { return system_.qrySectSourExt(); }
    void inpSectCoun(std::int16_t count) { idle().setInpSectCoun(count); }
    std::int16_t inpSectCounQ() const { return system_.qryInpSectCoun(); }
    void selectCalibrateOutputPort(std::int16_t port) { idle().setCalibrateOutputPort(port); }
    std::int16_t selectCalibrateOutputPort_Q() const { return system_.qryCalibrateOutputPort(); }
    void spinStandInterface_headPosFineOffset(double meters) { system_.setHeadPosZero(meters); }
    double spinStandInterface_headPosFineOffsetQ() const { return system_.qryHeadPosZero(); }

    void dataGenerator_refClockOutput(std::int16_t on) { system_.setDatGenRefClockOutput(isOne(on)); }
    void calSkewValidPeriod(std::int32_t period) {
        kFacadeSource.require(period >= 1);
        system_.setDatGenCalSkewInt(period);
    }
    std::int32_t calSkewValidPeriod_Q() const { return system_.qryDatGenCalSkewInt(); }
    void writeDataSource(std::int16_t external) { system_.setDataSourExt(isOne(external)); }
    bool writeDataSourceQ() const { return system_.qryDataSourExt() != 0; }

    void spectrumDisplayState(std::uint16_t on) { idle().setSaManMode(on); }
    std::uint16_t spectrumDisplayStateQ() const { return system_.qrySaManMode(); }
    void spectrumOptSaDisplayState(std::uint16_t on) { idle().setOptSaManMode(on); }
    std::uint16_t spectrumOptSaDisplayStateQ() const { return system_.qryOptSaManMode(); }
    void spectrumFrequencyRangeQ(double* min, double* max) const { system_.qrySaFreqRange(min, max); }
    void spectrumBwRangeQ(double* min, double* max, double* videoMin, double* videoMax) const {
        system_.qrySaBwRange(min, max, videoMin, videoMax);
    }
    void narrowBandTaaSamplingTimeMode(std::int16_t mode) { system_.setSaSamplingTimeMode(mode); }
    std::int16_t narrowBandTaaSamplingTimeModeQ() const { return system_.qrySaSamplingTimeMode(); }
    void calibrateNarrowBandTaa() { system_.calibrateSpecLevelMeas(); }

    // These come without the core's lock: what they touch is atomic or has a lock of its own.
    void systemCalEnable(std::uint16_t on) { idle().calData().setCalDataEnable(on); }
    std::uint16_t systemCalEnableQ() const { return system_.calData().qryCalDataEnable(); }
    void settlingTime(std::int32_t element, double seconds) { system_.setSettlingTime(element, seconds); }
    double settlingTimeQ(std::int32_t element) const { return system_.qrySettlingTime(element); }
    void moduleDebug(std::int16_t instrument, std::uint32_t flags) { system_.moduleDebug(instrument, flags); }

private:
    CSysModule& idle() {
        sequencer_.abort();
        return system_;
    }

    CSysModule& system_;
    SequencerContext& sequencer_;
};

} // namespace core
