// The functions of vmxt7849.h: each finds its session and hands its arguments to a part of the driver, or a row of
// commands.h to the port.
#include "vmxt7849.h"

#include "platform/ordinals.h"
#include "platform/text.h"
#include "spinstand/micro/driver.h"
#include "spinstand/micro/statuses.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <tuple>

using namespace spinstand::micro;
using namespace spinstand::micro::command;

namespace {

using Driver = CK7849Driver;

constexpr std::size_t kDateSize = 256;
constexpr std::size_t kDacs = PiezoAdjustBlock{}.dacs.size();

template <typename Work>
int32_t inSession(uint32_t number, Work work) {
    return kBorder.statusOf([&] {
        const auto session = sessions().find(number);
        if (!session) throw Failure{kUnknownSession};
        std::lock_guard lock(session->mutex);
        if (!session->driver.isOpen()) throw Failure{kUnknownSession};
        work(*session);
    });
}

/// The pointers among `checked` must not be null.
template <typename Work, typename... Checked>
int32_t with(uint32_t number, Work work, const Checked&... checked) {
    return inSession(number, [&](Session& session) {
        platform::requirePointers(kInvalidArgument, checked...);
        work(session.driver);
    });
}

/// A member of the driver or of one of its parts.
template <typename Member, typename Part, typename... Arguments>
int32_t call(uint32_t session, Member Part::*member, const Arguments&... arguments) {
    const auto work = [&](Driver& d) {
        (std::get<Part&>(std::tie(d, d.port(), d.spindle(), d.stage(), d.eeprom(), d.piezo())).*member)(arguments...);
    };
    return with(session, work, arguments...);
}

/// `read` gives a tuple with a value for each output.
template <typename Read, typename... Outputs>
int32_t unpack(uint32_t session, Read read, Outputs*... outputs) {
    return with(
        session, [&](Driver& driver) { std::tie(*outputs...) = read(driver); }, outputs...);
}

int32_t set(uint32_t session, const Command& command, int32_t value) {
    return with(session, [&](Driver& driver) { driver.port().run(command, value); });
}

int32_t set(uint32_t session, const Flag& flag, int16_t on) {
    return with(session, [&](Driver& driver) { driver.port().set(flag, on); });
}

int32_t query(uint32_t session, const Command& command, int32_t* value) {
    return with(
        session, [&](Driver& driver) { *value = driver.port().run(command); }, value);
}

int32_t query(uint32_t session, const Flag& flag, int16_t* on) {
    return with(
        session, [&](Driver& driver) { *on = driver.port().is(flag); }, on);
}

int32_t saveText(uint32_t session, Text IdentityBlock::*field, const char* text) {
    return with(
        session,
        [&](Driver& d) {
            d.eeprom().saveText(field, {text, strnlen(text, sizeof(Text))});
        },
        text);
}

int32_t recallText(uint32_t session, Text IdentityBlock::*field, char* text) {
    return with(
        session, [&](Driver& driver) { std::ranges::copy(driver.identity().*field, text); }, text);
}

} // namespace

int32_t vmxt7849_init(const char* resource, int16_t, int16_t reset, uint32_t* session) {
    return kBorder.statusOf([&] {
        if (session) *session = 0;
        platform::requirePointers(kInvalidArgument, resource, session);
        const auto opened = std::make_shared<Session>();
        opened->driver.init(resource, reset);
        *session = sessions().add(opened);
    });
}

int32_t vmxt7849_close(uint32_t session) {
    return inSession(session, [&](Session& closing) {
        if (closing.belongsToComponent) throw Failure{kUnknownSession};
        sessions().remove(session);
        closing.driver.close();
    });
}

int32_t vmxt7849_reset(uint32_t session) { return call(session, &Driver::reset); }

// Spindle

