/* Driver of the micro spinstand K7849 (USB), for programs that do without its component. Names ending
 * in _Q read a setting. Settings take effect at once and last only when they are saved in the device.
 * Nothing here guards the head: these functions move what they are told to, and none of them lifts it.
 * Of a number that is too long for its field of 8 or 16 bits the device gets the low bits. One thread at
 * a time uses a session; that of a component (its ViHandle) works, too, but cannot be closed here.
 *
 * Every function returns 0, a status of the device (1 to 255) or one of those below.
 */
#ifndef VMXT7849_H
#define VMXT7849_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

#define VMXT7849_ERROR_CHECKSUM 54
#define VMXT7849_ERROR_COMMUNICATION 56
#define VMXT7849_ERROR_ARGUMENT 82
#define VMXT7849_ERROR_SESSION ((int32_t)0xBFFC0D30)

/* Session. The resource is a device path of the bench, "\\\\.\\K7849-0"; idQuery is not used. A reset puts the
 * stored settings into effect and sets 7200 rpm; without one the driver works with its defaults. */
int32_t vmxt7849_init(const char* resource, int16_t idQuery, int16_t reset, uint32_t* session);
int32_t vmxt7849_reset(uint32_t session);
int32_t vmxt7849_close(uint32_t session);

/* Spindle. Motor: 0 off, 1 standby, 2 run; the query may say 3, not locked. A speed (rpm) that the
 * motor's driver has no code for is refused. Clock source: 0 internal, 2 external, 1 and 3 the same
 * divided by 4; the frequency (Hz) is that before the division. Times are milliseconds. */
int32_t vmxt7849_spindleMotor(uint32_t session, int32_t state);
int32_t vmxt7849_spindleMotor_Q(uint32_t session, int32_t* state);
int32_t vmxt7849_spindleSpeed(uint32_t session, double rpm);
int32_t vmxt7849_spindleSpeed_Q(uint32_t session, double* rpm);
int32_t vmxt7849_spindleSpeedRange_Q(uint32_t session, double* minRpm, double* maxRpm);
int32_t vmxt7849_spindleRotation(uint32_t session, int16_t counterClockwise);
int32_t vmxt7849_spindleRotation_Q(uint32_t session, int16_t* counterClockwise);
int32_t vmxt7849_refClock(uint32_t session, int32_t source, double frequency);
int32_t vmxt7849_refClock_Q(uint32_t session, int32_t* source, double* frequency);
int32_t vmxt7849_spindleDriver(uint32_t session, int32_t type, int32_t poleNum, int32_t readyPol, int32_t indexDiv);
int32_t vmxt7849_spindleDriver_Q(uint32_t session, int32_t* type, int32_t* poleNum, int32_t* readyPol,
                                 int32_t* indexDiv);
int32_t vmxt7849_spindleProp(uint32_t session, int32_t rotation, int32_t brakeTime, int32_t refClock, double refFreq,
                             int32_t readyPol, int32_t indexDiv, int32_t driverType, int32_t poleNum, double minRpm,
                             double maxRpm, int32_t tRdy, int32_t tSpindleSet, int32_t tSpindleOff, int32_t tLock,
                             int32_t tLockSettle);
int32_t vmxt7849_spindleProp_Q(uint32_t session, int32_t* rotation, int32_t* brakeTime, int32_t* refClock,
                               double* refFreq, int32_t* readyPol, int32_t* indexDiv, int32_t* driverType,
                               int32_t* poleNum, double* minRpm, double* maxRpm, int32_t* tRdy, int32_t* tSpindleSet,
                               int32_t* tSpindleOff, int32_t* tLock, int32_t* tLockSettle);
int32_t vmxt7849_spindlePropSave(uint32_t session);
int32_t vmxt7849_spindlePropRecall(uint32_t session);

/* Stage. Position: 0 inner stopper, 1 outer stopper, 2 home, 4 load, 5 arbitrary. Motor: 0 off, 1 standby,
 * 2 CW, 3 CCW. A pulse is 0.075 degrees; a jog has at most 3600. Times are milliseconds. */
