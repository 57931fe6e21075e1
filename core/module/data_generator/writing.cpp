// Data generator: patterns, and writing them without a sequence.
#include "core/module/data_generator.h"

#include "core/module/two_families.h"

#include <algorithm>
#include <source_location>

namespace core {

namespace {

constexpr auto& older = dgenFunctionSlots;
constexpr auto& newer = dgenK7163CFunctionSlots;

constexpr std::int32_t kEndless = -1;

/// The newer driver takes one value after the other. Gate and data get the same times.
void startGates(const ModuleDriver& driver, std::int32_t gates, double bitRate, std::int16_t pattern, double aperture,
                double delay, std::source_location at = std::source_location::current()) {
    driver.call(newer.chanBitRateImm, {"chanBitRateImm", at})(bitRate);
    driver.call(newer.segDataSel, {"segDataSel", at})(pattern);
    driver.call(newer.gateAper, {"gateAper", at})(aperture);
    driver.call(newer.dataAper, {"dataAper", at})(aperture);
    driver.call(newer.gateDel, {"gateDel", at})(delay);
    driver.call(newer.dataDel, {"dataDel", at})(delay);
    driver.call(newer.trigCoun, {"trigCoun", at})(gates);
    driver.call(newer.initImm, {"initImm", at})();
}

} // namespace

void CDatGenModule::setDatGenPatErase(bool polarity, std::int16_t* pattern) {
    freeDatGenPat(pattern);
    driver_.call(BOTH(segErase))(pattern, polarity);
}

void CDatGenModule::setDatGenPatRep(int runLength, std::int16_t* pattern) {
    freeDatGenPat(pattern);
    // What doesn't fit the driver's 16 bits must not wrap around to a length that it takes.
    driver_.call(BOTH(segRep))(pattern, static_cast<std::int16_t>(std::clamp(runLength, INT16_MIN, INT16_MAX)));
}

void CDatGenModule::setDatGenPatPrbs(std::int32_t coefficient, std::int16_t* pattern) {
    constexpr std::int32_t kInitialValue = 1;
    constexpr std::int16_t kUnmodulated = 0;
    freeDatGenPat(pattern);
    driver_.call(BOTH(segPran))(pattern, coefficient, kInitialValue, kUnmodulated);
}

void CDatGenModule::setDatGenPatNlts5th(std::int16_t* pattern) {
    freeDatGenPat(pattern);
    driver_.call(BOTH(segHarmElim))(pattern);
}

void CDatGenModule::setDatGenPatUser(std::int32_t count, const char* bits, std::int16_t* pattern) {
    freeDatGenPat(pattern);
    driver_.call(BOTH(segBloc))(pattern, count, reinterpret_cast<const std::uint8_t*>(bits));
}

void CDatGenModule::freeDatGenPat(std::int16_t* pattern) {
    if (!driver_.present() || *pattern < 0) return;
    driver_.call(BOTH(segCle))(*pattern);
    *pattern = -1;
}

void CDatGenModule::qryDatGenPatData(std::int16_t pattern, std::int32_t* count, char* bits) const {
    *count = 0;
    driver_.call(BOTH(segChanBitData_Q))(pattern, count, reinterpret_cast<std::uint8_t*>(bits));
}

void CDatGenModule::datGenInitFreeRunWrit(double bitRate, std::int16_t pattern, double prec0, double prec1,
                                          double prec2, double prec3) {
    if (driver_.isOlder()) {
        driver_.call(older.initFrun)(bitRate, pattern, prec0, prec1, prec2, prec3);
    } else {
        driver_.call(newer.chanBitRateImm, "chanBitRateImm")(bitRate);
        driver_.call(newer.segDataSel, "segDataSel")(pattern);
        driver_.call(newer.initFrun, "initFrun")();
    }
}

void CDatGenModule::datGenInitTrigFreeRun(double bitRate, std::int16_t pattern, double aperture, double prec0,
                                          double prec1, double prec2, double prec3, double delay) {
    if (driver_.isOlder())
        driver_.call(older.initTrigFrun)(bitRate, pattern, aperture, prec0, prec1, prec2, prec3, delay);
    else
        startGates(driver_, kEndless, bitRate, pattern, aperture, delay);
}

void CDatGenModule::datGenInitImm(std::int32_t gates, double bitRate, std::int16_t pattern, double aperture,
                                  double prec0, double prec1, double prec2, double prec3, double delay) {
    if (driver_.isOlder())
        driver_.call(older.initImm)(gates, bitRate, pattern, aperture, prec0, prec1, prec2, prec3, delay);
    else
        startGates(driver_, gates, bitRate, pattern, aperture, delay);
}

void CDatGenModule::datGenWai() { driver_.call(BOTH(wai))(); }
void CDatGenModule::datGenAborFreeRunWrit() { driver_.call(driver_.choose(older.aborFrun, newer.abor))(); }

} // namespace core