int32_t vmxt7849_spindleMotor(uint32_t session, int32_t state) { return set(session, kSpindleMotor, state); }
int32_t vmxt7849_spindleMotor_Q(uint32_t session, int32_t* state) { return query(session, kSpindleMotorQ, state); }
int32_t vmxt7849_spindleSpeed(uint32_t session, double rpm) { return call(session, &CK7849Spindle::speed, rpm); }
int32_t vmxt7849_spindleSpeed_Q(uint32_t session, double* rpm) {
    return with(
        session, [&](Driver& driver) { *rpm = driver.spindle().speed_Q().value_or(*rpm); }, rpm);
}
int32_t vmxt7849_spindleSpeedRange_Q(uint32_t session, double* minRpm, double* maxRpm) {
    return with(
        session,
        [&](Driver& driver) {
            const SpindleBlock block = driver.spindle().read();
            *minRpm = block.minRpm;
            *maxRpm = block.maxRpm;
        },
        minRpm, maxRpm);
}
int32_t vmxt7849_spindleRotation(uint32_t session, int16_t counterClockwise) {
    return set(session, kCounterClockwise, counterClockwise);
}
int32_t vmxt7849_spindleRotation_Q(uint32_t session, int16_t* counterClockwise) {
    return query(session, kCounterClockwiseQ, counterClockwise);
}
int32_t vmxt7849_refClock(uint32_t session, int32_t source, double frequency) {
    return call(session, &CK7849Spindle::refClock, source, frequency);
}
int32_t vmxt7849_refClock_Q(uint32_t session, int32_t* source, double* frequency) {
    return call(session, &CK7849Spindle::refClock_Q, source, frequency);
}
int32_t vmxt7849_spindleDriver(uint32_t session, int32_t type, int32_t poleNum, int32_t readyPol, int32_t indexDiv) {
    return call(session, &CK7849Spindle::driver, type, poleNum, readyPol, indexDiv);
}
int32_t vmxt7849_spindleDriver_Q(uint32_t session, int32_t* type, int32_t* poleNum, int32_t* readyPol,
                                 int32_t* indexDiv) {
    return call(session, &CK7849Spindle::driver_Q, type, poleNum, readyPol, indexDiv);
}
int32_t vmxt7849_spindleProp(uint32_t session, int32_t rotation, int32_t brakeTime, int32_t refClock, double refFreq,
                             int32_t readyPol, int32_t indexDiv, int32_t driverType, int32_t poleNum, double minRpm,
                             double maxRpm, int32_t tRdy, int32_t tSpindleSet, int32_t tSpindleOff, int32_t tLock,
                             int32_t tLockSettle) {
    return call(session, &Driver::spindleProp,
                SpindleBlock{rotation, brakeTime, refClock, static_cast<float>(refFreq), readyPol, indexDiv, driverType,
                             poleNum, static_cast<float>(minRpm), static_cast<float>(maxRpm), tRdy, tSpindleSet,
                             tSpindleOff, tLock, tLockSettle});
}
int32_t vmxt7849_spindleProp_Q(uint32_t session, int32_t* rotation, int32_t* brakeTime, int32_t* refClock,
                               double* refFreq, int32_t* readyPol, int32_t* indexDiv, int32_t* driverType,
                               int32_t* poleNum, double* minRpm, double* maxRpm, int32_t* tRdy, int32_t* tSpindleSet,
                               int32_t* tSpindleOff, int32_t* tLock, int32_t* tLockSettle) {
    return unpack(
        session,
        [](Driver& driver) {
            const SpindleBlock b = driver.spindle().read();
            return std::tuple(b.Rotation, b.BrakeTime, b.RefClock, b.RefFreq, b.ReadyPol, b.IndexDiv, b.Driver,
                              b.PoleNum, b.minRpm, b.maxRpm, b.tRdy, b.tSpindleSet, b.tSpindleOff, b.tLock,
                              b.tLockSettle);
        },
        rotation, brakeTime, refClock, refFreq, readyPol, indexDiv, driverType, poleNum, minRpm, maxRpm, tRdy,
        tSpindleSet, tSpindleOff, tLock, tLockSettle);
}
int32_t vmxt7849_spindlePropSave(uint32_t session) { return call(session, &Driver::spindlePropSave); }
int32_t vmxt7849_spindlePropRecall(uint32_t session) { return call(session, &Driver::spindlePropRecall); }

// Stage

