// The spinstand as an instrument module, whichever route leads to it. The module aggregate is a bridge to it, so the
// rest of the core calls these operations on the aggregate. They stand in ss_module.def.
#pragma once

#include "core/drivers/resource.h"
#include "core/export.h"

#include <cstdint>
#include <memory>

namespace core {

class CDriveManager;
class CSsProgId;

/// The kinds of spinstand, named by what the core must do differently for them.
enum class SsType : std::int32_t {
    loadedByHeadInterface = 0,
    standard = 1, // this and the next two load the head, and the head interface senses it
    standard2 = 2,
    faceBySetting = 3, // nothing senses the face of the head
    faceBySettingLoadSensor = 4,
    faceByDrive = 5,
    negativeIndex = 6,
    twoLoaders = 7,
    twoLoadersNegativeIndex = 8,
    plugIn = 9,
};

/// What is under test.
enum class SsDutType : std::int32_t { headGimbal = 0, headStack = 1, other = 2 };

inline constexpr std::int16_t kMaxOutlinePoints = 256;

class TKR7300CORE_API ISsModule {
public:
    virtual ~ISsModule() = default;

#define AS_INTERFACE
#define OPERATIONS "core/spinstand/ss_module.def"
#include "core/spinstand/operations.inc"
};

/// Owns the spinstand module of one route and forwards every operation to it.
class TKR7300CORE_API CSsModuleBridge : public ISsModule {
public:
    /// Comes before any other operation.
    void CreateSsModule(const CSsProgId& route);

#define AS_BRIDGE
#define OPERATIONS "core/spinstand/ss_module.def"
#include "core/spinstand/operations.inc"

private:
    std::unique_ptr<ISsModule> impl_;
};

} // namespace core
