/*
 * Keeps the list of spinstand plug-in drivers: which are installed, which one is current, and whether the
 * test system uses it.
 *
 * Every function returns a status, 0 for success: 0xBFFC0DC1 a driver entry could not be read, listed or
 * deleted, 0xBFFC0DC2 more than 50 drivers to list, 0xBFFC0DC3 a setting could not be written, 0xBFFC0DC4 the
 * list is full, 0xBFFC0D62 out of memory.
 */
#ifndef VSPUTIL_H
#define VSPUTIL_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* A plug-in "own.dll" is the file libown.so in the suite's `lib`, or in the directory that is given with the name. The
   list holds at most 50 drivers. A listing fills 50 buffers of 256 characters, a file name one of 1024. */
int32_t vsputil_addDriver(const char* name, const char* file);
int32_t vsputil_deleteDriver(const char* name);
int32_t vsputil_spinstandList_Q(char** names, int32_t* count);
int32_t vsputil_driver_Q(const char* name, char* file);

/* The selected spinstand; "" for none. */
int32_t vsputil_currentSpinstand(const char* name);
int32_t vsputil_currentSpinstand_Q(char* name);

/* The route to the spinstand: 0 the adapter library, 1 a plug-in library, 2 a driver component. */
int32_t vsputil_enable(int16_t on);
int32_t vsputil_enable_Q(int16_t* on);
int32_t vsputil_type(int32_t type);
int32_t vsputil_type_Q(int32_t* type);

/* Adds a driver, selects it and enables the route; the other way round. Each stops at the first failure. */
int32_t vsputil_installDriver(const char* name, const char* file);
int32_t vsputil_uninstallDriver(const char* name);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