int32_t vmxt7849_stagePosition(uint32_t session, int32_t position) { return set(session, kStagePosition, position); }
int32_t vmxt7849_stagePosition_Q(uint32_t session, int32_t* position) {
    return query(session, kStagePositionQ, position);
}
int32_t vmxt7849_stageMotor(uint32_t session, int32_t state) { return set(session, kStageMotor, state); }
int32_t vmxt7849_stageMotor_Q(uint32_t session, int32_t* state) { return query(session, kStageMotorQ, state); }
int32_t vmxt7849_stageJog(uint32_t session, int16_t inwards, int32_t pulses) {
    return call(session, &CK7849Stage::jog, inwards, pulses);
}
int32_t vmxt7849_lockDown(uint32_t session, int16_t on) { return set(session, kLockdown, on); }
int32_t vmxt7849_lockDown_Q(uint32_t session, int16_t* on) { return query(session, kLockdownQ, on); }
int32_t vmxt7849_stopper(uint32_t session, int16_t down) { return set(session, kStopperDown, down); }
int32_t vmxt7849_stopper_Q(uint32_t session, int16_t* down) { return query(session, kStopperDownQ, down); }
int32_t vmxt7849_loadPositionPulseCnt(uint32_t session, int32_t pulses) {
    return call(session, &CK7849Stage::loadPositionPulseCnt, pulses);
}
int32_t vmxt7849_loadPositionPulseCnt_Q(uint32_t session, int32_t* pulses) {
    return query(session, kLoadPositionQ, pulses);
}
int32_t vmxt7849_loadAtPulseCnt(uint32_t session, int32_t pulses) { return set(session, kLoadAtPulses, pulses); }
int32_t vmxt7849_stageProp(uint32_t session, int16_t gearInvert, int32_t tStprUp, int32_t tStprDn, int32_t tStprThru,
                           int32_t tBrake, int32_t tSettle, int32_t tCover, int32_t tLockdown, int32_t tStopper,
                           int32_t tMove, int32_t tMotorOff, int32_t nBacklash) {
    return call(session, &CK7849Stage::write,
                StageBlock{gearInvert,
                           {tStprUp, tStprDn, tStprThru, tBrake, tSettle, tCover, tLockdown, tStopper, tMove, tMotorOff,
                            nBacklash}});
}
int32_t vmxt7849_stageProp_Q(uint32_t session, int16_t* gearInvert, int32_t* tStprUp, int32_t* tStprDn,
                             int32_t* tStprThru, int32_t* tBrake, int32_t* tSettle, int32_t* tCover, int32_t* tLockdown,
                             int32_t* tStopper, int32_t* tMove, int32_t* tMotorOff, int32_t* nBacklash) {
    return unpack(
        session,
        [](Driver& driver) {
            const StageBlock block = driver.stage().read();
            return std::tuple_cat(std::tuple(block.GearInvert), block.values);
        },
        gearInvert, tStprUp, tStprDn, tStprThru, tBrake, tSettle, tCover, tLockdown, tStopper, tMove, tMotorOff,
        nBacklash);
}
int32_t vmxt7849_stagePropSave(uint32_t session) { return call(session, &Driver::stagePropSave); }
int32_t vmxt7849_stagePropRecall(uint32_t session) { return call(session, &Driver::stagePropRecall); }

// Backlash

int32_t vmxt7849_stageBacklashCompen(uint32_t session, const int32_t pulses[5]) {
    return call(session, &Driver::stageBacklashCompen, pulses);
}
int32_t vmxt7849_stageBacklashCompen_Q(uint32_t session, int32_t pulses[5]) {
    return with(
        session, [&](Driver& driver) { std::ranges::copy(driver.backlash().pulses, pulses); }, pulses);
}
int32_t vmxt7849_stageBacklashCompenSave(uint32_t session) { return call(session, &Driver::stageBacklashCompenSave); }
int32_t vmxt7849_stageBacklashCompenRecall(uint32_t session) {
    return call(session, &Driver::stageBacklashCompenRecall);
}
int32_t vmxt7849_stageBacklashCompenDate_Q(uint32_t session, char text[256]) {
    return with(
        session, [&](Driver& driver) { platform::copyText(text, kDateSize, driver.stageBacklashCompenDate_Q()); },
        text);
}

// Geometry

