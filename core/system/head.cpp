#include "core/system/system_module.h"

#include "core/errors/recovery.h"
#include "core/spinstand/drive.h"

#include <vector>

namespace core {

namespace {

constexpr std::uint32_t kLoadTimeoutMs = 4000;
constexpr double kLongestSettling = 120; // seconds

bool takesFaceFromSetting(SsType type) {
    return type == SsType::faceBySetting || type == SsType::faceBySettingLoadSensor;
}

} // namespace

// Loading

void CSysModule::setHeadLoad(std::uint16_t load, std::int32_t rpm) {
    if (!checkSsMod()) return;
    const bool changesSpeed = qrySsMotor() && rpm != timing_.rpm && rpm > 0;
    if (!changesSpeed) return moveHeadLoader(load);

    const bool downFace = !isSsDrvUpFace();
    followedBy(
        [&] {
            setSsRpm(downFace, rpm);
            moveHeadLoader(load);
        },
        [&] { setSsRpm(downFace, timing_.rpm); });
}

void CSysModule::moveHeadLoader(std::uint16_t load) {
    switch (qrySsType()) {
    case SsType::loadedByHeadInterface:
        if (!checkSsIfMod()) kSource.raise(tkr7300_ERROR_NSUP_CONF, "The head is loaded by the head interface");
        return setSsIfHeadLoad(load);
    case SsType::faceBySettingLoadSensor:
    case SsType::faceByDrive:
    case SsType::negativeIndex:
        return setSsHeadLoad(load);
    case SsType::twoLoaders:
    case SsType::twoLoadersNegativeIndex:
        setSsHeadLoaderSelect(head_.loadType == kTiltLoad);
        return setSsHeadLoad(load);
    case SsType::plugIn:
        if (qrySsHeadLoadSupport()) setSsHeadLoad(load);
        return;
    default:
        head_.loaded = 1; // until it is known to be up; without a head interface nobody senses it
        setSsHeadLoad(load);
        head_.loaded = load;
        return waitSsIfHeadLoad(load, kLoadTimeoutMs);
    }
}

std::uint16_t CSysModule::qryHeadLoad() {
    if (!checkSsMod()) return 0;
    if (qrySsHeadLoadQuerySupport()) return qrySsHeadLoad();
    return qrySsType() != SsType::plugIn && checkSsIfMod() ? qrySsIfHeadLoad() : head_.loaded;
}

// The face

std::uint16_t CSysModule::funcCheckHeadCassette(void* context) {
    return static_cast<CSysModule*>(context)->qrySsHeadCassStat();
}

std::uint16_t CSysModule::isHlmUpFace(std::uint16_t useModule) {
    if (qrySsDutType() != SsDutType::headGimbal) return 1;
    const SsType type = qrySsType();
    if (takesFaceFromSetting(type)) return head_.upFace != 0;
    if (type == SsType::faceByDrive) return isSsDrvUpFace();
    if (qrySsHeadFaceSenseSupport()) return isSsHlmUpFace(false);
    return isSsIfHlmUpFace(useModule && !checkSsMod());
}

void CSysModule::setHlmUpFace(std::uint16_t up) {
    if (!takesFaceFromSetting(qrySsType())) kSource.raise(tkr7300_ERROR_NSUP_FUNC);
    head_.upFace = up;
}

void CSysModule::setHeadPosContPol(std::uint16_t up) {
    switch (qrySsType()) {
    case SsType::loadedByHeadInterface:
    case SsType::faceByDrive:
    case SsType::twoLoaders:
    case SsType::twoLoadersNegativeIndex:
    case SsType::plugIn:
        return setSsIfHeadPosContPol(true); // their fine positioner does not turn over with the head
    default:
        return setSsIfHeadPosContPol(up != 0);
    }
}

// What the drive reports after a move

void CSysModule::updateHeadPositionInfo(double radius, double, std::uint16_t onDisk) {
    head_.radius = radius;
    if (onDisk) updateInputRange();
}

void CSysModule::updateFinePositionInfo(std::uint16_t onDisk) {
    setSsIfHeadPosContCoef(qrySsMicroPosContCoef(!onDisk));
}

void CSysModule::updateDatIndexInfo() {
    if (timing_.indexDelayMode) setIndexTriggerDelay(qrySsDatIndexDelay());
}

// The fine positioner belongs to the spinstand and is driven by the head interface.

void CSysModule::loadPiezCalData() {
    std::uint16_t offset = 0;
    qrySsMicroPosCalDataOffset(&offset);
    setSsIfPiezCalDataOffset(offset);

    const auto capacity = static_cast<std::int16_t>(qrySsIfPiezCalPoinMax());
    std::vector<double> volts(capacity), positions(capacity);
    std::int16_t count = 0;
    qrySsMicroPosCalData(&count, volts.data(), positions.data(), capacity);
    setSsIfPiezCalData(count, volts.data(), positions.data());
}

void CSysModule::setPiezContData(double settlingTime) {
    if (qrySsIfHeadPosMoveConfigSupport()) {
        std::vector<double> coefficients(qrySsMicroPosStrategyDataSizeMax());
        std::int32_t strategy = 0, count = 0;
        qrySsMicroPosStrategyData(&strategy, &count, coefficients.data());
        setSsIfHeadPosMoveConfig(strategy, count, coefficients.data());
        setSsIfHeadPosUserSettleTime(settlingTime);
    } else {
        double first = 0, second = 0, leastSettlingTime = 0;
        qrySsMicroPosContData(&first, &second, &leastSettlingTime);
        setSsIfDataPiezCont(first, second, leastSettlingTime + settlingTime);
    }
    head_.settlingTime = settlingTime;
}

void CSysModule::setHeadPosZero(double position) {
    setSsIfHeadPosZero(position);
    head_.positionZero = position;
}

// Settling times. The upper half of an element's code names the instrument, the lower half the kind of move.

std::int32_t CSysModule::spinstandElement(std::int32_t element) {
    constexpr std::int32_t spinstand = 0x0020;
    kSource.require(element >> 16 == spinstand, "Settling Time: Invalid Element Code");
    return element & 0xFFFF;
}

void CSysModule::setSettlingTime(std::int32_t element, double seconds) {
    kSource.require(within(seconds, 0, kLongestSettling));
    setSsSettlingTime(spinstandElement(element), seconds);
}

double CSysModule::qrySettlingTime(std::int32_t element) { return qrySsSettlingTime(spinstandElement(element)); }

} // namespace core
