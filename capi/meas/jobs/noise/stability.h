// Stability: whether the head reads the same after each of many writes. A revolution is cut into sectors, which the
// caller knows as segments; the head writes at the beginning of each, and reads the track that lies behind that.
#pragma once

#include "capi/meas/jobs/recipe.h"

#include <cstdint>

namespace capi {

/// What the two forms share: their results, a value for each sector in each revolution.
class StabilityJob : public CMeasSeq {
public:
    void dataSizeQ(std::int16_t* sectors, std::int16_t* revolutions) const;
    std::int32_t dataQ(std::int16_t sector, std::int16_t dataType, double* values) const;
    std::int32_t sectorStatisticQ(std::int16_t sector, std::int16_t dataType, double* mean, double* minimum,
                                  double* maximum, double* deviation) const;
    std::int32_t statisticQ(std::int16_t dataType, double* mean, double* minimum, double* maximum,
                            double* deviation) const;

protected:
    struct Plan {
        std::int16_t measFunc, seqType, sectors, revolutions;
        Primitive writeRead;
    };

    StabilityJob(CTkr7300MeasBase&, MeasJobType, const Plan&);
    /// A run with the polarity modes, and the read gate of the primitive.
    void runWith(std::int16_t senseMode, std::int16_t writeMode, const Gate& read);

private:
    Series series(std::int16_t dataType) const;
    Series series(std::int16_t sector, std::int16_t dataType) const;

    const std::int16_t measFunc_;
    const std::int16_t sectors_;
    const Read read_;
};

/// Write and read take shares of a sector.
class CStabilitySeq : public StabilityJob {
public:
    CStabilitySeq(CTkr7300MeasBase&, std::int16_t measFunc, std::int16_t sectors, std::int16_t revolutions);

    void run() override;

private:
    static Plan plan(CTkr7300MeasBase&, std::int16_t measFunc, std::int16_t sectors, std::int16_t revolutions);
};

/// They take seconds. The sectors are the most that fit into a revolution and divide the count.
class CStabilityAbsSeq : public StabilityJob {
public:
    CStabilityAbsSeq(CTkr7300MeasBase&, std::int16_t measFunc, double writeTime, double delay, double readTime,
                     std::int16_t count);

    void run() override;

private:
    static Plan plan(CTkr7300MeasBase&, std::int16_t measFunc, double writeTime, double delay, double readTime,
                     std::int16_t count);

    const Gate readGate_;
};

} // namespace capi
