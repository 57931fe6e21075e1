/*
 * Configuration utility: the installation's directories, the plug-in files in them, the cable calibration
 * coefficient and single registry values. For set-up and service programs.
 *
 * Every function returns 0 for success and 0x80000000 for any failure; a failed query leaves an empty text
 * or 0. Texts that come back need room for 1024 characters. Key paths lead from the local machine down,
 * as in "SOFTWARE\Corvane\Corvane K7300/K7301\C.01.00".
 */
#ifndef VMXT7300UTIL_H
#define VMXT7300UTIL_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Directories */
int32_t vmxt7300util_getInstallDir(char* directory);
int32_t vmxt7300util_getCassFileDir(char* directory);
int32_t vmxt7300util_getHampFileDir(char* directory);
int32_t vmxt7300util_getHampLumoFileDir(char* directory);
int32_t vmxt7300util_getCassConfigDir(char* directory);
int32_t vmxt7300util_getHampConfigDir(char* directory);
int32_t vmxt7300util_getReadChanBdConfigDir(char* directory);

/* Plug-in files: ask for the count, then give as many buffers of 260 characters, at least one. Without a file the
   first name is empty. */
int32_t vmxt7300util_getCassFileListNum(int32_t* count);
int32_t vmxt7300util_getCassFileList(char** names);
int32_t vmxt7300util_getHampFileListNum(int32_t* count);
int32_t vmxt7300util_getHampFileList(char** names);
int32_t vmxt7300util_getHampLumoFileListNum(int32_t* count);
int32_t vmxt7300util_getHampLumoFileList(char** names);

/* Cable calibration */
int32_t vmxt7300util_setCableCoef(double coefficient);
int32_t vmxt7300util_getCableCoef(double* coefficient);

/* Single values; setting one makes its key. A key with subkeys is not deleted. */
int32_t vmxt7300util_setValueInt(const char* keyPath, const char* name, int32_t value);
int32_t vmxt7300util_setValueDbl(const char* keyPath, const char* name, double value);
int32_t vmxt7300util_setValueStr(const char* keyPath, const char* name, const char* text);
int32_t vmxt7300util_getValueInt(const char* keyPath, const char* name, int32_t* value);
int32_t vmxt7300util_getValueDbl(const char* keyPath, const char* name, double* value);
int32_t vmxt7300util_getValueStr(const char* keyPath, const char* name, char* text);
int32_t vmxt7300util_deleteKey(const char* keyPath);
int32_t vmxt7300util_deleteValue(const char* keyPath, const char* name);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
