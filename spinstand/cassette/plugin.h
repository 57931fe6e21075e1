// What a cassette plug-in exports. The spinstand driver binds the tkr7840_hcp_* functions by name; the
// cassette selector binds the hcp_* functions of a base library in the same way. Plug-ins reach back into the
// driver through the tkr7840_hcm_* functions of tkr7840.h, only from inside one of their own functions.
//
// Positions are those of the head in metres, with the spindle centre at the origin. The face flag is 1 when
// the driver works on face 0 of the drive. Statuses are 0 or those of statuses.h; texts that come back
// need room for 256 characters, outlines for 256 points.
#pragma once

#include "spinstand/cassette/statuses.h"

#include <cstdint>

using HcpHandle = std::uint32_t;

#pragma GCC visibility push(default)
extern "C" {

std::int32_t tkr7840_hcp_init(std::uint32_t driverSession, const char* cassetteName, HcpHandle* handle);
std::int32_t tkr7840_hcp_close(HcpHandle handle);
std::int32_t tkr7840_hcp_moveHead(HcpHandle handle, double headX, double headY, double targetX, double targetY,
                                  std::int16_t faceFlag);
std::int32_t tkr7840_hcp_offset_Q(HcpHandle handle, double* x, double* y);
std::int32_t tkr7840_hcp_hgaCassette_Q(HcpHandle handle, char* name);

// `nameList` ends with a null. Base type and reference point count in their low 16 bits.
std::int32_t hcp_init(std::uint32_t driverSession, const char* cassetteName, const char* const* nameList,
                      std::int32_t baseType, std::int32_t referencePoint, HcpHandle* handle);
std::int32_t hcp_close(HcpHandle handle);
std::int32_t hcp_moveHead(HcpHandle handle, double headX, double headY, double targetX, double targetY,
                          std::int16_t faceFlag);
std::int32_t hcp_offset_Q(HcpHandle handle, double* x, double* y);
std::int32_t hcp_hgaCassette_Q(HcpHandle handle, char* name);
std::int32_t hcp_hgaCassetteForm(HcpHandle handle, std::int16_t count, const double* x, const double* y);
std::int32_t hcp_hgaCassetteForm_Q(HcpHandle handle, std::int16_t* count, double* x, double* y);
std::int32_t hcp_hgaCassetteOffset(HcpHandle handle, double x, double y);
std::int32_t hcp_hgaCassetteOffset_Q(HcpHandle handle, double* x, double* y);

} // extern "C"
#pragma GCC visibility pop
