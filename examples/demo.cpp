// A head and a disk as their tester wants to know them: writes a track, and measures its amplitude, its pulse width,
// its profile, its roll-off and its error rate. It runs on the bench that K7300_BENCH names, or on the simulated one.
#include <tkr7300.h>
#include <vmxt7300util.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

constexpr const char* kResources[] = {
    "VXI0::1::INSTR",   // head interface
    "VXI0::2::INSTR",   // filter matrix
    "VXI0::3::INSTR",   // data generator
    "VXI0::4::INSTR",   // parametric module
    "VXI0::5::INSTR",   // read channel
    "GPIB0::18::INSTR", // spectrum analyser
    "ASRL1::INSTR",     // spinstand
};
constexpr std::int16_t kAverages = 10;
constexpr std::int16_t kEraseWriteRead = 0, kRead = 2; // sequence types
constexpr std::int16_t kTaa = 1;                       // as a measurement function and as a data type
constexpr std::int16_t kBothWays = 3, kMeanOfScans = 1;

/// However the program ends, the head leaves the disk.
class Session {
public:
    Session() { check(tkr7300_init(std::ssize(kResources), kResources, statuses_, &handle_)); }
    Session(const Session&) = delete;
    ~Session() {
        tkr7300_driveState(handle_, 0);
        tkr7300_close(handle_, statuses_);
    }

    /// Calls a function of the interface, and throws the text of its error.
    template <typename Function, typename... Arguments>
    void operator()(Function function, Arguments... arguments) const {
        check(function(handle_, arguments...));
    }

private:
    void check(std::int32_t status) const {
        if (status >= 0) return;
        char text[tkr7300_TEXT_SIZE];
        tkr7300_error_message(handle_, status, text);
        throw std::runtime_error(text);
    }

    std::uint32_t handle_ = 0;
    std::int32_t statuses_[std::size(kResources)] = {};
};

std::vector<double> steps(double first, double step, std::size_t count) {
    std::vector<double> values;
    while (values.size() < count)
        values.push_back(first + step * static_cast<double>(values.size()));
    return values;
}

/// A bar for each value. The two formats print where it was taken and the value itself, each in its unit.
void plot(const char* place, double placeUnit, const std::vector<double>& places, const std::vector<double>& values,
          const char* value = " %6.1f uV  ", double valueUnit = 1e-6) {
    constexpr double kLongestBar = 50;
    const double highest = std::ranges::max(values);
    for (std::size_t i = 0; i < places.size(); ++i) {
        const double length = highest > 0 ? std::max(0.0, std::round(kLongestBar * values[i] / highest)) : 0;
        std::printf(place, places[i] / placeUnit);
        std::printf(value, values[i] / valueUnit);
        std::puts(std::string(static_cast<std::size_t>(length), '#').c_str());
    }
}

void loadHead(const Session& session) {
    constexpr std::int32_t kTrack = 1000;
    constexpr double kBitRate = 400e6, kWriteAmperes = 0.03, kSenseAmperes = 0.005;
    session(tkr7300_hgaDimension, 0.06, 0.001, 0.002, 0, 0.005);
    session(tkr7300_hgaCassette, "K7846_88137");
    session(tkr7300_driveState, 1);
    session(tkr7300_track, kTrack);
    session(tkr7300_channelBitRate, kBitRate);
    session(tkr7300_selectPattern, tkr7300_PATTERN_ISOLATED_PULSE);
    session(tkr7300_writeCurrent, kWriteAmperes);
    session(tkr7300_eraseCurrent, kWriteAmperes);
    session(tkr7300_senseCurrent, kSenseAmperes);

    double radius = 0, skew = 0;
    std::int32_t rpm = 0;
    session(tkr7300_headPosition_Q, &radius, &skew);
    session(tkr7300_spindleSpeed_Q, &rpm);
    std::printf("Track %d at a radius of %.2f mm and %d rpm: %.0f Mbit/s, written with %.0f mA, read with %.0f mA\n\n",
                kTrack, radius * 1e3, rpm, kBitRate / 1e6, kWriteAmperes * 1e3, kSenseAmperes * 1e3);
}

void pulses(const Session& session) {
    double whole = 0, positive = 0, negative = 0, asymmetry = 0;
    session(tkr7300_eraseWrite, 0.0);
    session(tkr7300_measureTaa, kRead, kAverages);
    session(tkr7300_taa_Q, &whole, &positive, &negative, &asymmetry);
    std::printf("  amplitude     %7.1f uV   (%.1f up, %.1f down: asymmetry %+.1f %%)\n", whole * 1e6, positive * 1e6,
                negative * 1e6, asymmetry * 100);
    session(tkr7300_measurePw, kRead, kAverages);
    session(tkr7300_pw_Q, &whole, &positive, &negative, &asymmetry);
    std::printf("  pulse width   %7.2f ns   (%.2f up, %.2f down)\n", whole * 1e9, positive * 1e9, negative * 1e9);
}

