// The functions of include/vmxt7161.h. Each one finds the module of its session and runs a command of its manual or
// calls one member of a part; what that throws becomes the status.
#include "vmxt7161.h"

#include "modules/common/dsp/dsp_registry.h"
#include "modules/vmxt7161/module.h"
#include "modules/vmxt7161/statuses.h"
#include "platform/text.h"

#include <functional>

using namespace modules;
using namespace modules::k7161;
using platform::copyText;

namespace {

auto& sessions = *new DspRegistry<CVmxt7161>(VI_ERROR_INV_OBJECT, kNoMemory);

// What the module has no choice about.
constexpr int16_t kAnalogueController = 0, kFaceUp = 1;

constexpr BlockItems::Line kWriteLine;
constexpr BlockItems::Line senseLine(int16_t mode) { return {true, mode}; }

/// A text of the amplifier, of at most `longest` characters; it is empty when the call fails.
template <typename Member, typename... Arguments>
int32_t askText(uint32_t session, char* text, std::size_t longest, Member member, Arguments... arguments) {
    auto query = [&](CVmxt7161& module, char* buffer) {
        *buffer = '\0';
        copyText(buffer, longest + 1, std::invoke(member, partOf<Amplifier>(module), arguments...));
    };
    return sessions.call(session, query, text);
}

void icName(CVmxt7161& module, char* name, char* description) {
    *name = *description = '\0';
    const IcTexts texts = partOf<Amplifier>(module).headAmpIcName_Q();
    copyText(name, sessions.kTextSize, texts.chipName);
    copyText(description, sessions.kTextSize, texts.chipDescription);
}

void subModuleInfo(CVmxt7161& module, int16_t subBoard, char* partNumber, char* serialNumber, char* revision,
                   char* name, char* description) {
    const auto& texts = partOf<Boards>(module).subModuleInfo_Q(subBoard).texts;
    copyText(partNumber, sessions.kTextSize, texts[ProductInfo::kPartNumber]);
    copyText(serialNumber, sessions.kTextSize, texts[ProductInfo::kSerialNumber]);
    copyText(revision, sessions.kTextSize, texts[ProductInfo::kRevision]);
    copyText(name, sessions.kTextSize, texts[ProductInfo::kName]);
    copyText(description, sessions.kTextSize, texts[ProductInfo::kDescription]);
}

void selfTest(CVmxt7161& module, int16_t* result, char* message) {
    const platform::Status found = module.self_test();
    *result = found == 0 ? 0 : -1;
    copyText(message, sessions.kTextSize, found == 0 ? "Self test passed." : module.errors().error_message(found));
}

/// The way from the amplifier to the module has a gain of 1 over the whole band.
void onStageGain(CVmxt7161&, int16_t* count, double* frequencies, double* gains) {
    *count = 2;
    give({1e6, 1e9}, &frequencies[0], &frequencies[1]);
    give({1, 1}, &gains[0], &gains[1]);
}

constexpr auto kUhaConstants = [](CVmxt7161& module, auto*... results) {
    const BlockItems::UhaConstants constants = partOf<BlockItems>(module).uhaCstCalInfo_Q();
    const double* constant = constants.data();
    ((*results = *constant++), ...);
};

} // namespace

// Session, errors and identification
int32_t vmxt7161_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    if (session) *session = 0;
    return sessions.open(session, resource, idQuery, reset);
}
int32_t vmxt7161_close(uint32_t session) { return sessions.close(session); }
int32_t vmxt7161_reset(uint32_t session) { return sessions.call(session, &CVmxt7161::reset); }
int32_t vmxt7161_error_query(uint32_t session, int32_t* code, char* text) {
    return sessions.error_query(session, code, text);
}
int32_t vmxt7161_error_message(uint32_t session, int32_t status, char* text) {
    return sessions.error_message(session, status, text);
}
int32_t vmxt7161_set_error_callback(uint32_t session, vmxt7161_ErrorCallback callback, void* userData) {
    return sessions.set_error_callback(session, callback, userData);
}
int32_t vmxt7161_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return sessions.texts(
        session, {{driverRevision, &CVmxt7161::driverRevision}, {firmwareRevision, &CVmxt7161::firmwareRevision}});
}
int32_t vmxt7161_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serialNumber) {
    return sessions.texts(session, {{hardwareRevision, &CVmxt7161::hardware_rev_Q},
                                    {driverRevision, &CVmxt7161::driverRevision},
                                    {firmwareRevision, &CVmxt7161::firmwareRevision},
                                    {serialNumber, &CVmxt7161::serial_Q}});
}
int32_t vmxt7161_subModuleInfo_Q(uint32_t session, int16_t subBoard, char* partNumber, char* serialNumber,
                                 char* revision, char* name, char* description) {
    return sessions.call(session, subModuleInfo, subBoard, partNumber, serialNumber, revision, name, description);
}
int32_t vmxt7161_self_test(uint32_t session, int16_t* result, char* message) {
    return sessions.call(session, selfTest, result, message);
}
int32_t vmxt7161_testMode(uint32_t session, int32_t mode) { return sessions.call(session, &CVmxt7161::testMode, mode); }
int32_t vmxt7161_testMode_Q(uint32_t session, int32_t* mode) {
    return sessions.ask(session, mode, &CVmxt7161::testMode_Q);
}

