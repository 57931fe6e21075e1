/* The read path: the bias of the read element, the head amplifier, filters and gain, and the head's resistance. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

enum { tkr7300_SENSE_CURRENT = 0, tkr7300_SENSE_VOLTAGE = 1, tkr7300_SENSE_POWER = 2 };

/* The read element is biased by a current, a voltage or a power, as far as the amplifier can. Each mode keeps its
   own stimulus. A mode without calibration is in force although its choice gives tkr7300_ERROR_CAL_FAILED. The
   stimulus is applied by the next read, or at once by the immediate form. */
int32_t tkr7300_senseStimulusMode(uint32_t session, int16_t mode);
int32_t tkr7300_senseStimulusMode_Q(uint32_t session, int16_t* mode);
int32_t tkr7300_senseStimulus(uint32_t session, double stimulus);
int32_t tkr7300_senseStimulus_Q(uint32_t session, double* stimulus);
int32_t tkr7300_senseStimulusRange_Q(uint32_t session, int16_t mode, double* minimum, double* maximum);
int32_t tkr7300_senseStimulusImmediate(uint32_t session, double stimulus);

/* The stimulus of the current mode. In the other modes all but the range answer tkr7300_ERROR_INV_SETUP. */
int32_t tkr7300_senseCurrent(uint32_t session, double current);
int32_t tkr7300_senseCurrent_Q(uint32_t session, double* current);
int32_t tkr7300_senseCurrentRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300_senseCurrentImmediate(uint32_t session, double current);

/* The polarity mode of the stimulus, 0 to 2 as far as the amplifier has them: one setting under two names. An
   amplifier that lacks the chosen mode works in its own default, which the queries then give. */
int32_t tkr7300_senseStimulusPolarity(uint32_t session, int16_t mode);
int32_t tkr7300_senseStimulusPolarity_Q(uint32_t session, int16_t* mode);
int32_t tkr7300_senseCurrentPolarity(uint32_t session, int16_t mode);
int32_t tkr7300_senseCurrentPolarity_Q(uint32_t session, int16_t* mode);

/* The head amplifier and its buffer board. Call tkr7300_updateHeadAmp after you changed the amplifier; when its
   definition doesn't fit and can't be loaded again, the output stays off. Repeat a change that has failed: the module
   may hold parts of two definitions. Properties need a K7161A: a K7161B answers tkr7300_ERROR_NSUP_FUNC. */
int32_t tkr7300_updateHeadAmp(uint32_t session);
int32_t tkr7300_headAmpName_Q(uint32_t session, char* name);
int32_t tkr7300_headAmpSerialNumber_Q(uint32_t session, char* serialNumber);
int32_t tkr7300_headAmpIcName_Q(uint32_t session, char* name, char* secondName);
int32_t tkr7300_headAmpBufferName_Q(uint32_t session, char* name);
int32_t tkr7300_headAmpBufferSerialNumber_Q(uint32_t session, char* serialNumber);
int32_t tkr7300_headAmpInputImpedance_Q(uint32_t session, double* ohms);
int32_t tkr7300_headAmpFaultStat_Q(uint32_t session, uint16_t* fault);
int32_t tkr7300_headAmpActiveChannel(uint32_t session, int16_t channel);
int32_t tkr7300_headAmpActiveChannel_Q(uint32_t session, int16_t* channel);
int32_t tkr7300_headAmpActiveChannelRange_Q(uint32_t session, int16_t* lowest, int16_t* highest);
int32_t tkr7300_headAmpProperty(uint32_t session, int32_t property, double value);
int32_t tkr7300_headAmpProperty_Q(uint32_t session, int32_t property, double* value);
int32_t tkr7300_headAmpRegister(uint32_t session, int16_t address, int16_t upperBit, int16_t lowerBit, int32_t value);
int32_t tkr7300_headAmpRegister_Q(uint32_t session, int16_t address, int16_t upperBit, int16_t lowerBit,
                                  int32_t* value);
