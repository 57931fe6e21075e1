// One session of the oscilloscope adapter. It keeps no setting: every member goes to the maker's driver. The members
// here are those that set something up, often in several steps, and so run under the session's lock. A failure of the
// driver is thrown translated.
#pragma once

#include "adapters/oscilloscope/statuses.h"
#include "platform/imports.h"
#include "tkr2960.h"

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <set>
#include <thread>

namespace adapters::dso {

struct Driver : platform::Imports {
    Driver() : Imports("TKR2960_32.dll", kNoDriver) {}

    K7300_IMPORT_ORDINAL(1, tkr2960_init);
    K7300_IMPORT_ORDINAL(2, tkr2960_close);
    K7300_IMPORT_ORDINAL(3, tkr2960_reset);
    K7300_IMPORT_ORDINAL(4, tkr2960_self_test);
    K7300_IMPORT_ORDINAL(5, tkr2960_error_query);
    K7300_IMPORT_ORDINAL(6, tkr2960_error_message);
    K7300_IMPORT_ORDINAL(7, tkr2960_revision_query);
    K7300_IMPORT_ORDINAL(8, tkr2960_timeOut);
    K7300_IMPORT_ORDINAL(9, tkr2960_timeOut_Q);
    K7300_IMPORT_ORDINAL(10, tkr2960_errorQueryDetect);
    K7300_IMPORT_ORDINAL(11, tkr2960_errorQueryDetect_Q);
    K7300_IMPORT_ORDINAL(12, tkr2960_dcl);
    K7300_IMPORT_ORDINAL(13, tkr2960_opc_Q);
    K7300_IMPORT_ORDINAL(29, tkr2960_acquire);
    K7300_IMPORT_ORDINAL(30, tkr2960_acquire_Q);
    K7300_IMPORT_ORDINAL(31, tkr2960_channel);
    K7300_IMPORT_ORDINAL(32, tkr2960_channel_Q);
    K7300_IMPORT_ORDINAL(35, tkr2960_timebase);
    K7300_IMPORT_ORDINAL(36, tkr2960_timebase_Q);
    K7300_IMPORT_ORDINAL(38, tkr2960_digitize);
    K7300_IMPORT_ORDINAL(39, tkr2960_wave_Q);
    K7300_IMPORT_ORDINAL(44, tkr2960_triggerEdge);
    K7300_IMPORT_ORDINAL(47, tkr2960_trigger_Q);
    K7300_IMPORT_ORDINAL(48, tkr2960_set_error_callback);
};

inline constexpr std::int32_t kPoints = 8000; // of every acquisition
inline constexpr double kSlowestClock = 10, kFastestClock = 1e9;

class DsoAdapterSession {
public:
    DsoAdapterSession(const char* resource, std::uint16_t idQuery, std::uint16_t reset);
    ~DsoAdapterSession() { close(); }
    DsoAdapterSession(const DsoAdapterSession&) = delete;
    DsoAdapterSession& operator=(const DsoAdapterSession&) = delete;

    /// Waits for the calls that other threads have in progress.
    void close();

    /// Keeps the session open for a call that goes straight to the driver, without the lock.
    class DirectCall {
    public:
        explicit DirectCall(DsoAdapterSession& session);
        ~DirectCall();
        DirectCall(const DirectCall&) = delete;
        DirectCall& operator=(const DirectCall&) = delete;

    private:
        DsoAdapterSession& session_;
    };

    /// The lock for one of the members below. It nests, since the driver's error call-back may call the adapter.
    std::unique_lock<std::recursive_mutex> take();

    void reset();
    void self_test(std::int16_t* result, char* message);
    void applyDsoAcquisitionDefault();

    // Sample clocks in Hz, times in seconds. Where the driver has no time value, clock and time stay as they are.
    void acqSetup(double delay, double sampleClock);
    void acqSetup_Q(double* delay, double* sampleClock, double* acquisitionTime);
    void acqPoin_Q(std::int32_t* points);
    void acqTime_Q(double* seconds);
    void sampCloc(double sampleClock);
    void sampCloc_Q(double* sampleClock);
    void delayTime(double seconds);
    void delayTime_Q(double* seconds);

    void chanSetup(std::int16_t channel, double range, double offset);
    void chanSetup_Q(std::int16_t channel, double* range, double* offset);
    void trigSetup(std::int16_t source, double level, std::int16_t slope);
    void trigSetup_Q(std::int16_t* source, double* level, std::int16_t* slope);

    void dig(std::int16_t mode);
    void wave_Q(std::int16_t mode, std::int32_t count, double* data);

    const Driver driver;
    const std::uint32_t driverSession;

private:
    struct Timebase {
        double time = 0;
        std::int16_t mode = 1;
        double delay = 0;
        std::int16_t reference = 1, sampling = 0;
    };
    Timebase timebase();
    void setTimebase(const Timebase& timebase);

    std::recursive_mutex lock_; // guards isClosed_, and the driver's settings between the steps of a member
    bool isClosed_ = false;

    std::mutex callersMutex_; // guards the two below
    std::multiset<std::thread::id> directCallers_;
    bool isClosing_ = false;
    std::condition_variable callerLeft_;
};

} // namespace adapters::dso
