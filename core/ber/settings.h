// The settings of error-rate measurements: the format of track and sectors, the read channel chip, gates and the
// channel board. This layer refuses what the installed read channel module cannot do, checks the rest and passes it on.
// Seconds and hertz; lengths in the bytes of the channel.
#pragma once

#include "core/system/system_module.h"

#include <cstdint>

namespace core {

class CTkr7300Ber {
public:
    explicit CTkr7300Ber(CSysModule& system) : system_(system) {}

    /// Applies the defaults.
    void reset();
    /// With an automatic gap, or when forced, spreads the sectors over what is left of a revolution.
    void updateGapLength(bool force);

    // Format and rates (format.cpp)
    void userDataBitRate(double rate);
    double userDataBitRateQ() const;
    void trackFormat(std::int32_t prePatternLength, std::int16_t sectors, std::uint16_t automaticGap,
                     std::int32_t gapLength);
    void trackFormatQ(std::int32_t* prePatternLength, std::int16_t* sectors, std::uint16_t* automaticGap,
                      std::int32_t* gapLength) const;
    void sectorCount(std::int16_t sectors);
    std::int32_t sectorCountQ() const { return system_.qryBertSectCoun(); }
    void sectorFormat(std::int32_t prePatternLength, std::int32_t dataLength);
    void sectorFormatQ(std::int32_t* prePatternLength, std::int32_t* dataLength) const {
        system_.qryBertSectorFormat(prePatternLength, dataLength);
    }
    void bertTrigDelayTime(double delay);
    double bertTrigDelayTimeQ() const;
    void berDataLoggingMode(std::uint16_t on, std::int16_t kind);
    void berDataLoggingModeQ(std::uint16_t* on, std::int16_t* kind) const;

    // The read channel chip (channel.cpp)
    void channelIcReferenceClock(double frequency);
    double channelIcReferenceClockQ() const { return system_.qryBertReadChanRefCloc(); }
    void channelIcLowPassFilter(double cutoff, double boost);
    void channelIcLowPassFilterQ(double* cutoff, double* boost) const;
    void channelIcPrecompState(std::uint16_t on);
    std::uint16_t channelIcPrecompStateQ() const;
    void channelIcPrecompDelay(const double* delays);
    void channelIcPrecompDelayQ(double* delays) const;
    void channelIcEndec(std::uint16_t first, std::int16_t type, std::uint16_t second);
    void channelIcEndecQ(std::uint16_t* first, std::int16_t* type, std::uint16_t* second) const;
    void channelIcIdnQ(char* text) const { system_.qryBertReadChanIdn(text); }
    double codeRateQ() const;
    std::int16_t channelIcByteSizeQ() const { return system_.qryBertByteLeng(); }
    void channelIcUpdateState();
    void testSignalStringQ(std::int16_t signal, char* name, char* description) const;
    void selectTestSignal(std::int16_t signal);
    std::int16_t selectTestSignalQ() const;
    void channelIcFirCoefReset();
    void channelIcProperty(std::int32_t property, const double* values);
    void channelIcPropertyQ(std::int32_t property, double* values) const;
    void channelIcDetectorType(std::int16_t type);
    std::int16_t channelIcDetectorTypeQ() const;
    void channelIcInfoFileQ(char* path) const;

    // Its registers and their optimisation (registers.cpp)
    void channelIcRegister(std::int32_t address, std::int32_t highBit, std::int32_t lowBit, std::int32_t value);
    void channelIcRegisterQ(std::int32_t address, std::int32_t highBit, std::int32_t lowBit, std::int32_t* value) const;
    void channelIcMultipleRegisters(std::int32_t count, const std::int32_t* addresses, const std::int32_t* values);
    void channelIcMultipleRegistersQ(std::int32_t count, const std::int32_t* addresses, std::int32_t* values) const;
    void channelIcRegistersSave(std::int16_t slot);
    void channelIcRegistersRecall(std::int16_t slot);
    std::int16_t channelIcRegisterNumberQ() const;
    void channelIcRegisterAddressListQ(std::int16_t* addresses) const;
    std::int16_t channelIcRegisterBitLengthQ() const;
    void channelIcAdaptiveRegister(std::int32_t count, const std::int32_t* addresses);
    void channelIcAdaptiveRegisterQ(std::int32_t* count, std::int32_t* addresses) const;
    void storeChannelIcAdaptiveRegister() { system_.collectBertReadChanAdaptReg(); }
    void resumeChannelIcAdaptiveRegister() { system_.resumeBertReadChanAdaptReg(); }
    void initChannelIcOptimize(std::int16_t count, const std::int16_t* categories);
    void initChannelQualityLevel();
    std::int16_t channelIcOptimizeSequenceTypeQ(std::int16_t category) const;
    std::uint16_t adjustChannelQualityLevel();
    std::int16_t channelIcOptimizeSweepLengthQ() const;