int32_t tkr7300_selectCalibrateOutputPort(uint32_t session, int16_t port);
int32_t tkr7300_selectCalibrateOutputPort_Q(uint32_t session, int16_t* port);

/* The amplifier's definition file, which is changed with the drive off. The query's buffer holds 512 bytes; the name
   is empty until one is set. */
int32_t tkr7300_headAmpInfoFile(uint32_t session, const char* fileName);
int32_t tkr7300_headAmpInfoFile_Q(uint32_t session, char* fileName);

/* The filters 0 to 3 of the filter matrix. A filter's state is 1 when it is plugged in; its kind is 0 none, 1
   through, 2 fixed low-pass, 3 programmable low-pass. Without the module all answers are 0 or empty. */
int32_t tkr7300_selectFilter(uint32_t session, int16_t filter);
int32_t tkr7300_selectFilter_Q(uint32_t session, int16_t* filter);
int32_t tkr7300_filterState_Q(uint32_t session, int16_t filter, uint16_t* state);
int32_t tkr7300_filterInformation_Q(uint32_t session, int16_t filter, int16_t* kind, int16_t* poles, int16_t* revision,
                                    double* minimumCutoff, double* maximumCutoff, char* name, char* text);

/* The gain of the whole path is a ratio; it is the head amplifier's and the filter matrix's together, both in dB.
   Setting it sets the filter gain, as far as 0 to 32 dB reach. */
int32_t tkr7300_ampGain(uint32_t session, double ratio);
int32_t tkr7300_ampGain_Q(uint32_t session, double* ratio);
int32_t tkr7300_hampGain_Q(uint32_t session, double* gainDb);
int32_t tkr7300_filterGain(uint32_t session, int16_t gainDb);
int32_t tkr7300_filterGain_Q(uint32_t session, int16_t* gainDb);

/* Mode 0 derives the input range from the isolated pulse that is expected (amplitude and width above 0), mode 1
   takes the range that is given (above 0). */
int32_t tkr7300_measurementMode(uint32_t session, int16_t mode);
int32_t tkr7300_measurementMode_Q(uint32_t session, int16_t* mode);
int32_t tkr7300_isolatedPulseReference(uint32_t session, double amplitude, double width);
int32_t tkr7300_isolatedPulseReference_Q(uint32_t session, double* amplitude, double* width);
int32_t tkr7300_inputRange(uint32_t session, double range);
int32_t tkr7300_inputRange_Q(uint32_t session, double* range);

/* Whether the cable calibration is used; always off with a head interface of revision A or none. */
int32_t tkr7300_systemCalEnable(uint32_t session, uint16_t on);
int32_t tkr7300_systemCalEnable_Q(uint32_t session, uint16_t* on);

/* Direct-current resistance of the two elements, and the direct voltage across the read element. These need no
   turning disk. A query gives the value and the status of the last measurement: tkr7300_ERROR_DATA_CORRUPT before
   the first. With the output on, the stimulus of a resistance measurement stays until the next read or immediate
   setting. One that can't put the write gate or another source back switches the output off. */
int32_t tkr7300_measureReadHeadDcr(uint32_t session, double stimulus);
int32_t tkr7300_measureReadHeadDcrEx(uint32_t session, int16_t mode, double stimulus);
int32_t tkr7300_readHeadDcr_Q(uint32_t session, double* ohms);
int32_t tkr7300_measureWriteHeadDcr(uint32_t session, double current);
int32_t tkr7300_writeHeadDcr_Q(uint32_t session, double* ohms);
int32_t tkr7300_measureHeadAmpReadDcv(uint32_t session);
int32_t tkr7300_headAmpReadDcv_Q(uint32_t session, double* volts);

/* The resistances that the elements are expected to have, 0.1 to 1000 ohms. */
int32_t tkr7300_senseReferenceDcr(uint32_t session, double ohms);
int32_t tkr7300_senseReferenceDcr_Q(uint32_t session, double* ohms);
int32_t tkr7300_writeReferenceDcr(uint32_t session, double ohms);
int32_t tkr7300_writeReferenceDcr_Q(uint32_t session, double* ohms);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
