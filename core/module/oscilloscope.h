// The digitizing oscilloscope: captures one waveform on channel 1 for each start of a sequence.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <cstdint>

namespace core {

class TKR7300CORE_API CDsoModule {
public:
    CDsoModule();

    void dsoInit(RsrcType& record, int count, const char* revision);
    void dsoReset(RsrcType& record);
    void dsoClose(RsrcType& record) { driver_.close(record); }
    void dsoSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qryDsoRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkDsoMod() const { return driver_.present(); }
    std::uint32_t qryDsoSession() const { return driver_.session(); }

    /// The largest amplitude to expect, in volts. It takes effect at the next start.
    void setDsoInputRange(double range);
    /// Times in seconds, the sample clock in samples a second.
    void setDsoDelayTime(double delay);
    double qryDsoDelayTime() const;
    void setDsoAcqTime(double time);
    double qryDsoAcqTime() const;
    void setDsoSampCloc(double sampleClock);
    double qryDsoSampCloc() const;
    int qryDsoAcqPoin() const;

    void setDsoSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points);
    void dsoInitImm(CTestSeqId* sequence);
    /// Returns when the waveform is there or another thread aborts. An oscilloscope that sees no trigger within a
    /// minute beyond the acquisition time is given up.
    void dsoWai(CTestSeqId* sequence);
    void dsoAbor();
    std::int32_t fetchDsoWave(int points, double* volts);

private:
    void setDefault();
    void setDsoTimeOut(std::int32_t milliseconds);
    void setDsoTrig();
    void setDsoChanSetup(double range);

    ModuleDriver driver_;
    double channelRange_ = 0.75; // volts
    bool aborted_ = false;       // since the last start; reached from two threads through atomic_ref
};

} // namespace core
