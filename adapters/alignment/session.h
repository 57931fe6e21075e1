// One session of the alignment library: a test system and a spinstand that know nothing of each other, the drive that
// the two make together, and the tuning on it.
#pragma once

#include "adapters/alignment/spinstand.h"
#include "adapters/alignment/test_system.h"
#include "adapters/alignment/tuning.h"
#include "platform/error_queue.h"

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

namespace adapters::align {

class CAlignSession {
public:
    CAlignSession(std::span<const char* const> instruments, const char* serialResource);

    void reset();
    void queueError(Status);

    void setDriveState(std::int16_t on);
    void spindleRPM(double rpm);
    std::int16_t driveStateQ();
    std::int16_t hgaFace() const;

    void hgaCassetteDimension(double x, double y, std::int16_t count, const double* formX, const double* formY) const;
    void radiusSkew(double radius, double skew);
    void homePosition();
    void stageJog(double distance, std::int16_t direction);
    void moveStageTo(double x, double y);
    void stageCounters(double* x, double* y) const;

    void assumRadius(double radius);
    double assumedRadius() const { return assumedRadius_; }
    void preProcess() { tuning.preProcess(signs()); }
    void tuneStart(std::int16_t mode);

    // They close in the reverse order.
    CAlignTestSystem testSystem;
    const CAlignSpinstand spinstand;
    Tuning tuning;

private:
    struct RecordedError {
        Status status;
        std::string text;
    };
    static constexpr std::size_t kRecordedErrors = 127;

    alignment::Signs signs() const { return signs_[face_]; }
    std::int16_t headLoadState();
    bool awaitHeadLoad(std::int16_t loaded);
    void switchOn();
    void switchOff();
    void liftHead();
    void lowerHead();
    bool isOverDisk() const;
    void carryHead(const std::function<void()>& move);

    /// For a debugger: no function reads it.
    platform::ErrorQueue<RecordedError> errorQueue_{kRecordedErrors, platform::QueueOrder::oldestFirst,
                                                    platform::WhenFull::noteInPlace};
    std::array<alignment::Signs, 2> signs_;
    std::int16_t face_ = 0;   // of the last drive-on
    bool headLoaded_ = false; // it is to fly whenever it is over the disk
    double assumedRadius_ = 0, radiusMin_ = 0, radiusMax_ = 0;
};

} // namespace adapters::align
