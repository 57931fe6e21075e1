// The ways into the program's windows. Each function shows its window modally, and returns when it is closed.
//
//     start window - main menu - Operation Check - Setting, Piezo Info, Version      operation_check.cpp
//                              - Measurement Position Settings - Advanced            configuration.cpp
//                              - Service Operations - Piezo Data, Backlash           service.cpp
//                              - Service Settings - the parameters to view, Backlash service.cpp
//                              - Factory Settings - Version, Piezo, Spinstand        menus.cpp, configuration.cpp
//                              - Piezo Adjust                                        piezo.cpp
#pragma once

#include "tools/stagewright/windows/device_window.h"

#include <filesystem>
#include <memory>

namespace stagewright {

/// The window with which the program begins; the caller shows it.
std::unique_ptr<QDialog> makeStartWindow(const std::filesystem::path& typeFile);

void showOperationCheck(DeviceWindow& parent);
void showServiceOperations(DeviceWindow& parent);
void showServiceSettings(DeviceWindow& parent, const std::filesystem::path& typeFile);

/// Only the factory may change it.
void showVersion(DeviceWindow& parent, Mode mode);
void showMeasurementPositions(DeviceWindow& parent, Mode mode);
void showSpinstandData(DeviceWindow& parent, Mode mode);
void showSpindleData(DeviceWindow& parent, Mode mode);
void showStageData(DeviceWindow& parent, Mode mode);
void showBacklashData(DeviceWindow& parent, Mode mode);

void showPiezoResolution(DeviceWindow& parent);
void showPiezoInformation(DeviceWindow& parent);
void showPiezoData(DeviceWindow& parent);
void showPiezoAdjust(DeviceWindow& parent);

} // namespace stagewright
