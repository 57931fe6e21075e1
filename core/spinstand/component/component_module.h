// The spinstand module on the route through a driver component. It brings the driver up and down and answers what the
// system asks about disk, fine positioner and settling; all that moves goes through the drive (component_drive.h).
#pragma once

#include "core/spinstand/component/driver_calls.h"
#include "core/spinstand/ss_module.h"

#include <cstdint>
#include <string>
#include <utility>

namespace core {

/// Does nothing, leaves every output as it is, and answers zero.
class IdleSsModule : public ISsModule {
public:
#define AS_IDLE
#define OPERATIONS "core/spinstand/ss_module.def"
#include "core/spinstand/operations.inc"
};

class CVspv2SsModule final : public IdleSsModule {
public:
    explicit CVspv2SsModule(std::string progId) : progId_(std::move(progId)) {}
    ~CVspv2SsModule() override;

    void setSsDriveManager(CDriveManager* manager) override { manager_ = manager; }
    bool checkSsMod() const override;
    void ssInit(RsrcType& record, int count, const char* revision) override;
    void ssReset(RsrcType& record) override;
    void ssClose(RsrcType& record) override;
    void ssSelftest(RsrcType& record) override;
    void qrySsRevision(char* driverRevision, char* firmware) const override;

    void qrySsDiskSize(double* diameter, double* minRadius, double* maxRadius) const override;
    void qrySsHeadPos(double* radius, double* skew) const override;
    std::uint16_t qrySsHeadCassStat() const override { return checkSsMod(); }

    void qrySsMicroPosCalData(std::int16_t* count, double* voltages, double* positions, std::int16_t capacity) override;
    void qrySsMicroPosContData(double* first, double* second, double* third) override;
    void qrySsMicroPosStrategyData(std::int32_t* strategy, std::int32_t* count, double* values) override;
    void qrySsMicroPosRange(double* min, double* max) const override;

    void waitForSsState() override;
    void setSsSettlingTime(std::int32_t kind, double time) override;
    double qrySsSettlingTime(std::int32_t kind) override;

    // The fixed answers that are not zero.
    SsType qrySsType() override { return SsType::plugIn; }
    void qrySsMicroPosCalDataOffset(std::uint16_t* offset) override { *offset = 1; }
    std::int32_t qrySsMicroPosStrategyDataSizeMax() override { return 10; }
    bool isSsDrvUpFace() const override { return true; }
    std::uint16_t qrySsHeadLoad() const override { return 1; }
    bool isSsHlmUpFace(bool) const override { return true; }

private:
    static constexpr double kStandardFinePosLimit = 6e-6;

    DriverCalls driver() const;
    /// As driver(), but none until the spinstand is open.
    DriverCalls openedDriver() const;

    const std::string progId_;
    CDriveManager* manager_ = nullptr;
    double finePosLimit_ = kStandardFinePosLimit;
};

} // namespace core
