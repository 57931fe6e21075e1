#include "tkr7300/head.h"

#include "capi/call.h"

using namespace capi;

int32_t tkr7300_senseStimulusMode(uint32_t session, int16_t mode) {
    return call(session, &Core::senseStimulusMode, mode);
}
int32_t tkr7300_senseStimulusMode_Q(uint32_t session, int16_t* mode) {
    return call(session, &Core::senseStimulusMode_Q, mode);
}
int32_t tkr7300_senseStimulus(uint32_t session, double stimulus) {
    return call(session, &Core::senseStimulus, stimulus);
}
int32_t tkr7300_senseStimulus_Q(uint32_t session, double* stimulus) {
    return call(session, &Core::senseStimulusQ, stimulus);
}
int32_t tkr7300_senseStimulusRange_Q(uint32_t session, int16_t mode, double* minimum, double* maximum) {
    return call(session, &Core::senseStimulusRangeQ, mode, minimum, maximum);
}
int32_t tkr7300_senseStimulusImmediate(uint32_t session, double stimulus) {
    return call(session, &Core::senseStimulusImmediate, stimulus);
}

int32_t tkr7300_senseCurrent(uint32_t session, double current) {
    return call({session, kSenseCurrentMode}, &Core::senseCurrent, current);
}
int32_t tkr7300_senseCurrent_Q(uint32_t session, double* current) {
    return call({session, kSenseCurrentMode}, &Core::senseCurrentQ, current);
}
int32_t tkr7300_senseCurrentRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::senseCurrentRangeQ, minimum, maximum);
}
int32_t tkr7300_senseCurrentImmediate(uint32_t session, double current) {
    return call({session, kSenseCurrentMode}, &Core::senseCurrentImmediate, current);
}

int32_t tkr7300_senseStimulusPolarity(uint32_t session, int16_t mode) {
    return call(session, &Core::senseCurrentPolarityMode, mode);
}
int32_t tkr7300_senseStimulusPolarity_Q(uint32_t session, int16_t* mode) {
    return call(session, &Core::senseCurrentPolarityModeQ, mode);
}
int32_t tkr7300_senseCurrentPolarity(uint32_t session, int16_t mode) {
    return call(session, &Core::senseCurrentPolarityMode, mode);
}
int32_t tkr7300_senseCurrentPolarity_Q(uint32_t session, int16_t* mode) {
    return call(session, &Core::senseCurrentPolarityModeQ, mode);
}

int32_t tkr7300_updateHeadAmp(uint32_t session) { return call(session, &Core::updateHeadAmp); }
int32_t tkr7300_headAmpName_Q(uint32_t session, char* name) { return call(session, &Core::headAmpNameQ, name); }
int32_t tkr7300_headAmpSerialNumber_Q(uint32_t session, char* serialNumber) {
    return call(session, &Core::headAmpSerialNumberQ, serialNumber);
}
int32_t tkr7300_headAmpIcName_Q(uint32_t session, char* name, char* secondName) {
    return call(session, &Core::headAmpIcNameQ, name, secondName);
}
int32_t tkr7300_headAmpBufferName_Q(uint32_t session, char* name) {
    return call(session, &Core::headAmpBufferNameQ, name);
}
int32_t tkr7300_headAmpBufferSerialNumber_Q(uint32_t session, char* serialNumber) {
    return call(session, &Core::headAmpBufferSerialNumberQ, serialNumber);
}
int32_t tkr7300_headAmpInputImpedance_Q(uint32_t session, double* ohms) {
    return call(session, &Core::headAmpInputImpedanceQ, ohms);
}
int32_t tkr7300_headAmpFaultStat_Q(uint32_t session, uint16_t* fault) {
    return call(session, &Core::headAmpFaultStatQ, fault);
}
int32_t tkr7300_headAmpActiveChannel(uint32_t session, int16_t channel) {
    return call(session, &Core::headAmpActiveChannel, channel);
}
int32_t tkr7300_headAmpActiveChannel_Q(uint32_t session, int16_t* channel) {
    return call(session, &Core::headAmpActiveChannelQ, channel);
}
int32_t tkr7300_headAmpActiveChannelRange_Q(uint32_t session, int16_t* lowest, int16_t* highest) {
    return call(session, &Core::headAmpActiveChannelRangeQ, lowest, highest);
}
int32_t tkr7300_headAmpProperty(uint32_t session, int32_t property, double value) {
    return call(session, &Core::headAmpProperty, property, value);
}
int32_t tkr7300_headAmpProperty_Q(uint32_t session, int32_t property, double* value) {
    return call(session, &Core::headAmpPropertyQ, property, value);
}
int32_t tkr7300_headAmpRegister(uint32_t session, int16_t address, int16_t upperBit, int16_t lowerBit, int32_t value) {
    return call(session, &Core::headAmpRegister, address, upperBit, lowerBit, value);
}
int32_t tkr7300_headAmpRegister_Q(uint32_t session, int16_t address, int16_t upperBit, int16_t lowerBit,
                                  int32_t* value) {
    return call(session, &Core::headAmpRegisterQ, address, upperBit, lowerBit, value);
}
int32_t tkr7300_selectCalibrateOutputPort(uint32_t session, int16_t port) {
    return call(session, &Core::selectCalibrateOutputPort, port);
}
int32_t tkr7300_selectCalibrateOutputPort_Q(uint32_t session, int16_t* port) {
    return call(session, &Core::selectCalibrateOutputPort_Q, port);
}

