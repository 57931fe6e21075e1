// The error rate of a track while a neighbour is written at one offset after the other, with nothing erased between.
// Like CBerSeq it takes a second form while the compensation pattern is switched on.
#pragma once

#include "capi/meas/ber/steps.h"
#include "capi/meas/job.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace capi {

class CBerAdjacentTrackSqueezeSeq : public CSeqJob {
public:
    CBerAdjacentTrackSqueezeSeq(CTkr7300MeasBase&, std::int16_t backType, std::int16_t backPattern, double backPosition,
                                std::int16_t foreType, std::int16_t forePattern, std::int16_t points,
                                const double* offsets, std::int16_t ave);
    ~CBerAdjacentTrackSqueezeSeq() override;

    void run() override;
    void print(std::uint32_t fileDescriptor) override;

    std::int32_t squeezeDataQ(double* rates) const { return completed(row_).copy(rates); }
    std::int32_t squeezeDataExQ(double* rates, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                                std::int32_t* sectorsNotCounted) const {
        return completed(row_).copy(rates, errorBytes, sectorsRead, sectorsNotCounted);
    }

    struct Plan {
        Neighbours back;
        std::vector<Neighbours> steps;
    };
    class Form;

private:
    Plan plan_;
    const std::int16_t ave_;
    std::unique_ptr<Form> form_;
    bool compensated_ = false;
    std::optional<RateRow> row_;
};

} // namespace capi
