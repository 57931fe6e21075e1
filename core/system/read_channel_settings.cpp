#include "core/system/system_module.h"

namespace core {

namespace {

/// What a query of the read channel writes; it writes nothing when the module is absent.
template <typename T>
T answer(const CBertModule& module, void (CBertModule::*query)(T*) const, T absent = {}) {
    (module.*query)(&absent);
    return absent;
}

} // namespace

// Kept settings. One that fails leaves the former value.

void CSysModule::setBertTrigDel(double delay) {
    if (qryBertTrigDelaySupport())
        change([&] { CBertModule::setBertTrigDel(delay); },
               [this] { CBertModule::setBertTrigDel(bert_.triggerDelay); });
    bert_.triggerDelay = delay;
}

void CSysModule::setBertGatePeriod(double period) {
    if (qryBertGateSettingSupport())
        change([&] { CBertModule::setBertGatePeriod(period); },
               [this] { CBertModule::setBertGatePeriod(bert_.gatePeriod); });
    bert_.gatePeriod = period;
}

void CSysModule::setBertWritGate(double delay, double aperture) {
    if (qryBertGateSettingSupport())
        change([&] { CBertModule::setBertWritGate(delay, aperture); },
               [this] { CBertModule::setBertWritGate(bert_.write.delay, bert_.write.aperture); });
    bert_.write = {delay, aperture};
}

void CSysModule::qryBertWritGate(double* delay, double* aperture) const {
    *delay = bert_.write.delay;
    *aperture = bert_.write.aperture;
}

void CSysModule::setBertReadGate(double delay, double aperture) {
    if (qryBertGateSettingSupport())
        change([&] { CBertModule::setBertReadGate(delay, aperture); },
               [this] { CBertModule::setBertReadGate(bert_.read.delay, bert_.read.aperture); });
    bert_.read = {delay, aperture};
}

void CSysModule::qryBertReadGate(double* delay, double* aperture) const {
    *delay = bert_.read.delay;
    *aperture = bert_.read.aperture;
}

// The driver keeps these two.
void CSysModule::setBertSyncWindow(double width) {
    change([&] { CBertModule::setBertSyncWindow(width); },
           [this] { CBertModule::setBertSyncWindow(qryBertSyncWindow()); });
}

void CSysModule::setBertSectTrigEnableDelay(double delay) {
    change([&] { CBertModule::setBertSectTrigEnableDelay(delay); },
           [this] { CBertModule::setBertSectTrigEnableDelay(qryBertSectTrigEnableDelay()); });
}

void CSysModule::setBertReadErrRep(std::int32_t count) {
    if (count != bert_.readErrorRepetition)
        change([&] { CBertModule::setBertReadErrRep(count); },
               [this] { CBertModule::setBertReadErrRep(bert_.readErrorRepetition); });
    bert_.readErrorRepetition = count;
}

void CSysModule::setBertErrThr(double threshold) {
    if (threshold != bert_.errorThreshold)
        change([&] { setBertErrThreshold(threshold); }, [this] { setBertErrThreshold(bert_.errorThreshold); });
    bert_.errorThreshold = threshold;
}

// Settings that change how long the data of a track take

void CSysModule::updateBertAperTime() {
    if (qryBertTrackGatePeriodSupport()) bert_.apertureTime = qryBertTracGatePer();
}

void CSysModule::setBertUserDataRate(double rate) {
    CBertModule::setBertUserDataRate(rate);
    updateBertAperTime();
    updateBertInputRange();
}

void CSysModule::setBertReadChanRefCloc(double frequency) {
    setBertRefCloc(frequency);
    updateBertAperTime();
    updateBertInputRange();
}

void CSysModule::setBertTrackFormat(std::int32_t prePatternLength, std::int32_t sectors, std::int32_t gapLength) {
    setBertGapLeng(gapLength);
    setBertTracPrePattLeng(prePatternLength);
    setBertSectCoun(sectors);
    updateBertAperTime();
}

void CSysModule::setBertSectorFormat(std::int32_t prePatternLength, std::int32_t dataLength) {
    setBertSectPrePattLeng(prePatternLength);
    setBertSectDataLeng(dataLength);
    updateBertAperTime();
}

void CSysModule::setBertTracGatePer(double period) {
    CBertModule::setBertTracGatePer(period);
    updateBertAperTime();
}

void CSysModule::updateBertState() {
    CBertModule::updateBertState();
    updateBertAperTime();
}

void CSysModule::setBertReadChanWritMode(BertEndecType encoding, std::uint16_t value1, std::uint16_t value2) {
    setBertWritDataMode(encoding, value1, value2);
    updateBertAperTime();
}

void CSysModule::setBertReadChanProp(std::int32_t property, const double* values) {
    CBertModule::setBertReadChanProp(property, values);
    updateBertAperTime();
}

// Queries

double CSysModule::qryBertUserDataRate() const { return answer(*this, &CBertModule::qryBertUserDataRate, 1e8); }
double CSysModule::qryBertCodeRate() const { return answer(*this, &CBertModule::qryBertCodeRate, 1.0); }
std::int16_t CSysModule::qryBertTestSignCoun() const { return answer(*this, &CBertModule::qryBertTestSignCoun); }
std::int16_t CSysModule::qryBertTestSignSel() const { return answer(*this, &CBertModule::qryBertTestSignSel); }
double CSysModule::qryBertReadChanFc() const { return answer(*this, &CBertModule::qryBertFiltProgFc); }
double CSysModule::qryBertReadChanBoost() const { return answer(*this, &CBertModule::qryBertFiltProgBoost); }

void CSysModule::qryBertTrackFormat(std::int32_t* prePatternLength, std::int32_t* sectors,
                                    std::int32_t* gapLength) const {
    *prePatternLength = qryBertTracPrePattLeng();
    *sectors = qryBertSectCoun();
    *gapLength = qryBertGapLeng();
}

void CSysModule::qryBertSectorFormat(std::int32_t* prePatternLength, std::int32_t* dataLength) const {
    *prePatternLength = qryBertSectPrePattLeng();
    *dataLength = qryBertSectDataLeng();
}

} // namespace core