int32_t vmxt7849_spinstandConfig(uint32_t session, double stageToSpindle, double stageToRef, double offset,
                                 double innerAngle, double outerAngle) {
    return call(session, &Driver::spinstandConfig, stageToSpindle, stageToRef, offset, innerAngle, outerAngle);
}
int32_t vmxt7849_spinstandConfig_Q(uint32_t session, double* stageToSpindle, double* stageToRef, double* offset,
                                   double* innerAngle, double* outerAngle) {
    return unpack(
        session,
        [](Driver& driver) {
            const ConfigurationBlock& c = driver.configuration();
            return std::tuple(c.pivotToSpindle, c.pivotToHead, c.headOffset, c.innerStopper, c.outerStopper);
        },
        stageToSpindle, stageToRef, offset, innerAngle, outerAngle);
}
int32_t vmxt7849_spinstandConfigSave(uint32_t session) { return call(session, &Driver::spinstandConfigSave); }
int32_t vmxt7849_spinstandConfigRecall(uint32_t session) { return call(session, &Driver::spinstandConfigRecall); }
int32_t vmxt7849_posProp_Q(uint32_t session, int32_t stopper, double*, double* radius, double* skew) {
    return call(session, &Driver::posProp_Q, stopper, radius, skew);
}
int32_t vmxt7849_resolutionCoef_Q(uint32_t session, double* coefficient) {
    return unpack(
        session, [](Driver& driver) { return std::tuple(driver.resolutionCoef_Q()); }, coefficient);
}
int32_t vmxt7849_position2ResolutionCoef_Q(uint32_t session, int32_t position, double* coefficient) {
    return unpack(
        session, [&](Driver& driver) { return std::tuple(driver.geometry().resolutionCoef(position)); }, coefficient);
}

// Factory settings

int32_t vmxt7849_diskSize(uint32_t session, double minRadius, double maxRadius) {
    return call(session, &Driver::diskSize, minRadius, maxRadius);
}
int32_t vmxt7849_diskSize_Q(uint32_t session, double* minRadius, double* maxRadius) {
    return unpack(
        session, [](Driver& driver) { return std::tuple(driver.factory().minRadius, driver.factory().maxRadius); },
        minRadius, maxRadius);
}
int32_t vmxt7849_spinstandType(uint32_t session, int32_t type) { return call(session, &Driver::spinstandType, type); }
int32_t vmxt7849_spinstandType_Q(uint32_t session, int32_t* type) {
    return unpack(
        session, [](Driver& driver) { return std::tuple(driver.factory().type); }, type);
}
int32_t vmxt7849_stageFace(uint32_t session, int16_t down) { return call(session, &Driver::stageFace, down); }
int32_t vmxt7849_stageFace_Q(uint32_t session, int16_t* down) {
    return unpack(
        session, [](Driver& driver) { return std::tuple(driver.factory().faceDown); }, down);
}
int32_t vmxt7849_spinstandFactorySave(uint32_t session) { return call(session, &Driver::spinstandFactorySave); }
int32_t vmxt7849_spinstandFactoryRecall(uint32_t session) { return call(session, &Driver::spinstandFactoryRecall); }

// Piezo

int32_t vmxt7849_piezoCalTbl_Q(uint32_t session, int32_t count, double* volts, double* positions) {
    return call(session, &CK7849Piezo::calibrationTable, count, volts, positions);
}
int32_t vmxt7849_calDataPiezo(uint32_t session, double voltMin, double voltMax, double posMin, double posMax,
                              const double coefficients[5]) {
    return call(session, &CK7849Piezo::calibrate, voltMin, voltMax, posMin, posMax, coefficients);
}
int32_t vmxt7849_calDataPiezo_Q(uint32_t session, double* voltMin, double* voltMax, double* posMin, double* posMax,
                                double coefficients[5]) {
    return call(session, &CK7849Piezo::calibration_Q, voltMin, voltMax, posMin, posMax, coefficients);
}
int32_t vmxt7849_calDataPiezoSave(uint32_t session) { return call(session, &Driver::calDataPiezoSave); }
int32_t vmxt7849_calDataPiezoRecall(uint32_t session) { return call(session, &Driver::calDataPiezoRecall); }
int32_t vmxt7849_piezoCtrlAdjust(uint32_t session, const int32_t values[7]) {
    return with(
        session,
        [&](Driver& driver) {
            PiezoAdjustBlock block = {.loopClosed = values[kDacs]};
            std::copy_n(values, kDacs, block.dacs.begin());
            driver.piezo().adjust(block);
        },
        values);
}
int32_t vmxt7849_piezoCtrlAdjust_Q(uint32_t session, int32_t values[7]) {
    return with(
        session,
        [&](Driver& driver) {
            std::ranges::copy(driver.piezo().adjustment().dacs, values);
            values[kDacs] = driver.piezo().adjustment().loopClosed;
        },
        values);
}
int32_t vmxt7849_piezoCtrlAdjustSave(uint32_t session) { return call(session, &Driver::piezoCtrlAdjustSave); }
int32_t vmxt7849_piezoCtrlAdjustRecall(uint32_t session) { return call(session, &Driver::piezoCtrlAdjustRecall); }
int32_t vmxt7849_piezoCtrlParam(uint32_t session, const double lth[2], const double ta[2], const double ks[2],
                                const double lstep[2], const double tstep[2]) {
    return call(session, &CK7849Piezo::setControl, lth, ta, ks, lstep, tstep);
}
int32_t vmxt7849_piezoCtrlParam_Q(uint32_t session, double lth[2], double ta[2], double ks[2], double lstep[2],
                                  double tstep[2]) {
    return call(session, &CK7849Piezo::control_Q, lth, ta, ks, lstep, tstep);
}
int32_t vmxt7849_piezoCtrlParamSave(uint32_t session) { return call(session, &Driver::piezoCtrlParamSave); }
int32_t vmxt7849_piezoCtrlParamRecall(uint32_t session) { return call(session, &Driver::piezoCtrlParamRecall); }

