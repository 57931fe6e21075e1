// The user's own measurements: the one registration of a session, its jobs, and the interface through which the user's
// handlers reach the session.
#pragma once

#include "capi/meas/measurement.h"
#include "capi/session_lock.h"
#include "tkr7300/app.h"

#include <string>

namespace capi {

class UserMeasurements final : public ITkr7300App {
public:
    UserMeasurements(CTkr7300Meas& meas, SessionLock& lock) : meas_(meas), core_(meas.core), lock_(lock) {}

    /// The session calls these after the defaults were loaded again, and before it ends.
    void callInitHandler();
    void callCloseHandler();

    void registerUserMeasurement(const char* name, intptr_t value, SessionHandler init, SessionHandler close,
                                 JobHandler execute, JobHandler release) override;
    void userMeasurementValueQ(const char* name, intptr_t* value) override;
    void createUserMeasurement(const char* name, intptr_t userData) override;
    void userMeasurementDataQ(const char* name, intptr_t* userData) override;
    void setupUserMeasurement(const char* name, intptr_t userData, int32_t* setup) override;
    void setupUserMeasurementDataQ(const char* name, int32_t setup, intptr_t* userData) override;
    void lastUserMeasurementDataQ(const char* name, intptr_t* userData) override;
    void measureUserMeasurement() override;
    void releaseUserMeasurement() override { meas_.releaseCurrentJob(); }

    void patternBitLengthQ(int32_t* bits) override { *bits = patternCycleLength(core_, pattern::kSelected); }
    void patternFrequencyQ(int16_t selector, double bitRate, double* frequency) override {
        *frequency = patternFrequency(core_, selector, bitRate);
    }
    void addStandardPrimitives(uint32_t segment) override { meas_.primitives().addStandardPrimitives(segment); }

    void selectPattern(int16_t pattern) override { core_.selectPattern(pattern); }
    void precompState(int16_t pattern, uint16_t on) override { core_.precompState(pattern, on); }
    void precompStateQ(int16_t pattern, uint16_t* on) override { core_.precompStateQ(pattern, on); }
    void createPrimitiveWrite(int16_t pattern, uint16_t sectored, int16_t module, uint32_t* primitive) override {
        core_.createPrimitiveWrite(pattern, sectored, module, primitive);
    }
    void createPrimitiveRead(int16_t pattern, uint16_t sectored, int16_t module, int16_t option,
                             uint32_t* primitive) override {
        core_.createPrimitiveRead(pattern, sectored, module, option, primitive);
    }
    void createPrimitiveWriteRead(uint16_t sectored, int16_t writePattern, int16_t writeModule, double writeAperture,
                                  int16_t readPattern, int16_t readModule, int16_t readOption, double readAperture,
                                  uint32_t* primitive) override {
        core_.createPrimitiveWriteRead(sectored, writePattern, writeModule, writeAperture, readPattern, readModule,
                                       readOption, readAperture, primitive);
    }
    void repPerRangeQ(int16_t* minimum, int16_t* maximum) override { core_.repPerRangeQ(minimum, maximum); }
    void isOptDataPattern(int16_t pattern, uint16_t* exists) override { core_.isOptDataPattern(pattern, exists); }
    void createOptDataPattern(int16_t* pattern) override { core_.createOptDataPattern(pattern); }
    void clearOptDataPattern(int16_t pattern) override { core_.clearOptDataPattern(pattern); }
    void optSelectPattern(int16_t pattern, int16_t source) override { core_.optSelectPattern(pattern, source); }
    void optSelectPatternQ(int16_t pattern, int16_t* source) override { core_.optSelectPatternQ(pattern, source); }
    void optDataPatternTypeQ(int16_t pattern, int16_t* type) override { core_.optDataPatternTypeQ(pattern, type); }
    void optRepetitivePattern(int16_t pattern, int16_t period) override { core_.optRepetitivePattern(pattern, period); }
    void optRepetitivePatternQ(int16_t pattern, int16_t* period) override {
        core_.optRepetitivePatternQ(pattern, period);
    }
    void optPrbsPattern(int16_t pattern, int32_t polynomial) override { core_.optPrbsPattern(pattern, polynomial); }
    void optPrbsPatternQ(int16_t pattern, int32_t* polynomial) override { core_.optPrbsPatternQ(pattern, polynomial); }
    void optUserPattern(int16_t pattern, int16_t format, int32_t bits, const char* text, int16_t period) override {
        core_.optUserPattern(pattern, format, bits, text, period);
    }
    void optUserPatternQ(int16_t pattern, int16_t format, int32_t* bits, char* text, int16_t* period) override {
        core_.optUserPatternQ(pattern, format, bits, text, period);
    }
    void senseCurrentPolarityModeSupportQ(int16_t mode, uint16_t* supported) override {
        core_.senseCurrentPolarityModeSupportQ(mode, supported);
    }
    void writeDataPolarityModeSupportQ(int16_t mode, uint16_t* supported) override {
        core_.writeDataPolarityModeSupportQ(mode, supported);
    }

    void coreQ(Core** core) override { *core = &core_; }
    void runSequence(uint32_t sequence) override { meas_.runner.runSequence(sequence); }
    void lock() override;
    void unlock() override;
    ITkr7300App* proxyQ() override { return this; }

private:
    class Job;

    struct Registration {
        std::string name;
        intptr_t value = 0;
        SessionHandler init = nullptr;
        SessionHandler close = nullptr;
        JobHandler execute = nullptr;
        JobHandler release = nullptr;
    };

    void requireName(const char* name) const;
    void requireHandlers(const char* name) const;
    /// Refuses what is not a user's job.
    static Job& userJob(CSeqJob*);

    CTkr7300Meas& meas_;
    Core& core_;
    SessionLock& lock_;
    Registration registered_;
};

} // namespace capi
