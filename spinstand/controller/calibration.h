// The calibration data that the motion controller keeps: spindle centres, stage tables, piezo tables and strategy,
// each group with its checksum.
#pragma once

#include "spinstand/controller/stage.h"

#include <set>
#include <span>
#include <vector>

namespace spinstand {

/// A number as the controller keeps it in two whole variables: mantissa * 10 ^ exponent.
struct Decimal {
    std::int32_t mantissa, exponent;
    bool operator==(const Decimal&) const = default;
};
/// Seven digits, without zeros at the end. 0 becomes {0, 6}.
Decimal splitDecimal(double value);
double joinDecimal(Decimal decimal);

struct TablePoint {
    double first, second; // of a stage: position and deviation
};

struct PiezoStrategy {
    static constexpr std::size_t kValues = 10;
    std::int32_t mode, count;
    std::array<double, kValues> values;
};

struct DiskSize {
    double diskDiameter, hubDiameter, hubRadius, diskRadius; // m
};

class Calibration {
public:
    explicit Calibration(Machine& machine) : machine_(machine) {}

    /// Reads the spindle centres anew and forgets the tables.
    void setDefaults();
    /// Throws when a stored group does not match its checksum.
    void verify();

    /// Kept here until store(); drive face 0 or 1.
    void centre(std::size_t face, Point centre) { centres_[face] = centre; }
    Point centre_Q(std::size_t face) const { return centres_[face]; }

    void stageTable(const StageAxis& axis, std::span<const TablePoint> points);
    std::vector<TablePoint> stageTable_Q(const StageAxis& axis);
    void piezoTable(std::span<const TablePoint> points);
    std::vector<TablePoint> piezoTable_Q();
    void piezoControl(std::array<double, 3> values);
    std::array<double, 3> piezoControl_Q();
    void piezoStrategy(std::int32_t mode, std::span<const double> values);
    PiezoStrategy piezoStrategy_Q();

    /// Writes the spindle centres and all checksums, and makes the controller remember everything. After a failure it
    /// has its former centres. Refuses while the writing of a table has broken off.
    void store();

    DiskSize diskSize();

private:
    struct Group {
        Variable checksum;
        std::vector<Variable> covered;
    };
    Group stageGroup(const StageAxis& axis) const;
    Group piezoGroup() const;
    Group strategyGroup() const;
    Group generalGroup() const;
    void seal(const Group& group);
    bool holds(const Group& group);

    /// A table in the controller: two variables a point, each value times a scale.
    struct Table {
        Variable count;
        std::vector<std::array<Variable, 2>> points;
        double firstScale, secondScale;
    };
    static Table stagePoints(const StageAxis& axis);
    Table piezoPoints() const;
    using Known = std::optional<std::vector<TablePoint>>;
    void writeTable(const Table& table, std::span<const TablePoint> points, Known& known);
    std::vector<TablePoint> readTable(const Table& table, Known& known);
    Known& known(const StageAxis& axis) { return &axis == &machine_.type.x ? stageX_ : stageY_; }

    Machine& machine_;
    std::array<Point, 2> centres_{};
    Known stageX_, stageY_, piezo_;      // as last written or read, in the caller's full precision
    std::set<std::int16_t> halfWritten_; // tables and their like, by the number of their first variable
    std::optional<double> hubSize_;
};

} // namespace spinstand
