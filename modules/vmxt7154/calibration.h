// The calibration data of a K7154 as it stands in its flash: 150 words in five items, each closed by a check
// word. The driver works on a copy; damaged or implausible items are replaced by defaults.
#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <span>
#include <vector>

namespace modules::k7154 {

inline constexpr std::size_t kCalibrationWords = 150;

struct Item {
    std::uint16_t first;
    std::uint16_t length; // with the check word
};

/// An item that is a table: its number of rows, then one column after the other, each with room for all rows. The
/// first column is the key, an attenuation in dB or a hysteresis selection, from 0 up.
struct Table : Item {
    std::int32_t mostRows;
    std::int32_t highestKey;
    std::uint8_t valueColumns;
    bool holdsIntegers; // else floats
    float lowest, highest;
};

inline constexpr float kAnyNumber = std::numeric_limits<float>::max();
inline constexpr float kAboveZero = std::numeric_limits<float>::denorm_min();
// The hysteresis converter's range as the flash keeps voltages.
inline constexpr float kLowestHysteresisVolts = -6.275f;
inline constexpr float kHighestHysteresisVolts = -4.1718f;

inline constexpr Item kRevision{0, 2};
inline constexpr Item kReferenceGains{2, 4};
inline constexpr Table kAttenuationTable{{6, 125}, 41, 40, 2, false, kAboveZero, kAnyNumber}; // gains
inline constexpr Table kThresholdOffsets{{131, 11}, 3, 2, 2, true, -kAnyNumber, kAnyNumber};  // converter steps
inline constexpr Table kHysteresisTable{{142, 8}, 3, 2, 1, false, kLowestHysteresisVolts, kHighestHysteresisVolts};

struct Gains {
    double common, positivePath, negativePath;
};

struct Row {
    std::int32_t key;
    double positive; // of the positive path; the only value of the hysteresis table
    double negative = 0;
};

class Calibration {
public:
    /// All items at their defaults.
    Calibration();

    std::array<std::uint32_t, kCalibrationWords> words{};

    /// The check word of an item is 1 plus the sum of its other words.
    bool isIntact(Item item) const;

    Gains referenceGains() const;
    void setReferenceGains(const Gains& gains);
    bool hasPlausibleGains() const;

    /// The rows that the table names, never more than it has room for.
    std::vector<Row> rows(const Table& table) const;
    void setRows(const Table& table, std::span<const Row> rows);
    bool isPlausible(const Table& table) const;

    void setDefaultRevision();
    void setDefaultGains() { setReferenceGains({10, 1, 1}); }
    void setDefaultRows(const Table& table);

private:
    std::span<std::uint32_t> column(const Table& table, int number);
    void close(Item item);
};

} // namespace modules::k7154
