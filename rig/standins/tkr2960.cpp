// Stands in for the driver library of the oscilloscope's maker. Channel 1 is cabled to the read signal and channel 2 to
// BNC 1 of the head interface. Every operation appears by its name in the log of the bench's instrument, and can be
// told to fail there.
#include "tkr2960.h"

#include "platform/ordinals.h"
#include "rig/instrument.h"
#include "rig/signal/signal_model.h"
#include "rig/standins/driver.h"

#include <cmath>
#include <sstream>

using namespace rig::standins;

namespace {

constexpr Status kNoData = status(0xBFFC0D06), kInstrumentError = status(0xBFFC0D07);
constexpr double kSamplesOfTimeValue = 500;
constexpr double kConverterSteps = 256;

struct Oscilloscope {
    static constexpr std::array kErrorTexts{ErrorText{kNoData, "No waveform was digitized."},
                                            ErrorText{kInstrumentError, "The instrument has reported an error."},
                                            ErrorText{kTimeOut, "The instrument does not answer."}};
    using Channel = Setting<double, double, std::int16_t, double, std::int16_t>;
    static Channel channelAtReset() { return {{4, 1e-8, 50}, {0, -250, 250}, {1, 0, 2}, {1, 0.9, 1000}, {0, 0, 1}}; }

    explicit Oscilloscope(std::string name) : resource(std::move(name)) {}
    std::string resource;

    // After a reset, minimum, maximum.
    Setting<std::int32_t> timeOut{{10000, 0, INT32_MAX}}; // milliseconds
    Setting<std::uint16_t> errorQueryDetect{{1, 0, 1}};
    Setting<std::int16_t, std::int16_t, std::int32_t, std::int32_t> acquire{
        {0, 0, 3}, {100, 0, 100}, {1, 1, 2048}, {500, 500, 8000}};
    Setting<double, std::int16_t, double, std::int16_t, std::int16_t> timebase{
        {1e-3, 1e-8, 50}, {0, 0, 2}, {0, -10000, 10000}, {0, 0, 2}, {1, 0, 1}};
    std::array<Channel, 2> channels{channelAtReset(), channelAtReset()};
    Setting<std::int16_t, std::int16_t> trigger{{1, 1, 2}, {1, 0, 1}}; // source, rising
    std::array<Setting<double>, 2> triggerLevels{Setting<double>{{0, -310, 310}}, Setting<double>{{0, -310, 310}}};

    Readings readings;
    std::array<std::vector<double>, 2> waves; // by channel; empty until it is digitized

    static std::size_t indexOf(std::int16_t channel) {
        if (channel != 1 && channel != 2) throw Failure{kOutOfRange};
        return static_cast<std::size_t>(channel - 1);
    }

    /// The read signal triggers by itself.
    void digitize(bool first, bool second) {
        waves = {};
        auto take = [=, this](std::size_t) {
            std::int32_t points = 0;
            double time = 0, delay = 0;
            acquire.get(nullptr, nullptr, nullptr, &points);
            timebase.get(&time, nullptr, &delay, nullptr, nullptr);
            const auto count = static_cast<std::size_t>(points);
            if (first)
                waves[0] = converted(rig::signalModel().readWaveformVolts(delay, time / kSamplesOfTimeValue, count));
            if (second) waves[1].resize(count); // the pulse is over
        };
        readings.start(resource, rig::kBnc1, 1, take,
                       trigger.value() == 2 ? Readings::Need::trigger : Readings::Need::noTrigger);
    }