// Sensors

int32_t vmxt7849_lockDownSense_Q(uint32_t session, int16_t* sensed) { return query(session, kLockdownSensed, sensed); }
int32_t vmxt7849_stopperSense_Q(uint32_t session, int16_t* sensed) { return query(session, kStopperSensed, sensed); }
int32_t vmxt7849_spindleSetSense_Q(uint32_t session, int16_t* isSet) {
    return query(session, kSpindleSetSensed, isSet);
}
int32_t vmxt7849_outerCvrOpenSense_Q(uint32_t session, int16_t* isOpen) {
    return query(session, kCoverOpenSensed, isOpen);
}
int32_t vmxt7849_emergencySense_Q(uint32_t session, int16_t* on) { return query(session, kEmergencySensed, on); }
int32_t vmxt7849_peekCpldReg(uint32_t session, int32_t address, uint8_t* value) {
    return unpack(
        session, [&](Driver& driver) { return std::tuple(driver.port().peek(address)); }, value);
}
int32_t vmxt7849_pokeCpldReg(uint32_t session, int32_t address, int32_t value) {
    return call(session, &CK7849UsbPort::poke, address, value);
}

// Identity

int32_t vmxt7849_hwRevision(uint32_t session, const char* text) {
    return saveText(session, &IdentityBlock::hardwareRevision, text);
}
int32_t vmxt7849_hwRevision_Q(uint32_t session, char text[32]) {
    return recallText(session, &IdentityBlock::hardwareRevision, text);
}
int32_t vmxt7849_serNum(uint32_t session, const char* text) {
    return saveText(session, &IdentityBlock::serialNumber, text);
}
int32_t vmxt7849_serNum_Q(uint32_t session, char text[32]) {
    return recallText(session, &IdentityBlock::serialNumber, text);
}
int32_t vmxt7849_piezoSerNum(uint32_t session, const char* text) {
    return saveText(session, &IdentityBlock::piezoSerialNumber, text);
}
int32_t vmxt7849_piezoSerNum_Q(uint32_t session, char text[32]) {
    return recallText(session, &IdentityBlock::piezoSerialNumber, text);
}
int32_t vmxt7849_ssSettingsUnknown(uint32_t session, int16_t flag) {
    return call(session, &CK7849Eeprom::saveSettingsUnknown, flag);
}
int32_t vmxt7849_ssSettingsUnknown_Q(uint32_t session, int16_t* flag) {
    return unpack(
        session, [](Driver& driver) { return std::tuple(driver.identity().settingsUnknown); }, flag);
}

// The 8192 bytes of the settings memory

int32_t vmxt7849_eepromData(uint32_t session, int32_t address, int32_t length, const void* data) {
    return call(session, &CK7849Eeprom::rawWrite, address, length, data);
}
int32_t vmxt7849_eepromData_Q(uint32_t session, int32_t address, int32_t length, void* data) {
    return call(session, &CK7849Eeprom::rawRead, address, length, data);
}
int32_t vmxt7849_eepromUpdateChecksum(uint32_t session) { return call(session, &CK7849Eeprom::updateChecksum); }

