// The factory presets of the spinstand's mechanical variants. They stand in the type file beside the program, so a new
// variant needs no new program: the number of types, then keys, each with one value for every type.
#pragma once

#include "tools/stagewright/model/device.h"
#include "tools/stagewright/model/problems.h"

#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace stagewright {

inline constexpr char kSpinstandTypeFile[] = "Stagewright.ini";

/// A value for every key; zero or empty where the file has none.
using SpinstandTypeRecord = std::map<std::string, Variant>;

/// A file that is missing, short or damaged is reported and gives no types: half a set of presets could ruin a head.
std::vector<SpinstandTypeRecord> readSpinstandTypeFile(const std::filesystem::path& file, const Report& report);

/// Empty for an index outside the table.
std::string getSpinstandTypeName(const std::vector<SpinstandTypeRecord>& types, int index);

/// Sends the presets, without saving them. Reports when the spindle driver's switches belong to another type.
void applySpinstandType(const Device& device, const SpinstandTypeRecord& type, const Report& report);

} // namespace stagewright