// Starts and ends
int32_t vmxt7161_initImmSeq(uint32_t session, uint32_t trigger, uint32_t bnc1, uint32_t bnc2, uint32_t headPosition,
                            uint32_t writeCurrent, uint32_t senseStimulus) {
    return sessions.call(session, &Sequencer::initImmSeq,
                         Sequencer::Handles{trigger, bnc1, bnc2, headPosition, writeCurrent, senseStimulus});
}
int32_t vmxt7161_initImmSeqFrun(uint32_t session, uint32_t trigger, uint32_t bnc1, uint32_t bnc2, uint32_t headPosition,
                                uint32_t writeCurrent, uint32_t senseStimulus) {
    return sessions.call(session, &Sequencer::initImmSeqFrun,
                         Sequencer::Handles{trigger, bnc1, bnc2, headPosition, writeCurrent, senseStimulus});
}
int32_t vmxt7161_wai(uint32_t session) { return sessions.call(session, &CVmxt7161::wai); }
int32_t vmxt7161_abor(uint32_t session) { return sessions.call(session, &Sequencer::abor); }
int32_t vmxt7161_segLoopMode(uint32_t session, uint16_t mode) {
    return sessions.set(session, command::segLoopMode, mode);
}
int32_t vmxt7161_initFreeRun(uint32_t session, int32_t selector, int16_t enable, double bnc1Delay, double bnc1Width,
                             double bnc2Delay, double bnc2Width, double writeCurrent, double senseCurrent,
                             double headPosition) {
    return vmxt7161_initFreeRunSensStim(session, selector, enable, bnc1Delay, bnc1Width, bnc2Delay, bnc2Width,
                                        writeCurrent, kCurrentMode, senseCurrent, headPosition);
}
int32_t vmxt7161_initFreeRunSensStim(uint32_t session, int32_t selector, int16_t enable, double bnc1Delay,
                                     double bnc1Width, double bnc2Delay, double bnc2Width, double writeCurrent,
                                     int16_t stimulusMode, double stimulus, double headPosition) {
    return sessions.call(session, &Sequencer::initFreeRunSensStim,
                         Sequencer::FreeRun{selector,
                                            enable,
                                            {bnc1Delay, bnc1Width},
                                            {bnc2Delay, bnc2Width},
                                            writeCurrent,
                                            stimulusMode,
                                            stimulus,
                                            headPosition});
}
int32_t vmxt7161_aborFreeRun(uint32_t session) { return sessions.call(session, &Sequencer::aborFreeRun); }

// Fine positioner
int32_t vmxt7161_headPosFineImm(uint32_t session, double position) {
    return sessions.call(session, &Positioner::headPosFineImm, position);
}
int32_t vmxt7161_headPosFineZero(uint32_t session, double position) {
    return sessions.call(session, &Positioner::headPosFineZero, position);
}
int32_t vmxt7161_headPosFineZero_Q(uint32_t session, double* position) {
    return sessions.query(session, command::headPosFineZero, position);
}
int32_t vmxt7161_headPosFineStat(uint32_t session, uint16_t on) {
    return sessions.set(session, command::headPosFineStat, on != 0);
}
int32_t vmxt7161_headPosFineStat_Q(uint32_t session, uint16_t* on) {
    return sessions.query(session, command::headPosFineStat, on);
}
int32_t vmxt7161_headPosFineCoef(uint32_t session, double coefficient) {
    return sessions.set(session, command::headPosFineCoef, coefficient);
}
int32_t vmxt7161_headPosFineCoef_Q(uint32_t session, double* coefficient) {
    return sessions.query(session, command::headPosFineCoef, coefficient);
}
int32_t vmxt7161_headPosFineContPol(uint32_t session, int16_t polarity) {
    return sessions.set(session, command::headPosFineContPol, polarity);
}
int32_t vmxt7161_headPosFineContPol_Q(uint32_t session, int16_t* polarity) {
    return sessions.query(session, command::headPosFineContPol, polarity);
}
int32_t vmxt7161_headPosFineContType_Q(uint32_t session, int16_t* type) {
    return sessions.ask(session, type, [](CVmxt7161&) { return kAnalogueController; });
}
int32_t vmxt7161_headPosFineMoveConfig(uint32_t session, int32_t type, int32_t order, const double* coefficients) {
    return sessions.call(session, &Positioner::headPosFineMoveConfig, type, order, MayBeNull(coefficients));
}
int32_t vmxt7161_headPosFineMoveConfig_Q(uint32_t session, int32_t* type, int32_t* order, double* coefficients) {
    return sessions.call(session, &Positioner::headPosFineMoveConfig_Q, type, order, coefficients);
}
int32_t vmxt7161_headPosFineUserSettleTime(uint32_t session, double seconds) {
    return sessions.set(session, command::headPosFineUserSettleTime, seconds);
}
int32_t vmxt7161_headPosFineUserSettleTime_Q(uint32_t session, double* seconds) {
    return sessions.query(session, command::headPosFineUserSettleTime, seconds);
}
int32_t vmxt7161_calDataPiezOffset(uint32_t session, uint16_t on) {
    return sessions.call(session, &Positioner::calDataPiezOffset, on);
}
int32_t vmxt7161_calDataPiez(uint32_t session, int16_t count, const double* volts, const double* positions) {
    return sessions.call(session, &Positioner::calDataPiez, count, volts, positions);
}
int32_t vmxt7161_dataPiezCont(uint32_t session, double, double, double) {
    return sessions.call(session, &Positioner::dataPiezCont);
}
int32_t vmxt7161_dataPiezCont_Q(uint32_t session, double* value1, double* value2, double* value3) {
    return sessions.call(session, &Positioner::dataPiezCont_Q, value1, value2, value3);
}
int32_t vmxt7161_headFaceDir_Q(uint32_t session, int16_t* direction) {
    return sessions.ask(session, direction, [](CVmxt7161&) { return kFaceUp; });
}

