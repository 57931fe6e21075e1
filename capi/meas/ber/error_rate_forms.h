// The two ways in which CBerSeq measures: in one sequence, or in many short ones with a correction of the head's
// position before each. They give their results in the same shape.
#pragma once

#include "capi/meas/ber/error_rate.h"

#include <cstdint>
#include <memory>

namespace capi {

class CBerSeq::Form {
public:
    static std::unique_ptr<Form> plain(CTkr7300MeasBase&, const Plan&);
    static std::unique_ptr<Form> compensated(CTkr7300MeasBase&, const Plan&);
    virtual ~Form() = default;

    /// Writes the neighbours that the settings name at that time.
    virtual void run() = 0;

    /// After a complete run. A quality is a mean, all else a sum.
    virtual CountList points() const = 0;
    virtual CountList sectors() const = 0;
    virtual std::int32_t histogram(std::int32_t* classes) const = 0;

    /// Fetches the counts that lie in the core, where the next sequence would replace them.
    virtual void keepResults() {}

    virtual const ChannelRead& lastRead() const = 0;
};

} // namespace capi
