/* The read channel, which counts errors: the format of a track, its data, the channel IC and the gates.

   These functions answer tkr7300_ERROR_NOT_INIT without the module, and tkr7300_ERROR_NSUP_FUNC for what its board
   can't do. Measurements are in ber_measure.h. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The format: at least 5e7 user bits a second; a track preamble of 100 to 100000; 1 to 1024 sectors; a gap of 1 to
   100000, unless it is automatic and fills the revolution; a sector preamble of 28 to 50000, and 12 to 1000000
   channel bytes of data. */
int32_t tkr7300_BER_userDataBitRate(uint32_t session, double bitRate);
int32_t tkr7300_BER_userDataBitRate_Q(uint32_t session, double* bitRate);
int32_t tkr7300_BER_trackFormat(uint32_t session, int32_t trackPreambleLength, int16_t sectorCount,
                                uint16_t gapLengthAuto, int32_t gapLength);
int32_t tkr7300_BER_trackFormat_Q(uint32_t session, int32_t* trackPreambleLength, int16_t* sectorCount,
                                  uint16_t* gapLengthAuto, int32_t* gapLength);
int32_t tkr7300_BER_sectorFormat(uint32_t session, int32_t sectorPreambleLength, int32_t sectorDataLength);
int32_t tkr7300_BER_sectorFormat_Q(uint32_t session, int32_t* sectorPreambleLength, int32_t* sectorDataLength);
int32_t tkr7300_BER_sectorCount(uint32_t session, int16_t sectorCount);
int32_t tkr7300_BER_sectorCount_Q(uint32_t session, int16_t* sectorCount);
int32_t tkr7300_BER_codeRate_Q(uint32_t session, double* codeRate);

/* Whether a sector, 0 to 1023, takes part. */
int32_t tkr7300_BER_sectorState(uint32_t session, int16_t sector, uint16_t state);
int32_t tkr7300_BER_sectorState_Q(uint32_t session, int16_t sector, uint16_t* state);
int32_t tkr7300_BER_sectorStateReset(uint32_t session);

/* The patterns 31 to 36, as far as the module has them, are of type 1, pseudo-random (polynomial 3 to 65535, initial
   value 1 to 65535), or of type 2, a user's 1 to 32768 bits in a format of pattern.h. The query gives the bits of
   either type; its buffer holds the whole pattern and the closing zero. */
int32_t tkr7300_BER_selectPattern(uint32_t session, int16_t pattern);
int32_t tkr7300_BER_selectPattern_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_BER_patternType_Q(uint32_t session, int16_t pattern, int16_t* type);
int32_t tkr7300_BER_prbsPattern(uint32_t session, int16_t pattern, int32_t polynomial, int32_t initialValue);
int32_t tkr7300_BER_prbsPattern_Q(uint32_t session, int16_t pattern, int32_t* polynomial, int32_t* initialValue);
int32_t tkr7300_BER_userPattern(uint32_t session, int16_t pattern, int16_t format, int32_t bits, const char* text);
int32_t tkr7300_BER_userPattern_Q(uint32_t session, int16_t pattern, int16_t format, int32_t* bits, char* text);

/* The data that a pattern puts into a sector, in hexadecimal: sectorDataLength * byteSize / 4 characters, rounded
   up, and the closing zero. */
int32_t tkr7300_BER_sectorPattern_Q(uint32_t session, int16_t pattern, int16_t sector, char* text);

/* A sync pattern of your own: its number, 0 to 256, and 0 to 32 bits. */
int32_t tkr7300_BER_userSyncPattern(uint32_t session, int16_t format, int16_t syncPattern, int32_t bits,
                                    const char* text);
int32_t tkr7300_BER_userSyncPattern_Q(uint32_t session, int16_t format, int16_t* syncPattern, int32_t* bits,
                                      char* text);
int32_t tkr7300_BER_userSyncPatternState(uint32_t session, uint16_t on);
int32_t tkr7300_BER_userSyncPatternState_Q(uint32_t session, uint16_t* on);

