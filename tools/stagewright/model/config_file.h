// Exported settings, to keep a copy or to move them to another spinstand. A file is a row of blocks, each a key and
// its values; a window exports and imports its own selection of them, so any file may be offered to any window.
#pragma once

#include "tools/stagewright/model/device.h"
#include "tools/stagewright/model/problems.h"

#include <filesystem>
#include <string_view>
#include <vector>

namespace stagewright {

struct Section {
    const char* title;
    std::vector<std::string_view> keys;
    /// What the file dialogs call it, where that is not the title.
    const char* subject = title;
};

namespace section {

inline const Section kSetting = {
    "Setting", {"%SpindleSpeed", "%HomeState", "%LoadMethod", "%LoadPosition", "%DataArea", "%DiskSizeRestriction"}};
inline const Section kCustomerConfig = {"Customer Configuration", {"%StopperPosition", "# %StageConfiguration"}};
inline const Section kStageConfig = {"Customer Stage Configuration", {"%StageConfiguration"}};
inline const Section kSpinstandData = {"Spinstand Configuration",
                                       {"%SettingUnknown", "%SpinstandType", "%HeadFace", "%DiskSize"}};
inline const Section kSpindleData = {"Spindle Property", {"%SpindleSpeedRange", "%SpindleProperty"}};
inline const Section kStageData = {"Stage Property", {"%StageProperty"}};
inline const Section kBacklashData = {
    "Backlash Compensation", {"%BacklashCompensationData"}, "Backlash Compensation Data"};
inline const Section kPiezoData = {"Piezo Data", {"%PiezoSerial", "%PiezoCalCoef", "%PiezoAdjust"}};
inline const Section kPiezoAdjust = {"Piezo Adjust Data", {"%PiezoAdjust"}};
inline const Section kPiezoControl = {"Piezo Control Data", {"%PiezoControlData"}};
inline const Section kPiezoInformation = {"Piezo Information", {"%PiezoSerial", "%PiezoCalData", "%PiezoControlData"}};

} // namespace section

/// Adds the device's present values to the end of the file. After a failure the file keeps the blocks before it.
void exportConfigFile(const Device& device, const Section& section, const std::filesystem::path& file,
                      const Report& report);

/// Applies the section's blocks in the order of the file. A setting that can't be read or is refused stays as it is;
/// that is reported, and the rest is applied.
void importConfigFile(const Device& device, const Section& section, const std::filesystem::path& file,
                      const Report& report);

} // namespace stagewright
