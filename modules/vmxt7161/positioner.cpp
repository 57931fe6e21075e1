#include "modules/vmxt7161/positioner.h"

#include "modules/vmxt7161/commands.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

namespace modules::k7161 {

namespace {

constexpr Number kDriveVolts = real(-10, 10);
constexpr double kStandardStroke = 7.5e-6; // to either side

template <typename Before>
bool isStrictlyOrdered(const std::vector<double>& values, Before before) {
    return std::ranges::adjacent_find(values, std::not_fn(before)) == values.end();
}

} // namespace

Positioner::MoveConfig Positioner::standardMoveConfig() { return {2, {0.0003, 4e-8, 0.005, 0.0062, 666.67, 1e-7}}; }

Positioner::Positioner(CommandPort& port)
    : port_(port), table_{{kDriveVolts.lowest, kDriveVolts.highest}, {-kStandardStroke, kStandardStroke}, false},
      moveConfig_(standardMoveConfig()) {}

void Positioner::reset() {
    send(table_);
    send(moveConfig_);
    port_.setDefaults({&command::headPosFineContPol, &command::headPosFineCoef, &command::headPosFineZero,
                       &command::headPosFineUserSettleTime, &command::headPosFineStat});
}

bool Positioner::reaches(double position) const {
    const auto [lowest, highest] = std::minmax(table_.positions.front(), table_.positions.back());
    return lowest <= position && position <= highest;
}

void Positioner::headPosFineImm(double position) {
    port_.errors.require(reaches(position + port_.kept(command::headPosFineZero)[0]));
    port_.run(command::headPosFineImm, {position});
}

void Positioner::headPosFineZero(double position) {
    port_.errors.require(reaches(position));
    port_.set(command::headPosFineZero, {position});
}

void Positioner::calDataPiez(std::int16_t count, const double* volts, const double* positions) {
    port_.checkRange(command::calDataPiez, valuesOf(count));
    Table table{{volts, volts + count}, {positions, positions + count}, table_.usesOffset};
    port_.errors.require(isStrictlyOrdered(table.volts, std::less()));
    port_.errors.require(kDriveVolts.allows(table.volts.front()) && kDriveVolts.allows(table.volts.back()));
    port_.errors.require(isStrictlyOrdered(table.positions, std::less()) ||
                         isStrictlyOrdered(table.positions, std::greater()));
    port_.errors.require(std::isfinite(table.positions.front() - table.positions.back()));
    send(std::move(table));
}

void Positioner::calDataPiezOffset(bool on) {
    if (on != table_.usesOffset) send(Table{table_.volts, table_.positions, on});
}

void Positioner::send(Table table) {
    std::vector<std::uint32_t> words;
    for (std::size_t i = 0; i < table.volts.size(); ++i)
        words.insert(words.end(), {toDspWord(table.volts[i]), toDspWord(table.positions[i])});
    port_.run(command::calDataPiez, valuesOf(table.volts.size(), table.usesOffset), words);
    table_ = std::move(table);
}

/// Type 0 is for a stage that brings its own control, and has no coefficients.
void Positioner::headPosFineMoveConfig(std::int32_t type, std::int32_t count, const double* coefficients) {
    port_.checkRange(command::headPosFineMoveConfig, valuesOf(type, count));
    port_.errors.require(count == 0 || (type != 0 && coefficients));
    send(MoveConfig{type, {coefficients, coefficients + count}});
}

void Positioner::send(MoveConfig config) {
    std::vector<std::uint32_t> words;
    for (double coefficient : config.coefficients)
        words.push_back(toDspWord(coefficient));
    port_.run(command::headPosFineMoveConfig, valuesOf(config.type, words.size()), words);
    moveConfig_ = std::move(config);
}

void Positioner::headPosFineMoveConfig_Q(std::int32_t* type, std::int32_t* count, double* coefficients) const {
    give(valuesOf(moveConfig_.type, moveConfig_.coefficients.size()), type, count);
    std::ranges::copy(moveConfig_.coefficients, coefficients);
}

void Positioner::dataPiezCont() { send(standardMoveConfig()); }

void Positioner::dataPiezCont_Q(double* first, double* second, double* third) const {
    Values values{};
    std::copy_n(moveConfig_.coefficients.begin(), std::min(values.size(), moveConfig_.coefficients.size()),
                values.begin());
    give(values, first, second, third);
}

} // namespace modules::k7161