/* Whether results are kept for each sector, in mode 1 or 2, and the two limits of a burst of errors (1 to 31, 0 to
   4095). */
int32_t tkr7300_BER_berDataLoggingMode(uint32_t session, uint16_t on, int16_t mode);
int32_t tkr7300_BER_berDataLoggingMode_Q(uint32_t session, uint16_t* on, int16_t* mode);
int32_t tkr7300_BER_burstThreshold(uint32_t session, int16_t threshold1, int16_t threshold2);
int32_t tkr7300_BER_burstThreshold_Q(uint32_t session, int16_t* threshold1, int16_t* threshold2);

/* Gates: a sector's period is 1e-5 to 0.026 s; delays are 1.25e-7 to 0.025 s, widths 1e-6 to 0.025 s; the window's
   mode is 0 or 1. */
int32_t tkr7300_BER_triggerDelayTime(uint32_t session, double delay);
int32_t tkr7300_BER_triggerDelayTime_Q(uint32_t session, double* delay);
int32_t tkr7300_BER_sectorGatePeriod(uint32_t session, double period);
int32_t tkr7300_BER_sectorGatePeriod_Q(uint32_t session, double* period);
int32_t tkr7300_BER_writeGate(uint32_t session, double delay, double width);
int32_t tkr7300_BER_writeGate_Q(uint32_t session, double* delay, double* width);
int32_t tkr7300_BER_readGate(uint32_t session, double delay, double width);
int32_t tkr7300_BER_readGate_Q(uint32_t session, double* delay, double* width);
int32_t tkr7300_BER_syncWindow(uint32_t session, double width);
int32_t tkr7300_BER_syncWindow_Q(uint32_t session, double* width);
int32_t tkr7300_BER_syncWindowMode(uint32_t session, int16_t mode);
int32_t tkr7300_BER_syncWindowMode_Q(uint32_t session, int16_t* mode);

/* Connectors: the sector trigger is internal (0) or external (1) and enabled after 1e-6 to 0.025 s; the output gate
   shows any of the sources 0x77; polarities are 0 or 1. */
int32_t tkr7300_BER_sectorTriggerSource(uint32_t session, int16_t source);
int32_t tkr7300_BER_sectorTriggerSource_Q(uint32_t session, int16_t* source);
int32_t tkr7300_BER_sectorTriggerEnableDelay(uint32_t session, double delay);
int32_t tkr7300_BER_sectorTriggerEnableDelay_Q(uint32_t session, double* delay);
int32_t tkr7300_BER_outputGateSource(uint32_t session, int16_t sources);
int32_t tkr7300_BER_outputGateSource_Q(uint32_t session, int16_t* sources);
int32_t tkr7300_BER_outputGatePolarity(uint32_t session, int16_t polarity);
int32_t tkr7300_BER_outputGatePolarity_Q(uint32_t session, int16_t* polarity);
int32_t tkr7300_BER_inputGatePolarity(uint32_t session, int16_t polarity);
int32_t tkr7300_BER_inputGatePolarity_Q(uint32_t session, int16_t* polarity);

/* The channel IC: its name, its definition file, and the bits of a channel byte. */
int32_t tkr7300_BER_channelIcIdn_Q(uint32_t session, char* name);
int32_t tkr7300_BER_channelIcInfoFile_Q(uint32_t session, char* fileName);
int32_t tkr7300_BER_channelIcByteSize_Q(uint32_t session, int16_t* byteSize);

/* Its parameters: a clock of 1e6 to 1e8 Hz, detectors 0 to 3, three precompensation delays, codes 0 to 18, test
   signals 0 to 3. The IC decides how many values a property has. */
