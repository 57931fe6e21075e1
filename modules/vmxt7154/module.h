// The module object of the K7154 dual counter. It is driven by registers alone; a measurement runs under the
// trigger system and ends with the module's signal.
#pragma once

#include "modules/common/module.h"
#include "modules/vmxt7154/calibration.h"
#include "modules/vmxt7154/flash.h"
#include "modules/vmxt7154/registers.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

namespace modules::k7154 {

class CVmxt7154 : public CTkr715x {
public:
    CVmxt7154(const std::string& resource, bool idQuery, bool reset);
    /// Ends its own run. The last session on the module also switches the interrupter off.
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
    double aper_Q() const { return window().aperture; }
    void trigDel(double seconds);
    double trigDel_Q() const { return window().delay; }

    // Measurement and free run (measurement.cpp)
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
    void measDCV_Q(std::int16_t input, double* volts);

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
    static constexpr std::int16_t kInput = 8; // the source that the polarity belongs to
    static constexpr std::int16_t kSelf = 9;  // arm source only
    static constexpr std::int16_t kHighestAttenuation = kAttenuationTable.highestKey;
    enum Led : std::int16_t { kLedIdle = 2, kLedMeasuring = 3 };
    enum class Run { sequence, free };
    struct Window {
        double delay, aperture; // seconds
    };

    /// What the sessions on one module have in common.
    struct Shared {
        // Held for register accesses that belong together, up to a whole start, abort or reset. Guards the rest here,
        // and each session's window and sequence state.
        std::recursive_mutex mutex;
        int sessions = 0;
        std::atomic<CVmxt7154*> runner = nullptr; // whose run is going on; waits look at it without the lock
        Run run = Run::sequence;
        std::uint64_t starts = 0;
        bool isKnown = false;    // what sessions that are closed have left in the module
        bool mayBeArmed = false; // from a start until its end or a whole abort
        struct Saved {
            std::int16_t armSource;
            std::uint32_t stopCount;
        };
        std::optional<Saved> saved; // while the registers hold those of a free run
    };

    void requireRange(bool inside, int line = __builtin_LINE()) { errors_.require(inside, kOutOfRangeAt, line); }
    void requireValid(bool valid, int line = __builtin_LINE()) { errors_.require(valid, kInvalidParameterAt, line); }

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
    bool loadCalDataOrDefaults();
    void writeArmSource(std::int16_t source);
    Window window() const;
    void setWindow(Window window);
    void writeWindow(Window window);

    bool isFreeRunning() const { return shared_->runner == this && shared_->run == Run::free; }
    void start(Run run, const char* text);
    platform::Status seqStartHandle(Run run);
    void seqAbortHandle();
    void eventHandle(std::uint16_t message);
    void abortAny();
    void takeOver();
    std::uint32_t stopCount() const;
    void setUpFreeRun();
    void putBack();
    void arm();
    void stop();
    /// The module at rest: signal path protected, LED as after a measurement, nothing left of a free run.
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

    const std::shared_ptr<Shared> shared_ = visa_.sharedBySessions<Shared>();
    std::recursive_mutex& registers_ = shared_->mutex;

    std::uint64_t ownStart_ = 0; // the module's count of starts after this session's last one

    // The thread of the module's signals uses these as well.
    bool seqStat_ = false;               // a measurement was asked for; after a refusal, too, until an abort
    std::atomic<bool> dataStat_ = false; // the counts of the last measurement are valid
    std::atomic<bool> cpldStat_ = true;  // until a configuration of the module fails
    std::atomic<std::int16_t> attMode_ = 1;
    std::atomic<std::int16_t> targAtt_ = kAttenuationTable.highestKey;

    std::int16_t trigPol_ = 1;
    std::int16_t armPol_ = 1;
    std::int16_t hyst_ = 1;
    std::pair<double, double> thr_{0.8, -0.8};
    Window window_{.delay = 1e-7, .aperture = 2.5e-8};
    Calibration calibration_;

    CTrigSys trigger_;
    std::optional<CEvent> event_; // the last member: no signal comes while the others go
};

} // namespace modules::k7154
