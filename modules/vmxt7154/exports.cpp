// The exported functions of the K7154 driver, each a call of one member of the module object.
#include "vmxt7154.h"

#include "modules/common/object_registry.h"
#include "modules/vmxt7154/module.h"

#include <tuple>
#include <vector>

using namespace modules;
using namespace modules::k7154;

namespace {

auto& sessions = *new ObjectRegistry<CVmxt7154>(VI_ERROR_INV_OBJECT, VI_ERROR_ALLOC);

std::string firmwareRevisionOf(CVmxt7154&) { return "Not Available"; }

void selfTest(CVmxt7154&, int16_t* result, char* message) { // the module has none
    *result = 0;
    *message = '\0';
}

/// A query with two results.
template <typename Result, typename Member, typename... Arguments>
int32_t askPair(uint32_t session, Result* first, Result* second, Member member, Arguments... arguments) {
    auto ask = [&](CVmxt7154& module, Result*, Result*) { std::tie(*first, *second) = (module.*member)(arguments...); };
    return sessions.call(session, ask, first, second);
}

/// Takes over `count` rows from the caller's columns: their keys, and one or two of values.
template <typename... Value>
int32_t setTable(uint32_t session, const Table& table, int32_t count, const int16_t* keys, const Value*... columns) {
    auto set = [&](CVmxt7154& module, auto...) {
        module.requireRowCount(table, count);
        std::vector<Row> rows;
        for (int32_t i = 0; i < count; ++i)
            rows.push_back({keys[i], static_cast<double>(columns[i])...});
        module.setRows(table, std::move(rows));
    };
    return sessions.call(session, set, keys, columns...);
}

/// Hands out the rows, and then says when the table's check word is wrong.
template <typename... Value>
int32_t askTable(uint32_t session, const Table& table, const char* text, int32_t* count, int16_t* keys,
                 Value*... columns) {
    auto ask = [&](CVmxt7154& module, auto...) {
        const std::vector<Row> rows = module.calibration().rows(table);
        *count = static_cast<int32_t>(rows.size());
        for (std::size_t i = 0; i < rows.size(); ++i)
            give(valuesOf(rows[i].key, rows[i].positive, rows[i].negative), keys + i, columns + i...);
        module.checkItem(table, text);
    };
    return sessions.call(session, ask, count, keys, columns...);
}

void askGains(CVmxt7154& module, double* common, double* positivePath, double* negativePath) {
    const Gains gains = module.calibration().referenceGains();
    give({gains.common, gains.positivePath, gains.negativePath}, common, positivePath, negativePath);
    module.checkItem(kReferenceGains, "refGainCalData_Q()");
}

} // namespace

int32_t vmxt7154_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    return sessions.open(session, resource, idQuery, reset);
}
int32_t vmxt7154_close(uint32_t session) { return sessions.close(session); }
int32_t vmxt7154_reset(uint32_t session) { return sessions.call(session, &CVmxt7154::reset); }

int32_t vmxt7154_self_test(uint32_t session, int16_t* result, char* message) {
    return sessions.call(session, selfTest, result, message);
}

int32_t vmxt7154_error_query(uint32_t session, int32_t* code, char* message) {
    return sessions.error_query(session, code, message);
}

int32_t vmxt7154_error_message(uint32_t session, int32_t status, char* message) {
    return sessions.error_message(session, status, message);
}

int32_t vmxt7154_set_error_callback(uint32_t session, vmxt7154_ErrorCallback callback, void* userData) {
    return sessions.set_error_callback(session, callback, userData);
}

int32_t vmxt7154_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return sessions.texts(session,
                          {{driverRevision, &CVmxt7154::driverRevision}, {firmwareRevision, firmwareRevisionOf}});
}

int32_t vmxt7154_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serialNumber) {
    return sessions.texts(session, {{driverRevision, &CVmxt7154::driverRevision},
                                    {firmwareRevision, firmwareRevisionOf},
                                    {hardwareRevision, &CVmxt7154::hardware_rev_Q},
                                    {serialNumber, &CVmxt7154::serial_Q}});
}

