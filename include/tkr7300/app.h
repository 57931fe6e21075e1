// Measurements of your own, for programs in C++. You register a name and four handlers with a session; then its jobs
// are created, set up, run, aborted and released like the built-in ones.
//
// Operations fail by throwing a core::CTestErrorInfo (core/errors/error_info.h); link k7300::tkr7300core for it. They
// take no lock, so handlers may call them. Elsewhere put `lock` and `unlock` around them when other threads use the
// session.
#pragma once

#include <stdint.h>

namespace core {
class ITkr7300Core; // core/interface/core.h
}

class __attribute__((visibility("default"))) ITkr7300App {
public:
    /// A negative result is an error, as is an exception. The init handler is called after each reset and self test,
    /// the close handler when the session ends.
    using SessionHandler = int32_t (*)(ITkr7300App* app);
    /// The execute handler runs on the session's job thread, the release handler on the thread that releases the job.
    using JobHandler = int32_t (*)(ITkr7300App* app, intptr_t userData);

    /// A session has one user measurement, with a name of 1 to 511 characters and all four handlers or none. Another
    /// name first releases the jobs of the old one.
    virtual void registerUserMeasurement(const char* name, intptr_t value, SessionHandler init, SessionHandler close,
                                         JobHandler execute, JobHandler release) = 0;
    virtual void userMeasurementValueQ(const char* name, intptr_t* value) = 0;

    /// Makes a job the current one, or a set-up for tkr7300_measure; the queries give the user data of these, and of
    /// the job that ran last.
    virtual void createUserMeasurement(const char* name, intptr_t userData) = 0;
    virtual void userMeasurementDataQ(const char* name, intptr_t* userData) = 0;
    virtual void setupUserMeasurement(const char* name, intptr_t userData, int32_t* setup) = 0;
    virtual void setupUserMeasurementDataQ(const char* name, int32_t setup, intptr_t* userData) = 0;
    virtual void lastUserMeasurementDataQ(const char* name, intptr_t* userData) = 0;
    /// The first runs the current job as the execution mode says, the second releases it. Not from inside a job.
    virtual void measureUserMeasurement() = 0;
    virtual void releaseUserMeasurement() = 0;

    /// After how many bits the signal of the selected pattern repeats.
    virtual void patternBitLengthQ(int32_t* bits) = 0;
    /// Of the patterns 0 to 4, or of the selected one (-1 or 5); -1 for any other number.
    virtual void patternFrequencyQ(int16_t pattern, double bitRate, double* frequency) = 0;
    /// Adds the five moves and erases that clear the band around the track.
    virtual void addStandardPrimitives(uint32_t segment) = 0;

    // As the core's operations of these names. Here optional patterns may be used, which the C functions refuse.
    virtual void selectPattern(int16_t pattern) = 0;
    virtual void precompState(int16_t pattern, uint16_t on) = 0;
    virtual void precompStateQ(int16_t pattern, uint16_t* on) = 0;
    virtual void createPrimitiveWrite(int16_t pattern, uint16_t sectored, int16_t module, uint32_t* primitive) = 0;
    virtual void createPrimitiveRead(int16_t pattern, uint16_t sectored, int16_t module, int16_t option,
                                     uint32_t* primitive) = 0;
    virtual void createPrimitiveWriteRead(uint16_t sectored, int16_t writePattern, int16_t writeModule,
                                          double writeAperture, int16_t readPattern, int16_t readModule,
                                          int16_t readOption, double readAperture, uint32_t* primitive) = 0;
    virtual void repPerRangeQ(int16_t* minimum, int16_t* maximum) = 0;
    virtual void isOptDataPattern(int16_t pattern, uint16_t* exists) = 0;
    virtual void createOptDataPattern(int16_t* pattern) = 0;
    virtual void clearOptDataPattern(int16_t pattern) = 0;
    virtual void optSelectPattern(int16_t pattern, int16_t source) = 0;
    virtual void optSelectPatternQ(int16_t pattern, int16_t* source) = 0;
    virtual void optDataPatternTypeQ(int16_t pattern, int16_t* type) = 0;
    virtual void optRepetitivePattern(int16_t pattern, int16_t period) = 0;
    virtual void optRepetitivePatternQ(int16_t pattern, int16_t* period) = 0;
    virtual void optPrbsPattern(int16_t pattern, int32_t polynomial) = 0;
    virtual void optPrbsPatternQ(int16_t pattern, int32_t* polynomial) = 0;
    virtual void optUserPattern(int16_t pattern, int16_t format, int32_t bits, const char* text, int16_t period) = 0;
    virtual void optUserPatternQ(int16_t pattern, int16_t format, int32_t* bits, char* text, int16_t* period) = 0;
    virtual void senseCurrentPolarityModeSupportQ(int16_t mode, uint16_t* supported) = 0;
    virtual void writeDataPolarityModeSupportQ(int16_t mode, uint16_t* supported) = 0;

    /// The core, for everything else. It belongs to the session.
    virtual void coreQ(core::ITkr7300Core** core) = 0;
    /// Runs a sequence to its end on this thread; inside a job it fails with 0xBFFF0030 when that is aborted.
    virtual void runSequence(uint32_t sequence) = 0;

    /// The session's lock. A thread may take it more than once; inside a job both do nothing.
    virtual void lock() = 0;
    virtual void unlock() = 0;
    /// The interface that the handlers get.
    virtual ITkr7300App* proxyQ() = 0;

protected:
    virtual ~ITkr7300App() = default;
};

/// The interface of a session, valid until that is closed; null for a handle that names none.
extern "C" __attribute__((visibility("default"))) ITkr7300App* tkr7300opt_app(uint32_t session);
