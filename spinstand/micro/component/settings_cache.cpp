#include "spinstand/micro/component/settings_cache.h"

#include "platform/recovery.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace spinstand::micro {

using std::int16_t, std::int32_t, std::string;
using Self = SettingsCache;

namespace {

constexpr int32_t kCalibrationPoints = 41;
constexpr double kSpeedMargin = 1000; // rpm beyond the configured range
constexpr double kLargestValue = 1e30;

/// By the ids of the spindle properties; RefFreq is no whole number.
constexpr int32_t SpindleBlock::*kSpindleFields[std::size(kSpindleProperties)] = {
    &SpindleBlock::Rotation,   &SpindleBlock::BrakeTime,   &SpindleBlock::RefClock,    nullptr,
    &SpindleBlock::ReadyPol,   &SpindleBlock::IndexDiv,    &SpindleBlock::Driver,      &SpindleBlock::PoleNum,
    &SpindleBlock::tRdy,       &SpindleBlock::tSpindleSet, &SpindleBlock::tSpindleOff, &SpindleBlock::tLock,
    &SpindleBlock::tLockSettle};

// A blank or foreign settings memory holds anything; these make it fit to be shown.
double limited(double value) {
    return std::isnan(value) ? -kLargestValue : std::clamp(value, -kLargestValue, kLargestValue);
}
string printable(const Text& text) {
    return {text.begin(), std::ranges::find_if(text, [](char c) { return c < ' ' || c > '~'; })};
}

template <typename Work, typename... Outputs>
HRESULT serve(Work work, Outputs*... outputs) {
    return inFrame<IVmxK7849SvcEx>(work, outputs...);
}

template <typename Value>
HRESULT give(const Value& kept, Value* output) {
    return serve([&] { *output = kept; }, output);
}

template <typename Value>
HRESULT keep(Value& kept, const Value& given) {
    return serve([&] { kept = given; });
}

/// The output stays as it is for an unknown id.
template <typename Array, typename Value>
HRESULT giveElement(const Array& kept, int32_t id, Value* output) {
    return isIn(kept, id) ? give(kept[id], output) : S_OK;
}

HRESULT giveProperty(PropertyList list, std::span<const double> kept, int16_t id, Variant* value) {
    return serve([&] { *value = isIn(list, id) ? variantOf(kept[id], list[id].type) : Variant(); }, value);
}

HRESULT giveList(PropertyList list, Ids* ids, Names* names) {
    return serve([&] { GetList(list, ids, names, nullptr); }, ids, names);
}

HRESULT giveList(PropertyList list, Ids* ids, Names* names, Names* units) {
    return serve([&] { GetList(list, ids, names, units); }, ids, names);
}

HRESULT giveChoices(PropertyList list, int16_t id, Ids* values, Names* names) {
    return serve([&] { GetEnumList(list, id, values, names); }, values, names);
}

void requireLength(const Reals& values, std::size_t needed) {
    if (values.size() < needed) throw Failure{E_FAIL};
}

/// The device would get only the low bits of a number that is too long for its field.
void requireFit(bool fits) {
    if (!fits) throw Failure{E_INVALIDARG};
}

} // namespace

void putCalibrationTable(const CK7849Piezo& piezo, Reals* voltages, Reals* positions) {
    *voltages = *positions = Reals(kCalibrationPoints);
    piezo.calibrationTable(kCalibrationPoints, voltages->data(), positions->data());
}

HRESULT Self::perform(void (CK7849Driver::*operation)()) {
    return serve([&] { (driver().*operation)(); });
}
HRESULT Self::turn(const Switch& which, bool on) {
    return serve([&] { which.set(port(), on); });
}
HRESULT Self::sense(const Switch& which, bool* on) {
    return serve([&] { *on = which.get(port()); }, on);
}
HRESULT Self::sense(const Bit& bit, bool* active) {
    return serve([&] { *active = port().is(bit); }, active);
}

// The whole, and its identification

