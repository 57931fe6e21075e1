// The K7154 dual counter: counts how often the signal passes a positive and a negative threshold while a gate is open
// that follows a trigger. The driver keeps all settings. Times in seconds, thresholds in volts.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <cstdint>

namespace core {

/// The comparators' hysteresis, from 0 to 2.
enum class ModuleComptrHystLevelType : std::int32_t {};

class TKR7300CORE_API CDualCounModule {
public:
    CDualCounModule();

    void dualCounInit(RsrcType& record, int count, const char* revision);
    /// Leaves the driver's own settings, unlike dualCounInit().
    void dualCounReset(RsrcType& record) { driver_.reset(record); }
    void dualCounClose(RsrcType& record) { driver_.close(record); }
    void dualCounSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qryDualCounRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkDualCounMod() const { return driver_.present(); }
    std::uint32_t qryDualCounSession() const { return driver_.session(); }
    void setDefault();

    void setDualCounGatePol(ModulePolarityType polarity);
    ModulePolarityType qryDualCounGatePol() const;
    void setDualCounTrigPol(ModulePolarityType polarity);
    ModulePolarityType qryDualCounTrigPol() const;
    void setDualCounArmPol(ModulePolarityType polarity);
    ModulePolarityType qryDualCounArmPol() const;
    void setDualCounTrigPort(ModuleTrigLineType line);
    void setDualCounArmPort(ModuleTrigLineType line);
    void setDualCounTrigCoun(std::int32_t count);
    std::int32_t qryDualCounTrigCoun() const;
    void setDualCounAper(double aperture);
    double qryDualCounAper() const;
    void setDualCounTrigDel(double delay);
    double qryDualCounTrigDel() const;
    void setDualCounThr(double positive, double negative);
    void qryDualCounThr(double* positive, double* negative) const;
    void setDualCounHyst(ModuleComptrHystLevelType level);
    ModuleComptrHystLevelType qryDualCounHyst() const;
    void qryDualCounTrigRange(double* delayMin, double* delayMax, double* apertureMin, double* apertureMax) const;
    void qryDualCounThrRange(double* positiveMin, double* positiveMax, double* negativeMin, double* negativeMax) const;

    void setDualCounSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points);
    void dualCounInitImm(CTestSeqId* sequence);
    void dualCounWai(CTestSeqId* sequence);
    void dualCounAbor();
    /// Sets everything up for one measurement and starts it outside of a sequence.
    void dualCounInitComptr(std::int32_t triggers, ModuleComptrHystLevelType hysteresis, double delay, double aperture,
                            double positive, double negative);
    /// A counter that overflowed reads 0x7FFFFFFF.
    std::int32_t fetchDualCounResult(std::int32_t* first, std::int32_t* second);

private:
    void setDualCounTrig();

    ModuleDriver driver_;
};

} // namespace core
