// The piezo fine positioner of a K7161: its calibration, how it moves, and moves that happen at once. Positions are in
// metres. There is always a table and a move configuration; a reset sends the ones that were set last.
#pragma once

#include "modules/common/dsp/command_port.h"

#include <cstdint>
#include <vector>

namespace modules::k7161 {

class Positioner {
public:
    explicit Positioner(CommandPort& port);
    void reset();

    void headPosFineImm(double position);
    void headPosFineZero(double position);

    /// The volts rise; the positions rise or fall throughout.
    void calDataPiez(std::int16_t count, const double* volts, const double* positions);
    void calDataPiezOffset(bool on);

    void headPosFineMoveConfig(std::int32_t type, std::int32_t count, const double* coefficients);
    void headPosFineMoveConfig_Q(std::int32_t* type, std::int32_t* count, double* coefficients) const;
    /// Sets the standard move configuration.
    void dataPiezCont();
    /// The first three coefficients of the move configuration.
    void dataPiezCont_Q(double* first, double* second, double* third) const;

private:
    struct Table {
        std::vector<double> volts, positions;
        bool usesOffset;
    };
    struct MoveConfig {
        std::int32_t type;
        std::vector<double> coefficients;
    };
    static MoveConfig standardMoveConfig();

    void send(Table table);
    void send(MoveConfig config);
    bool reaches(double position) const;

    CommandPort& port_;
    Table table_;
    MoveConfig moveConfig_;
};

} // namespace modules::k7161