HRESULT Self::SvcInit() {
    for (auto recall : {&Self::RecallSystemInfo, &Self::RecallSpinstandConfig, &Self::RecallCustomerConfig,
                        &Self::RecallStageProperty, &Self::RecallSpindleProperty, &Self::RecallPiezoData,
                        &Self::RecallBacklashCompenData})
        if (const HRESULT result = (this->*recall)(); failed(result)) return result;
    return S_OK;
}
HRESULT Self::GetViSession(int32_t* session) { return give(service().GetSession(), session); }
HRESULT Self::SvcReset() {
    return serve([&] { resetBy([this] { driver().reset(); }); });
}
void Self::resetBy(const std::function<void()>& reset) {
    platform::followedBy(reset, [this] {
        copyFactoryBlock();
        copyConfiguration();
        copySpindleBlock();
        copyStageBlock();
        copyPiezoData();
    });
}
HRESULT Self::SvcStatusQuery(int32_t*, string*) { return S_OK; }
HRESULT Self::SvcSelftest(string*, bool*) { return S_OK; }

HRESULT Self::SetHardwareRevision(const string& revision) { return keep(hardwareRevision_, revision); }
HRESULT Self::GetHardwareRevision(string* revision) { return give(hardwareRevision_, revision); }
HRESULT Self::SetSerialNumber(const string& serial) { return keep(serialNumber_, serial); }
HRESULT Self::GetSerialNumber(string* serial) { return give(serialNumber_, serial); }
HRESULT Self::GetDriverRevision(string* revision) {
    return serve([&] { *revision = driver().driverRevision_Q(); }, revision);
}
HRESULT Self::GetFirmwareRevision(string* revision) {
    return serve([&] { *revision = driver().fwRevision_Q(); }, revision);
}
HRESULT Self::SaveSystemInfo() {
    return serve([&] {
        driver().eeprom().saveText(&IdentityBlock::hardwareRevision, hardwareRevision_);
        driver().eeprom().saveText(&IdentityBlock::serialNumber, serialNumber_);
    });
}
HRESULT Self::RecallSystemInfo() {
    return serve([&] {
        hardwareRevision_ = printable(driver().identity().hardwareRevision);
        serialNumber_ = printable(driver().identity().serialNumber);
    });
}

// What the factory sets

HRESULT Self::SetSettingUnknownFlag(bool unknown) { return keep(settingsUnknown_, unknown); }
HRESULT Self::GetSettingUnknownFlag(bool* unknown) { return give(settingsUnknown_, unknown); }
HRESULT Self::GetSpinstandTypeList(Ids* ids, Names* names) { return giveChoices(kSpinstandTypeList, 0, ids, names); }
HRESULT Self::SetSpinstandType(int16_t type) {
    return serve([&] {
        requireFit(fitsIn(command::kSpinstandType.argumentBytes, type));
        type_ = type;
        driver().spinstandType(type);
    });
}
HRESULT Self::GetSpinstandType(int16_t* type) { return give(type_, type); }
HRESULT Self::SetHeadFace(SsHeadFaceType face) {
    face_ = face;
    return serve([&] { driver().stageFace(face == SSHEADFACE_DOWNFACE); });
}
HRESULT Self::GetHeadFace(SsHeadFaceType* face) { return give(face_, face); }
HRESULT Self::SetDiskSizeConfig(double minRadius, double maxRadius) {
    minRadius_ = minRadius;
    maxRadius_ = maxRadius;
    return serve([&] { driver().diskSize(minRadius, maxRadius); });
}
HRESULT Self::GetDiskSizeConfig(double* minRadius, double* maxRadius) {
    return serve([&] { *minRadius = minRadius_, *maxRadius = maxRadius_; }, minRadius, maxRadius);
}
HRESULT Self::SaveSpinstandConfig() {
    return serve([&] {
        driver().eeprom().saveSettingsUnknown(settingsUnknown_);
        driver().spinstandFactorySave();
    });
}
HRESULT Self::RecallSpinstandConfig() {
    return serve([&] {
        settingsUnknown_ = driver().identity().settingsUnknown != 0;
        platform::followedBy([this] { driver().spinstandFactoryRecall(); }, [this] { copyFactoryBlock(); });
    });
}
void Self::copyFactoryBlock() {
    const FactoryBlock& factory = driver().factory();
    type_ = static_cast<int16_t>(factory.type);
    face_ = faceOf(factory.faceDown);
    minRadius_ = limited(factory.minRadius);
    maxRadius_ = limited(factory.maxRadius);
}

