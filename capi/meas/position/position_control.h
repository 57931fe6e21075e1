// Position control: four short marks at the start of the revolution, which the parametric module reads in one turn. A
// program writes them and asks for corrections itself, or lets a long series of writes do both.
#pragma once

#include "capi/meas/position/marks.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace capi {

/// The marks around one place, with the pitch and the gates that were in force when they were written.
class CPositionControlMarkSeq {
public:
    explicit CPositionControlMarkSeq(CTkr7300MeasBase& meas) : meas_(meas) {}

    /// Writes them and measures their reference.
    void write(double centre, const Profile&);
    /// Fails with tkr7300_ERROR_CAL_DATA_CORRUPT before that, or when the pitch or the gates have changed since.
    Marks& marks();

    /// The reference, and its position error signal.
    void profileDataQ(std::int16_t* count, double* offsets, double* firstLevels, double* secondLevels,
                      double* signals) const;

private:
    CTkr7300MeasBase& meas_;
    std::optional<Marks> marks_;
    MarkGates gates_{};
};

/// Writes the session's own marks, `meas.kept<CPositionControlMarkSeq>()`, around the write offset.
class MarkWriteJob : public CSeqJob {
public:
    explicit MarkWriteJob(CTkr7300MeasBase& meas) : CSeqJob(meas, MeasJobType::other) {}

    void run() override;
};

/// Puts the head back between them.
class MarkCompensationJob : public CSeqJob {
public:
    explicit MarkCompensationJob(CTkr7300MeasBase& meas) : CSeqJob(meas, MeasJobType::other) {}

    void run() override;
};

/// Writes or erases the same track many times, in blocks. Before the first block and after each one it locates the
/// head by marks of its own and, unless the session's state is off, corrects it.
class CControlledWriteSeq : public CSeqJob {
public:
    /// The kind is MeasJobType::write or erase.
    CControlledWriteSeq(CTkr7300MeasBase&, MeasJobType kind, double offset, std::int32_t count, std::int32_t interval);

    void run() override;

    void markDataQ(std::int16_t* count, double* offsets, double* firstLevels, double* secondLevels,
                   double* signals) const;
    void infoDataQ(std::int16_t* count, double* firstLevels, double* secondLevels, double* errors) const;
    void zeroOffsetDataQ(std::int16_t* count, double* zeros) const;

private:
    struct Entry {
        Marks::Finding found;
        double zero; // the compensation value afterwards
    };

    Entry control();
    const std::vector<Entry>& entries(std::int16_t* count) const;

    const double offset_;
    const std::int32_t count_, interval_;
    const Profile profile_;
    std::optional<Sequence> block_, lastBlock_; // the second for what is left after the whole blocks
    CPositionControlMarkSeq marks_;
    std::optional<std::vector<Entry>> entries_;
};

} // namespace capi