int32_t tkr7300_BER_channelIcReferenceClock(uint32_t session, double frequency);
int32_t tkr7300_BER_channelIcReferenceClock_Q(uint32_t session, double* frequency);
int32_t tkr7300_BER_channelIcLowPassFilter(uint32_t session, double cutoff, double boost);
int32_t tkr7300_BER_channelIcLowPassFilter_Q(uint32_t session, double* cutoff, double* boost);
int32_t tkr7300_BER_channelIcFirCoefReset(uint32_t session);
int32_t tkr7300_BER_channelIcDetectorType(uint32_t session, int16_t detectorType);
int32_t tkr7300_BER_channelIcDetectorType_Q(uint32_t session, int16_t* detectorType);
int32_t tkr7300_BER_channelIcPrecompState(uint32_t session, uint16_t on);
int32_t tkr7300_BER_channelIcPrecompState_Q(uint32_t session, uint16_t* on);
int32_t tkr7300_BER_channelIcPrecompDelay(uint32_t session, const double* delays);
int32_t tkr7300_BER_channelIcPrecompDelay_Q(uint32_t session, double* delays);
int32_t tkr7300_BER_channelIcEndec(uint32_t session, uint16_t option1, int16_t endecType, uint16_t option2);
int32_t tkr7300_BER_channelIcEndec_Q(uint32_t session, uint16_t* option1, int16_t* endecType, uint16_t* option2);
int32_t tkr7300_BER_selectTestSignal(uint32_t session, int16_t testSignal);
int32_t tkr7300_BER_selectTestSignal_Q(uint32_t session, int16_t* testSignal);
int32_t tkr7300_BER_testSignalString_Q(uint32_t session, int16_t testSignal, char* name, char* description);
int32_t tkr7300_BER_channelIcProperty(uint32_t session, int32_t property, const double* values);
int32_t tkr7300_BER_channelIcProperty_Q(uint32_t session, int32_t property, double* values);

/* Its registers have addresses 0 to 0x3FFFF and bits 15 to 0; a block has 1 to 256 of them. The slots 0 to 3 keep
   whole sets. After writing registers, tkr7300_BER_channelIcUpdateState brings the parameters up to date. */
int32_t tkr7300_BER_channelIcRegister(uint32_t session, int32_t address, int32_t msb, int32_t lsb, int32_t value);
int32_t tkr7300_BER_channelIcRegister_Q(uint32_t session, int32_t address, int32_t msb, int32_t lsb, int32_t* value);
int32_t tkr7300_BER_channelIcMultipleRegisters(uint32_t session, int32_t count, const int32_t* addresses,
                                               const int32_t* values);
int32_t tkr7300_BER_channelIcMultipleRegisters_Q(uint32_t session, int32_t count, const int32_t* addresses,
                                                 int32_t* values);
int32_t tkr7300_BER_channelIcRegistersSave(uint32_t session, int16_t slot);
int32_t tkr7300_BER_channelIcRegistersRecall(uint32_t session, int16_t slot);
int32_t tkr7300_BER_channelIcUpdateState(uint32_t session);

/* The 0 to 256 registers that the IC changes by itself while it reads. The query needs room for 256. */
int32_t tkr7300_BER_channelIcAdaptiveRegister(uint32_t session, int32_t count, const int32_t* addresses);
int32_t tkr7300_BER_channelIcAdaptiveRegister_Q(uint32_t session, int32_t* count, int32_t* addresses);

/* The board that carries the IC: its registers, 0 to 0x7FFFF, and the words of its memory. */
int32_t tkr7300_BER_channelBoardIoData(uint32_t session, int32_t address, int32_t value);
int32_t tkr7300_BER_channelBoardIoData_Q(uint32_t session, int32_t address, int32_t* value);
int32_t tkr7300_BER_channelBoardRomData(uint32_t session, int32_t address, int32_t count, const int32_t* values);
int32_t tkr7300_BER_channelBoardRomData_Q(uint32_t session, int32_t address, int32_t count, int32_t* values);
int32_t tkr7300_BER_channelBoardRomAddressRange_Q(uint32_t session, int32_t* first, int32_t* last);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
