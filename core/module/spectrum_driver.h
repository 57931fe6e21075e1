// What the two spectrum analysers of the system have in common. Both measure the level at one frequency for each point
// of a sequence, or sweep a spectrum, and both get most settings only when they start. Frequencies and bandwidths are
// in Hz, times in seconds.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <cstdint>
#include <optional>
#include <span>

namespace core {

/// Analysers number their bandwidths in steps from 1, the widest. A bandwidth between two steps has the narrower one,
/// a bandwidth below all the last.
std::int16_t bandwidthStep(std::span<const double> bandwidths, double bandwidth);
double bandwidthOf(std::span<const double> bandwidths, std::int16_t step);
inline double realBandwidth(std::span<const double> bandwidths, double bandwidth) {
    return bandwidthOf(bandwidths, bandwidthStep(bandwidths, bandwidth));
}

/// Drivers number many settings from 1: the first choice or the second.
constexpr std::int16_t choice(bool first) { return first ? 1 : 2; }

class SpectrumDriver : public ModuleDriver {
public:
    /// The functions that both drivers have; only one takes a sweep time. For a module that is present.
    struct Functions {
        template <typename Table>
        Functions(const Table& table) : levelMeas(table.levelMeas), specBw(table.specBw), specMeas(table.specMeas) {
            if constexpr (requires { table.sweepTimeAuto; }) {
                sweepTime = table.sweepTime;
                sweepTimeAuto = table.sweepTimeAuto;
            }
        }

        std::int32_t (*levelMeas)(std::uint32_t session, double frequency, std::int16_t bandwidth, std::int16_t points);
        std::int32_t (*specBw)(std::uint32_t session, std::int16_t bandwidth, std::int16_t video, std::int16_t gated);
        std::int32_t (*specMeas)(std::uint32_t session, double start, double stop, std::int16_t detector,
                                 std::int16_t sweeps);
        std::int32_t (*sweepTime)(std::uint32_t session, double seconds) = nullptr;
        std::int32_t (*sweepTimeAuto)(std::uint32_t session, std::uint16_t on) = nullptr;
    };

    /// What the analyser gets at the next start.
    struct Level {
        double frequency = 0;
        std::int16_t bandwidthStep = 1;
    };
    struct Spectrum {
        std::int16_t bandwidthStep = 1;
        std::int16_t videoStep = 1;
        std::int16_t gatedSweep = 1; // 1 on, 2 off
        double start = 0;
        double stop = 0;
        std::int16_t detector = 1;
        std::int16_t sweeps = 1;
    };
    Level level;
    Spectrum spectrum;

    explicit SpectrumDriver(const ModuleDescription& module) : ModuleDriver(module) {}

    /// What was started last, and thus can be fetched.
    enum class Measurement { level, spectrum, none };
    Measurement measurement() const { return measurement_; }
    void requireMeasurement(Measurement measurement, Where where = {}) const {
        if (!present() || measurement_ != measurement) raise(tkr7300_ERROR_DATA_CORRUPT, where);
    }
    /// Of the last start; 0 after a spectrum.
    std::int32_t levelPoints() const { return levelPoints_; }

    /// Starts what the sequence asks for. A sweep time of 0 leaves it to the analyser; none is for one that can't
    /// be told.
    void start(const CTestSeqId& sequence, const Functions& functions, std::optional<double> sweepTime = {},
               Where where = {});
    /// A spectrum outside of a sequence. What can be fetched stays as it is.
    void startSpectrum(const Functions& functions, Where where = {});
    /// The longest time that the last start may take, in milliseconds.
    std::int32_t timeOut(double sweepTime) const;

    /// Sends a time unless the analyser has it already.
    using SetTime = std::int32_t (*)(std::uint32_t session, double seconds);
    void setDelay(const SetTime& function, double seconds, Where where = {});
    void setAperture(const SetTime& function, double seconds, Where where = {});
    /// After a reset the analyser has nothing that was sent or started before.
    void forget();

private:
    void send(const SetTime& function, std::optional<double>& sent, double seconds, Where where);

    Measurement measurement_ = Measurement::none;
    std::int32_t levelPoints_ = 0;
    std::optional<double> sentDelay_, sentAperture_;
};

} // namespace core
