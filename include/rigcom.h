/*
 * Service functions for the motion controller of a K7840, K7842 or K7847 spinstand on its serial line: backups of its
 * variables, transfers of its programs, adjustments, and moves without any of the driver's checks.
 *
 * Every function returns a status, 0 for success; rigcomErrorMessage has its text. Texts come back in buffers of 256
 * characters. Axes are 0 X, 1 Y, 2 the spindle, 3 all. When the controller refuses a line that a function sends
 * for its work, the status is 0xBFFC0D72.
 */
#ifndef RIGCOM_H
#define RIGCOM_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* One session for each process: an open closes the one before. Opening and closing reset the controller, which
 * loses what was not saved and opens the clamp. When a program that was killed has left the disk turning, the open
 * first lifts the head and stops the disk, or fails with 0xBFFC0DF4 when it does not stop; before a close do that
 * yourself. The first form asks the controller for its type, the second tells it. */
int32_t rigcomSerialOpen(const char* resource, uint32_t* session);
int32_t rigcomSerialOpenSetType(const char* resource, uint32_t* session, int16_t type);
int32_t rigcomSerialClose(uint32_t session);

/* Where the program files lie: in a folder for each type below this directory of at most 255 characters. */
int32_t rigcomProgramFilePath(uint32_t session, const char* directory);
int32_t rigcomProgramFilePath_Q(uint32_t session, char* directory);

/* A transfer examines its files, switches the PLC programs off, does its work, switches them on, saves and resets.
 * The reset opens the clamp, so the spindle must stand. A program file that is empty or does not close its program,
 * and a data file without variables, are 0xBFFC0DF8. A file that is written replaces the old one only when it is
 * complete. Verifying data compares I variables and the definitions of M variables.
 *
 * A restore goes on behind a variable that the controller refuses to change, since some are read-only: all others are
 * restored and saved, and the programs run. When one of the refused has another value than the file, the status at the
 * very end is 0xBFFC0D72. A refused save, mode or checksum gives the same status at once, and then not all is saved. A
 * new backup shows what the controller holds.
 *
 * When a restore or download broke off, the session keeps the PLC programs off and saves nothing (0xBFFC0DF8) until
 * another one has succeeded; that one begins with a reset. */
int32_t rigcomBackupData(uint32_t session, const char* file);
int32_t rigcomRestoreData(uint32_t session, const char* file);
int32_t rigcomVerifyData(uint32_t session, const char* file);

/* All programs of the controller's family, or one: a motion program (isMotion 1) or a PLC program (0). */
int32_t rigcomUploadPrograms(uint32_t session);
int32_t rigcomDownloadPrograms(uint32_t session);
int32_t rigcomVerifyPrograms(uint32_t session);
int32_t rigcomUploadProgramEx(uint32_t session, int16_t number, const char* file, int16_t isMotion);
int32_t rigcomDownloadProgramEx(uint32_t session, int16_t number, const char* file, int16_t isMotion);
int32_t rigcomVerifyProgramEx(uint32_t session, int16_t number, const char* file, int16_t isMotion);

/* Bias of phase A (0) or B (1) of axis 0 to 2, in DAC counts. The check puts out the bias plus (direction 0) or
 * minus (1) 3277 until the bias is written again. */
int32_t rigcomDACBias(uint32_t session, int16_t axis, int16_t phase, double value);
int32_t rigcomDACBias_Q(uint32_t session, int16_t axis, int16_t phase, double* value);
int32_t rigcomChkDACBias(uint32_t session, int16_t axis, int16_t phase, int16_t direction);
int32_t rigcomSaveDACBias(uint32_t session);

/* Resets the controller and opens the loops of all motors; the second only resets. */
int32_t rigcomPhaseOffsetBalance(uint32_t session);
int32_t rigcomPhaseOffsetBalanceReset(uint32_t session);

/* The clamp's diameter, 0.001 to 0.04 m, and a type of the session's family. rigcomSave makes them last. */
int32_t rigcomClampSize(uint32_t session, double metres);
int32_t rigcomClampSize_Q(uint32_t session, double* metres);
int32_t rigcomSpinstandType(uint32_t session, int16_t type);
int32_t rigcomSpinstandType_Q(uint32_t session, int16_t* type);

/* Moving parts. An axis for which a function has no meaning does nothing. Direction 0 is clockwise, 1 the other. */
int32_t rigcomStageLockStatus(uint32_t session, int16_t lock, int16_t axis);
int32_t rigcomStageLockStatus_Q(uint32_t session, int16_t* locked, int16_t axis);
int32_t rigcomHeadLoadStatus(uint32_t session, int16_t load);
int32_t rigcomHeadLoadStatus_Q(uint32_t session, int16_t* loaded);
int32_t rigcomClampStatus(uint32_t session, int16_t clamp);
int32_t rigcomClampStatus_Q(uint32_t session, int16_t* clamped);
int32_t rigcomSpindleStatus(uint32_t session, int16_t direction, int32_t rpm, int16_t on);
int32_t rigcomSpindleStatus_Q(uint32_t session, int16_t* direction, int32_t* velocity, int16_t* running);
int32_t rigcomHomingStart(uint32_t session, int16_t axis);
int32_t rigcomStageFreefloat(uint32_t session, int16_t axis);

/* The first clears all data and programs; the second goes back to what was saved. */
int32_t rigcomPmacAllReset(uint32_t session);
int32_t rigcomPmacReset(uint32_t session);

/* Encoder counts. A move goes to whole millimetres, 10000 counts each, and is not waited for. */
int32_t rigcomCounter(uint32_t session, int32_t counts, int16_t axis);
int32_t rigcomCounter_Q(uint32_t session, int32_t* counts, int16_t axis);
int32_t rigcomSpindleAvgVel_Q(uint32_t session, int32_t* velocity);

int32_t rigcomSave(uint32_t session);

/* The controller's own commands. One that is sent and refused is no error. */
int32_t rigcomSendCommand(uint32_t session, const char* command);
int32_t rigcomQueryCommand(uint32_t session, const char* command, char* reply);

/* Needs no session. */
int32_t rigcomErrorMessage(uint32_t session, int32_t status, char* message);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