int32_t tkr7300_headAmpInfoFile(uint32_t session, const char* fileName) {
    return call({session, kDriveOff}, &Core::headAmpInfoFile, fileName);
}
int32_t tkr7300_headAmpInfoFile_Q(uint32_t session, char* fileName) {
    return call(session, &Core::headAmpInfoFileQ, fileName);
}

int32_t tkr7300_selectFilter(uint32_t session, int16_t filter) { return call(session, &Core::selectFilter, filter); }
int32_t tkr7300_selectFilter_Q(uint32_t session, int16_t* filter) {
    return call(session, &Core::selectFilterQ, filter);
}
int32_t tkr7300_filterState_Q(uint32_t session, int16_t filter, uint16_t* state) {
    return call(session, &Core::filterStateQ, filter, state);
}
int32_t tkr7300_filterInformation_Q(uint32_t session, int16_t filter, int16_t* kind, int16_t* poles, int16_t* revision,
                                    double* minimumCutoff, double* maximumCutoff, char* name, char* text) {
    return call(session, &Core::filterInformationQ, filter, kind, poles, revision, minimumCutoff, maximumCutoff, name,
                text);
}

int32_t tkr7300_ampGain(uint32_t session, double ratio) { return call(session, &Core::ampGain, ratio); }
int32_t tkr7300_ampGain_Q(uint32_t session, double* ratio) { return call(session, &Core::ampGainQ, ratio); }
int32_t tkr7300_hampGain_Q(uint32_t session, double* gainDb) { return call(session, &Core::headAmpGainQ, gainDb); }
int32_t tkr7300_filterGain(uint32_t session, int16_t gainDb) { return call(session, &Core::filterGain, gainDb); }
int32_t tkr7300_filterGain_Q(uint32_t session, int16_t* gainDb) { return call(session, &Core::filterGainQ, gainDb); }

int32_t tkr7300_measurementMode(uint32_t session, int16_t mode) { return call(session, &Core::measurementMode, mode); }
int32_t tkr7300_measurementMode_Q(uint32_t session, int16_t* mode) {
    return call(session, &Core::measurementModeQ, mode);
}
int32_t tkr7300_isolatedPulseReference(uint32_t session, double amplitude, double width) {
    return call(session, &Core::isolatedPulseReference, amplitude, width);
}
int32_t tkr7300_isolatedPulseReference_Q(uint32_t session, double* amplitude, double* width) {
    return call(session, &Core::isolatedPulseReferenceQ, amplitude, width);
}
int32_t tkr7300_inputRange(uint32_t session, double range) { return call(session, &Core::inputRange, range); }
int32_t tkr7300_inputRange_Q(uint32_t session, double* range) { return call(session, &Core::inputRangeQ, range); }

int32_t tkr7300_systemCalEnable(uint32_t session, uint16_t on) { return call(session, &Core::systemCalEnable, on); }
int32_t tkr7300_systemCalEnable_Q(uint32_t session, uint16_t* on) { return call(session, &Core::systemCalEnableQ, on); }

int32_t tkr7300_measureReadHeadDcr(uint32_t session, double stimulus) {
    return call(session, &Core::measureReadHeadDcr, stimulus);
}
int32_t tkr7300_measureReadHeadDcrEx(uint32_t session, int16_t mode, double stimulus) {
    return call(session, &Core::measureReadHeadDcrEx, mode, stimulus);
}
int32_t tkr7300_readHeadDcr_Q(uint32_t session, double* ohms) { return report(session, &Core::readHeadDcrQ, ohms); }
int32_t tkr7300_measureWriteHeadDcr(uint32_t session, double current) {
    return call(session, &Core::measureWriteHeadDcr, current);
}
int32_t tkr7300_writeHeadDcr_Q(uint32_t session, double* ohms) { return report(session, &Core::writeHeadDcrQ, ohms); }
int32_t tkr7300_measureHeadAmpReadDcv(uint32_t session) { return call(session, &Core::measureHeadAmpReadDcv); }
int32_t tkr7300_headAmpReadDcv_Q(uint32_t session, double* volts) {
    return report(session, &Core::headAmpReadDcv_Q, volts);
}

int32_t tkr7300_senseReferenceDcr(uint32_t session, double ohms) {
    return call(session, &Core::senseReferenceDcr, ohms);
}
int32_t tkr7300_senseReferenceDcr_Q(uint32_t session, double* ohms) {
    return call(session, &Core::senseReferenceDcrQ, ohms);
}
int32_t tkr7300_writeReferenceDcr(uint32_t session, double ohms) {
    return call(session, &Core::writeReferenceDcr, ohms);
}
int32_t tkr7300_writeReferenceDcr_Q(uint32_t session, double* ohms) {
    return call(session, &Core::writeReferenceDcrQ, ohms);
}
