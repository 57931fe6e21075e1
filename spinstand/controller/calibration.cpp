#include "spinstand/controller/calibration.h"

#include "spinstand/controller/checksum.h"
#include "spinstand/controller/store.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace spinstand {

namespace {

constexpr double kLargestStored = 1048576; // the controller's own number format
constexpr double kStageScale = 1e7;
constexpr double kPiezoFirstScale = 33333.333333333336;
constexpr double kPiezoSecondScale = 5e10;
constexpr std::array<double, 3> kPiezoControlScale = {1e6, 1e9, 1e6};
constexpr std::size_t kPiezoPoints = 11;

constexpr Variable kStrategyMode{'P', 829};
constexpr Variable kStrategyCount{'P', 830};
constexpr Variable kStrategyValues{'P', 831}; // ten pairs
constexpr Variable kStrategyChecksum{'P', 851};

constexpr Variable operator+(Variable variable, std::size_t offset) {
    variable.number = static_cast<std::int16_t>(variable.number + static_cast<std::int16_t>(offset));
    return variable;
}

/// `count` variables in a row.
std::vector<Variable> row(Variable first, std::size_t count) {
    std::vector<Variable> variables;
    for (std::size_t i = 0; i < count; ++i)
        variables.push_back(first + i);
    return variables;
}

/// Disks by the diameter of their hub, in mm.
struct Disk {
    double hub, diameter, hubRadius, diskRadius;
};
constexpr Disk kDisks[] = {{12, 48, 6, 24}, {20, 65, 10, 32.5}, {25, 95, 12.5, 47.5}, {40, 130, 20, 65}};
constexpr std::span<const Disk> kSmallDisks = std::span(kDisks).first(3);

} // namespace

Decimal splitDecimal(double value) {
    char text[32];
    std::string digits(text, std::to_chars(text, std::end(text), value, std::chars_format::scientific, 6).ptr);
    std::erase_if(digits, [](char c) { return c == '.' || c == '+'; });
    const char* end = digits.data() + digits.size();

    Decimal decimal{};
    const char* mark = std::from_chars(digits.data(), end, decimal.mantissa).ptr; // the 'e'
    std::from_chars(mark + 1, end, decimal.exponent);
    decimal.exponent = decimal.mantissa == 0 ? 0 : decimal.exponent - 6;
    for (int i = 0; i < 6 && decimal.mantissa % 10 == 0; ++i) {
        decimal.mantissa /= 10;
        ++decimal.exponent;
    }
    return decimal;
}

double joinDecimal(Decimal decimal) { return decimal.mantissa * std::pow(10.0, decimal.exponent); }

void Calibration::setDefaults() {
    for (std::size_t face : {1, 0}) {
        const double x = machine_.link.getVariableReal(machine_.type.x.spindleCentre[face]);
        centres_[face] = {x, machine_.link.getVariableReal(machine_.type.y.spindleCentre[face])};
    }
    for (Known* known : {&stageX_, &stageY_, &piezo_})
        known->reset();
}

Calibration::Group Calibration::stageGroup(const StageAxis& axis) const {
    Group group{axis.table.checksum, {axis.table.count}};
    for (const auto& [position, deviation] : axis.table.points)
        group.covered.insert(group.covered.end(), {position, deviation});
    return group;
}

Calibration::Group Calibration::piezoGroup() const {
    const std::size_t covered = 1 + 2 * kPiezoPoints;
    return {machine_.type.data.piezoCount + covered, row(machine_.type.data.piezoCount, covered)};
}

Calibration::Group Calibration::strategyGroup() const {
    Group group{kStrategyChecksum, row(kStrategyValues, 2 * PiezoStrategy::kValues)};
    group.covered.insert(group.covered.end(), {kStrategyMode, kStrategyCount});
    return group;
}

Calibration::Group Calibration::generalGroup() const {
    const auto& covers = machine_.type.data.covers;
    return {machine_.type.data.checksum, {covers.begin(), covers.end()}};
}

void Calibration::seal(const Group& group) {
    machine_.link.setVariable(group.checksum, checksum(machine_.link, group.covered));
}

