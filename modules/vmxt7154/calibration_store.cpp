// Calibration data between the working copy, the callers and the module's flash. A block in flash is its word
// count, the words and their sum.
#include "modules/vmxt7154/module.h"
#include "modules/vmxt7154/statuses.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>

namespace modules::k7154 {

namespace {

constexpr std::int16_t kMostBlockWords = kFlashSectorSize / 4 - 2;
constexpr std::int16_t kLastSector = 7;
constexpr char kCpldRevision[] = "A01"; // the fourth byte in flash ends it

} // namespace

template <typename Work>
void CVmxt7154::withFlash(Work work, const char* text) {
    /// Flash access ends whatever happens, since the flash covers the module's registers.
    struct Access {
        explicit Access(const CVisa& visa) : visa(visa) { visa.viOut16(VI_A16_SPACE, a16::kControl, kFlashAccess); }
        ~Access() {
            try {
                visa.viOut16(VI_A16_SPACE, a16::kControl, kNormal);
            } catch (const platform::Failure&) {
            }
        }
        const CVisa& visa;
    };
    const char* failedStep = nullptr;
    try {
        std::lock_guard lock(registers_);
        Access access(visa_);
        CFlash flash(visa_);
        flash.reset();
        work(flash);
        flash.reset();
    } catch (const CFlash::Failure& failure) {
        failedStep = text ? text : failure.step;
    }
    if (failedStep) errorReport(kChecksumError, failedStep);
}

void CVmxt7154::checkCpldRev() {
    std::uint32_t word = 0;
    try {
        withFlash([&](CFlash& flash) { word = flash.readWord(kCpldRevisionSector, kCpldRevisionOffset); });
    } catch (const platform::Failure&) {
        errorReport(kChecksumError, "cpldRev_Q");
    }
    if (std::memcmp(&word, kCpldRevision, sizeof word) != 0) errorReport(kCpldFailure, "checkCpldRev");
}

void CVmxt7154::flashData(std::int16_t sector, std::int16_t count, const std::uint32_t* words) {
    requireRange(sector >= 0 && sector <= kLastSector && count >= 0 && count <= kMostBlockWords);
    const std::span block(words, static_cast<std::size_t>(count));
    withFlash([&](CFlash& flash) {
        auto number = static_cast<std::uint16_t>(sector);
        std::uint32_t offset = 0;
        flash.eraseSector(number);
        flash.writeWord(number, offset, static_cast<std::uint32_t>(count));
        for (std::uint32_t word : block)
            flash.writeWord(number, offset += 4, word);
        flash.writeWord(number, offset + 4, std::accumulate(block.begin(), block.end(), 0u));
    });
}

void CVmxt7154::flashData_Q(std::int16_t sector, std::int16_t count, std::uint32_t* words) {
    requireRange(sector >= 0 && sector <= kLastSector && count >= 0 && count <= kMostBlockWords);
    const std::span block(words, static_cast<std::size_t>(count));
    withFlash(
        [&](CFlash& flash) {
            auto number = static_cast<std::uint16_t>(sector);
            std::uint32_t offset = 0;
            if (flash.readWord(number, offset) != block.size()) throw CFlash::Failure{};
            for (std::uint32_t& word : block)
                word = flash.readWord(number, offset += 4);
            if (flash.readWord(number, offset + 4) != std::accumulate(block.begin(), block.end(), 0u))
                throw CFlash::Failure{};
        },
        "vmxt7154_flashData_Q");
}

void CVmxt7154::loadCalData() {
    try {
        flashData_Q(kCalibrationSector, kCalibrationWords, calibration_.words.data());
    } catch (const platform::Failure&) {
        defaultAllCalData();
        throw;
    }
    platform::Status result = 0;
    /// Puts the default in place of an item that fails either check. Its check word is the graver failure.
    auto check = [&](Item item, bool isPlausible, auto setDefault) {
        bool isIntact = calibration_.isIntact(item);
        if (isIntact && isPlausible) return;
        setDefault();
        if (result != kChecksumError) result = isIntact ? kInvalidCalibration : kChecksumError;
    };
    check(kReferenceGains, calibration_.hasPlausibleGains(), [&] { calibration_.setDefaultGains(); });
    for (const Table* table : {&kAttenuationTable, &kThresholdOffsets, &kHysteresisTable})
        check(*table, calibration_.isPlausible(*table), [&] { calibration_.setDefaultRows(*table); });
    if (result) errorReport(result, "loadCalData");
}

void CVmxt7154::saveCalData() { flashData(kCalibrationSector, kCalibrationWords, calibration_.words.data()); }

void CVmxt7154::eraseCalData() {
    const std::uint32_t nothing = 0; // a block that no load accepts
    flashData(kCalibrationSector, 1, &nothing);
}

void CVmxt7154::refGainCalData(double common, double positivePath, double negativePath) {
    for (double gain : {common, positivePath, negativePath})
        requireValid(gain >= kAboveZero && gain <= kAnyNumber);
    calibration_.setReferenceGains({common, positivePath, negativePath});
}

void CVmxt7154::requireRowCount(const Table& table, std::int32_t count) {
    requireRange(count >= 1 && count <= table.mostRows);
}

void CVmxt7154::setRows(const Table& table, std::vector<Row> rows) {
    const bool isAttenuation = table.first == kAttenuationTable.first;
    auto inside = [&](double value) { // as it will be stored
        return static_cast<float>(value) >= table.lowest && static_cast<float>(value) <= table.highest;
    };
    for (const Row& row : rows) {
        bool knownKey = row.key >= 0 && row.key <= table.highestKey;
        bool soundValues = inside(row.positive) && (table.valueColumns == 1 || inside(row.negative));
        if (isAttenuation) {
            requireRange(knownKey);
            requireValid(soundValues);
        } else {
            requireValid(knownKey);
            requireRange(soundValues);
        }
    }
    if (isAttenuation)
        std::stable_sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return a.key < b.key; });
    calibration_.setRows(table, rows);
}

void CVmxt7154::checkItem(Item item, const char* text) {
    if (!calibration_.isIntact(item)) errorReport(kChecksumError, text);
}

} // namespace modules::k7154