K7300_EXPORT_ORDINALS(
    {2, "DllGetClassObject"}, {3, "DllRegisterServer"}, {4, "DllUnregisterServer"}, {10, "vmxt7849_init"},
    {11, "vmxt7849_reset"}, {12, "vmxt7849_close"}, {13, "vmxt7849_spindleMotor"}, {14, "vmxt7849_spindleMotor_Q"},
    {15, "vmxt7849_spindleSpeed"}, {16, "vmxt7849_spindleSpeed_Q"}, {17, "vmxt7849_spindleSpeedRange_Q"},
    {18, "vmxt7849_stagePosition"}, {19, "vmxt7849_stagePosition_Q"}, {20, "vmxt7849_resolutionCoef_Q"},
    {21, "vmxt7849_piezoCalTbl_Q"}, {22, "vmxt7849_piezoCtrlParam_Q"}, {23, "vmxt7849_posProp_Q"},
    {24, "vmxt7849_stageFace_Q"}, {25, "vmxt7849_spindleRotation"}, {26, "vmxt7849_spindleRotation_Q"},
    {27, "vmxt7849_stageFace"}, {28, "vmxt7849_spindleProp"}, {29, "vmxt7849_spindleProp_Q"},
    {30, "vmxt7849_spindlePropSave"}, {31, "vmxt7849_spindlePropRecall"}, {32, "vmxt7849_refClock"},
    {33, "vmxt7849_refClock_Q"}, {34, "vmxt7849_spindleDriver"}, {35, "vmxt7849_spindleDriver_Q"},
    {42, "vmxt7849_eepromData"}, {43, "vmxt7849_eepromData_Q"}, {44, "vmxt7849_lockDown"}, {45, "vmxt7849_lockDown_Q"},
    {46, "vmxt7849_lockDownSense_Q"}, {47, "vmxt7849_stopper"}, {48, "vmxt7849_stopper_Q"},
    {49, "vmxt7849_stopperSense_Q"}, {50, "vmxt7849_stageMotor"}, {51, "vmxt7849_stageMotor_Q"},
    {52, "vmxt7849_stageJog"}, {53, "vmxt7849_stageProp"}, {54, "vmxt7849_stageProp_Q"}, {55, "vmxt7849_stagePropSave"},
    {56, "vmxt7849_stagePropRecall"}, {60, "vmxt7849_calDataPiezo"}, {61, "vmxt7849_calDataPiezo_Q"},
    {62, "vmxt7849_calDataPiezoSave"}, {63, "vmxt7849_calDataPiezoRecall"}, {64, "vmxt7849_piezoCtrlAdjust"},
    {65, "vmxt7849_piezoCtrlAdjust_Q"}, {66, "vmxt7849_piezoCtrlAdjustSave"}, {67, "vmxt7849_piezoCtrlAdjustRecall"},
    {68, "vmxt7849_piezoCtrlParam"}, {69, "vmxt7849_piezoCtrlParamSave"}, {70, "vmxt7849_piezoCtrlParamRecall"},
    {71, "vmxt7849_position2ResolutionCoef_Q"}, {72, "vmxt7849_hwRevision"}, {73, "vmxt7849_hwRevision_Q"},
    {74, "vmxt7849_serNum"}, {75, "vmxt7849_serNum_Q"}, {76, "vmxt7849_peekCpldReg"}, {77, "vmxt7849_pokeCpldReg"},
    {78, "vmxt7849_spinstandConfig"}, {79, "vmxt7849_spinstandConfig_Q"}, {80, "vmxt7849_diskSize"},
    {81, "vmxt7849_diskSize_Q"}, {82, "vmxt7849_spinstandType"}, {83, "vmxt7849_spinstandType_Q"},
    {84, "vmxt7849_loadPositionPulseCnt"}, {85, "vmxt7849_loadPositionPulseCnt_Q"}, {86, "vmxt7849_spindleSetSense_Q"},
    {87, "vmxt7849_outerCvrOpenSense_Q"}, {88, "vmxt7849_emergencySense_Q"}, {89, "vmxt7849_eepromUpdateChecksum"},
    {90, "vmxt7849_piezoSerNum"}, {91, "vmxt7849_piezoSerNum_Q"}, {92, "vmxt7849_ssSettingsUnknown"},
    {93, "vmxt7849_ssSettingsUnknown_Q"}, {94, "vmxt7849_loadAtPulseCnt"}, {95, "vmxt7849_spinstandConfigSave"},
    {96, "vmxt7849_spinstandConfigRecall"}, {97, "vmxt7849_spinstandFactorySave"},
    {98, "vmxt7849_spinstandFactoryRecall"}, {99, "vmxt7849_stageBacklashCompen"},
    {100, "vmxt7849_stageBacklashCompen_Q"}, {101, "vmxt7849_stageBacklashCompenSave"},
    {102, "vmxt7849_stageBacklashCompenRecall"}, {103, "vmxt7849_stageBacklashCompenDate_Q"})