int32_t vmxt7154_board_rev_Q(uint32_t session, char* boardRevision) {
    return sessions.texts(session, {{boardRevision, &CVmxt7154::board_rev_Q}});
}

int32_t vmxt7154_wai(uint32_t session) { return sessions.call(session, &CVmxt7154::wai); }

int32_t vmxt7154_trigPol(uint32_t session, int16_t polarity) {
    return sessions.call(session, &CVmxt7154::trigPol, polarity);
}
int32_t vmxt7154_trigPol_Q(uint32_t session, int16_t* polarity) {
    return sessions.ask(session, polarity, &CVmxt7154::trigPol_Q);
}
int32_t vmxt7154_armPol(uint32_t session, int16_t polarity) {
    return sessions.call(session, &CVmxt7154::armPol, polarity);
}
int32_t vmxt7154_armPol_Q(uint32_t session, int16_t* polarity) {
    return sessions.ask(session, polarity, &CVmxt7154::armPol_Q);
}
int32_t vmxt7154_gatePol(uint32_t session, uint16_t polarity) {
    return sessions.call(session, &CVmxt7154::gatePol, polarity);
}
int32_t vmxt7154_gatePol_Q(uint32_t session, int16_t* polarity) {
    return sessions.ask(session, polarity, &CVmxt7154::gatePol_Q);
}
int32_t vmxt7154_trigSour(uint32_t session, int16_t source) {
    return sessions.call(session, &CVmxt7154::trigSour, source);
}
int32_t vmxt7154_trigSour_Q(uint32_t session, int16_t* source) {
    return sessions.ask(session, source, &CVmxt7154::trigSour_Q);
}
int32_t vmxt7154_armSour(uint32_t session, int16_t source) {
    return sessions.call(session, &CVmxt7154::armSour, source);
}
int32_t vmxt7154_armSour_Q(uint32_t session, int16_t* source) {
    return sessions.ask(session, source, &CVmxt7154::armSour_Q);
}
int32_t vmxt7154_trigCoun(uint32_t session, int32_t count) {
    return sessions.call(session, &CVmxt7154::trigCoun, count);
}
int32_t vmxt7154_trigCoun_Q(uint32_t session, int32_t* count) {
    return sessions.ask(session, count, &CVmxt7154::trigCoun_Q);
}
int32_t vmxt7154_aper(uint32_t session, double seconds) { return sessions.call(session, &CVmxt7154::aper, seconds); }
int32_t vmxt7154_aper_Q(uint32_t session, double* seconds) {
    return sessions.ask(session, seconds, &CVmxt7154::aper_Q);
}
int32_t vmxt7154_trigDel(uint32_t session, double seconds) {
    return sessions.call(session, &CVmxt7154::trigDel, seconds);
}
int32_t vmxt7154_trigDel_Q(uint32_t session, double* seconds) {
    return sessions.ask(session, seconds, &CVmxt7154::trigDel_Q);
}
int32_t vmxt7154_hyst(uint32_t session, int16_t level) { return sessions.call(session, &CVmxt7154::hyst, level); }
int32_t vmxt7154_hyst_Q(uint32_t session, int16_t* level) { return sessions.ask(session, level, &CVmxt7154::hyst_Q); }
int32_t vmxt7154_attMode(uint32_t session, int16_t on) { return sessions.call(session, &CVmxt7154::attMode, on); }
int32_t vmxt7154_attMode_Q(uint32_t session, int16_t* on) { return sessions.ask(session, on, &CVmxt7154::attMode_Q); }
int32_t vmxt7154_att(uint32_t session, int16_t decibels) { return sessions.call(session, &CVmxt7154::att, decibels); }
int32_t vmxt7154_att_Q(uint32_t session, int16_t* decibels) {
    return sessions.ask(session, decibels, &CVmxt7154::att_Q);
}
int32_t vmxt7154_hystProgVolt(uint32_t session, double volts) {
    return sessions.call(session, &CVmxt7154::hystProgVolt, volts);
}
int32_t vmxt7154_hystProgVolt_Q(uint32_t session, double* volts) {
    return sessions.ask(session, volts, &CVmxt7154::hystProgVolt_Q);
}
int32_t vmxt7154_ledStat(uint32_t session, int16_t state) { return sessions.call(session, &CVmxt7154::ledStat, state); }
int32_t vmxt7154_ledStat_Q(uint32_t session, int16_t* state) {
    return sessions.ask(session, state, &CVmxt7154::ledStat_Q);
}

