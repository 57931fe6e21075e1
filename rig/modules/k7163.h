// The data generator module: builds bit patterns and writes them to the disk of the signal model, once for each
// trigger. Its commands are those of the module's manual.
#pragma once

#include "modules/common/dsp/command.h"
#include "rig/bus/dsp_module.h"
#include "rig/signal/channel_data.h"

#include <array>
#include <map>
#include <vector>

namespace rig {

class [[gnu::visibility("default")]] K7163 : public DspModule {
public:
    explicit K7163(const BenchEntry& entry);
    ~K7163() override { shutDown(); }

protected:
    std::int16_t execute(DspCommand & command) override;
    void restart() override;

private:
    struct Segment {
        std::uint32_t type;
        std::vector<std::uint32_t> values;
    };
    struct Step {
        std::int32_t points;
        std::array<std::uint32_t, 6> segments; // by type
    };
    struct DelayTable {
        std::vector<std::uint32_t> settings, delays; // delays as floats
    };

    /// All that a reset of the processor forgets.
    struct State {
        std::map<std::uint32_t, std::vector<std::uint32_t>> settings; // by the command that sets them
        double vcoHz = 1.3e9;
        std::uint32_t vcoDivider = 1;
        std::map<std::uint32_t, ChannelData> singlePatterns; // by the command that defines them
        std::map<std::uint32_t, ChannelData> dataSegments;
        std::uint32_t lastHandle = 0;
        std::map<std::uint32_t, Segment> segments;
        std::map<std::uint32_t, std::vector<Step>> sequences;
        std::array<std::uint32_t, 64> registers{};
        std::vector<std::uint32_t> patternMemory = std::vector<std::uint32_t>(0x20000);
        DelayTable delayTable;
        std::vector<double> skewCalibrations; // bit rates of those that ran
        bool isFreeRunning = false;
    };

    using Handler = std::int16_t (K7163::*)(DspCommand&);
    struct Row {
        std::uint32_t command;
        Handler handler;
    };
    static const Row kCommands[];

    std::int16_t succeed(DspCommand&) { return 0; }
    std::int16_t setBitRate(DspCommand & command);
    std::int16_t setVco(DspCommand & command);
    std::int16_t queryVco(DspCommand & command);

    std::int16_t defineSinglePattern(DspCommand & command);
    std::int16_t freeBlockPattern(DspCommand & command);
    std::int16_t defineDataSegment(DspCommand & command);
    std::int16_t askDataSegment(DspCommand & command);
    std::int16_t clearDataSegment(DspCommand & command);

    std::int16_t defineSegment(DspCommand & command);
    std::int16_t redefineSegment(DspCommand & command);
    std::int16_t deleteSegment(DspCommand & command);
    std::int16_t createSequence(DspCommand & command);
    std::int16_t loadSequence(DspCommand & command);
    std::int16_t deleteSequence(DspCommand & command);

    std::int16_t prepareOutput(DspCommand & command);
    std::int16_t startOutput(DspCommand & command);
    std::int16_t triggerOutput(DspCommand & command);
    std::int16_t startFreeRun(DspCommand & command);
    std::int16_t stopFreeRun(DspCommand & command);
    std::int16_t selectSequence(DspCommand & command);
    std::int16_t startSequence(DspCommand & command);

    std::int16_t moveRegister(DspCommand & command);
    std::int16_t movePatternMemory(DspCommand & command);
    std::int16_t readMonitor(DspCommand & command);
    std::int16_t calibrationData(DspCommand & command);
    std::int16_t calibrateSkew(DspCommand & command);

    std::uint32_t setting(const modules::Command& command) const;
    std::uint32_t newHandle();
    double bitRateHz() const { return state_.vcoHz / state_.vcoDivider; }
    const ChannelData* selectedData() const;
    Piece writing(std::int32_t count);
    Cue triggers(std::int64_t count) const;
    Arc gate(std::uint32_t delayNanoseconds, std::uint32_t apertureNanoseconds) const;
    void writePoint(const Step& step, std::size_t point);

    State state_;
    DelayTable flash_;
};

} // namespace rig