    std::vector<double> converted(std::vector<double> volts) const {
        double range = 0, offset = 0;
        channels[0].get(&range, &offset, nullptr, nullptr, nullptr);
        const double step = range / kConverterSteps;
        for (double& value : volts)
            value = offset + step * std::clamp(std::round((value - offset) / step), -kConverterSteps / 2,
                                               kConverterSteps / 2 - 1);
        return volts;
    }
};

Driver<Oscilloscope> driver(0x29600001);

/// Tells the bench's instrument of an operation; it may have been told to fail. False when its answer is to be cut.
template <typename... Numbers>
bool send(const std::string& resource, const char* operation, Numbers... numbers) {
    const auto instrument = rig::instrument(resource);
    if (!instrument) return true;
    std::ostringstream text;
    text << operation;
    ((text << ' ' << numbers), ...);
    const rig::Fault fault = instrument->command(text.str());
    if (fault == rig::Fault::none || fault == rig::Fault::cut) return fault == rig::Fault::none;
    throw Failure{fault == rig::Fault::timeOut ? kTimeOut : kInstrumentError};
}

template <typename Action, typename... Numbers>
Status operate(std::uint32_t session, Action action, const char* operation, Numbers... numbers) {
    return driver.call(session, [&](Oscilloscope& scope) {
        if (send(scope.resource, operation, numbers...)) action(scope);
    });
}

template <typename Member, typename... Numbers>
Status set(std::uint32_t session, const char* operation, Member setting, Numbers... numbers) {
    return operate(
        session, [&](Oscilloscope& scope) { (scope.*setting).set(numbers...); }, operation, numbers...);
}

template <typename Member, typename... Numbers>
Status get(std::uint32_t session, const char* operation, Member setting, Numbers*... results) {
    return operate(
        session, [&](Oscilloscope& scope) { (scope.*setting).get(results...); }, operation);
}

} // namespace

K7300_EXPORT_ORDINALS({1, "tkr2960_init"}, {2, "tkr2960_close"}, {3, "tkr2960_reset"}, {4, "tkr2960_self_test"},
                      {5, "tkr2960_error_query"}, {6, "tkr2960_error_message"}, {7, "tkr2960_revision_query"},
                      {8, "tkr2960_timeOut"}, {9, "tkr2960_timeOut_Q"}, {10, "tkr2960_errorQueryDetect"},
                      {11, "tkr2960_errorQueryDetect_Q"}, {12, "tkr2960_dcl"}, {13, "tkr2960_opc_Q"},
                      {29, "tkr2960_acquire"}, {30, "tkr2960_acquire_Q"}, {31, "tkr2960_channel"},
                      {32, "tkr2960_channel_Q"}, {35, "tkr2960_timebase"}, {36, "tkr2960_timebase_Q"},
                      {38, "tkr2960_digitize"}, {39, "tkr2960_wave_Q"}, {44, "tkr2960_triggerEdge"},
                      {47, "tkr2960_trigger_Q"}, {48, "tkr2960_set_error_callback"})

int32_t tkr2960_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    const Status status = kBorder.statusOf([&] { send(resource ? resource : "", "init", idQuery, reset); });
    return status != 0 ? status : driver.init(resource, session); // nothing outlives a session, so each begins reset
}
int32_t tkr2960_close(uint32_t session) {
    operate(
        session, [](Oscilloscope&) {}, "close");
    return driver.close(session);
}
int32_t tkr2960_reset(uint32_t session) {
    return operate(
        session, [](Oscilloscope& scope) { scope = Oscilloscope(scope.resource); }, "reset");
}
int32_t tkr2960_self_test(uint32_t session, int16_t* result, char* message) {
    auto pass = [&](Oscilloscope&) {
        put(result, 0);
        put(message, "Self test passed.");
    };
    return operate(session, pass, "self_test");
}
int32_t tkr2960_error_query(uint32_t session, int32_t* code, char* message) {
    return driver.takeError(session, code, message);
}
int32_t tkr2960_error_message(uint32_t /*session*/, int32_t status, char* message) {
    put(message, driver.errorText(status));
    return 0;
}
int32_t tkr2960_set_error_callback(uint32_t session, tkr2960_ErrorCallback callback, void* userData) {
    return driver.setErrorCallback(session, callback, userData);
}
int32_t tkr2960_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision) {
    auto tell = [&](Oscilloscope&) {
        put(driverRevision, "C.01.00.01");
        put(instrumentRevision, "A.01.00");
    };
    return operate(session, tell, "revision_query");
}