int32_t vmxt7154_thr(uint32_t session, double positive, double negative) {
    return sessions.call(session, &CVmxt7154::thr, positive, negative);
}
int32_t vmxt7154_thr_Q(uint32_t session, double* positive, double* negative) {
    return askPair(session, positive, negative, &CVmxt7154::thr_Q);
}
int32_t vmxt7154_thrDac(uint32_t session, uint16_t positive, uint16_t negative) {
    return sessions.call(session, &CVmxt7154::thrDac, positive, negative);
}
int32_t vmxt7154_thrDac_Q(uint32_t session, uint16_t* positive, uint16_t* negative) {
    return askPair(session, positive, negative, &CVmxt7154::thrDac_Q);
}
int32_t vmxt7154_thrDacVolt(uint32_t session, double positive, double negative) {
    return sessions.call(session, &CVmxt7154::thrDacVolt, positive, negative);
}
int32_t vmxt7154_thrDacVolt_Q(uint32_t session, double* positive, double* negative) {
    return askPair(session, positive, negative, &CVmxt7154::thrDacVolt_Q);
}
int32_t vmxt7154_ovflBit(uint32_t session, int16_t first, int16_t second) {
    return sessions.call(session, &CVmxt7154::ovflBit, first, second);
}
int32_t vmxt7154_ovflBit_Q(uint32_t session, int16_t* first, int16_t* second) {
    return askPair(session, first, second, &CVmxt7154::ovflBit_Q);
}

int32_t vmxt7154_initImmSeq(uint32_t session) { return sessions.call(session, &CVmxt7154::initImmSeq); }
int32_t vmxt7154_abor(uint32_t session) { return sessions.call(session, &CVmxt7154::aborSeq); }
int32_t vmxt7154_initFrun(uint32_t session) { return sessions.call(session, &CVmxt7154::initFrun); }
int32_t vmxt7154_aborFrun(uint32_t session) { return sessions.call(session, &CVmxt7154::aborFrun); }

int32_t vmxt7154_fetch_Q(uint32_t session, int32_t* firstCount, int32_t* secondCount) {
    if (firstCount && secondCount) *firstCount = *secondCount = 0;
    return askPair(session, firstCount, secondCount, &CVmxt7154::fetch_Q);
}

int32_t vmxt7154_counData_Q(uint32_t session, int32_t* firstCount, int32_t* secondCount) {
    return askPair(session, firstCount, secondCount, &CVmxt7154::counData_Q);
}

int32_t vmxt7154_peek(uint32_t session, uint16_t space, uint32_t offset, uint16_t* value) {
    return sessions.ask(session, value, &CVmxt7154::peek, space, offset);
}
int32_t vmxt7154_poke(uint32_t session, uint16_t space, uint32_t offset, uint16_t value) {
    return sessions.call(session, &CVmxt7154::poke, space, offset, value);
}

int32_t vmxt7154_calcThr(uint32_t session, int16_t attenuationDecibels, int16_t hysteresis, uint16_t positiveCode,
                         uint16_t negativeCode, double* positiveVolts, double* negativeVolts) {
    return askPair(session, positiveVolts, negativeVolts, &CVmxt7154::calcThr, attenuationDecibels, hysteresis,
                   positiveCode, negativeCode);
}

