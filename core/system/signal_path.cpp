#include "core/system/system_module.h"

#include "core/errors/recovery.h"

#include <utility>

namespace core {

namespace {

// What the head interface says has changed.
constexpr std::int32_t kGainChanged = 0x01, kLevelChanged = 0x04, kFlipFlopChanged = 0x10;
constexpr std::int32_t kAmplifierChanged = 0x9F;

} // namespace

// The head amplifier

void CSysModule::setUpdateHeadAmpInfoCallback(HeadAmpInfoCallback callback, void* context) {
    headAmpCallback_ = callback;
    headAmpContext_ = context;
}

void CSysModule::funcUpdateHampInfo(std::uint32_t, std::int32_t changes, void* context) {
    auto* system = static_cast<CSysModule*>(context);
    system->updateHeadAmpInfo(system->convUpFlag(changes));
}

void CSysModule::updateHeadAmpInfo(std::int32_t flags) {
    if (flags & kAmplifierChanged) {
        const double formerGain = headAmp_.gain;
        const bool hadFollowed = std::exchange(path_.gainFollowed, false);
        updateHeadAmpGain();
        qrySsIfHeadAmpSerialNumber(headAmp_.serialNumber);
        updateSensePolarities();
        undoingOnFailure([&] { chkSsIfWritDataPolMode(); }, [&] { path_.writePolarity.reset(); });
        if ((flags & kGainChanged) && (headAmp_.gain != formerGain || !hadFollowed)) updateAmpGain();
        path_.gainFollowed = true;
        if (flags & kFlipFlopChanged) applyFlipFlop(headAmp_.flipFlop);
        if (flags & kLevelChanged) setDatGenOutp(headAmp_.level);
    }
    updateHeadAmpChannelInfo();
    if (headAmpCallback_) headAmpCallback_(flags, headAmpContext_);
}

void CSysModule::updateHeadAmp() {
    followedBy([&] { updateSsIfHeadAmp(); }, [&] { updateHeadAmpModes(); });
}

void CSysModule::setHeadAmpInfoFile(const char* file) {
    followedBy([&] { setSsIfHeadAmpInfoFile(file); }, [&] { updateHeadAmpModes(); });
}

/// A definition may differ in these alone, and the head interface reports no change then.
void CSysModule::updateHeadAmpModes() {
    followedBy([&] { updateHeadAmpChannelInfo(); }, [&] { updateSensePolarities(); });
}

void CSysModule::readHeadAmpInfo(Amplifier& amplifier) const {
    qrySsIfHeadAmpInfo(amplifier.name, amplifier.level, amplifier.polarity, &amplifier.flipFlop, &amplifier.gain,
                       &amplifier.impedance);
}

void CSysModule::updateHeadAmpChannelInfo() {
    Channels channels;
    if (qrySsIfHeadAmpMultiChannelSupport()) {
        qrySsIfHeadAmpChannel(&channels.active, &channels.dummy);
        channels.min = channels.max = channels.active;
        if (dutType_ == SsDutType::headStack) qrySsIfHeadAmpChannelRange(&channels.min, &channels.max);
    }
    channels_ = channels;
}

void CSysModule::requireMultiChannel() const {
    if (!qrySsIfHeadAmpMultiChannelSupport()) kSource.raise(tkr7300_ERROR_NSUP_FUNC, "Multi Channel");
}

void CSysModule::setHeadAmpChannel(std::int16_t channel) {
    requireMultiChannel();
    undoingOnFailure([&] { setSsIfHeadAmpChannel(channel, channels_.dummy); },
                     [&] { setSsIfHeadAmpChannel(channels_.active, channels_.dummy); });
    channels_.active = channel;
}

std::int16_t CSysModule::qryHeadAmpChannel() const {
    requireMultiChannel();
    return channels_.active;
}

void CSysModule::qryHeadAmpChannelRange(std::int16_t* min, std::int16_t* max) const {
    *min = channels_.min;
    *max = channels_.max;
    requireMultiChannel();
}

// Polarities. From revision C on, the data generator turns the write data round itself.

/// Some head amplifiers take no mode at all; then there is nothing to send later either.
void CSysModule::updateSensePolarities() {
    path_.sensePolarity.reset();
    tolerating({tkr7300_ERROR_INV_PARAMETER, tkr7300_ERROR_NSUP_SENS_CURR_POL}, [&] {
        chkSsIfSensCurrPolMode();
        setSsIfSensCurrPolMode(qryDefaultSensCurrPolMode());
    });
    path_.sensePolarity = qryDefaultSensCurrPolMode();
}

void CSysModule::setSensCurrPolMode(ModuleSensCurrPolModeType mode) {
    if (mode == path_.sensePolarity) return;
    path_.sensePolarity.reset();
    setSsIfSensCurrPolMode(mode);
    path_.sensePolarity = mode;
}

void CSysModule::setDefaultSensCurrPolMode(ModuleSensCurrPolModeType mode) {
    if (!qrySensCurrPolModeSupport(mode)) kSource.raise(tkr7300_ERROR_NSUP_SENS_CURR_POL);
    path_.defaultSensePolarity = mode;
}

ModuleSensCurrPolModeType CSysModule::qryDefaultSensCurrPolMode() const {
    const ModuleSensCurrPolModeType chosen = path_.defaultSensePolarity, own = qrySensCurrPolModeDefault();
    return !qrySensCurrPolModeSupport(chosen) && qrySensCurrPolModeSupport(own) ? own : chosen;
}

bool CSysModule::qryWritDataPolModeSupport(ModuleWritDataPolModeType mode) const {
    return hasRevision(InstrType::dataGenerator, 'C') || qrySsIfWritDataPolModeSupport(mode);
}

void CSysModule::setWritDataPolMode(ModuleWritDataPolModeType mode) {
    if (mode == path_.writePolarity) return;
    path_.writePolarity.reset();
    if (hasRevision(InstrType::dataGenerator, 'C'))
        setDatGenWritDataPolMode(mode);
    else
        setSsIfWritDataPolMode(mode);
    path_.writePolarity = mode;
}

ModuleWritDataPolModeType CSysModule::qryWritDataPolMode() const {
    return hasRevision(InstrType::dataGenerator, 'C') ? qryDatGenWritDataPolMode() : qrySsIfWritDataPolMode();
}

// The way of the write data

void CSysModule::setOutputState(std::uint16_t on) {
    const auto switchCurrents = [&] {
        setSsIfCurrStat(on);
        mayWrite_ = false;
    };
    if (!on) {
        output_ = Output::off;
        mayWrite_ = true;
        return followedBy(switchCurrents, [&] { setDatGenOutpStat(0); });
    }
    catchUp();
    switchCurrents();
    output_ = Output::on;
    setDatGenOutpStat(on);
}

void CSysModule::cutOutput() {
    const bool wasOff = output_ == Output::off;
    followedBy([&] { setOutputState(0); },
               [&] {
                   if (!wasOff) output_ = Output::cut;
               });
}

/// The newer head interface takes the currents away by itself after some failures.
bool CSysModule::isOutputLost() const {
    if (output_ != Output::on) return output_ == Output::cut;
    return hasRevision(InstrType::headInterface, 'B') && !qryOutputState();
}

void CSysModule::prepareRun() {
    catchUp();
    if (isOutputLost()) kSource.raise(tkr7300_ERROR_HARD_HAMP, "Output Switched Off");
}

/// The head interface puts its sources back before it switches the currents on.
void CSysModule::endStrayWrite() {
    if (mayWrite_ && qryOutputState()) setSsIfCurrStat(output_ == Output::on);
    mayWrite_ = false;
}

void CSysModule::headPosImm(double position) {
    endStrayWrite();
    ssIfHeadPosImm(position);
}

void CSysModule::setOutpFlipFlop(std::uint16_t on) {
    if (!path_.flipFlopAgreed || (on != 0) != path_.flipFlop) applyFlipFlop(on);
}

void CSysModule::applyFlipFlop(bool on) {
    path_.flipFlopAgreed = false;
    setDatGenOutpFlipFlop(on);
    setBertOutpFlipFlop(on);
    path_.flipFlop = on;
    path_.flipFlopAgreed = true;
}

/// A newer data generator has a cable of its own to the head; an older one shares the read channel's.
void CSysModule::setDataSourExt(std::uint16_t external) {
    if (path_.dataSourceAgreed && (external != 0) == path_.externalData) return;
    path_.dataSourceAgreed = false;
    setDatGenDataSourExt(external != 0);
    const bool ownCable = !external && hasRevision(InstrType::dataGenerator, 'C');
    setSsIfWritDataSour(ownCable ? SsIfWritDataSourType::dataGenerator : SsIfWritDataSourType::readChannel);
    setWriteGate(ModuleWriteGateType{ownCable || hasRevision(InstrType::readChannel, 'C')});
    path_.externalData = external != 0;
    path_.dataSourceAgreed = true;
}

void CSysModule::setWriteGate(ModuleWriteGateType gate) {
    setSsIfWritGateSour(gate);
    setDatGenWritGateDest(gate);
    setBertWritGateDest(gate);
}

// Measurements at the head

template <typename Measure>
void CSysModule::measureReader(Measure measure) {
    readHeadDcr_ = {};
    try {
        double ohms = 0;
        readHeadDcr_ = {measure(&ohms), ohms};
    } catch (const CTestErrorInfo& error) {
        if (error.qryCode() != tkr7300_ERROR_NSUP_SENS_CURR_POL) throw;
        kSource.raise(tkr7300_ERROR_NSUP_CONF, "sense stimulus mode");
    }
}

void CSysModule::measReadHeadDcr(double stimulus) {
    measureReader([&](double* ohms) { return measSsIfReadHeadDcr(stimulus, ohms); });
}

void CSysModule::measReadHeadDcrEx(std::int16_t mode, double stimulus) {
    measureReader([&](double* ohms) { return measSsIfReadHeadDcrEx(mode, stimulus, ohms); });
}

template <typename Measure>
void CSysModule::CDcR::take(Measure measure) {
    *this = {};
    try {
        double measured = 0;
        *this = {measure(&measured), measured};
    } catch (const CTestErrorInfo& error) {
        status = error.qryCode();
        throw;
    }
}

void CSysModule::measWriteHeadDcr(double current) {
    writeHeadDcr_.take([&](double* ohms) {
        setSensCurrPolMode(qryDefaultSensCurrPolMode());
        const bool mayHaveWritten = mayWrite_.exchange(true); // it holds the write gate open
        const std::int32_t status = measSsIfWriteHeadDcr(current, ohms);
        mayWrite_ = mayHaveWritten;
        return status;
    });
}

void CSysModule::measHeadAmpReadDcv() {
    readDcv_.take([&](double* volts) { return measSsIfHeadAmpReadDcv(volts); });
}

} // namespace core
