// The "747" curve: the off-track capability of a track between old data, while two neighbours close in on it.
#pragma once

#include "capi/meas/job.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace capi {

class CBer747SequenceSet;

class CBer747Seq : public CSeqJob {
public:
    /// The offsets are those of the neighbours, the farthest first.
    CBer747Seq(CTkr7300MeasBase&, std::int32_t points, const double* offsets);

    void run() override;

    void dataSizeQ(std::int32_t* points) const { *points = static_cast<std::int32_t>(offsets_.size()); }
    void data747Q(double* capabilities) const;

private:
    std::vector<double> offsets_;
    std::shared_ptr<CBer747SequenceSet> set_;
    std::optional<std::vector<double>> capabilities_;
};

} // namespace capi