// Currents
int32_t vmxt7161_currStat(uint32_t session, uint16_t on) { return sessions.call(session, &Amplifier::currStat, on); }
int32_t vmxt7161_currStat_Q(uint32_t session, uint16_t* on) { return sessions.ask(session, on, &Currents::currStat_Q); }
int32_t vmxt7161_currRange_Q(uint32_t session, double* minimum, double* maximum) {
    return sessions.call(session, &Currents::writCurrRange_Q, minimum, maximum);
}
int32_t vmxt7161_writCurrImm(uint32_t session, double current) {
    return sessions.call(session, &Currents::writCurrImm, current);
}
int32_t vmxt7161_writCurrRange_Q(uint32_t session, double* minimum, double* maximum) {
    return sessions.call(session, &Currents::writCurrRange_Q, minimum, maximum);
}
int32_t vmxt7161_sensCurrImm(uint32_t session, double current) {
    return vmxt7161_sensStimImm(session, kCurrentMode, current);
}
int32_t vmxt7161_sensCurrPolWrit(uint32_t session, int16_t polarity) {
    return sessions.set(session, command::sensCurrPolWrit, polarity);
}
int32_t vmxt7161_sensCurrPolWrit_Q(uint32_t session, int16_t* polarity) {
    return sessions.query(session, command::sensCurrPolWrit, polarity);
}
int32_t vmxt7161_sensStimImm(uint32_t session, int16_t mode, double value) {
    return sessions.call(session, &Currents::sensStimImm, mode, value);
}
int32_t vmxt7161_sensStimRange_Q(uint32_t session, int16_t mode, double* minimum, double* maximum) {
    return sessions.call(session, &Currents::sensStimRange_Q, mode, minimum, maximum);
}
int32_t vmxt7161_sensStimSupp_Q(uint32_t session, int16_t mode, uint16_t* supported, uint16_t* calibrated) {
    return sessions.call(session, &Currents::sensStimSupp_Q, mode, supported, calibrated);
}
int32_t vmxt7161_sensStimPolWrit(uint32_t session, int16_t /*mode*/, int16_t polarity) {
    return vmxt7161_sensCurrPolWrit(session, polarity);
}
int32_t vmxt7161_sensStimPolWrit_Q(uint32_t session, int16_t /*mode*/, int16_t* polarity) {
    return vmxt7161_sensCurrPolWrit_Q(session, polarity);
}

// Resistance
int32_t vmxt7161_measDCR(uint32_t session, int16_t element, double stimulus, double* resistance) {
    return sessions.call(session, &Resistance::measDCR, element, kCurrentMode, stimulus, resistance);
}
int32_t vmxt7161_measSensDCR(uint32_t session, int16_t mode, double stimulus, double* resistance) {
    return sessions.call(session, &Resistance::measDCR, kSenseElement, mode, stimulus, resistance);
}
int32_t vmxt7161_writDCRRef(uint32_t session, double resistance) {
    return sessions.call(session, &Resistance::setReference, &command::writDCRRef, resistance);
}
int32_t vmxt7161_writDCRRef_Q(uint32_t session, double* resistance) {
    return sessions.query(session, command::writDCRRef, resistance);
}
int32_t vmxt7161_sensDCRRef(uint32_t session, double resistance) {
    return sessions.call(session, &Resistance::setReference, &command::sensDCRRef, resistance);
}
int32_t vmxt7161_sensDCRRef_Q(uint32_t session, double* resistance) {
    return sessions.query(session, command::sensDCRRef, resistance);
}

// Track timing
int32_t vmxt7161_trackTime(uint32_t session, double seconds) {
    return sessions.set(session, command::trackTime, seconds);
}
int32_t vmxt7161_trackTime_Q(uint32_t session, double* seconds) {
    return sessions.query(session, command::trackTime, seconds);
}
int32_t vmxt7161_sectCoun(uint32_t session, int16_t sectors) {
    return sessions.set(session, command::sectCoun, sectors);
}
int32_t vmxt7161_sectCoun_Q(uint32_t session, int16_t* sectors) {
    return sessions.query(session, command::sectCoun, sectors);
}
int32_t vmxt7161_sectTime(uint32_t session, double seconds) {
    return sessions.set(session, command::sectTime, seconds);
}
int32_t vmxt7161_sectTime_Q(uint32_t session, double* seconds) {
    return sessions.query(session, command::sectTime, seconds);
}
int32_t vmxt7161_indTrigDel(uint32_t session, double seconds) {
    return sessions.set(session, command::indTrigDel, seconds);
}
int32_t vmxt7161_indTrigDel_Q(uint32_t session, double* seconds) {
    return sessions.query(session, command::indTrigDel, seconds);
}
int32_t vmxt7161_indPol(uint32_t session, int16_t polarity) { return sessions.set(session, command::indPol, polarity); }
int32_t vmxt7161_indPol_Q(uint32_t session, int16_t* polarity) {
    return sessions.query(session, command::indPol, polarity);
}
int32_t vmxt7161_indSour(uint32_t session, int16_t source) { return sessions.set(session, command::indSour, source); }
int32_t vmxt7161_indSour_Q(uint32_t session, int16_t* source) {
    return sessions.query(session, command::indSour, source);
}
int32_t vmxt7161_measTrigDest(uint32_t session, int32_t destination) {
    return sessions.call(session, &Sequencer::measTrigDest, destination);
}
int32_t vmxt7161_measTrigDest_Q(uint32_t session, int32_t* destination) {
    return sessions.query(session, command::measTrigDest, destination);
}
int32_t vmxt7161_measTrigDel(uint32_t session, double seconds) {
    return sessions.set(session, command::measTrigDel, seconds);
}
int32_t vmxt7161_measTrigDel_Q(uint32_t session, double* seconds) {
    return sessions.query(session, command::measTrigDel, seconds);
}

