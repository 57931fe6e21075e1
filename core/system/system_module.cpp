#include "core/system/system_module.h"

#include "core/errors/recovery.h"

#include <algorithm>

namespace core {

void CSysModule::init(int count, RsrcType* records) {
    triggerPorts_.clear();
    measTriggerPort_ = ModuleTrigLineType::none;
    initModules(std::span(records, std::max(count, 0)));
    calData_.setCalDataEnable(1);
    if (!checkSsMod()) setSsIfHeadPosStat(0);
    setDefault();
}

void CSysModule::reset(int count, RsrcType* records) {
    setUpdateHeadAmpInfoCallback(nullptr, nullptr);
    resetModules(std::span(records, std::max(count, 0)));
    setDefault();
}

void CSysModule::close(int count, RsrcType* records) {
    setUpdateHeadAmpInfoCallback(nullptr, nullptr);
    closeModules(std::span(records, std::max(count, 0)));
}

void CSysModule::catchUp() {
    for (; !owed_.empty(); owed_.erase(owed_.begin()))
        owed_.front()();
}

void CSysModule::change(const std::function<void()>& sendNew, const std::function<void()>& sendKept) {
    undoingOnFailure(sendNew, [&] { undoingOnFailure(sendKept, [&] { owe(sendKept); }); });
}

// The steps that tolerate an error let the system open with a head amplifier that is unknown or has lost its
// calibration, so that the user can load a definition for it.
void CSysModule::setDefault() {
    setUpdateHeadAmpInfoCallback(nullptr, nullptr);
    owed_.clear();
    output_ = Output::off;
    mayWrite_ = false;
    timing_ = {};
    corrections_ = {};
    levels_ = {};
    saGate_ = optSaGate_ = {};
    readHeadDcr_ = writeHeadDcr_ = {};
    setReadChannelDefault();
    setHeadDefault();
    setSignalPathDefault();
    setGainDefault();
    updateBertAperTime();
    setSsIfUpdateHeadampCallback(funcUpdateHampInfo, this);
    setSsIfTrigSourExt(checkSsMod());
}

void CSysModule::setReadChannelDefault() {
    bert_ = {};
    setBertReadErrRep(1);
    setBertErrThr(0.0);
    setBertTrigDel(2e-4);
    setBertGatePeriod(1e-5);
    setBertWritGate(1.25e-7, 1e-6);
    setBertReadGate(1.25e-7, 1e-6);
}

void CSysModule::setHeadDefault() {
    head_ = {};
    setHeadPosZero(0.0);
    loadPiezCalData();
    setPiezContData(0.0);
    if (qrySsHeadFaceSenseSupport() || !checkSsMod()) setSsIfHeadCassStatQueryHandler(funcCheckHeadCassette, this);
}

void CSysModule::setSignalPathDefault() {
    path_ = {};
    headAmp_ = {};
    tolerating({tkr7300_ERROR_INV_PARAMETER}, [&] { readHeadAmpInfo(headAmp_); });
    qrySsIfHeadAmpSerialNumber(headAmp_.serialNumber);
    qrySsIfHeadAmpBufferInfo(buffer_.name, buffer_.level, buffer_.polarity, &buffer_.flipFlop, &buffer_.gain,
                             &buffer_.impedance);
    qrySsIfHeadAmpBufferSerialNumber(buffer_.serialNumber);

    tolerating({tkr7300_ERROR_INV_PARAMETER}, [&] {
        chkSsIfSensCurrPolMode();
        path_.sensePolarity = path_.defaultSensePolarity = qrySsIfSensCurrPolModeDefault();
    });
    chkSsIfWritDataPolMode();
    dutType_ = qrySsDutType();
    updateHeadAmpChannelInfo();

    if (!isSsIndexPolPos()) setSsIfIndPol(ModulePolarityType{1});
    setDatGenGatePol(ModulePolarityType{1});
    setBertWritGatePol(ModulePolarityType{1});
    setDualCounTrigPol(ModulePolarityType{0});
    applyFlipFlop(headAmp_.flipFlop);
    setDatGenOutp(headAmp_.level);
    setDataSourExt(0);
}

void CSysModule::setGainDefault() {
    constexpr double trackLevel = 0.35; // volts at the instruments
    tolerating({tkr7300_ERROR_MEMORY}, [&] { addCalibrationGain(headAmp_); });
    levels_.ampGain = calcAmpGain();
    levels_.taaReference = levels_.inputRange = trackLevel / levels_.ampGain;
    levels_.pulseAmplitude = kPulseLevel / levels_.ampGain;
    tolerating({tkr7300_ERROR_INV_PARAMETER}, [&] { setSsIfSensCurrPolMode(path_.defaultSensePolarity); });
    tolerating({tkr7300_ERROR_INV_PARAMETER, tkr7300_ERROR_MEMORY}, [&] { updateAmpGain(); });
}

} // namespace core
