#include "tkr7300/ber.h"

#include "capi/call.h"

using namespace capi;

int32_t tkr7300_BER_userDataBitRate(uint32_t session, double bitRate) {
    return call({session, kReadChannel}, &Core::userDataBitRate, bitRate);
}
int32_t tkr7300_BER_userDataBitRate_Q(uint32_t session, double* bitRate) {
    return call({session, kReadChannel}, &Core::userDataBitRateQ, bitRate);
}
int32_t tkr7300_BER_trackFormat(uint32_t session, int32_t trackPreambleLength, int16_t sectorCount,
                                uint16_t gapLengthAuto, int32_t gapLength) {
    return call({session, kReadChannel}, &Core::trackFormat, trackPreambleLength, sectorCount, gapLengthAuto,
                gapLength);
}
int32_t tkr7300_BER_trackFormat_Q(uint32_t session, int32_t* trackPreambleLength, int16_t* sectorCount,
                                  uint16_t* gapLengthAuto, int32_t* gapLength) {
    return call({session, kReadChannel}, &Core::trackFormatQ, trackPreambleLength, sectorCount, gapLengthAuto,
                gapLength);
}
int32_t tkr7300_BER_sectorFormat(uint32_t session, int32_t sectorPreambleLength, int32_t sectorDataLength) {
    return call({session, kReadChannel}, &Core::sectorFormat, sectorPreambleLength, sectorDataLength);
}
int32_t tkr7300_BER_sectorFormat_Q(uint32_t session, int32_t* sectorPreambleLength, int32_t* sectorDataLength) {
    return call({session, kReadChannel}, &Core::sectorFormatQ, sectorPreambleLength, sectorDataLength);
}
int32_t tkr7300_BER_sectorCount(uint32_t session, int16_t sectorCount) {
    return call({session, kReadChannel}, &Core::sectorCount, sectorCount);
}
int32_t tkr7300_BER_sectorCount_Q(uint32_t session, int16_t* sectorCount) {
    return call({session, kReadChannel}, &Core::sectorCountQ, sectorCount);
}
int32_t tkr7300_BER_codeRate_Q(uint32_t session, double* codeRate) {
    return call({session, kReadChannel}, &Core::codeRateQ, codeRate);
}

int32_t tkr7300_BER_sectorState(uint32_t session, int16_t sector, uint16_t state) {
    return call({session, kReadChannel}, &Core::sectorState, sector, state);
}
int32_t tkr7300_BER_sectorState_Q(uint32_t session, int16_t sector, uint16_t* state) {
    return call({session, kReadChannel}, &Core::sectorStateQ, sector, state);
}
int32_t tkr7300_BER_sectorStateReset(uint32_t session) {
    return call({session, kReadChannel}, &Core::sectorStateReset);
}

int32_t tkr7300_BER_selectPattern(uint32_t session, int16_t pattern) {
    return call({session, kReadChannel}, &Core::selectBertPattern, pattern);
}
int32_t tkr7300_BER_selectPattern_Q(uint32_t session, int16_t* pattern) {
    return call({session, kReadChannel}, &Core::selectBertPatternQ, pattern);
}
int32_t tkr7300_BER_patternType_Q(uint32_t session, int16_t pattern, int16_t* type) {
    return call({session, kReadChannel}, &Core::bertDataPatternTypeQ, pattern, type);
}
int32_t tkr7300_BER_prbsPattern(uint32_t session, int16_t pattern, int32_t polynomial, int32_t initialValue) {
    return call({session, kReadChannel}, &Core::bertPrbsPattern, pattern, polynomial, initialValue);
}
int32_t tkr7300_BER_prbsPattern_Q(uint32_t session, int16_t pattern, int32_t* polynomial, int32_t* initialValue) {
    return call({session, kReadChannel}, &Core::bertPrbsPatternQ, pattern, polynomial, initialValue);
}
int32_t tkr7300_BER_userPattern(uint32_t session, int16_t pattern, int16_t format, int32_t bits, const char* text) {
    return call({session, kReadChannel}, &Core::bertUserPattern, pattern, format, bits, text);
}
int32_t tkr7300_BER_userPattern_Q(uint32_t session, int16_t pattern, int16_t format, int32_t* bits, char* text) {
    return call({session, kReadChannel}, &Core::bertUserPatternQ, pattern, format, bits, text);
}

int32_t tkr7300_BER_sectorPattern_Q(uint32_t session, int16_t pattern, int16_t sector, char* text) {
    return call({session, kReadChannel}, &Core::bertSectorPatternQ, pattern, sector, text);
}