void patterns(const Session& session) {
    double value = 0;
    session(tkr7300_measureResolution, kAverages);
    session(tkr7300_resolution_Q, &value);
    std::printf("  resolution    %7.1f %%\n", value * 100);
    session(tkr7300_measureOverwrite, kAverages);
    session(tkr7300_overwrite_Q, &value);
    std::printf("  overwrite     %7.1f dB\n", value);
    session(tkr7300_measureNlts5th, kAverages);
    session(tkr7300_nlts5th_Q, &value);
    std::printf("  NLTS          %7.1f %% of a bit\n", value * 100);
}

void profile(const Session& session) {
    const std::vector<double> offsets = steps(-600e-9, 75e-9, 17);
    std::vector<double> volts(offsets.size());
    double width = 0;
    session(tkr7300_measureTrackProfile, kEraseWriteRead, kBothWays, kTaa, std::ssize(offsets), offsets.data());
    session(tkr7300_trackProfileData_Q, kMeanOfScans, kTaa, volts.data());
    session(tkr7300_calculateTrackWidth_Q, kTaa, &width);
    std::printf("\nAcross the track, which is %.0f nm wide at half its height\n", width * 1e9);
    plot("  %+6.0f nm    ", 1e-9, offsets, volts);
}

void rollOff(const Session& session) {
    const std::vector<double> bitRates = steps(100e6, 100e6, 10);
    std::vector<double> volts(bitRates.size());
    double d50 = 0;
    session(tkr7300_measureRollOff, kTaa, std::ssize(bitRates), bitRates.data());
    session(tkr7300_rollOffData_Q, kTaa, volts.data());
    session(tkr7300_calculateD50_Q, kTaa, &d50);
    std::printf("\nRoll-off: half of the amplitude is left at %.0f Mbit/s\n", d50 / 1e6);
    plot("  %6.0f Mbit/s", 1e6, bitRates, volts);
}

void errorRates(const Session& session) {
    constexpr std::int16_t kOwnData = 31, kOtherData = 32, kHexadecimal = 0, kProfilePoints = 11;
    constexpr double kBytes = 2e7, kOldDataAt = 2e-6, kProfileRange = 1e-6;
    session(tkr7300_BER_sectorCount, 8);
    session(tkr7300_BER_sectorFormat, 100, 4096);
    session(tkr7300_BER_userPattern, kOwnData, kHexadecimal, 32, "B2E4691D");
    session(tkr7300_BER_userPattern, kOtherData, kHexadecimal, 32, "D1A73C58");
    session(tkr7300_BER_selectPattern, kOwnData);
    session(tkr7300_BER_berDataLoggingMode, 0, 2);
    session(tkr7300_BER_berMeasByteCount, kBytes);

    double rate = 0;
    std::int32_t wrongBytes = 0, sectors = 0, notCounted = 0;
    session(tkr7300_eraseBand, kOldDataAt, 0.25e-6);
    session(tkr7300_BER_measureBer, kEraseWriteRead, 1);
    session(tkr7300_BER_ber_Q, &rate, &wrongBytes, &sectors, &notCounted);
    std::printf("\nError rate %.1e: %d wrong bytes in %d sectors\n", rate, wrongBytes, sectors);

    const std::vector<double> distances = steps(1.75e-6, -0.25e-6, 7);
    std::vector<double> capabilities(distances.size());
    session(tkr7300_BER_berMeasByteCount, kBytes / 100);
    session(tkr7300_BER_747Config, kOtherData, kOldDataAt, kOtherData, kProfilePoints, kProfileRange, 1);
    session(tkr7300_BER_measure747, std::ssize(distances), distances.data());
    session(tkr7300_BER_747Data_Q, capabilities.data());
    std::printf("\nThe 747 curve: the width in which the rate stays below 1e-3, as two neighbours close in\n");
    plot("  at %4.0f nm   ", 1e-9, distances, capabilities, " %6.0f nm  ", 1e-9);
}

} // namespace

int main() try {
    // An installation measures the loss of its cable once. The simulated one has none.
    if (double loss = 0; !std::getenv("K7300_BENCH") && vmxt7300util_getCableCoef(&loss) != 0)
        vmxt7300util_setCableCoef(0);

    const Session session;
    loadHead(session);
    pulses(session);
    patterns(session);
    profile(session);
    rollOff(session);
    errorRates(session);
    return EXIT_SUCCESS;
} catch (const std::exception& error) {
    std::fprintf(stderr, "demo: %s\n", error.what());
    return EXIT_FAILURE;
}
