// A track and its neighbours, in three profiles: (1) the track alone; (2) the same after neighbours have squeezed it
// from both sides; (3) two tracks, each a part of its width to one side, with the middle between them erased. The gap
// in the third shows how far the reader may stray before it hears the neighbours: its off-track read capability.
#pragma once

#include "capi/meas/jobs/track/track_profile.h"
#include "capi/meas/position/marked_profile.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace capi {

class CTripleTrackSeq : public CSeqJob {
public:
    /// The kind is tripleTrack, snrTripleTrack or snrTripleTrackNs. They differ in their settings and in the parts of
    /// the turn that they write and read. The first of them can run under position control.
    CTripleTrackSeq(CTkr7300MeasBase&, MeasJobType kind, std::int16_t seqType, std::int16_t measFunc, double start,
                    double stop, std::int16_t points, bool controlled = false);

    void run() override;
    void print(std::uint32_t fileDescriptor) override;

    /// The outputs of a part that did not run stay as they are.
    std::int32_t resultsQ(std::int16_t dataType, std::int16_t centre, double* width, double* flankWidth, double* offset,
                          double* peak, double* squeezed, double* offTrackCapability, double* clearance) const;
    std::int32_t profileQ(std::int16_t dataType, std::int16_t profileType, std::int16_t correction, double* values,
                          double* leftSlope, double* leftIntercept, double* rightSlope, double* rightIntercept) const;
    void markDataQ(std::int16_t markType, std::int16_t profileType, double* levels) const;

private:
    enum Part : std::size_t { kAlone, kSqueezed, kGap, kParts };
    struct Profile {
        Curve curve;
        std::int32_t status;
        std::optional<Flanks> flanks = {}; // none where no lines fit
        /// Under position control: what the curve was corrected from.
        std::optional<MarkedScan> scan = {};
    };

    bool isSnrForm() const { return typeId() != MeasJobType::tripleTrack; }
    const TripleTrack& settings() const;
    Read addPart(const std::vector<Segment>& writes, Part) const;
    std::array<Read, kParts> addParts(std::int16_t seqType) const;
    void takeParts();
    Profile& take(Part);
    void placeSideTracks(double distance) const;
    void checkDataType(std::int16_t dataType) const;

    const AmplitudeFunction function_;
    const std::vector<double> offsets_;
    const bool controlled_;
    const Primitive gapErasure_;
    /// Under position control they only write, and the marks do the scans.
    const std::array<Read, kParts> reads_;
    std::optional<ProfileMarks> marks_;
    std::array<std::optional<Profile>, kParts> profiles_; // of the last run
    double squeeze_ = 0;                                  // likewise
    std::int32_t failure_ = 0;                            // and what it ended with
};

} // namespace capi
