// A core whose behaviour the test decides, for what no instrument does on demand: a check that hangs, a sequence that
// fails at a chosen moment, an exception of any kind. The test program's own tkr7300core_init hands it to the sessions.
#pragma once

#include "core/errors/error_info.h"
#include "tests/capi/fixture.h"
#include "tests/core/recording_core.h"

#include <atomic>
#include <cstring>
#include <functional>
#include <memory>
#include <semaphore>

namespace test {

[[noreturn]] inline void fail(std::uint32_t status, const char* description = "") {
    throw core::CTestErrorInfo(platform::status(status), description, "script", "", 1);
}

/// Outlives the core, which belongs to its session. The functions are set before the session can call them.
struct Script {
    std::function<void(const std::string& operation)> onCall;
    std::vector<std::string> models;
    std::atomic<std::uint32_t> driveFault = 0;
    std::atomic<bool> driveCheckHangs = false;
    std::atomic<std::int32_t> resultStatus = 0;
    std::atomic<std::uint32_t> sequenceFailure = 0;
    std::atomic<int> liveObjects = 0; // sequences, segments, primitives and optional patterns
    std::atomic<int> outputsSwitchedOff = 0;
    std::atomic<bool> closed = false;

    /// A sequence waits for the hardware until the test, or an abort, lets it end.
    std::counting_semaphore<> sequenceStarted{0}, sequenceMayEnd{0};
    std::counting_semaphore<> checkHangs{0}, checkMayEnd{0}, destroyed{0};
};

class ScriptedCore : public RecordingCore {
public:
    explicit ScriptedCore(std::shared_ptr<Script> script) : script_(std::move(script)) { onCall = script_->onCall; }
    ~ScriptedCore() override { script_->destroyed.release(); }

    void close(int32_t* statuses) override {
        script_->closed = true;
        RecordingCore::close(statuses);
    }
    void subIdnQ(char** models, char** revisions, char** serialNumbers) override {
        RecordingCore::subIdnQ(models, revisions, serialNumbers);
        for (const std::string& model : script_->models)
            std::strcpy(*models++, model.c_str());
    }
    void self_test(int16_t*, char** messages, int32_t*) override {
        std::strcpy(*messages, std::string(1000, 'x').c_str());
    }
    void outputState(uint16_t on) override {
        RecordingCore::outputState(on);
        script_->outputsSwitchedOff += !on;
    }
    void driveState(uint16_t on) override { driveOn_ = on; }
    void driveState_Q(uint16_t* on) override { *on = driveOn_; }
    void chkDrvStat() override {
        if (script_->driveCheckHangs.exchange(false)) {
            script_->checkHangs.release();
            script_->checkMayEnd.acquire();
        }
        if (const std::uint32_t fault = script_->driveFault.exchange(0)) fail(fault);
    }

    void setSeqWaitStartFunc(WaitHook hook, void* context) override { waitStart_ = {hook, context}; }
    void setSeqWaitStopFunc(WaitHook hook, void* context) override { waitStop_ = {hook, context}; }
    void executeSequence(uint32_t, uint16_t) override { awaitHardware(); }
    void awaitHardware() {
        waitStart_.first(waitStart_.second);
        script_->sequenceStarted.release();
        script_->sequenceMayEnd.acquire();
        waitStop_.first(waitStop_.second);
        if (script_->sequenceFailure) fail(script_->sequenceFailure);
    }
    void abort() override { script_->sequenceMayEnd.release(); }

    int32_t prmResultQ(uint32_t, uint32_t, uint32_t, double* values) override { return result(values); }
    int32_t prmSubsegResultQ(uint32_t, uint32_t, uint32_t, int16_t, double* values) override { return result(values); }
    int32_t errLengHistQ(uint32_t, int32_t* counts) override { return result(counts); }

    void trackOffsetRangeQ(double* low, double* high) override { *low = -(*high = 1e-5); }
    void spectrumFrequencyRangeQ(double* low, double* high) override { *low = 1e6, *high = 5e8; }
    void spectrumBwRangeQ(double* rbwLow, double* rbwHigh, double* vbwLow, double* vbwHigh) override {
        *rbwLow = *vbwLow = 1;
        *rbwHigh = *vbwHigh = 1e7;
    }
    void specVbwSupportQ(uint16_t* supported) override { *supported = hasVideoBandWidth; }
    void senseCurrentPolarityModeDefaultQ(int16_t* mode) override { *mode = 2; }
    void senseCurrentPolarityModeSupportQ(int16_t mode, uint16_t* supported) override { *supported = mode == 0; }
    void isolatedPulsePatternQ(int16_t* period) override { *period = 20; }
    void diskSize_Q(double* diameter) override { *diameter = diskDiameter; }
    void dataArea(double, int32_t, double pitch) override { pitch_ = pitch; }
    void dataArea_Q(double*, int32_t*, double* pitch) override { *pitch = pitch_; }

    void createOptDataPattern(int16_t* number) override { *number = static_cast<int16_t>(create()); }
    void createSegment(int16_t, uint32_t* made) override { *made = create(); }
    void createPrimitiveMove(int16_t, uint32_t* made) override { *made = create(); }
    void createPrimitiveMoveReadOffset(int16_t, uint32_t* made) override { *made = create(); }
    void createPrimitiveMoveWriteOffset(int16_t, uint32_t* made) override { *made = create(); }
    void createPrimitiveErase(uint16_t, int16_t, uint32_t* made) override { *made = create(); }
    void createPrimitiveWrite(int16_t, uint16_t, int16_t, uint32_t* made) override { *made = create(); }
    void createPrimitiveRead(int16_t, uint16_t, int16_t, int16_t, uint32_t* made) override { *made = create(); }
    void createPrimitiveWriteRead(uint16_t, int16_t, int16_t, double, int16_t, int16_t, int16_t, double,
                                  uint32_t* made) override {
        *made = create();
    }
    void clearOptDataPattern(int16_t) override { --script_->liveObjects; }
    void deleteSegment(uint32_t) override { --script_->liveObjects; }
    void deletePrimitive(uint32_t) override { --script_->liveObjects; }

    bool hasVideoBandWidth = true;
    double diskDiameter = 0.095;

private:
    /// All objects have the same handle, so that the recorded calls do not depend on the order of their making.
    uint32_t create() {
        ++script_->liveObjects;
        return 1;
    }
    template <typename Value>
    int32_t result(Value* values) {
        *values = 42;
        return script_->resultStatus;
    }

    const std::shared_ptr<Script> script_;
    std::pair<WaitHook, void*> waitStart_, waitStop_;
    uint16_t driveOn_ = 1;
    double pitch_ = 2e-6;
};

class ScriptedSession : public SessionTest {
public:
    ScriptedSession() { present = this; }

    /// Makes the next core.
    static core::ITkr7300Core* makeCore() { return present->core = present->newCore(); }

protected:
    virtual ScriptedCore* newCore() { return new ScriptedCore(script); }

    /// Opens a session that has the position-control option.
    void openWithOption() {
        script->models = {"K7161B", "K7163D", "K7164B"};
        open({"a", "b", "c"});
    }

    std::shared_ptr<Script> script = std::make_shared<Script>();
    ScriptedCore* core = nullptr;

private:
    static inline ScriptedSession* present = nullptr;
};

} // namespace test
