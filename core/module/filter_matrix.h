// The K7162 filter matrix: up to four plug-in filters, 0 to 3, one of which is in the signal path, and an amplifier.
// Text outputs hold 256 characters.
#pragma once

#include "core/module/module_driver.h"

#include <cstdint>

namespace core {

class TKR7300CORE_API CFMatModule {
public:
    CFMatModule();

    void fMatInit(RsrcType& record, int count, const char* revision);
    void fMatReset(RsrcType& record) { driver_.reset(record); }
    void fMatClose(RsrcType& record) { driver_.close(record); }
    void fMatSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qryFMatRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkFMatMod() const { return driver_.present(); }
    std::uint32_t qryFMatSession() const { return driver_.session(); }

    void setFMatFilterSelect(std::int16_t filter);
    /// 0 when the module does not answer.
    std::int16_t qryFMatFilterSelect() const;
    std::uint16_t qryFMatFilterState(std::int16_t filter) const;
    /// Cut-off frequencies in Hz; the second text is the one kept in the filter.
    void qryFMatFilterInformation(std::int16_t filter, std::int16_t* kind, std::int16_t* order, std::int16_t* gain,
                                  double* minimumCutoff, double* maximumCutoff, char* name, char* text) const;
    /// The same texts by sub-module type; `revision` is always empty.
    void qryFMatSubModuleIdn(SubModuleType filter, char* name, char* revision, char* text) const;

    /// Gains in dB; the module takes whole numbers from 0 to 32.
    void clipFMatFilterGain(double& gain) const;
    void setFMatFilterGain(double gain);
    double qryFMatFilterGain(std::int16_t filter) const;

private:
    ModuleDriver driver_;
};

} // namespace core