int32_t vmxt7849_stagePosition(uint32_t session, int32_t position);
int32_t vmxt7849_stagePosition_Q(uint32_t session, int32_t* position);
int32_t vmxt7849_stageMotor(uint32_t session, int32_t state);
int32_t vmxt7849_stageMotor_Q(uint32_t session, int32_t* state);
int32_t vmxt7849_stageJog(uint32_t session, int16_t inwards, int32_t pulses);
int32_t vmxt7849_lockDown(uint32_t session, int16_t on);
int32_t vmxt7849_lockDown_Q(uint32_t session, int16_t* on);
int32_t vmxt7849_stopper(uint32_t session, int16_t down);
int32_t vmxt7849_stopper_Q(uint32_t session, int16_t* down);
int32_t vmxt7849_loadPositionPulseCnt(uint32_t session, int32_t pulses);
int32_t vmxt7849_loadPositionPulseCnt_Q(uint32_t session, int32_t* pulses);
int32_t vmxt7849_loadAtPulseCnt(uint32_t session, int32_t pulses);
int32_t vmxt7849_stageProp(uint32_t session, int16_t gearInvert, int32_t tStprUp, int32_t tStprDn, int32_t tStprThru,
                           int32_t tBrake, int32_t tSettle, int32_t tCover, int32_t tLockdown, int32_t tStopper,
                           int32_t tMove, int32_t tMotorOff, int32_t nBacklash);
int32_t vmxt7849_stageProp_Q(uint32_t session, int16_t* gearInvert, int32_t* tStprUp, int32_t* tStprDn,
                             int32_t* tStprThru, int32_t* tBrake, int32_t* tSettle, int32_t* tCover, int32_t* tLockdown,
                             int32_t* tStopper, int32_t* tMove, int32_t* tMotorOff, int32_t* nBacklash);
int32_t vmxt7849_stagePropSave(uint32_t session);
int32_t vmxt7849_stagePropRecall(uint32_t session);

/* Backlash, in pulses: outwards and inwards from the inner stopper, inwards and outwards from the outer one,
 * and what is added to the load position. The date of the last change is M/d/yyyy, UTC. */
int32_t vmxt7849_stageBacklashCompen(uint32_t session, const int32_t pulses[5]);
int32_t vmxt7849_stageBacklashCompen_Q(uint32_t session, int32_t pulses[5]);
int32_t vmxt7849_stageBacklashCompenSave(uint32_t session);
int32_t vmxt7849_stageBacklashCompenRecall(uint32_t session);
int32_t vmxt7849_stageBacklashCompenDate_Q(uint32_t session, char text[256]);

/* Geometry. Distances are millimetres, the arm's angles at the stoppers degrees. posProp_Q gives metres and
 * degrees at stopper 0 (inner) or 1 (outer); `reserved` may be null. The coefficient leads from the piezo's
 * travel to the head's radial one. */
int32_t vmxt7849_spinstandConfig(uint32_t session, double stageToSpindle, double stageToRef, double offset,
                                 double innerAngle, double outerAngle);
int32_t vmxt7849_spinstandConfig_Q(uint32_t session, double* stageToSpindle, double* stageToRef, double* offset,
                                   double* innerAngle, double* outerAngle);
int32_t vmxt7849_spinstandConfigSave(uint32_t session);
int32_t vmxt7849_spinstandConfigRecall(uint32_t session);
int32_t vmxt7849_posProp_Q(uint32_t session, int32_t stopper, double* reserved, double* radius, double* skew);
int32_t vmxt7849_resolutionCoef_Q(uint32_t session, double* coefficient);
int32_t vmxt7849_position2ResolutionCoef_Q(uint32_t session, int32_t position, double* coefficient);

/* Factory settings. Radii are millimetres; type 0 is for 2.5 inch disks, 1 for 3.5 inch. */
int32_t vmxt7849_diskSize(uint32_t session, double minRadius, double maxRadius);
int32_t vmxt7849_diskSize_Q(uint32_t session, double* minRadius, double* maxRadius);
int32_t vmxt7849_spinstandType(uint32_t session, int32_t type);
int32_t vmxt7849_spinstandType_Q(uint32_t session, int32_t* type);
int32_t vmxt7849_stageFace(uint32_t session, int16_t down);
int32_t vmxt7849_stageFace_Q(uint32_t session, int16_t* down);
int32_t vmxt7849_spinstandFactorySave(uint32_t session);
int32_t vmxt7849_spinstandFactoryRecall(uint32_t session);

