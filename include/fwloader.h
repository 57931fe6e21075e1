/*
 * Updates or verifies all firmware of one VXI module, without any output: boot program, logic data, DSP firmware.
 * C++ programs find the single steps in uptool.h.
 *
 * `rsrc` names the module, "VXI0::5::INSTR"; `dir` holds its files, whose paths may have 255 characters. The result
 * is 0; 0x80000000 for a module that is not supported, a file that is missing or unsound, a failing flash or a
 * difference; 0xBFFF0015 for a module that does not answer within 10 s; or another status of VISA.
 */
#ifndef FWLOADER_H
#define FWLOADER_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Reads back what it has written. A boot program or logic data that the module already holds is not written again. */
int32_t uptool_update(const char* rsrc, const char* dir);
int32_t uptool_verify(const char* rsrc, const char* dir);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
