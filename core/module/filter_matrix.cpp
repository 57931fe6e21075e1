#include "core/module/filter_matrix.h"

#include "core/drivers/function_tables.h"

#include <algorithm>
#include <cmath>

namespace core {

namespace {

constexpr auto& k7162 = fMatFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D03, tkr7300_ERROR_RESET},
    {0xBFFC0D31, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D32, tkr7300_ERROR_MEMORY},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cfmatmod",
    .index = ModuleIndex::filterMatrix,
    .driver = {basicFunctions<fMatFunctionSlots>, kStatuses},
};

constexpr int kFilters = 4;

} // namespace

CFMatModule::CFMatModule() : driver_(kModule) {}

void CFMatModule::fMatInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    driver_.identify(record, k7162.idn_Q);
}

void CFMatModule::setFMatFilterSelect(std::int16_t filter) { driver_.call(k7162.filtSel)(filter); }

std::int16_t CFMatModule::qryFMatFilterSelect() const { return driver_.tryQuery(k7162.filtSel_Q)(); }

std::uint16_t CFMatModule::qryFMatFilterState(std::int16_t filter) const {
    return driver_.query(k7162.filtStat_Q)(filter);
}

void CFMatModule::qryFMatFilterInformation(std::int16_t filter, std::int16_t* kind, std::int16_t* order,
                                           std::int16_t* gain, double* minimumCutoff, double* maximumCutoff, char* name,
                                           char* text) const {
    *kind = *order = *gain = 0;
    *minimumCutoff = *maximumCutoff = 0.0;
    name[0] = text[0] = '\0';
    driver_.call(k7162.filtInfo_Q)(filter, kind, order, gain, minimumCutoff, maximumCutoff, name);
    driver_.call(k7162.filtStr_Q)(filter, text);
}

void CFMatModule::qryFMatSubModuleIdn(SubModuleType filter, char* name, char* revision, char* text) const {
    name[0] = revision[0] = text[0] = '\0';
    int number = static_cast<int>(filter) - static_cast<int>(SubModuleType::firstFilter);
    driver_.require(0 <= number && number < kFilters);

    std::int16_t kind, order, gain;
    double minimumCutoff, maximumCutoff;
    driver_.call(k7162.filtInfo_Q)(number, &kind, &order, &gain, &minimumCutoff, &maximumCutoff, name);
    driver_.call(k7162.filtStr_Q)(number, text);
}

void CFMatModule::clipFMatFilterGain(double& gain) const { gain = std::clamp(gain, 0.0, 32.0); }

void CFMatModule::setFMatFilterGain(double gain) {
    if (!driver_.present()) return;
    if (!(std::abs(gain) < 32768.0)) driver_.raise(tkr7300_ERROR_INV_PARAMETER); // no 16-bit number
    driver_.call(k7162.gain)(static_cast<std::int16_t>(gain));
}

double CFMatModule::qryFMatFilterGain(std::int16_t filter) const { return driver_.query(k7162.outpGainVal_Q)(filter); }

} // namespace core