// Write gate and buffer board
int32_t vmxt7161_writGateSour(uint32_t session, int16_t source) {
    return sessions.set(session, command::writGateSour, source);
}
int32_t vmxt7161_writGateSour_Q(uint32_t session, int16_t* source) {
    return sessions.query(session, command::writGateSour, source);
}
int32_t vmxt7161_bufBdWritDataSour(uint32_t session, int16_t source1, int16_t source2) {
    return sessions.set(session, command::bufBdWritDataSour, source1, source2);
}
int32_t vmxt7161_bufBdWritDataSour_Q(uint32_t session, int16_t* source1, int16_t* source2) {
    return sessions.query(session, command::bufBdWritDataSour, source1, source2);
}
int32_t vmxt7161_bufBdWritDataPolMode(uint32_t session, int16_t mode) {
    return sessions.call(session, &Boards::bufBdWritDataPolMode, mode);
}
int32_t vmxt7161_bufBdWritDataPolMode_Q(uint32_t session, int16_t* mode) {
    return sessions.query(session, command::bufBdWritDataPolMode, mode);
}
int32_t vmxt7161_bufBdWritDataFflStat_Q(uint32_t session, uint16_t* state) {
    return sessions.ask(session, state, &Boards::bufBdWritDataFflStat_Q);
}
int32_t vmxt7161_bufBdDCMonSour(uint32_t session, int16_t source) {
    return sessions.set(session, command::bufBdDCMonSour, source);
}
int32_t vmxt7161_bufBdDCMonSour_Q(uint32_t session, uint16_t* source) {
    return sessions.query(session, command::bufBdDCMonSour, source);
}
int32_t vmxt7161_bufBdDcMon_Q(uint32_t session, uint16_t channel, int32_t* adcCount, double* volts) {
    return sessions.call(session, &Boards::bufBdDcMon_Q, channel, adcCount, volts);
}

// Head amplifier
int32_t vmxt7161_headAmpStatus_Q(uint32_t session, int32_t* status) {
    return sessions.ask(session, status, &Amplifier::headAmpStatus_Q);
}
int32_t vmxt7161_headAmpFaultStat_Q(uint32_t session, uint16_t* faults) {
    return sessions.read(session, command::headAmpFaultStat_Q, faults);
}
int32_t vmxt7161_headAmpIcName_Q(uint32_t session, char* name, char* description) {
    return sessions.call(session, icName, name, description);
}
int32_t vmxt7161_readGain_Q(uint32_t session, double* gain) {
    return sessions.call(session, &Currents::readGain_Q, gain);
}
int32_t vmxt7161_inpImp_Q(uint32_t session, double* impedance) {
    return sessions.call(session, &Currents::inpImp_Q, impedance);
}
int32_t vmxt7161_haReg(uint32_t session, int16_t reg, int16_t upperBit, int16_t lowerBit, int32_t value) {
    return sessions.call(session, &Amplifier::haReg, reg, upperBit, lowerBit, value);
}
int32_t vmxt7161_haReg_Q(uint32_t session, int16_t reg, int16_t upperBit, int16_t lowerBit, int32_t* value) {
    return sessions.ask(session, value, &Amplifier::haReg_Q, reg, upperBit, lowerBit);
}
int32_t vmxt7161_haChannel(uint32_t session, int16_t active, int16_t dummy) {
    return sessions.set(session, command::haChannel, active, dummy);
}
int32_t vmxt7161_haChannel_Q(uint32_t session, int16_t* active, int16_t* dummy) {
    return sessions.query(session, command::haChannel, active, dummy);
}
int32_t vmxt7161_haChannelRange_Q(uint32_t session, int16_t* minimum, int16_t* maximum) {
    return sessions.call(session, &Amplifier::haChannelRange_Q, minimum, maximum);
}
int32_t vmxt7161_haIoStat(uint32_t session, int16_t line, uint16_t state) {
    return sessions.run(session, command::haIoStat, line, state);
}
int32_t vmxt7161_haIoStat_Q(uint32_t session, int16_t line, uint16_t* state) {
    return sessions.ask(session, state, &Amplifier::haIoStat_Q, line);
}
int32_t vmxt7161_haIoSignalName_Q(uint32_t session, int16_t line, char* name) {
    return askText(session, name, Amplifier::kLongestSignalName, &Amplifier::haIoSignalName_Q, line);
}