/* Piezo, in volts, metres and seconds. The coefficients are those of a polynomial from volts to metres. The
 * table has `count` entries, at least one. Adjustment: six DAC values (0 to 255), and 1 for a closed loop. */
int32_t vmxt7849_piezoCalTbl_Q(uint32_t session, int32_t count, double* volts, double* positions);
int32_t vmxt7849_calDataPiezo(uint32_t session, double voltMin, double voltMax, double posMin, double posMax,
                              const double coefficients[5]);
int32_t vmxt7849_calDataPiezo_Q(uint32_t session, double* voltMin, double* voltMax, double* posMin, double* posMax,
                                double coefficients[5]);
int32_t vmxt7849_calDataPiezoSave(uint32_t session);
int32_t vmxt7849_calDataPiezoRecall(uint32_t session);
int32_t vmxt7849_piezoCtrlAdjust(uint32_t session, const int32_t values[7]);
int32_t vmxt7849_piezoCtrlAdjust_Q(uint32_t session, int32_t values[7]);
int32_t vmxt7849_piezoCtrlAdjustSave(uint32_t session);
int32_t vmxt7849_piezoCtrlAdjustRecall(uint32_t session);
int32_t vmxt7849_piezoCtrlParam(uint32_t session, const double lth[2], const double ta[2], const double ks[2],
                                const double lstep[2], const double tstep[2]);
int32_t vmxt7849_piezoCtrlParam_Q(uint32_t session, double lth[2], double ta[2], double ks[2], double lstep[2],
                                  double tstep[2]);
int32_t vmxt7849_piezoCtrlParamSave(uint32_t session);
int32_t vmxt7849_piezoCtrlParamRecall(uint32_t session);

/* Sensors, and the registers of the CPLD */
int32_t vmxt7849_lockDownSense_Q(uint32_t session, int16_t* sensed);
int32_t vmxt7849_stopperSense_Q(uint32_t session, int16_t* sensed);
int32_t vmxt7849_spindleSetSense_Q(uint32_t session, int16_t* isSet);
int32_t vmxt7849_outerCvrOpenSense_Q(uint32_t session, int16_t* isOpen);
int32_t vmxt7849_emergencySense_Q(uint32_t session, int16_t* on);
int32_t vmxt7849_peekCpldReg(uint32_t session, int32_t address, uint8_t* value);
int32_t vmxt7849_pokeCpldReg(uint32_t session, int32_t address, int32_t value);

/* Identity; these are stored at once. A text is taken up to its end or its 32nd character. The queries write
 * 32 bytes, and a text of that length has no terminator. */
int32_t vmxt7849_hwRevision(uint32_t session, const char* text);
int32_t vmxt7849_hwRevision_Q(uint32_t session, char text[32]);
int32_t vmxt7849_serNum(uint32_t session, const char* text);
int32_t vmxt7849_serNum_Q(uint32_t session, char text[32]);
int32_t vmxt7849_piezoSerNum(uint32_t session, const char* text);
int32_t vmxt7849_piezoSerNum_Q(uint32_t session, char text[32]);
int32_t vmxt7849_ssSettingsUnknown(uint32_t session, int16_t flag);
int32_t vmxt7849_ssSettingsUnknown_Q(uint32_t session, int16_t* flag);

/* The 8192 bytes of the settings memory, 1 to 64 at a time. After a write below 0x6FF every reset fails until
 * the checksum is updated, which every Save does, too. */
int32_t vmxt7849_eepromData(uint32_t session, int32_t address, int32_t length, const void* data);
int32_t vmxt7849_eepromData_Q(uint32_t session, int32_t address, int32_t length, void* data);
int32_t vmxt7849_eepromUpdateChecksum(uint32_t session);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