    // Gates, sectors and the channel board (gates.cpp)
    void sectorGatePeriod(double period);
    double sectorGatePeriodQ() const;
    void writeGate(double delay, double aperture);
    void writeGateQ(double* delay, double* aperture) const;
    void readGate(double delay, double aperture);
    void readGateQ(double* delay, double* aperture) const;
    void syncWindow(double width);
    double syncWindowQ() const;
    void syncWindowMode(std::int16_t mode);
    bool syncWindowModeQ() const;
    void userSyncPatternState(std::uint16_t on);
    std::uint16_t userSyncPatternStateQ() const;
    void burstThreshold(std::int16_t length, std::int16_t count);
    void burstThresholdQ(std::int16_t* length, std::int16_t* count) const;
    void sectorState(std::int16_t sector, std::uint16_t on);
    std::uint16_t sectorStateQ(std::int16_t sector) const;
    void resetSectorState();
    void bertSectorTriggerSource(std::int16_t external);
    bool bertSectorTriggerSourceQ() const;
    void bertSectorTriggerEnableDelay(double delay);
    double bertSectorTriggerEnableDelayQ() const;
    void bertOutputGateSource(std::int16_t sources);
    std::int16_t bertOutputGateSourceQ() const;
    void bertOutputGatePolarity(std::int16_t polarity);
    std::int16_t bertOutputGatePolarityQ() const;
    void bertInputGatePolarity(std::int16_t polarity);
    std::int16_t bertInputGatePolarityQ() const;
    void channelBoardIoData(std::int32_t address, std::int32_t data);
    std::int32_t channelBoardIoDataQ(std::int32_t address) const;
    void channelBoardRomData(std::int32_t address, std::int32_t count, const std::int32_t* data);
    void channelBoardRomDataQ(std::int32_t address, std::int32_t count, std::int32_t* data) const;
    void channelBoardRomAddressRangeQ(std::int32_t* first, std::int32_t* last) const;

    // What the module can do
    int bertDataPatternMaxQ() const { return system_.qryBertPatMax(); }
    std::int16_t channelIcRegisterElementSizeMaxQ() const { return system_.qryBertRegElemCounMax(); }
    bool bertInputRangeSupportQ() const { return system_.qryBertInpRangeSupport(); }
    bool bertHistogramSupportQ() const { return system_.qryBertHistogramSupport(); }
    bool errorThresholdSupportQ() const { return system_.qryBertErrThresholdSupport(); }
    bool burstErrorSupportQ() const { return system_.qryBertBurstSupport(); }
    bool channelIcInfoFileSupportQ() const { return system_.qryBertInfoFileSupport(); }
    bool bertOptimizeSupportQ() const { return system_.qryBertOptimizeRegisterSupport(); }

private:
    static constexpr ErrorSource kSource{"..\\ctkr7300ber"};

    /// Refuses the operation unless the module has the ability.
    void need(bool (CBertModule::*ability)() const, const char* operation,
              ErrorSource::Line at = ErrorSource::Line::current()) const {
        if (!(system_.*ability)()) kSource.raise(tkr7300_ERROR_NSUP_FUNC, operation, "", at);
    }
    void needChannelParameters(const char* operation, ErrorSource::Line at = ErrorSource::Line::current()) const {
        need(&CBertModule::qryBertReadChanParameterSupport, operation, at);
    }
    void needTrackFormat(const char* operation) const;
    void checkTestSignal(std::int16_t signal) const;
    void checkRomAccess(std::int32_t address, std::int32_t count) const;
    static void checkField(std::int32_t address, std::int32_t highBit, std::int32_t lowBit);
    static void checkAddresses(std::int32_t count, std::int32_t leastCount, const std::int32_t* addresses);
    static void checkGate(double delay, double aperture);
    static ModulePolarityType modulePolarity(std::int16_t polarity);

    CSysModule& system_;
    std::uint16_t automaticGap_ = 0;
};

} // namespace core