// Its definition
int32_t vmxt7161_haInfo(uint32_t session, int16_t block, const char* fileName) {
    return sessions.call(session, &Amplifier::haInfo, block, fileName);
}
int32_t vmxt7161_updateHaInfo(uint32_t session) { return sessions.call(session, &Amplifier::updateHaInfo); }
int32_t vmxt7161_saveHaInfo(uint32_t session, int16_t block) {
    return sessions.call(session, &Amplifier::saveHaInfo, block);
}
int32_t vmxt7161_haInfoStat_Q(uint32_t session, int16_t block, int32_t* status) {
    return sessions.ask(session, status, &Amplifier::haInfoStat_Q, block);
}
int32_t vmxt7161_haInfoFileName_Q(uint32_t session, int16_t block, char* fileName) {
    return askText(session, fileName, DefinitionName::kLongest, &Amplifier::haInfoFileName_Q, block);
}
int32_t vmxt7161_haInfoFilePath(uint32_t session, const char* directory) {
    return sessions.call(session, &Amplifier::haInfoFilePath, directory);
}
int32_t vmxt7161_haInfoFilePath_Q(uint32_t session, char* directory) {
    return askText(session, directory, Amplifier::kLongestDirectory, &Amplifier::haInfoFilePath_Q);
}

// Items of its blocks
int32_t vmxt7161_haBoardInfo(uint32_t session, int16_t boardType, int16_t activeChannel, int16_t dummyChannel,
                             const char* ioName, uint16_t ioWrite, uint16_t ioState, const char* out0Name,
                             uint16_t out0State, const char* out1Name, uint16_t out1State) {
    return vmxt7161_haBoardInfoEx(session, boardType, activeChannel, dummyChannel, ioName, ioWrite, ioState, out0Name,
                                  out0State, out1Name, out1State, 0);
}
int32_t vmxt7161_haBoardInfo_Q(uint32_t session, int16_t* boardType, int16_t* activeChannel, int16_t* dummyChannel,
                               char* ioName, uint16_t* ioWrite, uint16_t* ioState, char* out0Name, uint16_t* out0State,
                               char* out1Name, uint16_t* out1State) {
    return sessions.call(session, &BlockItems::haBoardInfo_Q, boardType, activeChannel, dummyChannel, ioName, ioWrite,
                         ioState, out0Name, out0State, out1Name, out1State, MayBeNull<int16_t*>(nullptr));
}
int32_t vmxt7161_haBoardInfoEx(uint32_t session, int16_t boardType, int16_t activeChannel, int16_t dummyChannel,
                               const char* ioName, uint16_t ioWrite, uint16_t ioState, const char* out0Name,
                               uint16_t out0State, const char* out1Name, uint16_t out1State, int16_t dcrMethod) {
    return sessions.call(session, &BlockItems::haBoardInfo, boardType, activeChannel, dummyChannel, ioName, ioWrite,
                         ioState, out0Name, out0State, out1Name, out1State, dcrMethod);
}
int32_t vmxt7161_haBoardInfoEx_Q(uint32_t session, int16_t* boardType, int16_t* activeChannel, int16_t* dummyChannel,
                                 char* ioName, uint16_t* ioWrite, uint16_t* ioState, char* out0Name,
                                 uint16_t* out0State, char* out1Name, uint16_t* out1State, int16_t* dcrMethod) {
    return sessions.call(session, &BlockItems::haBoardInfo_Q, boardType, activeChannel, dummyChannel, ioName, ioWrite,
                         ioState, out0Name, out0State, out1Name, out1State, dcrMethod);
}
int32_t vmxt7161_haCalInfoWritCurr(uint32_t session, double resistance, int16_t segments, const int32_t* crossings,
                                   const double* gains, const double* offsets, double minimum, double maximum) {
    return sessions.call(session, &BlockItems::haCalInfoLine, kWriteLine, resistance, segments, MayBeNull(crossings),
                         MayBeNull(gains), MayBeNull(offsets), minimum, maximum);
}
int32_t vmxt7161_haCalInfoWritCurr_Q(uint32_t session, double* resistance, int16_t* segments, int32_t* crossings,
                                     double* gains, double* offsets, double* minimum, double* maximum) {
    return sessions.call(session, &BlockItems::haCalInfoLine_Q, kWriteLine, resistance, segments, crossings, gains,
                         offsets, minimum, maximum);
}
int32_t vmxt7161_haCalInfoSensStim(uint32_t session, int16_t mode, double resistance, int16_t segments,
                                   const int32_t* crossings, const double* gains, const double* offsets, double minimum,
                                   double maximum) {
    return sessions.call(session, &BlockItems::haCalInfoLine, senseLine(mode), resistance, segments,
                         MayBeNull(crossings), MayBeNull(gains), MayBeNull(offsets), minimum, maximum);
}
int32_t vmxt7161_haCalInfoSensStim_Q(uint32_t session, int16_t mode, double* resistance, int16_t* segments,
                                     int32_t* crossings, double* gains, double* offsets, double* minimum,
                                     double* maximum) {
    return sessions.call(session, &BlockItems::haCalInfoLine_Q, senseLine(mode), resistance, segments, crossings, gains,
                         offsets, minimum, maximum);
}
int32_t vmxt7161_haCalInfoGain(uint32_t session, int16_t rows, int16_t columns, const double* impedances,
                               const double* voltageGains, const double* gains) {
    return sessions.call(session, &BlockItems::haCalInfoGain, rows, columns, impedances, voltageGains, gains);
}
int32_t vmxt7161_haCalInfoGain_Q(uint32_t session, int16_t* rows, int16_t* columns, double* impedances,
                                 double* voltageGains, double* gains) {
    return sessions.call(session, &BlockItems::haCalInfoGain_Q, rows, columns, impedances, voltageGains, gains);
}
int32_t vmxt7161_haCalInfoSensDCR(uint32_t session, double gain, double offset, double resistance) {
    return sessions.call(session, &BlockItems::haCalInfoSensDCR, gain, offset, resistance);
}
int32_t vmxt7161_haCalInfoSensDCR_Q(uint32_t session, double* gain, double* offset, double* resistance) {
    return sessions.call(session, &BlockItems::haCalInfoSensDCR_Q, gain, offset, resistance);
}
int32_t vmxt7161_calDataOnsGain_Q(uint32_t session, int16_t* count, double* frequencies, double* gains) {
    return sessions.call(session, onStageGain, count, frequencies, gains);
}
int32_t vmxt7161_uhaCstCalInfo(uint32_t session, double c1, double c2, double c3, double c4, double c5, double c6,
                               double c7, double c8, double c9, double c10, double c11, double c12, double c13,
                               double c14, double c15) {
    return sessions.call(session, &BlockItems::uhaCstCalInfo,
                         BlockItems::UhaConstants{c1, c2, c3, c4, c5, c6, c7, c8, c9, c10, c11, c12, c13, c14, c15});
}
int32_t vmxt7161_uhaCstCalInfo_Q(uint32_t session, double* c1, double* c2, double* c3, double* c4, double* c5,
                                 double* c6, double* c7, double* c8, double* c9, double* c10, double* c11, double* c12,
                                 double* c13, double* c14, double* c15) {
    return sessions.call(session, kUhaConstants, c1, c2, c3, c4, c5, c6, c7, c8, c9, c10, c11, c12, c13, c14, c15);
}

