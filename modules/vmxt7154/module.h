// The module object of the K7154 dual counter. It is driven by registers alone; a measurement runs under the
// trigger system and ends with the module's signal.
#pragma once

#include "modules/common/module.h"
#include "modules/vmxt7154/calibration.h"
#include "modules/vmxt7154/flash.h"
#include "modules/vmxt7154/registers.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <source_location>
#include <string>
#include <utility>

namespace modules::k7154 {

class CVmxt7154 : public CTkr715x {
public:
    CVmxt7154(const std::string& resource, bool idQuery, bool reset);
    void close();

    void reset();

    // Inputs
    void trigPol(std::int16_t polarity);
    std::int16_t trigPol_Q() const { return trigPol_; }
    void armPol(std::int16_t polarity);
    std::int16_t armPol_Q() const { return armPol_; }
    void gatePol(std::uint16_t polarity);
    std::int16_t gatePol_Q() const;
    void trigSour(std::int16_t source);
    std::int16_t trigSour_Q();
    void armSour(std::int16_t source);
    std::int16_t armSour_Q();
    void trigCoun(std::int32_t count);
    std::int32_t trigCoun_Q() const;

    // The count window, in seconds
    void aper(double seconds);
    double aper_Q() const { return aper_; }
    void trigDel(double seconds);
    double trigDel_Q() const { return trigDel_; }

    // Measurement and free run
    void initImmSeq();
    void aborSeq();
    void wai() { trigger_.wai(); }
    std::pair<std::int32_t, std::int32_t> fetch_Q();
    void initFrun();
    void aborFrun();
    std::pair<std::int32_t, std::int32_t> counData_Q() const;
    void ovflBit(std::int16_t first, std::int16_t second);
    std::pair<std::int16_t, std::int16_t> ovflBit_Q() const;
    void ledStat(std::int16_t state);
    std::int16_t ledStat_Q() const;
    std::uint16_t peek(std::uint16_t space, std::uint32_t offset) const { return visa_.viIn16(space, offset); }
    void poke(std::uint16_t space, std::uint32_t offset, std::uint16_t value) { visa_.viOut16(space, offset, value); }

    // Thresholds and what makes them (thresholds.cpp)
    void thr(double positive, double negative);
    std::pair<double, double> thr_Q() const { return thr_; }
    void hyst(std::int16_t selection);
    std::int16_t hyst_Q() const { return hyst_; }
    void attMode(std::int16_t followsThresholds);
    std::int16_t attMode_Q() const { return attMode_; }
    void att(std::int16_t decibels);
    std::int16_t att_Q() const;
    void thrDac(std::uint16_t positive, std::uint16_t negative);
    std::pair<std::uint16_t, std::uint16_t> thrDac_Q() const;
    void thrDacVolt(double positive, double negative);
    std::pair<double, double> thrDacVolt_Q();
    std::pair<double, double> calcThr(std::int16_t attenuation, std::int16_t hysteresis, std::uint16_t positiveCode,
                                      std::uint16_t negativeCode);
    void hystProgVolt(double volts);
    double hystProgVolt_Q() const;
    /// Writes the reading also when it then reports an overflow.
    void measDCV_Q(std::int16_t input, double& volts);

    // Calibration data and the flash that keeps it (calibration_store.cpp)
    void loadCalData();
    void saveCalData();
    void eraseCalData();
    void defaultAllCalData() { calibration_ = {}; }
    void flashData(std::int16_t sector, std::int16_t count, const std::uint32_t* words);
    void flashData_Q(std::int16_t sector, std::int16_t count, std::uint32_t* words);
    void refGainCalData(double common, double positivePath, double negativePath);
    void requireRowCount(const Table& table, std::int32_t count);
    void setRows(const Table& table, std::vector<Row> rows);
    Calibration& calibration() { return calibration_; }
    /// Reports a check word that is wrong, as `text`.
    void checkItem(Item item, const char* text);

private:
    using Where = std::source_location;
    [[noreturn]] void outOfRange(Where where = Where::current());
    [[noreturn]] void invalidParameter(Where where = Where::current());
    void requireRange(bool inside, Where where = Where::current()) {
        if (!inside) outOfRange(where);
    }
    void requireValid(bool valid, Where where = Where::current()) {
        if (!valid) invalidParameter(where);
    }

    // With registers_ held: single registers, and a part of one that is written only when it changes.
    std::uint16_t in(a24::Register offset) const { return visa_.viIn16(VI_A24_SPACE, offset); }
    void out(a24::Register offset, std::uint16_t value) { visa_.viOut16(VI_A24_SPACE, offset, value); }
    std::uint16_t in(a16::Register offset) const { return visa_.viIn16(VI_A16_SPACE, offset); }
    void out(a16::Register offset, std::uint16_t value) { visa_.viOut16(VI_A16_SPACE, offset, value); }
    void setField(a24::Register offset, std::uint16_t field, std::uint16_t value);
    std::uint32_t inPair(a24::Register high, a24::Register low) const;
    void outPair(a24::Register high, a24::Register low, std::uint32_t value);

    void cpldConfig(std::uint16_t number);
    void checkCpldRev();
    void regReset();
    void measReady(bool ready);
    /// The module takes the ready bit back when it has measured.
    bool isMeasuring() const;
    void pulse(std::uint16_t bit, std::initializer_list<bool> levels);
    void interruptMask(bool measuring);
    void irqStat(bool on);
    void setWindow(double delay, double aperture);
    std::uint32_t stopCoun_Q() const;
    void stopCoun(std::uint32_t count);

    platform::Status seqStartHandle();
    void seqAbortHandle();
    void eventHandle(std::uint16_t message);
    void start(const char* text);
    /// The module at rest: signal path protected, LED as after a measurement.
    void rest();
    void tryRest();

    struct PathGains {
        double positive, negative;
    };
    PathGains gainData_Q(std::int16_t attenuation);
    const Row row(const Table& table, std::int16_t key, const char* text);
    std::int16_t calcTargAtt(std::int16_t hysteresis, double positive, double negative);
    std::pair<std::uint16_t, std::uint16_t> voltToThrDac(std::int16_t hysteresis, double positive, double negative);
    std::pair<double, double> thrDacToVolt(std::int16_t hysteresis, std::uint16_t positive, std::uint16_t negative);

    /// Runs `work` on the flash with access switched on, and reports the step that failed, or `text` for all of them.
    template <typename Work>
    void withFlash(Work work, const char* text = nullptr);

    // Held for a sequence of register accesses that belong together, and for all of a flash sequence. Not held while
    // an error is reported.
    mutable std::mutex registers_;

    // The thread of the module's signals uses these as well.
    enum class Run { none, sequence, free };
    std::atomic<Run> run_ = Run::none;
    std::atomic<bool> dataStat_ = false; // the counts of the last measurement are valid
    std::atomic<bool> cpldStat_ = true;  // until a configuration of the module fails
    std::atomic<std::int16_t> attMode_ = 1;
    std::atomic<std::int16_t> targAtt_ = kAttenuationTable.highestKey;

    std::int16_t trigPol_ = 1;
    std::int16_t armPol_ = 1;
    std::int16_t hyst_ = 1;
    std::pair<double, double> thr_{0.8, -0.8};
    double aper_ = 2.5e-8;
    double trigDel_ = 1e-7;
    std::uint32_t savedStopCount_ = 0;
    std::int16_t savedArmSource_ = 0;
    Calibration calibration_;

    CTrigSys trigger_;
    std::optional<CEvent> event_; // the last member: no signal comes while the others go
};

} // namespace modules::k7154
