#include "capi/meas/configuration/auto_config.h"

#include "capi/meas/configuration/searches.h"
#include "capi/meas/jobs/writing.h"
#include "capi/meas/measurement_base.h"
#include "core/errors/recovery.h"
#include "platform/component/unknown.h"

#include <algorithm>

namespace capi {
namespace {

// Where the searches begin.
constexpr std::int16_t kPulseSpacing = 15, kSpacingForWeakSignals = 5; // in bits
constexpr double kBitRate = 6e7;
constexpr double kHalfHeight = 0.5;
constexpr double kLowestNoise = 1e-6;
constexpr PulseReference kFirstReference{0.002333333333333333, 5e-7};
constexpr double kFirstGain = 150;

/// What the job changes, as it was before.
class SavedConfiguration {
public:
    explicit SavedConfiguration(Core& core) : core_(core) {
        core.driveState_Q(&driveState_);
        if (driveState_ != 0) core.track_Q(&track_);
        if (driveState_ != 0 && track_ < 0) core.headPosition_Q(&radius_, &skew_);
        core.writeTrackOffsetQ(&writeOffset_);
        core.readTrackOffsetQ(&readOffset_);
        core.measurementModeQ(&measurementMode_);
        core.inputRangeQ(&inputRange_);
        reference_ = PulseReference::of(core);
        core.isolatedPulsePatternQ(&pulseSpacing_);
        core.selectPatternQ(&pattern_);
        core.channelBitRateQ(&bitRate_);
        core.pwThresholdQ(&pwThreshold_, &pwThresholdMode_);
        core.noiseLevelReferenceQ(&noiseLevel_);
    }

    /// What the job was to find, for when it could not.
    void restoreReferences(core::FirstError& first) const {
        putBack(first, [&] { core_.inputRange(inputRange_); });
        putBack(first, [&] { reference_.apply(core_); });
        putBack(first, [&] { core_.noiseLevelReference(noiseLevel_); });
    }

    void restoreSettings(core::FirstError& first) const {
        putBack(first, [&] { core_.isolatedPulsePattern(pulseSpacing_); });
        putBack(first, [&] { core_.selectPattern(pattern_); });
        putBack(first, [&] { core_.channelBitRate(bitRate_); });
        putBack(first, [&] { core_.pwThreshold(pwThreshold_, pwThresholdMode_); });
        putBack(first, [&] { core_.measurementMode(measurementMode_); });
        putBack(first, [&] { core_.writeTrackOffset(writeOffset_); });
        putBack(first, [&] { core_.readTrackOffset(readOffset_); });
        putBack(first, [&] {
            if (!answer(core_, &Core::driveState_Q)) return; // after a fault nothing may move
            core_.driveState(driveState_);
            if (driveState_ != 0) track_ >= 0 ? core_.track(track_) : core_.headPosition(radius_, skew_);
        });
    }

private:
    /// Tried twice, since the next run would take for the user's what it finds.
    template <typename Step>
    static void putBack(core::FirstError& first, const Step& step) {
        first.attempt([&] { core::tryTwice(step); });
    }

    Core& core_;
    std::uint16_t driveState_ = 0;
    std::int32_t track_ = -1; // negative between the tracks
    double radius_ = 0, skew_ = 0, writeOffset_ = 0, readOffset_ = 0;
    std::int16_t measurementMode_ = 0, pulseSpacing_ = 0, pattern_ = 0, pwThresholdMode_ = 0;
    double inputRange_ = 0, bitRate_ = 0, pwThreshold_ = 0, noiseLevel_ = 0;
    PulseReference reference_{};
};

/// A spinstand that is a component has put the head where it wants it.
bool hasSpinstandObject(Core& core) {
    platform::component::IUnknown* object = nullptr;
    bool has = false;
    core::tolerating({tkr7300_ERROR_NSUP_FUNC}, [&] {
        core.spinStandObject_Q(&object);
        has = true;
    });
    if (object) object->Release();
    return has;
}

void setFixedConfiguration(Core& core) {
    core.driveState(true);
    core.writeTrackOffset(0);
    core.readTrackOffset(0);
    core.isolatedPulsePattern(kPulseSpacing);
    core.selectPattern(pattern::kIsolatedPulse);
    core.channelBitRate(kBitRate);
    core.measurementMode(0);
    core.pwThreshold(kHalfHeight, 1);
    core.noiseLevelReference(kLowestNoise);
    kFirstReference.apply(core);
    core.ampGain(kFirstGain);
    if (hasSpinstandObject(core)) return;

    double innerRadius = 0, pitch = 0;
    std::int32_t lastTrack = 0;
    core.dataArea_Q(&innerRadius, &lastTrack, &pitch);
    core.track(lastTrack / 2);
}

/// The noise level is the amplitude of the erased track, if that can be measured at all.
void findNoiseLevel(CTkr7300MeasBase& meas) {
    const PulseReference ofSignal = PulseReference::of(meas.core);
    CWriteEraseSeq(meas, MeasJobType::erase).run();
    double noise = kLowestNoise;
    core::ignoreErrors([&] {
        findReferenceAmplitude(meas);
        noise = std::max(PulseReference::of(meas.core).amplitude, kLowestNoise);
    });
    meas.runner.checkAbort();
    ofSignal.apply(meas.core);
    meas.core.noiseLevelReference(noise);
}

} // namespace

PulseReference PulseReference::of(Core& core) {
    PulseReference reference{};
    core.isolatedPulseReferenceQ(&reference.amplitude, &reference.width);
    return reference;
}

CAutoConfig::CAutoConfig(CTkr7300MeasBase& meas)
    : CAutoConfig(meas, meas.settings.autoConfigEraseBand, meas.settings.autoConfigTrackProfile) {}

CAutoConfig::CAutoConfig(CTkr7300MeasBase& meas, const EraseBand& eraseBand, const AutoConfigProfile& profile)
    : CSeqJob(meas, MeasJobType::autoConfig), eraseBand_(eraseBand), profile_(profile) {}

void CAutoConfig::run() {
    result_.reset();
    const SavedConfiguration saved(meas.core);
    core::FirstError first;
    first.attempt([this] { configure(); });
    if (first.occurred()) saved.restoreReferences(first);
    saved.restoreSettings(first);
    first.raise();
}

void CAutoConfig::configure() {
    setFixedConfiguration(meas.core);
    CEraseBandSeq(meas, eraseBand_.range, eraseBand_.pitch).run();
    CWriteEraseSeq(meas, MeasJobType::write).run();
    meas.core.readTrackOffset(adjustGain(meas, profile_));

    if (isTooWeak(checkSignal(meas))) {
        meas.core.isolatedPulsePattern(kSpacingForWeakSignals);
        CWriteEraseSeq(meas, MeasJobType::eraseWrite).run();
    }
    // Each of the two is measured with the other as a reference.
    for (int round = 0; round < 2; ++round) {
        findReferenceAmplitude(meas);
        findReferenceWidth(meas);
    }
    findNoiseLevel(meas);
    result_ = PulseReference::of(meas.core);
}

void CAutoConfig::results(double* referenceTaa, double* referenceWidth) const {
    if (!result_) kAutoConfigSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    *referenceTaa = result_->amplitude;
    *referenceWidth = result_->width;
}

} // namespace capi