// Call-backs
int32_t vmxt7161_set_update_headamp_callback(uint32_t session, vmxt7161_UpdateHeadAmpCallback callback,
                                             void* userData) {
    return sessions.call(session, &Currents::setUpdateHeadAmpInfoCallback, MayBeNull(callback), MayBeNull(userData));
}
int32_t vmxt7161_setHeadCassStatQueryHandler(uint32_t session, vmxt7161_HeadCassetteHandler handler, void* userData) {
    return sessions.call(session, &Boards::setHeadCassStatQueryHandler, MayBeNull(handler), MayBeNull(userData));
}
int32_t vmxt7161_cassCheckStat(uint32_t session, uint16_t flag) {
    return sessions.call(session, &Boards::cassCheckStat, flag);
}
int32_t vmxt7161_cassCheckStat_Q(uint32_t session, uint16_t* flag) {
    return sessions.ask(session, flag, &Boards::cassCheckStat_Q);
}

// Sequences
int32_t vmxt7161_seqTrig(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                         const uint32_t* intervals, const uint32_t* patterns) {
    return sessions.ask(session, sequence, &Sequencer::seqTrig, steps, counts, intervals, patterns);
}
int32_t vmxt7161_seqTrig_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* intervals,
                           uint32_t* patterns) {
    return sessions.call(session, &Sequencer::seqTrig_Q, sequence, steps, counts, intervals, patterns);
}
int32_t vmxt7161_seqTrigDel(uint32_t session, uint32_t sequence) {
    return sessions.call(session, of(&Sequencer::triggerSequences, &CSeq7161::deleteSeq), sequence);
}
int32_t vmxt7161_seqHeadPos(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                            const uint32_t* segments) {
    return sessions.ask(session, sequence, of(&Sequencer::positionSequences, &CSeq7161::define), steps, counts,
                        segments);
}
int32_t vmxt7161_seqHeadPos_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                              uint32_t* segments) {
    return sessions.call(session, of(&Sequencer::positionSequences, &CSeq7161::query), sequence, steps, counts,
                         segments);
}
int32_t vmxt7161_seqHeadPosDel(uint32_t session, uint32_t sequence) {
    return sessions.call(session, of(&Sequencer::positionSequences, &CSeq7161::deleteSeq), sequence);
}
int32_t vmxt7161_seqWritCurr(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments) {
    return sessions.ask(session, sequence, of(&Sequencer::writeCurrentSequences, &CSeq7161::define), steps, counts,
                        segments);
}
int32_t vmxt7161_seqWritCurr_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments) {
    return sessions.call(session, of(&Sequencer::writeCurrentSequences, &CSeq7161::query), sequence, steps, counts,
                         segments);
}
int32_t vmxt7161_seqWritCurrDel(uint32_t session, uint32_t sequence) {
    return sessions.call(session, of(&Sequencer::writeCurrentSequences, &CSeq7161::deleteSeq), sequence);
}
int32_t vmxt7161_seqSensCurr(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments) {
    return sessions.ask(session, sequence, of(&Sequencer::stimulusSequences, &CSeq7161::define), steps, counts,
                        segments);
}
int32_t vmxt7161_seqSensCurr_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments) {
    return sessions.call(session, of(&Sequencer::stimulusSequences, &CSeq7161::query), sequence, steps, counts,
                         segments);
}
int32_t vmxt7161_seqSensCurrDel(uint32_t session, uint32_t sequence) {
    return sessions.call(session, of(&Sequencer::stimulusSequences, &CSeq7161::deleteSeq), sequence);
}
int32_t vmxt7161_seqSensStim(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments) {
    return sessions.ask(session, sequence, of(&Sequencer::stimulusSequences, &CSeq7161::define), steps, counts,
                        segments);
}
int32_t vmxt7161_seqSensStim_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments) {
    return sessions.call(session, of(&Sequencer::stimulusSequences, &CSeq7161::query), sequence, steps, counts,
                         segments);
}
int32_t vmxt7161_seqSensStimDel(uint32_t session, uint32_t sequence) {
    return sessions.call(session, of(&Sequencer::stimulusSequences, &CSeq7161::deleteSeq), sequence);
}
int32_t vmxt7161_seqTrigBNC1(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments) {
    return sessions.ask(session, sequence, of(&Sequencer::bnc1Sequences, &CSeq7161::define), steps, counts, segments);
}
int32_t vmxt7161_seqTrigBNC1_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments) {
    return sessions.call(session, of(&Sequencer::bnc1Sequences, &CSeq7161::query), sequence, steps, counts, segments);
}
int32_t vmxt7161_seqTrigBNC1Del(uint32_t session, uint32_t sequence) {
    return sessions.call(session, of(&Sequencer::bnc1Sequences, &CSeq7161::deleteSeq), sequence);
}
int32_t vmxt7161_seqTrigBNC2(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments) {
    return sessions.ask(session, sequence, of(&Sequencer::bnc2Sequences, &CSeq7161::define), steps, counts, segments);
}
int32_t vmxt7161_seqTrigBNC2_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments) {
    return sessions.call(session, of(&Sequencer::bnc2Sequences, &CSeq7161::query), sequence, steps, counts, segments);
}
int32_t vmxt7161_seqTrigBNC2Del(uint32_t session, uint32_t sequence) {
    return sessions.call(session, of(&Sequencer::bnc2Sequences, &CSeq7161::deleteSeq), sequence);
}

