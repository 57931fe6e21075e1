#include "adapters/alignment/tuning.h"

#include "tkr7300.h"
#include "vmxt7300align.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace adapters::align {
namespace {

using alignment::Procedure;
using alignment::Profile;

static_assert(alignment::kProfilePoints == vmxt7300align_PROFILE_POINTS);

constexpr double kReach = 6e-6; // of the fine positioner, to either side
constexpr alignment::SkewPair kSweepAngles[] = {{10, -10}, {20, -20}};

// The profile only reads, forwards, and gives the TAA.
constexpr std::int16_t kReadOnly = 2, kForward = 1, kTaa = 1, kMeanOfScans = 1;

const Profile kOffsets = alignment::profileOffsets(-kReach, kReach);

} // namespace

/// The head through the flat functions.
class Tuning::FlatHead final : public alignment::Head {
public:
    FlatHead(Tuning& tuning, bool isReversed, const std::stop_token& stop)
        : tuning_(tuning), isReversed_(isReversed), stop_(stop) {}

    void seek(double radius, double skew) override {
        checkAbort();
        tuning_.spinstand_.seek(radius, skew);
    }
    void write() override { call(tkr7300_write, 0.0); }
    void eraseBand(double pitch) override { call(tkr7300_eraseBand, kReach, pitch); }
    const Profile& offsets() const override { return kOffsets; }

    Profile measureProfile() override {
        Profile amplitudes{};
        try {
            call(tkr7300_measure, tuning_.profileHandle_);
            call(tkr7300_trackProfileData_Q, kMeanOfScans, kTaa, amplitudes.data());
        } catch (const Failure&) {
            tuning_.results_.profileChecked({}, {}); // the one before must not pass for this one
            throw;
        }
        if (isReversed_) std::ranges::reverse(amplitudes);
        return amplitudes;
    }

    double measureTrackWidth() override {
        double width = 0;
        call(tkr7300_measure, tuning_.profileHandle_);
        call(tkr7300_calculateTrackWidth_Q, kTaa, &width);
        return width;
    }

    void automaticReference(bool on) override { check(tkr7300_isolatedPulseReferenceTaaAuto(tuning_.testSystem_, on)); }

private:
    void checkAbort() const {
        if (stop_.stop_requested()) throw Failure{alignment::kAborted};
    }
    template <typename Function, typename... Arguments>
    void call(Function function, Arguments... arguments) const {
        checkAbort();
        check(function(tuning_.testSystem_, arguments...));
    }

    Tuning& tuning_;
    const bool isReversed_;
    const std::stop_token& stop_;
};

Tuning::Tuning(std::uint32_t testSystem, const CAlignSpinstand& spinstand)
    : testSystem_(testSystem), spinstand_(spinstand), worker_([testSystem] { tkr7300_abort(testSystem); }) {}

template <typename Step>
void Tuning::perform(alignment::Signs signs, const std::stop_token& stop, Step step) {
    alignment::CAlignStage stage = spinstand_.stage(signs);
    FlatHead head(*this, signs.profileOrder < 0, stop);
    Procedure procedure(alignment::kInLibrary, stage, head, results_, track_);
    std::invoke(step, procedure);
}

void Tuning::preProcess(alignment::Signs signs) {
    worker_.runHere([&](const std::stop_token& stop) {
        double amplitude = 0, width = 0;
        check(tkr7300_autoConfig(testSystem_, &amplitude, &width));
        track_.writtenLevel = 0;
        check(tkr7300_setupTrackProfile(testSystem_, kReadOnly, kForward, kTaa, alignment::kProfilePoints,
                                        kOffsets.data(), &profileHandle_));
        perform(signs, stop, &Procedure::preprocess);
    });
}

void Tuning::tuneStart(std::int16_t mode, alignment::Signs signs, double radius) {
    worker_.forget();
    if (mode != kStep && mode != kSweep) throw Failure{tkr7300_ERROR_INV_PARAMETER};
    worker_.start([=, this](const std::stop_token& stop) {
        if (mode == kStep) return perform(signs, stop, &Procedure::roughTune);
        perform(signs, stop, [radius](Procedure& procedure) { procedure.fineTune(radius, kSweepAngles); });
    });
}

void Tuning::postProcess() {
    if (profileHandle_ != 0) check(tkr7300_releaseSetup(testSystem_, profileHandle_));
}

void Results::profileChecked(const Profile& profile, const alignment::Peak& peak) {
    const std::lock_guard lock(resultLock_);
    profile_ = profile;
    profileValid_ = peak.isOneTrack;
    peak_ = peak.isOneTrack ? peak : alignment::Peak();
}

void Results::estimated(alignment::Counts place) {
    const std::lock_guard lock(resultLock_);
    estimate_ = place;
}

void Results::gapMeasured(alignment::Distance gap) {
    const std::lock_guard lock(resultLock_);
    gap_ = gap;
}

void Results::trackProfileData_Q(std::int16_t* valid, double* amplitudes) {
    const std::lock_guard lock(resultLock_);
    if (profileValid_) std::ranges::copy(profile_, amplitudes);
    *valid = std::exchange(profileValid_, false);
}

void Results::peakDetect_Q(std::int16_t* found, double* offset, double* level) const {
    const std::lock_guard lock(resultLock_);
    *found = peak_.isOneTrack;
    *offset = peak_.offset;
    *level = peak_.level;
}

void Results::estimatePos_Q(double* x, double* y) const {
    const std::lock_guard lock(resultLock_);
    *x = estimate_.x;
    *y = estimate_.y;
}

void Results::readWriteGap_Q(double* offset, double* gap) const {
    const std::lock_guard lock(resultLock_);
    *offset = gap_.x;
    *gap = gap_.y;
}

} // namespace adapters::align
