// The head interface module. It moves the head of the signal model, sets its currents and raises the trigger lines of
// its crate, point by point. It does so while a session on it is open; after the last one the head is on its own again.
// It is harm when the head changes its track while the write gate is held open with the currents on.
#pragma once

#include "modules/common/dsp/command.h"
#include "rig/bus/dsp_module.h"
#include "rig/modules/k7161/amplifier.h"
#include "rig/modules/k7161/sequences.h"
#include "rig/signal/trigger_lines.h"

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace rig {

class [[gnu::visibility("default")]] K7161 : public DspModule {
public:
    /// `buffer` is the part number of the buffer board; with `flipflop=0` write data pass no flip-flop there.
    static constexpr std::string_view kOptions = "revision serial slot flash firmware buffer flipflop";

    explicit K7161(const BenchEntry& entry);
    ~K7161() override;

    void sessionOpened() override;
    void sessionClosed() override;

    /// How the module drives the head.
    struct HeadState {
        bool areCurrentsOn;
        double writeAmperes, senseAmperes;
        std::int32_t channel, sensePolarity, gateSource, dataSource, dataPolarity;
    };
    HeadState headState();
    /// The words that came last behind this code of a block or a file name.
    std::vector<std::uint32_t> amplifierBlock(std::uint32_t code);
    /// As after an exchange of the amplifier: the block of this kind, 1 to 4, is not valid until it comes again.
    void invalidateBlock(std::int16_t kind);
    /// What the amplifier says of itself from now on: a return code, and its fault bits.
    void setAmplifierFault(std::int16_t code, std::uint16_t bits);

protected:
    std::int16_t execute(DspCommand & command) override;
    void restart() override;

private:
    /// Where a pass through the sequences stands.
    struct Run {
        struct Point {
            std::int32_t interval;
            std::uint16_t pattern;
        };
        struct List {
            std::vector<k7161::Sequences::Value> values = {};
            std::size_t next = 0;
        };
        std::vector<Point> points;
        bool isRepeated;
        List positions = {}, writeCurrents = {}, stimuli = {};
        std::size_t point = 0;
        std::int32_t trigger = -1; // of the point; the run begins with the wait for its first one
    };

    bool keepOrGive(DspCommand & command);
    bool executeOwn(DspCommand & command);
    double setting(const modules::Command& row) const;
    void takePiezoTable(DspCommand & command);
    void giveRom(DspCommand & command) const;
    void giveMonitor(DspCommand & command) const;

    void startSequences(DspCommand & command);
    void start(Run run);
    std::optional<Clock::duration> goOn(Run & run);
    Clock::duration fire(Run & run);
    std::int32_t triggersOf(std::int32_t interval) const;
    Clock::duration timeToTrigger(std::int32_t interval) const;
    void driveHead();
    void watchGate();

    k7161::Amplifier amplifier_{*this};
    bool writesAlways_ = false; // the gate is held open and the currents are on
    k7161::Sequences sequences_;
    std::map<const modules::Command*, std::vector<std::uint32_t>> settings_; // others are as after a reset
    double lowestPosition_ = 0, highestPosition_ = 0, position_ = 0;         // metres

    int sessions_ = 0;
    std::optional<TriggerOutput> lines_; // while there is a session
    bool drivesHead_ = false;            // since the first command of these sessions
};

} // namespace rig
