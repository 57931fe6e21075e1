#include "core/system/module_set.h"

#include "core/errors/recovery.h"
#include "platform/settings.h"

#include <algorithm>
#include <vector>

namespace core {

namespace {

using M = ModuleSet;

/// The operations that every module has under a name of its own.
struct Module {
    InstrType type;
    void (M::*init)(RsrcType&, int, const char*);
    void (M::*reset)(RsrcType&);
    void (M::*close)(RsrcType&);
    void (M::*selfTest)(RsrcType&);
    void (M::*revision)(char*, char*) const;
    std::uint32_t (M::*session)() const;
};

#define MODULE(type, name, Name)                                                                                       \
    {                                                                                                                  \
        InstrType::type, &M::name##Init, &M::name##Reset, &M::name##Close, &M::name##Selftest,                         \
            &M::qry##Name##Revision, &M::qry##Name##Session                                                            \
    }
const Module kModules[] = {
    MODULE(headInterface, ssIf, SsIf),       MODULE(filterMatrix, fMat, FMat),
    MODULE(dataGenerator, datGen, DatGen),   MODULE(parametric, param, Param),
    MODULE(readChannel, bert, Bert),         MODULE(oscilloscope, dso, Dso),
    MODULE(spectrumAnalyser, sa, Sa),        MODULE(spinstand, ss, Ss),
    MODULE(dualCounter, dualCoun, DualCoun), MODULE(optSpectrumAnalyser, optSa, OptSa),
};
#undef MODULE

const Module* moduleOf(InstrType type) {
    auto module = std::ranges::find(kModules, type, &Module::type);
    return module != std::end(kModules) ? module : nullptr;
}

constexpr int kRevisionCharacters = 7; // that a driver has in common with the core

} // namespace

void ModuleSet::initModules(std::span<RsrcType> records) {
    revisions_.clear();
    for (RsrcType& record : records) {
        const Module* module = moduleOf(record.moduleType);
        if (!module) continue;
        (this->*module->init)(record, kRevisionCharacters, platform::kDriverRevision);
        if (record.revision != RsrcType::kNoRevision) revisions_[record.moduleType] = record.revision;
    }
}

void ModuleSet::resetModules(std::span<RsrcType> records) {
    for (RsrcType& record : records)
        if (const Module* module = moduleOf(record.moduleType)) (this->*module->reset)(record);
}

void ModuleSet::closeModules(std::span<RsrcType> records) {
    FirstError first;
    for (RsrcType& record : records)
        if (const Module* module = moduleOf(record.moduleType)) first.attempt([&] { (this->*module->close)(record); });
    first.raise();
}

void ModuleSet::selftest(int count, RsrcType* records) {
    for (RsrcType& record : std::span(records, std::max(count, 0))) {
        record.selfTestResult = 0;
        record.selfTestMessage[0] = '\0';
        try {
            if (const Module* module = moduleOf(record.moduleType)) (this->*module->selfTest)(record);
        } catch (const CTestErrorInfo& error) {
            record.status = error.qryCode();
        }
    }
}

void ModuleSet::qryInstrRevision(InstrType instrument, char* driver, char* firmware) const {
    const Module* module = moduleOf(instrument);
    kSource.require(module != nullptr);
    (this->*module->revision)(driver, firmware);
}

std::uint32_t ModuleSet::qryInstrSession(InstrType instrument) const {
    const Module* module = moduleOf(instrument);
    kSource.require(module != nullptr);
    return (this->*module->session)();
}

void ModuleSet::qrySubModuleIdn(SubModuleType type, char* text1, char* text2, char* text3) const {
    kSource.require(SubModuleType{0} <= type && type <= SubModuleType::readChannel);
    if (type < SubModuleType::firstFilter)
        qrySsIfSubModuleIdn(type, text1, text2, text3);
    else if (type < SubModuleType::readChannel)
        qryFMatSubModuleIdn(type, text1, text2, text3);
    else
        qryBertSubModuleIdn(type, text1, text2, text3);
}

bool ModuleSet::hasRevision(InstrType instrument, char letter) const {
    auto module = revisions_.find(instrument);
    return module != revisions_.end() && module->second >= letter;
}

void ModuleSet::moduleDebug(std::int16_t moduleType, std::uint32_t flags) {
    if (InstrType{moduleType} == InstrType::headInterface) setSsIfDebug(flags);
}

bool ModuleSet::qryPrecEnable() const {
    return qryDatGenOpt(DatGenOptCategType::precompensation) == DatGenOptInfoType::precompensation;
}

void ModuleSet::subseg(std::int16_t count, const double* starts) {
    std::vector<double> copy(starts, starts + std::max<int>(count, 0)); // the driver takes no constants
    setParamSubseg(count, copy.data());
}

} // namespace core