// The geometry of the stage

void Self::sendConfiguration() {
    driver().spinstandConfig(distances_[STAGECONF_STAGE_TO_SPINDLE], distances_[STAGECONF_STAGE_TO_REF],
                             distances_[STAGECONF_OFFSET], stopperAngles_[STOPPERPOS_ID],
                             stopperAngles_[STOPPERPOS_OD]);
}
HRESULT Self::SetStopperPosition(StopperPositionType stopper, double angle) {
    if (isIn(stopperAngles_, stopper)) stopperAngles_[stopper] = angle;
    return serve([&] { sendConfiguration(); });
}
HRESULT Self::GetStopperPosition(StopperPositionType stopper, double* angle) {
    return giveElement(stopperAngles_, stopper, angle);
}
HRESULT Self::Stopper2RadiusSkew(StopperPositionType stopper, double* radius, double* skew) {
    return serve([&] { driver().posProp_Q(stopper, radius, skew); }, radius, skew);
}
HRESULT Self::SetStageConfiguration(StageConfigType kind, double value) {
    if (isIn(distances_, kind)) distances_[kind] = value;
    return serve([&] { sendConfiguration(); });
}
HRESULT Self::GetStageConfiguration(StageConfigType kind, double* value) {
    return giveElement(distances_, kind, value);
}
HRESULT Self::SaveCustomerConfig() { return perform(&CK7849Driver::spinstandConfigSave); }
HRESULT Self::RecallCustomerConfig() {
    return serve([&] {
        driver().spinstandConfigRecall();
        copyConfiguration();
    });
}
void Self::copyConfiguration() {
    const auto& [toSpindle, toHead, offset, inner, outer] = driver().configuration();
    distances_ = {limited(toSpindle), limited(toHead), limited(offset)};
    stopperAngles_ = {limited(inner), limited(outer)};
}

// The spindle