int32_t tkr7300_BER_userSyncPattern(uint32_t session, int16_t format, int16_t syncPattern, int32_t bits,
                                    const char* text) {
    return call({session, kReadChannel}, &Core::userSyncPattern, format, syncPattern, bits, text);
}
int32_t tkr7300_BER_userSyncPattern_Q(uint32_t session, int16_t format, int16_t* syncPattern, int32_t* bits,
                                      char* text) {
    return call({session, kReadChannel}, &Core::userSyncPatternQ, format, syncPattern, bits, text);
}
int32_t tkr7300_BER_userSyncPatternState(uint32_t session, uint16_t on) {
    return call({session, kReadChannel}, &Core::userSyncPatternState, on);
}
int32_t tkr7300_BER_userSyncPatternState_Q(uint32_t session, uint16_t* on) {
    return call({session, kReadChannel}, &Core::userSyncPatternStateQ, on);
}

int32_t tkr7300_BER_berDataLoggingMode(uint32_t session, uint16_t on, int16_t mode) {
    return call({session, kReadChannel}, &Core::berDataLoggingMode, on, mode);
}
int32_t tkr7300_BER_berDataLoggingMode_Q(uint32_t session, uint16_t* on, int16_t* mode) {
    return call({session, kReadChannel}, &Core::berDataLoggingModeQ, on, mode);
}
int32_t tkr7300_BER_burstThreshold(uint32_t session, int16_t threshold1, int16_t threshold2) {
    return call({session, kReadChannel}, &Core::burstThreshold, threshold1, threshold2);
}
int32_t tkr7300_BER_burstThreshold_Q(uint32_t session, int16_t* threshold1, int16_t* threshold2) {
    return call({session, kReadChannel}, &Core::burstThresholdQ, threshold1, threshold2);
}

int32_t tkr7300_BER_triggerDelayTime(uint32_t session, double delay) {
    return call({session, kReadChannel}, &Core::bertTrigDelayTime, delay);
}
int32_t tkr7300_BER_triggerDelayTime_Q(uint32_t session, double* delay) {
    return call({session, kReadChannel}, &Core::bertTrigDelayTimeQ, delay);
}
int32_t tkr7300_BER_sectorGatePeriod(uint32_t session, double period) {
    return call({session, kReadChannel}, &Core::sectorGatePeriod, period);
}
int32_t tkr7300_BER_sectorGatePeriod_Q(uint32_t session, double* period) {
    return call({session, kReadChannel}, &Core::sectorGatePeriodQ, period);
}
int32_t tkr7300_BER_writeGate(uint32_t session, double delay, double width) {
    return call({session, kReadChannel}, &Core::writeGate, delay, width);
}
int32_t tkr7300_BER_writeGate_Q(uint32_t session, double* delay, double* width) {
    return call({session, kReadChannel}, &Core::writeGateQ, delay, width);
}
int32_t tkr7300_BER_readGate(uint32_t session, double delay, double width) {
    return call({session, kReadChannel}, &Core::readGate, delay, width);
}
int32_t tkr7300_BER_readGate_Q(uint32_t session, double* delay, double* width) {
    return call({session, kReadChannel}, &Core::readGateQ, delay, width);
}
int32_t tkr7300_BER_syncWindow(uint32_t session, double width) {
    return call({session, kReadChannel}, &Core::syncWindow, width);
}
int32_t tkr7300_BER_syncWindow_Q(uint32_t session, double* width) {
    return call({session, kReadChannel}, &Core::syncWindowQ, width);
}
int32_t tkr7300_BER_syncWindowMode(uint32_t session, int16_t mode) {
    return call({session, kReadChannel}, &Core::syncWindowMode, mode);
}
int32_t tkr7300_BER_syncWindowMode_Q(uint32_t session, int16_t* mode) {
    return call({session, kReadChannel}, &Core::syncWindowModeQ, mode);
}

