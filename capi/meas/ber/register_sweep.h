// The channel quality while fields of the channel IC's registers step through lists of values. The registers are
// afterwards what they were before, however the run ends.
#pragma once

#include "capi/meas/ber/steps.h"
#include "capi/meas/job.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace capi {

class RegisterSweep : public CSeqJob {
public:
    void run() override;
    void print(std::uint32_t fileDescriptor) override;

    std::int32_t registerSweepDataQ(double* qualities, std::int32_t* errorBytes, std::int32_t* sectorsNotCounted) const;

protected:
    struct Field {
        std::int32_t address, upperBit, lowerBit;

        void require(const char* addressName, const char* upperName, const char* lowerName) const;
    };

    using CSeqJob::CSeqJob;
    /// Checks the values: for each step, one for each of the `fields`.
    void build(std::int16_t seqType, std::int16_t steps, const std::int32_t* values);

    virtual std::vector<std::int32_t> save() const = 0;
    virtual void restore(const std::vector<std::int32_t>& saved) const = 0;

    std::vector<Field> fields;

private:
    std::optional<ChannelRead> read_;
    std::optional<CountList> steps_;
};

/// One field.
class CBerRegisterSweepSeq : public RegisterSweep {
public:
    CBerRegisterSweepSeq(CTkr7300MeasBase&, std::int16_t seqType, std::int32_t address, std::int32_t upperBit,
                         std::int32_t lowerBit, std::int16_t points, const std::int32_t* values);

private:
    std::vector<std::int32_t> save() const override;
    void restore(const std::vector<std::int32_t>& saved) const override;
};

/// Several fields together.
class CBerMultipleRegisterSweepSeq : public RegisterSweep {
public:
    CBerMultipleRegisterSweepSeq(CTkr7300MeasBase&, std::int16_t seqType, std::int16_t regPoints,
                                 const std::int32_t* addresses, const std::int32_t* upperBits,
                                 const std::int32_t* lowerBits, std::int16_t sweepPoints, const std::int32_t* values);

private:
    std::vector<std::int32_t> save() const override;
    void restore(const std::vector<std::int32_t>& saved) const override;

    std::vector<std::int32_t> addresses_;
};

} // namespace capi