void Self::sendSpindleBlock(const SpindleValues& values, int32_t minRpm, int32_t maxRpm) {
    SpindleBlock block = {.minRpm = static_cast<float>(minRpm), .maxRpm = static_cast<float>(maxRpm)};
    for (std::size_t id = 0; id < values.size(); ++id) {
        if (kSpindleFields[id])
            block.*kSpindleFields[id] = wholeNumber(values[id]);
        else
            block.RefFreq = static_cast<float>(values[id]);
    }
    driver().spindleProp(block);
    spindle_ = values;
    minRpm_ = minRpm;
    maxRpm_ = maxRpm;
}
void Self::copySpindleBlock() {
    const SpindleBlock block = driver().spindle().kept();
    for (std::size_t id = 0; id < spindle_.size(); ++id) {
        const ValueType type = kSpindleProperties[id].type;
        const double stored = kSpindleFields[id] ? block.*kSpindleFields[id] : limited(block.RefFreq);
        spindle_[id] = numberOf(variantOf(stored, type), type);
    }
    minRpm_ = wholeNumber(block.minRpm);
    maxRpm_ = wholeNumber(block.maxRpm);
}
HRESULT Self::RecallSpindleProperty() {
    return serve([&] {
        driver().spindlePropRecall();
        platform::followedBy([this] { driver().spindle().read(); }, [this] { copySpindleBlock(); });
    });
}
HRESULT Self::SaveSpindleProperty() { return perform(&CK7849Driver::spindlePropSave); }
HRESULT Self::GetSpindlePropertyList(Ids* ids, Names* names, Names* units) {
    return giveList(kSpindleProperties, ids, names, units);
}
HRESULT Self::GetSpindlePropertyEnumList(int16_t id, Ids* values, Names* names) {
    return giveChoices(kSpindleProperties, id, values, names);
}
HRESULT Self::SetSpindleProperty(int16_t id, const Variant& value) {
    return serve([&] {
        auto values = spindle_;
        if (isIn(values, id)) {
            values[id] = numberOf(value, kSpindleProperties[id].type);
            requireFit(CK7849Spindle::travelsWhole(kSpindleFields[id], wholeNumber(values[id])));
        }
        sendSpindleBlock(values, minRpm_, maxRpm_);
    });
}
HRESULT Self::GetSpindleProperty(int16_t id, Variant* value) {
    return giveProperty(kSpindleProperties, spindle_, id, value);
}
HRESULT Self::SetSpindleSpeedRangeConfig(int32_t minRpm, int32_t maxRpm) {
    return serve([&] { sendSpindleBlock(spindle_, minRpm, maxRpm); });
}
HRESULT Self::GetSpindleSpeedRangeConfig(int32_t* minRpm, int32_t* maxRpm) {
    return serve([&] { *minRpm = minRpm_, *maxRpm = maxRpm_; }, minRpm, maxRpm);
}
HRESULT Self::put_SpindleState(SpindleStateType state) {
    if (state < SPINDLESTATE_OFF || state > SPINDLESTATE_RUN) return S_OK;
    return serve([&] { port().run(command::kSpindleMotor, state); });
}
HRESULT Self::get_SpindleState(SpindleStateType* state) {
    const auto work = [&] {
        const SpindleStateType read{port().run(command::kSpindleMotorQ)};
        *state = read <= SPINDLESTATE_UNLOCK ? read : SPINDLESTATE_UNKNOWN;
    };
    return serve(work, state);
}
HRESULT Self::SetSpindleSpeed(int32_t rpm) {
    return serve([&] {
        if (rpm < minRpm_ - kSpeedMargin || rpm > maxRpm_ + kSpeedMargin) throw Failure{E_INVALIDARG};
        driver().spindle().speed(rpm);
    });
}
HRESULT Self::GetSpindleSpeed(int32_t* rpm) {
    return serve([&] { *rpm = wholeNumber(driver().spindle().speed_Q().value_or(0)); }, rpm);
}

// The stage

void Self::sendStageBlock(const StageValues& values) {
    StageBlock block = {.GearInvert = values[0] == 1};
    std::transform(values.begin() + 1, values.end(), block.values.begin(), wholeNumber);
    driver().stage().write(block);
    stage_ = values;
}
void Self::copyStageBlock() {
    const StageBlock& block = driver().stage().kept();
    stage_[0] = block.GearInvert != 0;
    std::ranges::copy(block.values, stage_.begin() + 1);
}
HRESULT Self::RecallStageProperty() {
    return serve([&] {
        driver().stagePropRecall();
        platform::followedBy([this] { driver().stage().read(); }, [this] { copyStageBlock(); });
    });
}
HRESULT Self::SaveStageProperty() { return perform(&CK7849Driver::stagePropSave); }
HRESULT Self::GetStagePropertyList(Ids* ids, Names* names, Names* units) {
    return giveList(kStageProperties, ids, names, units);
}
HRESULT Self::GetStagePropertyEnumList(int16_t id, Ids* values, Names* names) {
    return giveChoices(kStageProperties, id, values, names);
}
HRESULT Self::SetStageProperty(int16_t id, const Variant& value) {
    return serve([&] {
        auto values = stage_;
        if (isIn(values, id)) {
            values[id] = numberOf(value, kStageProperties[id].type);
            requireFit(id == 0 || std::in_range<std::uint16_t>(wholeNumber(values[id])));
        }
        sendStageBlock(values);
    });
}
HRESULT Self::GetStageProperty(int16_t id, Variant* value) { return giveProperty(kStageProperties, stage_, id, value); }