int32_t vmxt7154_measDCV_Q(uint32_t session, int16_t input, double* volts) {
    return sessions.call(session, &CVmxt7154::measDCV_Q, input, volts);
}

// Calibration data
int32_t vmxt7154_loadCalData(uint32_t session) { return sessions.call(session, &CVmxt7154::loadCalData); }
int32_t vmxt7154_saveCalData(uint32_t session) { return sessions.call(session, &CVmxt7154::saveCalData); }
int32_t vmxt7154_eraseCalData(uint32_t session) { return sessions.call(session, &CVmxt7154::eraseCalData); }
int32_t vmxt7154_defaultAllCalData(uint32_t session) { return sessions.call(session, &CVmxt7154::defaultAllCalData); }
int32_t vmxt7154_flashData(uint32_t session, int16_t sector, int16_t count, const uint32_t* words) {
    return sessions.call(session, &CVmxt7154::flashData, sector, count, words);
}
int32_t vmxt7154_flashData_Q(uint32_t session, int16_t sector, int16_t count, uint32_t* words) {
    return sessions.call(session, &CVmxt7154::flashData_Q, sector, count, words);
}

int32_t vmxt7154_refGainCalData(uint32_t session, double common, double positivePath, double negativePath) {
    return sessions.call(session, &CVmxt7154::refGainCalData, common, positivePath, negativePath);
}
int32_t vmxt7154_refGainCalData_Q(uint32_t session, double* common, double* positivePath, double* negativePath) {
    return sessions.call(session, askGains, common, positivePath, negativePath);
}
int32_t vmxt7154_defaultRefGainCalData(uint32_t session) {
    return sessions.call(session, [](CVmxt7154& module) { module.calibration().setDefaultGains(); });
}

int32_t vmxt7154_attGainCalData(uint32_t session, int32_t count, const int16_t* decibels, const double* positiveGains,
                                const double* negativeGains) {
    return setTable(session, kAttenuationTable, count, decibels, positiveGains, negativeGains);
}
int32_t vmxt7154_attGainCalData_Q(uint32_t session, int32_t* count, int16_t* decibels, double* positiveGains,
                                  double* negativeGains) {
    return askTable(session, kAttenuationTable, "attGainData_Q()", count, decibels, positiveGains, negativeGains);
}
int32_t vmxt7154_defaultAttGainCalData(uint32_t session) {
    return sessions.call(session, [](CVmxt7154& module) { module.calibration().setDefaultRows(kAttenuationTable); });
}

int32_t vmxt7154_thrDacOffsCalData(uint32_t session, int32_t count, const int16_t* hysteresis,
                                   const int32_t* positiveOffsets, const int32_t* negativeOffsets) {
    return setTable(session, kThresholdOffsets, count, hysteresis, positiveOffsets, negativeOffsets);
}
int32_t vmxt7154_thrDacOffsCalData_Q(uint32_t session, int32_t* count, int16_t* hysteresis, int32_t* positiveOffsets,
                                     int32_t* negativeOffsets) {
    return askTable(session, kThresholdOffsets, "thrDacOffsCalData_Q()", count, hysteresis, positiveOffsets,
                    negativeOffsets);
}
int32_t vmxt7154_defaultThrDacOffsCalData(uint32_t session) {
    return sessions.call(session, [](CVmxt7154& module) { module.calibration().setDefaultRows(kThresholdOffsets); });
}

int32_t vmxt7154_hystCalData(uint32_t session, int32_t count, const int16_t* hysteresis, const double* volts) {
    return setTable(session, kHysteresisTable, count, hysteresis, volts);
}
int32_t vmxt7154_hystCalData_Q(uint32_t session, int32_t* count, int16_t* hysteresis, double* volts) {
    return askTable(session, kHysteresisTable, "hystCalData_Q()", count, hysteresis, volts);
}
int32_t vmxt7154_defaultHystCalData(uint32_t session) {
    return sessions.call(session, [](CVmxt7154& module) { module.calibration().setDefaultRows(kHysteresisTable); });
}