bool Calibration::holds(const Group& group) {
    return checksumHolds(machine_.link, group.checksum, checksum(machine_.link, group.covered));
}

void Calibration::verify() {
    const auto& [x, y] = std::tie(machine_.type.x, machine_.type.y);
    if (!holds(piezoGroup()) || !holds(stageGroup(x)) || !holds(stageGroup(y))) throw Failure{kTableChecksum};
    if (!holds(generalGroup()) || !holds(strategyGroup())) throw Failure{kChecksum};
}

void Calibration::store() {
    if (!halfWritten_.empty()) throw Failure{kChecksum};
    Store store(machine_.link);
    const auto write = [&](Variable variable, double counts) {
        store.note(variable);
        machine_.link.setVariableReal(variable, counts);
    };
    store.save([&] {
        for (std::size_t face : {1, 0}) {
            write(machine_.type.x.spindleCentre[face], centres_[face].x);
            write(machine_.type.y.spindleCentre[face], centres_[face].y);
        }
        store.note(machine_.type.data.checksum); // the only one that covers them
        seal(piezoGroup());
        seal(stageGroup(machine_.type.x));
        seal(stageGroup(machine_.type.y));
        seal(generalGroup());
        seal(strategyGroup());
    });
}

Calibration::Table Calibration::stagePoints(const StageAxis& axis) {
    Table table{axis.table.count, {}, kStageScale, kStageScale};
    for (const auto& [position, deviation] : axis.table.points)
        table.points.push_back({position, deviation});
    return table;
}

Calibration::Table Calibration::piezoPoints() const {
    Table table{machine_.type.data.piezoCount, {}, kPiezoFirstScale, kPiezoSecondScale};
    for (std::size_t i = 0; i < kPiezoPoints; ++i)
        table.points.push_back({table.count + (1 + 2 * i), table.count + (2 + 2 * i)});
    return table;
}

void Calibration::writeTable(const Table& table, std::span<const TablePoint> points, Known& known) {
    known.reset();
    halfWritten_.insert(table.count.number);
    machine_.link.setVariable(table.count, static_cast<std::int32_t>(points.size()));
    for (std::size_t i = 0; i < points.size(); ++i) {
        machine_.link.setVariableReal(table.points[i][0], points[i].first * table.firstScale);
        machine_.link.setVariableReal(table.points[i][1], points[i].second * table.secondScale);
    }
    halfWritten_.erase(table.count.number);
    known.emplace(points.begin(), points.end());
}

std::vector<TablePoint> Calibration::readTable(const Table& table, Known& known) {
    const std::int32_t stored = machine_.link.getVariable(table.count);
    if (!(2 <= stored && stored <= static_cast<std::int32_t>(table.points.size()))) throw Failure{kInvalidParameter};
    const auto count = static_cast<std::size_t>(stored);
    if (!known || known->size() < count) {
        std::vector<TablePoint> points;
        for (const auto& [first, second] : std::span(table.points).first(count)) {
            const double value = machine_.link.getVariableReal(first) / table.firstScale;
            points.push_back({value, machine_.link.getVariableReal(second) / table.secondScale});
        }
        known = std::move(points);
    }
    return {known->begin(), known->begin() + stored};
}

void Calibration::stageTable(const StageAxis& axis, std::span<const TablePoint> points) {
    const Table table = stagePoints(axis);
    const bool fits = 2 <= points.size() && points.size() <= table.points.size() &&
                      std::ranges::all_of(points, [](const TablePoint& point) {
                          return std::isfinite(point.first) && std::abs(point.second) <= kLargestStored;
                      });
    if (!fits) throw Failure{kInvalidParameter};
    writeTable(table, points, known(axis));
    seal(generalGroup());
}

std::vector<TablePoint> Calibration::stageTable_Q(const StageAxis& axis) {
    return readTable(stagePoints(axis), known(axis));
}