HRESULT Self::put_Position(StagePositionType position) {
    const auto codes = std::ranges::find(kPositionCodes, position, &PositionCodes::service);
    if (codes == std::end(kPositionCodes)) return S_OK;
    return serve([&] {
        port().run(command::kStagePosition, codes->device);
        if (codes->device == kLoad) service().operations().positions.arriveAtLoadPosition();
    });
}
HRESULT Self::get_Position(StagePositionType* position) {
    const auto work = [&] {
        const StagePosition read{port().run(command::kStagePositionQ)};
        const auto codes = std::ranges::find(kPositionCodes, read, &PositionCodes::device);
        *position = codes == std::end(kPositionCodes) ? STAGEPOS_UNKNOWN : codes->service;
    };
    return serve(work, position);
}
HRESULT Self::put_HeadLoader(bool up) { return turn(kHeadUp, up); }
HRESULT Self::get_HeadLoader(bool* up) { return sense(kHeadUp, up); }
HRESULT Self::put_Lockdown(bool locked) { return turn(kLockedDown, locked); }
HRESULT Self::get_Lockdown(bool* locked) { return sense(kLockedDown, locked); }
HRESULT Self::put_Stopper(bool up) { return turn(kStopperUp, up); }
HRESULT Self::get_Stopper(bool* up) { return sense(kStopperUp, up); }
HRESULT Self::put_StageMotor(StageMotorStateType state) {
    return serve([&] {
        requireFit(fitsIn(command::kStageMotor.argumentBytes, state));
        port().run(command::kStageMotor, state);
    });
}
HRESULT Self::get_StageMotor(StageMotorStateType* state) {
    const auto work = [&] {
        const StageMotorStateType read{port().run(command::kStageMotorQ)};
        *state = read <= STAGEMOTOR_CCW ? read : STAGEMOTOR_UNKNOWN;
    };
    return serve(work, state);
}
HRESULT Self::StageJogControl(bool inwards, int32_t pulses) {
    return serve([&] {
        requireFit(pulses > 0 || std::in_range<int16_t>(pulses)); // the stage has its own upper limit
        driver().stage().jog(inwards, pulses);
    });
}

// Backlash: the driver keeps the only copy

HRESULT Self::GetBacklashCompenList(Ids* ids, Names* names) { return giveList(kBacklashCounts, ids, names); }
HRESULT Self::GetBacklashCompen(int16_t id, int32_t* pulses) {
    const auto work = [&] {
        if (const auto& all = driver().backlash().pulses; isIn(all, id)) *pulses = all[id];
    };
    return serve(work, pulses);
}
HRESULT Self::SetBacklashCompen(int16_t id, int32_t pulses) {
    return serve([&] {
        auto all = driver().backlash().pulses;
        if (!isIn(all, id)) return;
        requireFit(std::in_range<int16_t>(pulses));
        all[id] = pulses;
        driver().stageBacklashCompen(all.data());
    });
}
HRESULT Self::GetBacklashCompenDate(string* date) {
    return serve([&] { *date = driver().stageBacklashCompenDate_Q(); }, date);
}
HRESULT Self::SaveBacklashCompenData() { return perform(&CK7849Driver::stageBacklashCompenSave); }
HRESULT Self::RecallBacklashCompenData() { return perform(&CK7849Driver::stageBacklashCompenRecall); }

// The piezo

