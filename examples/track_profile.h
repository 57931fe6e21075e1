// A track profile through the drivers alone. In one sequence the head interface moves the head and fires the triggers,
// the data generator writes a track at the first of them, and the parametric module reads the amplitude at the others.
// A failure is thrown as a readable text.
#pragma once

#include <cstdint>
#include <vector>

class TrackProfile {
public:
    static constexpr double kRevolutionSeconds = 60.0 / 7200;

    /// Opens the three modules of the built-in bench and switches the head's currents on.
    TrackProfile();

    /// Writes at `track` and gives the volts, peak to peak, at each offset from it. Both are in metres. It takes one
    /// revolution for the write and one for each offset.
    std::vector<double> measure(double track, const std::vector<double>& offsets) const;

private:
    /// A session that closes itself.
    class Module {
    public:
        using Init = std::int32_t (*)(const char*, std::uint16_t, std::uint16_t, std::uint32_t*);
        using Close = std::int32_t (*)(std::uint32_t);
        using ErrorMessage = std::int32_t (*)(std::uint32_t, std::int32_t, char*);

        Module(const char* resource, Init init, Close close, ErrorMessage message);
        ~Module() { close_(session_); }
        Module(const Module&) = delete;
        Module& operator=(const Module&) = delete;

        /// Calls a function of the module's driver.
        template <typename... Parameters, typename... Arguments>
        void operator()(std::int32_t (*function)(std::uint32_t, Parameters...), Arguments... arguments) const {
            check(function(session_, arguments...));
        }
        /// The same while a failure is on its way: another one is not told.
        void attempt(std::int32_t (*function)(std::uint32_t)) const { function(session_); }

    private:
        void check(std::int32_t status) const;

        const char* resource_;
        Close close_;
        ErrorMessage message_;
        std::uint32_t session_ = 0;
    };

    std::uint32_t defineReadings(std::int16_t points) const;
    void runHeadInterface(const std::vector<double>& positions) const;

    Module head_, generator_, parametric_;
    std::uint32_t readingSegments_[6] = {};
};