// Segments
int32_t vmxt7161_seqSegTrigInt(uint32_t session, uint32_t* segment, int16_t count, const int32_t* intervals) {
    return sessions.ask(session, segment, of(&Sequencer::intervals, &SegmentKind<int32_t>::define), count, intervals);
}
int32_t vmxt7161_seqSegTrigIntRedef(uint32_t session, uint32_t segment, int16_t count, const int32_t* intervals) {
    return sessions.call(session, of(&Sequencer::intervals, &SegmentKind<int32_t>::redefine), segment, count,
                         intervals);
}
int32_t vmxt7161_seqSegTrigInt_Q(uint32_t session, uint32_t segment, int16_t* count, int32_t* intervals) {
    return sessions.call(session, of(&Sequencer::intervals, &SegmentKind<int32_t>::query), segment, count, intervals);
}
int32_t vmxt7161_seqSegTrigIntDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::intervals, &SegmentKind<int32_t>::remove), segment);
}
int32_t vmxt7161_seqSegTrigPat(uint32_t session, uint32_t* segment, int16_t count, const int16_t* patterns) {
    return sessions.ask(session, segment, of(&Sequencer::patterns, &SegmentKind<int16_t>::define), count, patterns);
}
int32_t vmxt7161_seqSegTrigPatRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* patterns) {
    return sessions.call(session, of(&Sequencer::patterns, &SegmentKind<int16_t>::redefine), segment, count, patterns);
}
int32_t vmxt7161_seqSegTrigPat_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* patterns) {
    return sessions.call(session, of(&Sequencer::patterns, &SegmentKind<int16_t>::query), segment, count, patterns);
}
int32_t vmxt7161_seqSegTrigPatDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::patterns, &SegmentKind<int16_t>::remove), segment);
}
int32_t vmxt7161_seqSegHeadPosFine(uint32_t session, uint32_t* segment, int16_t count, const double* positions,
                                   const uint32_t* baseSegments) {
    return sessions.ask(session, segment, of(&Sequencer::positions, &PositionSegments::define), count, positions,
                        MayBeNull(baseSegments));
}
int32_t vmxt7161_seqSegHeadPosFineRedef(uint32_t session, uint32_t segment, int16_t count, const double* positions,
                                        const uint32_t* baseSegments) {
    return sessions.call(session, of(&Sequencer::positions, &PositionSegments::redefine), segment, count, positions,
                         MayBeNull(baseSegments));
}
int32_t vmxt7161_seqSegHeadPosFine_Q(uint32_t session, uint32_t segment, int16_t* count, double* positions,
                                     uint32_t* baseSegments) {
    return sessions.call(session, of(&Sequencer::positions, &PositionSegments::query), segment, count, positions,
                         MayBeNull(baseSegments));
}
int32_t vmxt7161_seqSegHeadPosFineDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::positions, &PositionSegments::remove), segment);
}
int32_t vmxt7161_seqSegWritCurr(uint32_t session, uint32_t* segment, int16_t count, const double* currents) {
    return sessions.ask(session, segment, of(&Sequencer::writeCurrents, &SegmentKind<double>::define), count, currents);
}
int32_t vmxt7161_seqSegWritCurrRedef(uint32_t session, uint32_t segment, int16_t count, const double* currents) {
    return sessions.call(session, of(&Sequencer::writeCurrents, &SegmentKind<double>::redefine), segment, count,
                         currents);
}
int32_t vmxt7161_seqSegWritCurr_Q(uint32_t session, uint32_t segment, int16_t* count, double* currents) {
    return sessions.call(session, of(&Sequencer::writeCurrents, &SegmentKind<double>::query), segment, count, currents);
}
int32_t vmxt7161_seqSegWritCurrDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::writeCurrents, &SegmentKind<double>::remove), segment);
}
int32_t vmxt7161_seqSegSensCurr(uint32_t session, uint32_t* segment, int16_t count, const double* currents) {
    return vmxt7161_seqSegSensStim(session, segment, kCurrentMode, count, currents);
}
int32_t vmxt7161_seqSegSensCurrRedef(uint32_t session, uint32_t segment, int16_t count, const double* currents) {
    return vmxt7161_seqSegSensStimRedef(session, segment, kCurrentMode, count, currents);
}
int32_t vmxt7161_seqSegSensCurr_Q(uint32_t session, uint32_t segment, int16_t* count, double* currents) {
    return sessions.call(session, of(&Sequencer::stimuli, &StimulusSegments::queryCurrents), segment, count, currents);
}
int32_t vmxt7161_seqSegSensCurrDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::stimuli, &StimulusSegments::remove), segment);
}
int32_t vmxt7161_seqSegSensStim(uint32_t session, uint32_t* segment, int16_t mode, int16_t count,
                                const double* values) {
    return sessions.ask(session, segment, of(&Sequencer::stimuli, &StimulusSegments::define), mode, count, values);
}
int32_t vmxt7161_seqSegSensStimRedef(uint32_t session, uint32_t segment, int16_t mode, int16_t count,
                                     const double* values) {
    return sessions.call(session, of(&Sequencer::stimuli, &StimulusSegments::redefine), segment, mode, count, values);
}
int32_t vmxt7161_seqSegSensStim_Q(uint32_t session, uint32_t segment, int16_t* mode, int16_t* count, double* values) {
    return sessions.call(session, of(&Sequencer::stimuli, &StimulusSegments::query), segment, mode, count, values);
}
int32_t vmxt7161_seqSegSensStimDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::stimuli, &StimulusSegments::remove), segment);
}
int32_t vmxt7161_seqSegTrigBNC1(uint32_t session, uint32_t* segment, int16_t count, const double* delays,
                                const double* widths) {
    return sessions.ask(session, segment, of(&Sequencer::bnc1Pulses, &BncSegments::define), count, delays, widths);
}
int32_t vmxt7161_seqSegTrigBNC1Redef(uint32_t session, uint32_t segment, int16_t count, const double* delays,
                                     const double* widths) {
    return sessions.call(session, of(&Sequencer::bnc1Pulses, &BncSegments::redefine), segment, count, delays, widths);
}
int32_t vmxt7161_seqSegTrigBNC1_Q(uint32_t session, uint32_t segment, int16_t* count, double* delays, double* widths) {
    return sessions.call(session, of(&Sequencer::bnc1Pulses, &BncSegments::query), segment, count, delays, widths);
}
int32_t vmxt7161_seqSegTrigBNC1Del(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::bnc1Pulses, &BncSegments::remove), segment);
}
int32_t vmxt7161_seqSegTrigBNC2(uint32_t session, uint32_t* segment, int16_t count, const double* delays,
                                const double* widths) {
    return sessions.ask(session, segment, of(&Sequencer::bnc2Pulses, &BncSegments::define), count, delays, widths);
}
int32_t vmxt7161_seqSegTrigBNC2Redef(uint32_t session, uint32_t segment, int16_t count, const double* delays,
                                     const double* widths) {
    return sessions.call(session, of(&Sequencer::bnc2Pulses, &BncSegments::redefine), segment, count, delays, widths);
}
int32_t vmxt7161_seqSegTrigBNC2_Q(uint32_t session, uint32_t segment, int16_t* count, double* delays, double* widths) {
    return sessions.call(session, of(&Sequencer::bnc2Pulses, &BncSegments::query), segment, count, delays, widths);
}
int32_t vmxt7161_seqSegTrigBNC2Del(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::bnc2Pulses, &BncSegments::remove), segment);
}
int32_t vmxt7161_seqBaseSegHeadPosFine(uint32_t session, uint32_t* segment, double position) {
    return sessions.ask(session, segment, of(&Sequencer::basePositions, &BaseSegments::define), position);
}
int32_t vmxt7161_seqBaseSegHeadPosFineRedef(uint32_t session, uint32_t segment, double position) {
    return sessions.call(session, of(&Sequencer::basePositions, &BaseSegments::redefine), segment, position);
}
int32_t vmxt7161_seqBaseSegHeadPosFine_Q(uint32_t session, uint32_t segment, double* position) {
    return sessions.ask(session, position, of(&Sequencer::basePositions, &BaseSegments::query), segment);
}
int32_t vmxt7161_seqBaseSegHeadPosFineDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&Sequencer::basePositions, &BaseSegments::remove), segment);
}