/// The values travel one by one, and the driver knows which of them have arrived.
void Self::sendPiezoAdjustment(const PiezoAdjustBlock& block) {
    CK7849Piezo& piezo = driver().piezo();
    platform::followedBy([&] { piezo.adjust(block); }, [&] { adjustment_ = piezo.adjustment(); });
}
HRESULT Self::SetPiezoSerialNumber(const string& serial) { return keep(piezoSerialNumber_, serial); }
HRESULT Self::GetPiezoSerialNumber(string* serial) { return give(piezoSerialNumber_, serial); }
HRESULT Self::put_PiezoLoop(bool closed) {
    return serve([&] { sendPiezoAdjustment({adjustment_.dacs, closed}); });
}
HRESULT Self::get_PiezoLoop(bool* closed) { return give(adjustment_.loopClosed != 0, closed); }
HRESULT Self::GetPiezoAdjustList(Ids* ids, Names* names) { return giveList(kPiezoDacs, ids, names); }
HRESULT Self::SetPiezoAdjust(int16_t id, int32_t dac) {
    return serve([&] {
        PiezoAdjustBlock block = adjustment_;
        if (isIn(block.dacs, id)) {
            requireFit(std::in_range<std::uint8_t>(dac));
            block.dacs[id] = dac;
        }
        sendPiezoAdjustment(block);
    });
}
HRESULT Self::GetPiezoAdjust(int16_t id, int32_t* dac) { return giveElement(adjustment_.dacs, id, dac); }

HRESULT Self::GetPiezoCalCoefList(Ids* ids, Names* names) { return giveList(kPiezoCoefficients, ids, names); }
HRESULT Self::SetPiezoCalCoef(double voltMin, double voltMax, double posMin, double posMax, const Reals& coefficients) {
    return serve([&] {
        requireLength(coefficients, std::size(kPiezoCoefficients));
        const auto first = coefficients.begin();
        calibration_ = {voltMin, voltMax, posMin, posMax, {first, first + std::size(kPiezoCoefficients)}};
        driver().piezo().calibrate(voltMin, voltMax, posMin, posMax, coefficients.data());
    });
}
HRESULT Self::GetPiezoCalCoef(double* voltMin, double* voltMax, double* posMin, double* posMax, Reals* coefficients) {
    const auto work = [&] {
        *voltMin = calibration_.minVolts;
        *voltMax = calibration_.maxVolts;
        *posMin = calibration_.minMetres;
        *posMax = calibration_.maxMetres;
        *coefficients = calibration_.coefficients;
    };
    return serve(work, voltMin, voltMax, posMin, posMax, coefficients);
}
HRESULT Self::GetPiezoCalibrationData(Reals* voltages, Reals* positions) {
    return serve([&] { putCalibrationTable(driver().piezo(), voltages, positions); }, voltages, positions);
}

HRESULT Self::SetPiezoControlData(const Reals& lth, const Reals& ta, const Reals& ks, const Reals& lstep,
                                  const Reals& tstep) {
    return serve([&] {
        const auto pair = [](const Reals& given) {
            requireLength(given, 2);
            return std::array{given[0], given[1]};
        };
        control_ = decltype(control_){pair(lth), pair(ta), pair(ks), pair(lstep), pair(tstep)};
        driver().piezo().setControl(lth.data(), ta.data(), ks.data(), lstep.data(), tstep.data());
    });
}
HRESULT Self::GetPiezoControlData(Reals* lth, Reals* ta, Reals* ks, Reals* lstep, Reals* tstep) {
    return serve([&] { putPairs(control_, {lth, ta, ks, lstep, tstep}); }, lth, ta, ks, lstep, tstep);
}

HRESULT Self::SavePiezoData() {
    return serve([&] {
        driver().eeprom().saveText(&IdentityBlock::piezoSerialNumber, piezoSerialNumber_);
        driver().piezoCtrlAdjustSave();
        driver().calDataPiezoSave();
        driver().piezoCtrlParamSave();
    });
}
HRESULT Self::RecallPiezoData() {
    const auto recall = [this] {
        piezoSerialNumber_ = printable(driver().identity().piezoSerialNumber);
        driver().piezoCtrlAdjustRecall();
        driver().calDataPiezoRecall();
        driver().piezoCtrlParamRecall();
    };
    return serve([&] { platform::followedBy(recall, [this] { copyPiezoData(); }); });
}
void Self::copyPiezoData() {
    const CK7849Piezo& piezo = driver().piezo();
    adjustment_ = {piezo.adjustment().dacs, piezo.adjustment().loopClosed == 1};
    const PiezoCalibrationBlock& stored = piezo.calibration;
    calibration_ = {limited(stored.minVolts), limited(stored.maxVolts), limited(stored.minMetres),
                    limited(stored.maxMetres)};
    std::ranges::transform(stored.coefficients, calibration_.coefficients.begin(), limited);
    for (std::size_t i = 0; i < control_.size(); ++i)
        std::ranges::transform(piezo.control.pairs[i], control_[i].begin(), limited);
}

