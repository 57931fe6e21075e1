#include "core/module/oscilloscope.h"

#include "core/drivers/function_tables.h"
#include "core/module/sequence.h"
#include "platform/clock.h"

#include <algorithm>
#include <atomic>

namespace core {

namespace {

using namespace std::chrono_literals;

constexpr auto& kDso = dsoFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D01, tkr7300_ERROR_FUNCTION_NOT_LOADED},
    {0xBFFC0D02, tkr7300_ERROR_RESET},
    {0xBFFC0D08, VI_ERROR_ALLOC},
};

constexpr ModuleDescription::FunctionText kTexts[] = {
    {"setDsoChanSetup", "CDsoModule::setDsoChanSetup()"},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cdsomod",
    .index = ModuleIndex::oscilloscope,
    .driver = {basicFunctions<dsoFunctionSlots>, kStatuses},
    .functionTexts = kTexts,
};

constexpr std::int16_t kChannel = 1;
constexpr std::int16_t kTriggerSource = 2;
constexpr double kTriggerLevel = 1.4; // volts
constexpr std::int16_t kRisingSlope = 1;

constexpr double kHeadroom = 1.25; // of the channel's range above the expected amplitude
constexpr double kSmallestRange = 0.03;

constexpr auto kPollInterval = 10ms;
constexpr auto kTriggerPatience = 60s;      // beyond the acquisition time
constexpr double kLongestAcquisition = 1e5; // seconds

} // namespace

CDsoModule::CDsoModule() : driver_(kModule) {}

void CDsoModule::dsoInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    setDefault();
}

void CDsoModule::dsoReset(RsrcType& record) {
    driver_.reset(record);
    setDefault();
}

void CDsoModule::setDefault() {
    if (!driver_.present()) return;
    setDsoInputRange(0.6);
    setDsoTimeOut(5000);
    setDsoDelayTime(0.0);
    setDsoTrig();
    setDsoChanSetup(channelRange_);
}

void CDsoModule::setDsoInputRange(double range) {
    if (driver_.present()) channelRange_ = std::max(kSmallestRange, range * kHeadroom);
}

void CDsoModule::setDsoDelayTime(double delay) { driver_.call(kDso.delayTime)(delay); }
double CDsoModule::qryDsoDelayTime() const { return driver_.query(kDso.delayTime_Q)(); }
void CDsoModule::setDsoAcqTime(double time) { driver_.call(kDso.acqTime)(time); }
double CDsoModule::qryDsoAcqTime() const { return driver_.query(kDso.acqTime_Q)(); }
void CDsoModule::setDsoSampCloc(double sampleClock) { driver_.call(kDso.sampCloc)(sampleClock); }
double CDsoModule::qryDsoSampCloc() const { return driver_.query(kDso.sampCloc_Q)(); }
int CDsoModule::qryDsoAcqPoin() const { return driver_.query(kDso.acqPoin_Q)(); }

void CDsoModule::setDsoTimeOut(std::int32_t milliseconds) { driver_.call(kDso.timeOut)(milliseconds); }
void CDsoModule::setDsoTrig() { driver_.call(kDso.trigSetup)(kTriggerSource, kTriggerLevel, kRisingSlope); }
void CDsoModule::setDsoChanSetup(double range) { driver_.call(kDso.chanSetup)(kChannel, range, 0.0); }

void CDsoModule::setDsoSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points) {
    if (driver_.present()) sequence->pointCount = sumPoints(steps, points);
}

void CDsoModule::dsoInitImm(CTestSeqId* sequence) {
    if (!driver_.present() || sequence->pointCount <= 0) return;
    std::atomic_ref(aborted_).store(false);
    setDsoChanSetup(channelRange_);
    driver_.call(kDso.dig)(kChannel);
}

void CDsoModule::dsoWai(CTestSeqId* sequence) {
    if (!driver_.present() || sequence->pointCount <= 0) return;
    std::atomic_ref aborted(aborted_);
    try {
        double acquisition = std::min(std::max(0.0, qryDsoAcqTime()), kLongestAcquisition);
        auto patience = std::chrono::duration<double>(acquisition) + kTriggerPatience;
        const auto hasEnded = [&] { return aborted || driver_.query(kDso.opc_Q)() != 0; };
        if (!platform::pollUntil(std::chrono::duration_cast<platform::Clock::duration>(patience), hasEnded,
                                 kPollInterval))
            driver_.raise(VI_ERROR_TMO);
    } catch (const CTestErrorInfo&) {
        if (!aborted) throw; // an abort may break a query off
    }
}

void CDsoModule::dsoAbor() {
    std::atomic_ref(aborted_).store(true);
    driver_.call(kDso.dcl)();
}

std::int32_t CDsoModule::fetchDsoWave(int points, double* volts) {
    return driver_.fetch(kDso.wave_Q, kDso.dcl)(kChannel, points, volts);
}

} // namespace core
