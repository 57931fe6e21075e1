#include "core/ber/settings.h"
#include "core/errors/recovery.h"
#include "core/sequencer/range.h"

namespace core {
namespace {

constexpr double kLowestUserDataRate = 5e7;
constexpr Range kTrackPrePatterns{100, 100000};
constexpr Range kSectorCounts{1, 1024};
constexpr Range kGapLengths{1, 100000};
constexpr Range kSectorPrePatterns{28, 50000};
constexpr Range kSectorDataLengths{12, 1000000};

// The module knows the two kinds of data logging as a flag.
constexpr std::int16_t kKindWithFlag = 1, kKindWithoutFlag = 2;

struct TrackFormat {
    explicit TrackFormat(const CSysModule& system) { system.qryBertTrackFormat(&prePattern, &sectors, &gap); }

    std::int32_t prePattern = 0, sectors = 0, gap = 0;
};

} // namespace

void CTkr7300Ber::reset() {
    automaticGap_ = 0;
    if (system_.qryBertTrigDelaySupport()) bertTrigDelayTime(2e-4);
    if (system_.qryBertTrackFormatSupport()) trackFormat(1000, 1, automaticGap_, TrackFormat(system_).gap);
    sectorFormat(100, 1024);
    if (system_.qryBertReadChanParameterSupport()) channelIcPrecompState(0);
    berDataLoggingMode(1, kKindWithFlag);
}

void CTkr7300Ber::updateGapLength(bool force) {
    if (!system_.qryBertGapLengthSupport() || !(automaticGap_ || force)) return;
    const double revolution = system_.qryGateTime(1, CSysModule::MainTrigDelayMode::automatic);
    system_.setBertTracGatePer(revolution - system_.qryGateMargin() - system_.qryBertTrigDel());
}

void CTkr7300Ber::userDataBitRate(double rate) {
    need(&CBertModule::qryBertUserDataRateSupport, "userDataBitRate()");
    kSource.require(rate >= kLowestUserDataRate);
    system_.setBertUserDataRate(rate);
    updateGapLength(false);
}

double CTkr7300Ber::userDataBitRateQ() const {
    need(&CBertModule::qryBertUserDataRateSupport, "userDataBitRateQ()");
    return system_.qryBertUserDataRate();
}

void CTkr7300Ber::needTrackFormat(const char* operation) const {
    if (!system_.qryBertTrackFormatSupport()) kSource.raise(tkr7300_ERROR_NSUP_FUNC, operation);
}

void CTkr7300Ber::trackFormat(std::int32_t prePatternLength, std::int16_t sectors, std::uint16_t automaticGap,
                              std::int32_t gapLength) {
    needTrackFormat("trackFormat()");
    if (automaticGap) gapLength = 1;
    kSource.require(kTrackPrePatterns.holds(prePatternLength) && kSectorCounts.holds(sectors));
    kSource.require(kGapLengths.holds(gapLength));
    const TrackFormat old(system_);
    try {
        system_.setBertTrackFormat(prePatternLength, sectors, gapLength);
        if (automaticGap) updateGapLength(true);
    } catch (const CTestErrorInfo& error) {
        ignoreErrors([&] { system_.setBertTrackFormat(old.prePattern, old.sectors, old.gap); });
        kSource.raiseAgain(error);
    }
    automaticGap_ = automaticGap;
}

void CTkr7300Ber::trackFormatQ(std::int32_t* prePatternLength, std::int16_t* sectors, std::uint16_t* automaticGap,
                               std::int32_t* gapLength) const {
    needTrackFormat("trackFormatQ()");
    const TrackFormat format(system_);
    *prePatternLength = format.prePattern;
    *sectors = static_cast<std::int16_t>(format.sectors);
    *automaticGap = automaticGap_;
    *gapLength = format.gap;
}

void CTkr7300Ber::sectorCount(std::int16_t sectors) {
    if (!system_.qryBertTrackFormatSupport()) return system_.setBertSectCoun(sectors);
    const TrackFormat format(system_);
    if (format.sectors != sectors) trackFormat(format.prePattern, sectors, automaticGap_, format.gap);
}

void CTkr7300Ber::sectorFormat(std::int32_t prePatternLength, std::int32_t dataLength) {
    kSource.require(kSectorPrePatterns.holds(prePatternLength) && kSectorDataLengths.holds(dataLength));
    system_.setBertSectorFormat(prePatternLength, dataLength);
    updateGapLength(false);
}

void CTkr7300Ber::bertTrigDelayTime(double delay) {
    const double old = bertTrigDelayTimeQ();
    undoingOnFailure(
        [&] {
            system_.setBertTrigDel(delay);
            updateGapLength(false);
        },
        [&] { system_.setBertTrigDel(old); });
}

double CTkr7300Ber::bertTrigDelayTimeQ() const {
    need(&CBertModule::qryBertTrigDelaySupport, "bertTrigDelayTime()");
    return system_.qryBertTrigDel();
}

void CTkr7300Ber::berDataLoggingMode(std::uint16_t on, std::int16_t kind) {
    kSource.require(kind == kKindWithFlag || kind == kKindWithoutFlag);
    system_.setBertDataLogMode(on, kind == kKindWithFlag);
}

void CTkr7300Ber::berDataLoggingModeQ(std::uint16_t* on, std::int16_t* kind) const {
    std::uint16_t flag = 0;
    system_.qryBertDataLogMode(on, &flag);
    *kind = flag ? kKindWithFlag : kKindWithoutFlag;
}

} // namespace core