int32_t tkr7300_BER_sectorTriggerSource(uint32_t session, int16_t source) {
    return call({session, kReadChannel}, &Core::bertSectorTriggerSource, source);
}
int32_t tkr7300_BER_sectorTriggerSource_Q(uint32_t session, int16_t* source) {
    return call({session, kReadChannel}, &Core::bertSectorTriggerSourceQ, source);
}
int32_t tkr7300_BER_sectorTriggerEnableDelay(uint32_t session, double delay) {
    return call({session, kReadChannel}, &Core::bertSectorTriggerEnableDelay, delay);
}
int32_t tkr7300_BER_sectorTriggerEnableDelay_Q(uint32_t session, double* delay) {
    return call({session, kReadChannel}, &Core::bertSectorTriggerEnableDelayQ, delay);
}
int32_t tkr7300_BER_outputGateSource(uint32_t session, int16_t sources) {
    return call({session, kReadChannel}, &Core::bertOutputGateSource, sources);
}
int32_t tkr7300_BER_outputGateSource_Q(uint32_t session, int16_t* sources) {
    return call({session, kReadChannel}, &Core::bertOutputGateSourceQ, sources);
}
int32_t tkr7300_BER_outputGatePolarity(uint32_t session, int16_t polarity) {
    return call({session, kReadChannel}, &Core::bertOutputGatePolarity, polarity);
}
int32_t tkr7300_BER_outputGatePolarity_Q(uint32_t session, int16_t* polarity) {
    return call({session, kReadChannel}, &Core::bertOutputGatePolarityQ, polarity);
}
int32_t tkr7300_BER_inputGatePolarity(uint32_t session, int16_t polarity) {
    return call({session, kReadChannel}, &Core::bertInputGatePolarity, polarity);
}
int32_t tkr7300_BER_inputGatePolarity_Q(uint32_t session, int16_t* polarity) {
    return call({session, kReadChannel}, &Core::bertInputGatePolarityQ, polarity);
}

int32_t tkr7300_BER_channelIcIdn_Q(uint32_t session, char* name) {
    return call({session, kReadChannel}, &Core::channelIcIdnQ, name);
}
int32_t tkr7300_BER_channelIcInfoFile_Q(uint32_t session, char* fileName) {
    return call({session, kReadChannel}, &Core::channelIcInfoFileQ, fileName);
}
int32_t tkr7300_BER_channelIcByteSize_Q(uint32_t session, int16_t* byteSize) {
    return call({session, kReadChannel}, &Core::channelIcByteSizeQ, byteSize);
}

int32_t tkr7300_BER_channelIcReferenceClock(uint32_t session, double frequency) {
    return call({session, kReadChannel}, &Core::channelIcReferenceClock, frequency);
}
int32_t tkr7300_BER_channelIcReferenceClock_Q(uint32_t session, double* frequency) {
    return call({session, kReadChannel}, &Core::channelIcReferenceClockQ, frequency);
}
int32_t tkr7300_BER_channelIcLowPassFilter(uint32_t session, double cutoff, double boost) {
    return call({session, kReadChannel}, &Core::channelIcLowPassFilter, cutoff, boost);
}
int32_t tkr7300_BER_channelIcLowPassFilter_Q(uint32_t session, double* cutoff, double* boost) {
    return call({session, kReadChannel}, &Core::channelIcLowPassFilterQ, cutoff, boost);
}
int32_t tkr7300_BER_channelIcFirCoefReset(uint32_t session) {
    return call({session, kReadChannel}, &Core::channelIcFirCoefReset);
}
int32_t tkr7300_BER_channelIcDetectorType(uint32_t session, int16_t detectorType) {
    return call({session, kReadChannel}, &Core::channelIcDetectorType, detectorType);
}
int32_t tkr7300_BER_channelIcDetectorType_Q(uint32_t session, int16_t* detectorType) {
    return call({session, kReadChannel}, &Core::channelIcDetectorTypeQ, detectorType);
}
int32_t tkr7300_BER_channelIcPrecompState(uint32_t session, uint16_t on) {
    return call({session, kReadChannel}, &Core::channelIcPrecompState, on);
}
int32_t tkr7300_BER_channelIcPrecompState_Q(uint32_t session, uint16_t* on) {
    return call({session, kReadChannel}, &Core::channelIcPrecompStateQ, on);
}
int32_t tkr7300_BER_channelIcPrecompDelay(uint32_t session, const double* delays) {
    return call({session, kReadChannel}, &Core::channelIcPrecompDelay, delays);
}
int32_t tkr7300_BER_channelIcPrecompDelay_Q(uint32_t session, double* delays) {
    return call({session, kReadChannel}, &Core::channelIcPrecompDelayQ, delays);
}
int32_t tkr7300_BER_channelIcEndec(uint32_t session, uint16_t option1, int16_t endecType, uint16_t option2) {
    return call({session, kReadChannel}, &Core::channelIcEndec, option1, endecType, option2);
}
int32_t tkr7300_BER_channelIcEndec_Q(uint32_t session, uint16_t* option1, int16_t* endecType, uint16_t* option2) {
    return call({session, kReadChannel}, &Core::channelIcEndecQ, option1, endecType, option2);
}
int32_t tkr7300_BER_selectTestSignal(uint32_t session, int16_t testSignal) {
    return call({session, kReadChannel}, &Core::selectTestSignal, testSignal);
}
int32_t tkr7300_BER_selectTestSignal_Q(uint32_t session, int16_t* testSignal) {
    return call({session, kReadChannel}, &Core::selectTestSignalQ, testSignal);
}
int32_t tkr7300_BER_testSignalString_Q(uint32_t session, int16_t testSignal, char* name, char* description) {
    return call({session, kReadChannel}, &Core::testSignalStringQ, testSignal, name, description);
}
int32_t tkr7300_BER_channelIcProperty(uint32_t session, int32_t property, const double* values) {
    return call({session, kReadChannel}, &Core::channelIcProperty, property, values);
}
int32_t tkr7300_BER_channelIcProperty_Q(uint32_t session, int32_t property, double* values) {
    return call({session, kReadChannel}, &Core::channelIcPropertyQ, property, values);
}