int32_t tkr2960_timeOut(uint32_t session, int32_t milliseconds) {
    return set(session, "timeOut", &Oscilloscope::timeOut, milliseconds);
}
int32_t tkr2960_timeOut_Q(uint32_t session, int32_t* milliseconds) {
    return get(session, "timeOut?", &Oscilloscope::timeOut, milliseconds);
}
int32_t tkr2960_errorQueryDetect(uint32_t session, uint16_t on) {
    return set(session, "errorQueryDetect", &Oscilloscope::errorQueryDetect, on);
}
int32_t tkr2960_errorQueryDetect_Q(uint32_t session, uint16_t* on) {
    return get(session, "errorQueryDetect?", &Oscilloscope::errorQueryDetect, on);
}
int32_t tkr2960_acquire(uint32_t session, int16_t type, int16_t percent, int32_t passes, int32_t points) {
    return set(session, "acquire", &Oscilloscope::acquire, type, percent, passes, points);
}
int32_t tkr2960_acquire_Q(uint32_t session, int16_t* type, int16_t* percent, int32_t* passes, int32_t* points) {
    return get(session, "acquire?", &Oscilloscope::acquire, type, percent, passes, points);
}
int32_t tkr2960_timebase(uint32_t session, double time, int16_t mode, double delay, int16_t reference,
                         int16_t sampling) {
    return set(session, "timebase", &Oscilloscope::timebase, time, mode, delay, reference, sampling);
}
int32_t tkr2960_timebase_Q(uint32_t session, double* time, int16_t* mode, double* delay, int16_t* reference,
                           int16_t* sampling) {
    return get(session, "timebase?", &Oscilloscope::timebase, time, mode, delay, reference, sampling);
}

int32_t tkr2960_channel(uint32_t session, int16_t channel, double range, double offset, int16_t coupling, double probe,
                        int16_t filter) {
    auto setUp = [&](Oscilloscope& scope) {
        scope.channels[scope.indexOf(channel)].set(range, offset, coupling, probe, filter);
    };
    return operate(session, setUp, "channel", channel, range, offset, coupling, probe, filter);
}
int32_t tkr2960_channel_Q(uint32_t session, int16_t channel, double* range, double* offset, int16_t* coupling,
                          double* probe, int16_t* filter) {
    auto tell = [&](Oscilloscope& scope) {
        scope.channels[scope.indexOf(channel)].get(range, offset, coupling, probe, filter);
    };
    return operate(session, tell, "channel?", channel);
}

int32_t tkr2960_triggerEdge(uint32_t session, int16_t source, double level, int16_t rising) {
    auto setUp = [&](Oscilloscope& scope) {
        scope.triggerLevels[scope.indexOf(source)].set(level);
        scope.trigger.set(source, rising);
    };
    return operate(session, setUp, "triggerEdge", source, level, rising);
}
int32_t tkr2960_trigger_Q(uint32_t session, int16_t* mode, int16_t* source, double* level1, double* level2,
                          double* externalLevel, int16_t* rising, int16_t* coupling, int16_t* noiseReject,
                          int16_t* holdOffMode, double* holdOff) {
    auto tell = [&](Oscilloscope& scope) {
        scope.trigger.get(source, rising);
        scope.triggerLevels[0].get(level1);
        scope.triggerLevels[1].get(level2);
        for (int16_t* unused : {mode, coupling, noiseReject, holdOffMode})
            put(unused, 0);
        for (double* unused : {externalLevel, holdOff})
            put(unused, 0);
    };
    return operate(session, tell, "trigger?");
}

int32_t tkr2960_digitize(uint32_t session, uint16_t channel1, uint16_t channel2) {
    return operate(
        session, [&](Oscilloscope& scope) { scope.digitize(channel1, channel2); }, "digitize", channel1, channel2);
}
int32_t tkr2960_dcl(uint32_t session) {
    return operate(
        session, [](Oscilloscope& scope) { scope.readings.cancel(); }, "dcl");
}
int32_t tkr2960_opc_Q(uint32_t session, int16_t* complete) {
    auto tell = [&](Oscilloscope& scope) {
        scope.readings.catchUp();
        put(complete, !scope.readings.arePending());
    };
    return operate(session, tell, "opc?");
}
int32_t tkr2960_wave_Q(uint32_t session, int16_t source, int32_t count, double* data) {
    std::int32_t patience = 0;
    driver.get(session, &Oscilloscope::timeOut, &patience);
    auto tell = [&](Oscilloscope& scope) {
        send(scope.resource, "wave?", source, count);
        if (source < 1 || count < 0) throw Failure{kOutOfRange};
        if (source > std::ssize(scope.waves) || scope.waves[source - 1].empty()) throw Failure{kNoData};
        const std::vector<double>& wave = scope.waves[source - 1];
        std::copy_n(wave.begin(), std::min<std::size_t>(count, wave.size()), data);
    };
    return driver.afterReadings(session, tell, std::chrono::milliseconds(patience));
}