void Calibration::piezoTable(std::span<const TablePoint> points) {
    const Table table = piezoPoints();
    const bool fits = 2 <= points.size() && points.size() <= table.points.size() &&
                      std::ranges::all_of(points, [](const TablePoint& point) {
                          constexpr double kFirst = 31.45728;
                          constexpr double kSecond = 0.00002097152;
                          return std::abs(point.first) <= kFirst && std::abs(point.second) <= kSecond;
                      });
    if (!fits) throw Failure{kInvalidParameter};
    writeTable(table, points, piezo_);
    for (const auto& unused : std::span(table.points).subspan(points.size()))
        for (Variable variable : unused)
            machine_.link.setVariable(variable, 0);
    seal(piezoGroup());
}

std::vector<TablePoint> Calibration::piezoTable_Q() { return readTable(piezoPoints(), piezo_); }

void Calibration::piezoControl(std::array<double, 3> values) {
    if (!std::ranges::all_of(values, [](double value) { return std::isfinite(value); }))
        throw Failure{kInvalidParameter};
    halfWritten_.insert(machine_.type.data.piezoControl.number);
    for (std::size_t i = 0; i < values.size(); ++i)
        machine_.link.setVariableReal(machine_.type.data.piezoControl + i, values[i] * kPiezoControlScale[i]);
    halfWritten_.erase(machine_.type.data.piezoControl.number);
    seal(generalGroup());
}

std::array<double, 3> Calibration::piezoControl_Q() {
    std::array<double, 3> values;
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = machine_.link.getVariableReal(machine_.type.data.piezoControl + i) / kPiezoControlScale[i];
    return values;
}

void Calibration::piezoStrategy(std::int32_t mode, std::span<const double> values) {
    values = values.first(std::min(values.size(), PiezoStrategy::kValues));
    if (!std::ranges::all_of(values, [](double value) { return std::isfinite(value); }))
        throw Failure{kInvalidParameter};
    halfWritten_.insert(kStrategyMode.number);
    machine_.link.setVariable(kStrategyMode, mode);
    machine_.link.setVariable(kStrategyCount, static_cast<std::int32_t>(values.size()));
    for (std::size_t i = 0; i < PiezoStrategy::kValues; ++i) {
        const Decimal decimal = i < values.size() ? splitDecimal(values[i]) : Decimal{0, 0};
        machine_.link.setVariable(kStrategyValues + 2 * i, decimal.mantissa);
        machine_.link.setVariable(kStrategyValues + (2 * i + 1), decimal.exponent);
    }
    halfWritten_.erase(kStrategyMode.number);
    seal(strategyGroup());
}

PiezoStrategy Calibration::piezoStrategy_Q() {
    PiezoStrategy strategy;
    strategy.mode = machine_.link.getVariable(kStrategyMode);
    strategy.count =
        std::clamp(machine_.link.getVariable(kStrategyCount), 0, static_cast<std::int32_t>(PiezoStrategy::kValues));
    for (std::size_t i = 0; i < PiezoStrategy::kValues; ++i) {
        const std::int32_t mantissa = machine_.link.getVariable(kStrategyValues + 2 * i);
        strategy.values[i] = joinDecimal({mantissa, machine_.link.getVariable(kStrategyValues + (2 * i + 1))});
    }
    return strategy;
}

DiskSize Calibration::diskSize() {
    if (!hubSize_) hubSize_ = machine_.link.getVariableReal(machine_.type.data.hubSize) * 0.001;
    const double hub = *hubSize_;
    if (machine_.type.hubMustMatch) {
        const auto disk = std::ranges::find(kDisks, std::trunc(hub * 1000 + 1e-6), &Disk::hub);
        if (disk == std::end(kDisks)) throw Failure{kInvalidParameter};
        return {disk->diameter * 0.001, hub, disk->hubRadius * 0.001, disk->diskRadius * 0.001};
    }
    const double wanted = std::trunc(hub * 1000 + 0.5);
    auto disk = std::ranges::find_if(kSmallDisks, [wanted](const Disk& disk) { return disk.hub >= wanted; });
    if (disk == kSmallDisks.end()) --disk;
    const double diameter = disk->diameter * 0.001;
    return {diameter, hub, hub / 2, diameter / 2};
}

} // namespace spinstand