// Sensors and switches

HRESULT Self::SensePosition(bool* home, bool* outer, bool* inner) {
    const auto work = [&] {
        const std::uint8_t sensors = port().peek(bit::kAtHome.address);
        *home = bit::kAtHome.isActiveIn(sensors);
        *outer = bit::kAtOuter.isActiveIn(sensors);
        *inner = bit::kAtInner.isActiveIn(sensors);
    };
    return serve(work, home, outer, inner);
}
HRESULT Self::SenseStopper(bool* up, bool* down) {
    const auto work = [&] {
        const std::uint8_t sensors = port().peek(bit::kStopperIsUp.address);
        *up = bit::kStopperIsUp.isActiveIn(sensors);
        *down = bit::kStopperIsDown.isActiveIn(sensors);
    };
    return serve(work, up, down);
}
HRESULT Self::get_SenseLockdown(bool* locked) { return sense(bit::kLockedDown, locked); }
HRESULT Self::get_SenseSpindleSet(bool* set) { return sense(bit::kSpindleSet, set); }
HRESULT Self::get_SenseVacuum(bool* ok) { return sense(bit::kVacuumOk, ok); }
HRESULT Self::get_SenseOuterCover(bool* open) { return sense(bit::kCoverIsOpen, open); }
HRESULT Self::get_SenseEmergency(bool* on) { return sense(bit::kEmergency, on); }
HRESULT Self::get_PiezoBalanced(bool* balanced) { return sense(bit::kPiezoBalanced, balanced); }
HRESULT Self::get_SenseStagePosRegion(string* region) {
    static constexpr const char* kRegions[] = {"X", "Y", "Z", "Unknown"};
    return serve([&] { *region = kRegions[(port().peek(bit::kRegionRegister) & bit::kRegionMask) >> 1]; }, region);
}
HRESULT Self::PeekCpldRegister(std::uint8_t address, std::uint8_t* value) {
    return serve([&] { *value = port().peek(address); }, value);
}
HRESULT Self::PokeCpldRegister(std::uint8_t address, std::uint8_t value) {
    return serve([&] { port().poke(address, value); });
}

HRESULT Self::GetSpindleDriverPropertyList(Ids* ids, Names* names, Names* units) {
    return giveList(kSpindleDriverProperties, ids, names, units);
}
HRESULT Self::GetSpindleDriverPropertyEnumList(int16_t id, Ids* values, Names* names) {
    return giveChoices(kSpindleDriverProperties, id, values, names);
}
HRESULT Self::GetSpindleDriverProperty(int16_t id, Variant* value) {
    const auto work = [&] {
        const std::uint8_t switches = port().peek(bit::kDiskSizeRegister), size = switches & bit::kDiskSizeMask;
        if (id == 0) *value = int16_t{bit::kSwitchedToCw.isActiveIn(switches)};
        if (id == 1) *value = static_cast<int16_t>(size == bit::kLargeDisk ? 0 : size == bit::kSmallDisk ? 1 : -1);
    };
    return serve(work, value);
}
HRESULT Self::GetInternalStatusList(Ids* ids, Names* names, Names* units) {
    return giveList(kInternalStatuses, ids, names, units);
}
HRESULT Self::GetInternalStatusEnumList(int16_t id, Ids* values, Names* names) {
    return giveChoices(kInternalStatuses, id, values, names);
}
HRESULT Self::GetInternalStatus(int16_t id, Variant* value) {
    const auto work = [&] {
        if (id == 0) *value = port().is(bit::kSpindleAt24V) ? 24.0 : 12.0;
        if (id == 1) *value = port().is(bit::kOverheat);
    };
    return serve(work, value);
}

} // namespace spinstand::micro
