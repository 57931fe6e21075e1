#include "modules/vmxt7154/calibration.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

namespace modules::k7154 {

namespace {

std::uint32_t encode(double value, bool isInteger) {
    return isInteger ? static_cast<std::uint32_t>(static_cast<std::int32_t>(value))
                     : std::bit_cast<std::uint32_t>(static_cast<float>(value));
}

double decode(std::uint32_t word, bool isInteger) {
    if (isInteger) return static_cast<std::int32_t>(word);
    return std::bit_cast<float>(word);
}

std::uint32_t checkWord(std::span<const std::uint32_t> words) {
    return std::accumulate(words.begin(), words.end(), std::uint32_t{1});
}

} // namespace

Calibration::Calibration() {
    setDefaultRevision();
    setDefaultGains();
    for (const Table* table : {&kAttenuationTable, &kThresholdOffsets, &kHysteresisTable})
        setDefaultRows(*table);
}

bool Calibration::isIntact(Item item) const {
    auto all = std::span(words).subspan(item.first, item.length);
    return all.back() == checkWord(all.first(all.size() - 1));
}

void Calibration::close(Item item) {
    auto all = std::span(words).subspan(item.first, item.length);
    all.back() = checkWord(all.first(all.size() - 1));
}

void Calibration::setDefaultRevision() {
    words[kRevision.first] = 1;
    close(kRevision);
}

Gains Calibration::referenceGains() const {
    auto gain = [&](int i) { return decode(words[static_cast<std::size_t>(kReferenceGains.first + i)], false); };
    return {gain(0), gain(1), gain(2)};
}

void Calibration::setReferenceGains(const Gains& gains) {
    std::size_t next = kReferenceGains.first;
    for (double gain : {gains.common, gains.positivePath, gains.negativePath})
        words[next++] = encode(gain, false);
    close(kReferenceGains);
}

bool Calibration::hasPlausibleGains() const {
    Gains gains = referenceGains();
    return gains.common > 0 && gains.positivePath > 0 && gains.negativePath > 0;
}

std::span<std::uint32_t> Calibration::column(const Table& table, int number) {
    return std::span(words).subspan(static_cast<std::size_t>(table.first + 1 + number * table.mostRows),
                                    static_cast<std::size_t>(table.mostRows));
}

std::vector<Row> Calibration::rows(const Table& table) const {
    auto& self = const_cast<Calibration&>(*this); // column() writes nothing itself
    std::vector<Row> rows(std::min(words[table.first], static_cast<std::uint32_t>(table.mostRows)));
    for (std::size_t i = 0; i < rows.size(); ++i) {
        rows[i].key = static_cast<std::int32_t>(self.column(table, 0)[i]);
        rows[i].positive = decode(self.column(table, 1)[i], table.holdsIntegers);
        if (table.valueColumns == 2) rows[i].negative = decode(self.column(table, 2)[i], table.holdsIntegers);
    }
    return rows;
}

void Calibration::setRows(const Table& table, std::span<const Row> rows) {
    words[table.first] = static_cast<std::uint32_t>(rows.size());
    for (std::size_t i = 0; i < rows.size(); ++i) {
        column(table, 0)[i] = static_cast<std::uint32_t>(rows[i].key);
        column(table, 1)[i] = encode(rows[i].positive, table.holdsIntegers);
        if (table.valueColumns == 2) column(table, 2)[i] = encode(rows[i].negative, table.holdsIntegers);
    }
    close(table);
}

bool Calibration::isPlausible(const Table& table) const {
    auto plausible = [&](double value) { return value >= table.lowest && value <= table.highest; };
    std::uint32_t count = words[table.first];
    auto counted = rows(table);
    return count >= 1 && count <= static_cast<std::uint32_t>(table.mostRows) &&
           std::all_of(counted.begin(), counted.end(), [&](const Row& row) {
               return row.key >= 0 && row.key <= table.highestKey && plausible(row.positive) &&
                      (table.valueColumns == 1 || plausible(row.negative));
           });
}

void Calibration::setDefaultRows(const Table& table) {
    constexpr double kHysteresisVolts[] = {-4.7, -5.05, -5.35};
    std::vector<Row> rows;
    for (std::int32_t key = 0; key <= table.highestKey; ++key) {
        double attenuated = std::pow(10, -0.05 * key);
        if (table.first == kAttenuationTable.first)
            rows.push_back({key, attenuated, attenuated});
        else if (table.first == kThresholdOffsets.first)
            rows.push_back({key, 0, 0});
        else
            rows.push_back({key, kHysteresisVolts[key]});
    }
    setRows(table, rows);
}

} // namespace modules::k7154