int32_t tkr7300_BER_channelIcRegister(uint32_t session, int32_t address, int32_t msb, int32_t lsb, int32_t value) {
    return call({session, kReadChannel}, &Core::channelIcRegister, address, msb, lsb, value);
}
int32_t tkr7300_BER_channelIcRegister_Q(uint32_t session, int32_t address, int32_t msb, int32_t lsb, int32_t* value) {
    return call({session, kReadChannel}, &Core::channelIcRegisterQ, address, msb, lsb, value);
}
int32_t tkr7300_BER_channelIcMultipleRegisters(uint32_t session, int32_t count, const int32_t* addresses,
                                               const int32_t* values) {
    return call({session, kReadChannel}, &Core::channelIcMultipleRegisters, count, addresses, values);
}
int32_t tkr7300_BER_channelIcMultipleRegisters_Q(uint32_t session, int32_t count, const int32_t* addresses,
                                                 int32_t* values) {
    return call({session, kReadChannel}, &Core::channelIcMultipleRegistersQ, count, addresses, values);
}
int32_t tkr7300_BER_channelIcRegistersSave(uint32_t session, int16_t slot) {
    return call({session, kReadChannel}, &Core::channelIcRegistersSave, slot);
}
int32_t tkr7300_BER_channelIcRegistersRecall(uint32_t session, int16_t slot) {
    return call({session, kReadChannel}, &Core::channelIcRegistersRecall, slot);
}
int32_t tkr7300_BER_channelIcUpdateState(uint32_t session) {
    return call({session, kReadChannel}, &Core::channelIcUpdateState);
}

int32_t tkr7300_BER_channelIcAdaptiveRegister(uint32_t session, int32_t count, const int32_t* addresses) {
    return call({session, kReadChannel}, &Core::channelIcAdaptiveRegister, count, arrayOf(count, addresses));
}
int32_t tkr7300_BER_channelIcAdaptiveRegister_Q(uint32_t session, int32_t* count, int32_t* addresses) {
    return call({session, kReadChannel}, &Core::channelIcAdaptiveRegisterQ, count, addresses);
}

int32_t tkr7300_BER_channelBoardIoData(uint32_t session, int32_t address, int32_t value) {
    return call({session, kReadChannel}, &Core::channelBoardIoData, address, value);
}
int32_t tkr7300_BER_channelBoardIoData_Q(uint32_t session, int32_t address, int32_t* value) {
    return call({session, kReadChannel}, &Core::channelBoardIoDataQ, address, value);
}
int32_t tkr7300_BER_channelBoardRomData(uint32_t session, int32_t address, int32_t count, const int32_t* values) {
    return call({session, kReadChannel}, &Core::channelBoardRomData, address, count, arrayOf(count, values));
}
int32_t tkr7300_BER_channelBoardRomData_Q(uint32_t session, int32_t address, int32_t count, int32_t* values) {
    return call({session, kReadChannel}, &Core::channelBoardRomDataQ, address, count, arrayOf(count, values));
}
int32_t tkr7300_BER_channelBoardRomAddressRange_Q(uint32_t session, int32_t* first, int32_t* last) {
    return call({session, kReadChannel}, &Core::channelBoardRomAddressRangeQ, first, last);
}
