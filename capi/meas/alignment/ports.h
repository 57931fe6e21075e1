// How the alignment reaches head and stage inside a session: the head through jobs and the core, the stage through the
// session that the core's spinstand adapter has with the driver. So it works only with a spinstand behind that adapter.
#pragma once

#include "alignment/stage.h"
#include "capi/meas/jobs/track/track_profile.h"
#include "capi/meas/jobs/writing.h"

#include <cstdint>
#include <optional>

namespace capi {

inline constexpr ErrorSource kAlignmentSource{"AutoAlignment"};

/// Keeps the spinstand driver loaded.
class CAlignSpinstandLib {
public:
    explicit CAlignSpinstandLib(Core&);

    /// For the face that the head is on now.
    alignment::CAlignStage stage(Core&) const;

private:
    const std::uint32_t session_;
    const alignment::StageFunctions driver_;
};

class SessionHead final : public alignment::Head {
public:
    explicit SessionHead(CTkr7300MeasBase&);

    void seek(double radius, double skew) override;
    void write() override { writeJob_.run(); }
    void eraseBand(double pitch) override;
    const alignment::Profile& offsets() const override { return offsets_; }
    alignment::Profile measureProfile() override;
    double measureTrackWidth() override;
    void automaticReference(bool on) override { meas_.settings.isolatedPulseReferenceTaaAuto = on; }

private:
    CTkr7300MeasBase& meas_;
    const Range reach_;
    const alignment::Profile offsets_;
    CWriteEraseSeq writeJob_;
    CTrackProfileSeq profileJob_;
    std::optional<CEraseBandSeq> eraseJob_; // with this pitch:
    double erasePitch_ = 0;
};

} // namespace capi
