// The library's own session of the spinstand driver, which serialises the calls of the caller and of the worker. While
// it is open the stage counts as arrived within 3 um.
#pragma once

#include "adapters/alignment/statuses.h"
#include "alignment/stage.h"

#include <cstdint>

namespace adapters::align {

class CAlignSpinstand {
public:
    explicit CAlignSpinstand(const char* resource);
    ~CAlignSpinstand();
    CAlignSpinstand(const CAlignSpinstand&) = delete;

    std::uint32_t session() const { return session_; }

    /// A function of the driver, without its first argument.
    template <typename Function, typename... Arguments>
    void call(Function function, Arguments... arguments) const {
        check(function(session_, arguments...));
    }
    template <typename Value>
    Value ask(Status (*query)(std::uint32_t, Value*)) const {
        Value value{};
        call(query, &value);
        return value;
    }

    /// Locks the stage afterwards.
    void seek(double radius, double skew) const { call(tkr7840_seekPosition, radius, skew, std::int16_t{1}); }
    alignment::CAlignStage stage(alignment::Signs signs) const { return {stageFunctions_, session_, signs}; }

private:
    void setBands(double counts) const;

    const alignment::StageFunctions stageFunctions_;
    std::uint32_t session_ = 0;
    double savedBand_ = 0; // counts
};

} // namespace adapters::align
