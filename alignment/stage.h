// The stage of a K7840 in the alignment's frame. The alignment moves it in small steps and sets its calibration, which
// only the spinstand driver offers, so it calls that library itself.
#pragma once

#include "alignment/port.h"
#include "platform/imports.h"
#include "tkr7840.h"

#include <cstdint>
#include <optional>

namespace alignment {

struct StageFunctions : platform::Imports {
    static constexpr char kLibrary[] = "tkr7840_32.dll";

    K7300_IMPORT(tkr7840_spinstandType_Q);
    K7300_IMPORT(tkr7840_XYCounter);
    K7300_IMPORT(tkr7840_XCounter_Q);
    K7300_IMPORT(tkr7840_YCounter_Q);
    K7300_IMPORT(tkr7840_jogX);
    K7300_IMPORT(tkr7840_jogY);
    K7300_IMPORT(tkr7840_cal);
    K7300_IMPORT(tkr7840_calData);
    K7300_IMPORT(tkr7840_calData_Q);
    K7300_IMPORT(tkr7840_storeCalData);
};

/// Which way the driver's counts and the track offsets run against the alignment's frame; each is +1 or -1.
struct Signs {
    double x = 1, y = 1;
    double profileOrder = 1;
};

/// For face 0 and face 1; nothing for a type of spinstand that can't be aligned.
std::optional<std::array<Signs, 2>> signsOf(std::int16_t spinstandType);

/// A failure of the driver is thrown as an Error with the driver's status.
class CAlignStage final : public Stage {
public:
    CAlignStage(const StageFunctions& driver, std::uint32_t session, Signs signs)
        : driver_(driver), session_(session), signs_(signs) {}

    Counts readCounters() override;
    void moveToCounters(Counts) override;
    void stageJog(Distance) override;
    void calculateData(const std::array<Counts, 3>&) override;
    void shiftCentre(Distance) override;

    // The calibration of the present face as the driver has it, without the signs.
    Counts calData_Q();
    void calData(Counts);
    void storeCalData();

private:
    /// From one frame into the other, either way.
    Counts turned(Counts counts) const { return {counts.x * signs_.x, counts.y * signs_.y}; }
    Counts inDriverCounts(Distance) const;

    const StageFunctions& driver_;
    const std::uint32_t session_;
    const Signs signs_;
};

} // namespace alignment
