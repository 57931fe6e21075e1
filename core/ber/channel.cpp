#include "core/ber/settings.h"
#include "core/errors/recovery.h"
#include "core/sequencer/range.h"

#include <cstddef>
#include <iterator>

namespace core {
namespace {

constexpr Range kReferenceClocks{1e6, 1e8};
constexpr Range kEndecTypes{0, 18};
constexpr Range kTestSignals{0, 3};
/// The module's patterns, in the order of the client's three delays.
constexpr BertPrecPatType kPrecompPatterns[] = {BertPrecPatType{2}, BertPrecPatType{1}, BertPrecPatType{3}};
/// The client's first detector is the module's last.
constexpr int kDetectorTypes = 4;

} // namespace

void CTkr7300Ber::channelIcReferenceClock(double frequency) {
    need(&CBertModule::qryBertRefClockSettingSupport, "channelIcReferenceClock()");
    kSource.require(kReferenceClocks.holds(frequency));
    system_.setBertReadChanRefCloc(frequency);
    updateGapLength(false);
}

void CTkr7300Ber::channelIcLowPassFilter(double cutoff, double boost) {
    needChannelParameters("channelIcLowPassFilter()");
    const double oldCutoff = system_.qryBertReadChanFc(), oldBoost = system_.qryBertReadChanBoost();
    try {
        system_.setBertReadChanFc(cutoff);
        system_.setBertReadChanBoost(boost);
    } catch (const CTestErrorInfo& error) {
        ignoreErrors([&] { system_.setBertReadChanFc(oldCutoff); });
        ignoreErrors([&] { system_.setBertReadChanBoost(oldBoost); });
        kSource.raiseAgain(error);
    }
}

void CTkr7300Ber::channelIcLowPassFilterQ(double* cutoff, double* boost) const {
    *cutoff = *boost = 0.0;
    needChannelParameters("channelIcLowPassFilterQ()");
    *cutoff = system_.qryBertReadChanFc();
    *boost = system_.qryBertReadChanBoost();
}

void CTkr7300Ber::channelIcPrecompState(std::uint16_t on) {
    needChannelParameters("channelIcPrecompState()");
    system_.setBertPrecStat(on);
}

std::uint16_t CTkr7300Ber::channelIcPrecompStateQ() const {
    needChannelParameters("channelIcPrecompStateQ()");
    return system_.qryBertPrecStat();
}

void CTkr7300Ber::channelIcPrecompDelay(const double* delays) {
    needChannelParameters("channelIcPrecompDelay()");
    double old[std::size(kPrecompPatterns)];
    channelIcPrecompDelayQ(old);
    try {
        for (std::size_t i = 0; i < std::size(old); ++i)
            system_.setBertPrecVal(kPrecompPatterns[i], delays[i]);
    } catch (const CTestErrorInfo& error) {
        for (std::size_t i = 0; i < std::size(old); ++i)
            ignoreErrors([&] { system_.setBertPrecVal(kPrecompPatterns[i], old[i]); });
        kSource.raiseAgain(error);
    }
}

void CTkr7300Ber::channelIcPrecompDelayQ(double* delays) const {
    needChannelParameters("channelIcPrecompDelayQ()");
    for (const BertPrecPatType pattern : kPrecompPatterns)
        *delays++ = system_.qryBertPrecVal(pattern);
}

void CTkr7300Ber::channelIcEndec(std::uint16_t first, std::int16_t type, std::uint16_t second) {
    needChannelParameters("channelIcEndec()");
    kSource.require(kEndecTypes.holds(type));
    system_.setBertReadChanWritMode(BertEndecType{type}, first, second);
    updateGapLength(false);
}

void CTkr7300Ber::channelIcEndecQ(std::uint16_t* first, std::int16_t* type, std::uint16_t* second) const {
    needChannelParameters("channelIcEndecQ()");
    BertEndecType encoding{};
    system_.qryBertReadChanWritMode(&encoding, first, second);
    *type = kEndecTypes.holds(static_cast<double>(encoding)) ? static_cast<std::int16_t>(encoding) : 0;
}

double CTkr7300Ber::codeRateQ() const {
    needChannelParameters("codeRateQ()");
    return system_.qryBertCodeRate();
}

void CTkr7300Ber::channelIcUpdateState() {
    system_.updateBertState();
    updateGapLength(false);
}

void CTkr7300Ber::checkTestSignal(std::int16_t signal) const {
    kSource.require(kTestSignals.holds(signal));
    if (signal >= system_.qryBertTestSignCoun()) kSource.raise(tkr7300_ERROR_NSUP_FUNC);
}

void CTkr7300Ber::testSignalStringQ(std::int16_t signal, char* name, char* description) const {
    needChannelParameters("testSignalStringQ()");
    checkTestSignal(signal);
    system_.qryBertTestSignStr(signal, name, description);
}

void CTkr7300Ber::selectTestSignal(std::int16_t signal) {
    needChannelParameters("selectTestSignal()");
    checkTestSignal(signal);
    system_.setBertTestSignSel(signal);
}

std::int16_t CTkr7300Ber::selectTestSignalQ() const {
    needChannelParameters("selectTestSignalQ()");
    return system_.qryBertTestSignSel();
}

void CTkr7300Ber::channelIcFirCoefReset() {
    needChannelParameters("channelIcFirCoefReset()");
    system_.resetBertReadChanFirCoef();
}

void CTkr7300Ber::channelIcProperty(std::int32_t property, const double* values) {
    needChannelParameters("channelIcProperty()");
    system_.setBertReadChanProp(property, values);
    updateGapLength(false);
}

void CTkr7300Ber::channelIcPropertyQ(std::int32_t property, double* values) const {
    needChannelParameters("channelIcPropertyQ()");
    system_.qryBertReadChanProp(property, values);
}

void CTkr7300Ber::channelIcDetectorType(std::int16_t type) {
    needChannelParameters("channelIcDetectorType()");
    kSource.require(0 <= type && type < kDetectorTypes);
    system_.setBertDetType(BertDetType{(type + kDetectorTypes - 1) % kDetectorTypes});
}

std::int16_t CTkr7300Ber::channelIcDetectorTypeQ() const {
    needChannelParameters("channelIcDetectorTypeQ()");
    return static_cast<std::int16_t>((static_cast<int>(system_.qryBertDetType()) + 1) % kDetectorTypes);
}

void CTkr7300Ber::channelIcInfoFileQ(char* path) const {
    *path = '\0';
    need(&CBertModule::qryBertInfoFileSupport, "channelIcInfoFileQ()");
    system_.qryBertReadChanInfoFileName(path);
}

} // namespace core
