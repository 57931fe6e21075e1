/*
 * For front ends of the firmware update: lists the VXI modules that VISA finds, and runs a program such as `update`.
 *
 * All functions but the last return a status: 0, an error of VISA, 0xBFFF000E for an unknown session, 0xBFFF003C when
 * 256 sessions are open, 0xBFFF0078 for a null pointer.
 */
#ifndef CRATEFLASH_H
#define CRATEFLASH_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct VxiRsrcRecord {
    int32_t manufacturer;
    int32_t model;
    int32_t slot; /* -1: not known */
    char resource[256];
} VxiRsrcRecord;

/* Fails when there is no module at all. A session's list is empty until it is scanned. */
int32_t crateflash_init(uint32_t* session);
int32_t crateflash_close(uint32_t session);

/* Scans the crate. Modules that do not answer are left out. */
int32_t crateflash_checkRsrc(uint32_t session, int32_t* count);

/* Move the index on to the first record that matches, which may be its own; -1 when there is none. */
int32_t crateflash_findManf(uint32_t session, int32_t manufacturer, int32_t* index);
int32_t crateflash_findModel(uint32_t session, int32_t model, int32_t* index);
int32_t crateflash_findManfModel(uint32_t session, int32_t manufacturer, int32_t model, int32_t* index);

/* An index without a record is no error: the text, of 256 characters, is then empty, and the record stays as it is. */
int32_t crateflash_getAddr(uint32_t session, int32_t index, char* resource);
int32_t crateflash_getRsrc(uint32_t session, int32_t index, VxiRsrcRecord* record);

/*
 * Runs a program, without a shell, and waits for it. `program` is one name, blanks included; `arguments` is split at
 * blanks outside double quotes. The result is the exit code, 128 and the number of the signal that ended the program,
 * or the system's error number when it cannot be started (2: not found).
 */
int32_t crateflash_exec(const char* program, const char* arguments);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
