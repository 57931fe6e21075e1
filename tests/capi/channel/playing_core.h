// A core that plays sequences without instruments. It follows the head through their steps, writes down each run as a
// line such as "@1 write32 @0 write @0 errors*50" (offsets in micrometres, patterns, revolutions), and lets the test
// say what each read finds.
#pragma once

#include "core/sequence/status_merge.h"
#include "tests/capi/scripted_core.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <sstream>

namespace test {

class PlayingCore : public ScriptedCore {
public:
    struct Reading {
        std::vector<double> values;
        std::uint32_t status = 0;
    };
    struct Place {
        double micrometres;
        double gateDelay;
        int16_t option;
    };

    using ScriptedCore::ScriptedCore;

    std::function<Reading(const Place&)> onRead = [](const Place&) { return Reading{{100, 0, 0, 0, 0}}; };
    /// Sees each line before its run ends, and may throw.
    std::function<void(const std::string&)> onRun;
    std::vector<std::string> takeRuns() { return std::exchange(runs_, {}); }
    std::size_t sequences() const { return sequences_.size(); }

    // The read channel has one sector of 1024 bytes in a revolution.
    void instrSessionQ(int16_t, uint32_t* session) override { *session = 1; }
    void sectorCountQ(int16_t* sectors) override { *sectors = 1; }
    void sectorFormatQ(int32_t*, int32_t* bytes) override { *bytes = 1024; }
    void channelIcByteSizeQ(int16_t* bits) override { *bits = 8; }
    void bertDataPatternMaxQ(int16_t* last) override { *last = 36; }
    void errorThresholdSupportQ(uint16_t* has) override { *has = 1; }
    void bertOptimizeSupportQ(uint16_t* has) override { *has = 1; }
    void channelIcRegisterElementSizeMaxQ(int16_t* fields) override { *fields = 16; }
    void channelIcOptimizeSweepLengthQ(int16_t* steps) override { *steps = 1; }

    void readTrackOffset(double offset) override { readOffset_ = offset; }
    void readTrackOffsetQ(double* offset) override { *offset = readOffset_; }
    void trackOffsetCompPatternState(uint16_t on) override { compensates_ = on; }
    void trackOffsetCompPatternStateQ(uint16_t* on) override { *on = compensates_; }

    void createPrimitiveMove(int16_t, uint32_t* made) override { make(made, {"move"}); }
    void createPrimitiveMoveReadOffset(int16_t, uint32_t* made) override { make(made, {"toRead"}); }
    void createPrimitiveMoveWriteOffset(int16_t, uint32_t* made) override { make(made, {"toWrite"}); }
    void createPrimitiveErase(uint16_t, int16_t, uint32_t* made) override { make(made, {"erase"}); }
    void createPrimitiveWrite(int16_t pattern, uint16_t, int16_t, uint32_t* made) override {
        make(made, {pattern == -1 ? "write" : "write" + std::to_string(pattern)});
    }
    void createPrimitiveRead(int16_t, uint16_t, int16_t, int16_t option, uint32_t* made) override {
        const std::map<int16_t, const char*> names{
            {0, "adapt"}, {1, "taa"}, {2, "pw"}, {11, "errors"}, {12, "quality"}};
        make(made, {names.contains(option) ? names.at(option) : "read", option});
    }
    void prmParam(uint32_t step, int16_t parameter, double value, uint16_t absolute) override {
        if (parameter != core::parameter::kTrackOffset) return;
        steps_[step].offset = value;
        steps_[step].isAbsolute = absolute;
    }
    void prmGateConfig(uint32_t step, int16_t, double delay, double) override { steps_[step].gateDelay = delay; }

    void createSegment(int16_t loops, uint32_t* made) override { segments_[*made = ++handles_].offsets.resize(loops); }
    void addPrimitive(uint32_t segment, uint32_t step, uint32_t* id) override {
        if (step != 0) segments_[segment].steps.push_back({* id = ++handles_, step});
    }
    void segParam(uint32_t segment, int16_t, double value) override {
        std::ranges::fill(segments_[segment].offsets, value);
    }
    void segListParam(uint32_t segment, int16_t, int16_t count, const double* values) override {
        segments_[segment].offsets.assign(values, values + count);
    }
    void segSweepParam(uint32_t segment, int16_t, double start, double stop) override {
        std::vector<double>& offsets = segments_[segment].offsets;
        for (std::size_t i = 0; i < offsets.size(); ++i)
            offsets[i] = i == 0 ? start : std::lerp(start, stop, 1.0 * i / (offsets.size() - 1));
    }

    void createSequence(int16_t, uint32_t* made) override { sequences_[*made = ++handles_]; }
    void deleteSequence(uint32_t sequence) override { sequences_.erase(sequence); }
    void addSegment(uint32_t sequence, uint32_t segment, uint32_t* id) override {
        if (segment != 0) sequences_.at(sequence).segments.push_back({* id = ++handles_, segment});
    }
    void seqConfig(uint32_t sequence, int16_t item, double value, int32_t status) override {
        sequences_.at(sequence).items[item] = value;
        RecordingCore::seqConfig(0, item, value, status);
    }

    void executeSequence(uint32_t handle, uint16_t) override {
        Sequence& sequence = sequences_.at(handle);
        sequence.results.clear();
        std::ostringstream line;
        for (const Member& segment : sequence.segments)
            for (const double offset : segments_[segment.object].offsets)
                for (const Member& step : segments_[segment.object].steps)
                    play(sequence, {segment.id, step.id}, steps_[step.object], offset, line);
        runs_.push_back(line.str().substr(1));
        if (onRun) onRun(runs_.back());
    }

    void prmResultPoinQ(uint32_t sequence, uint32_t segment, uint32_t step, int16_t* loops, int16_t* points,
                        int16_t* values) override {
        const std::vector<Reading>& readings = sequences_.at(sequence).results.at({segment, step});
        *loops = static_cast<int16_t>(readings.size());
        *points = 1;
        *values = static_cast<int16_t>(readings.front().values.size());
    }
    int32_t prmResultQ(uint32_t sequence, uint32_t segment, uint32_t step, double* values) override {
        int32_t status = 0;
        for (const Reading& reading : sequences_.at(sequence).results.at({segment, step})) {
            values = std::ranges::copy(reading.values, values).out;
            core::accumlateStatus(status, platform::status(reading.status));
        }
        return status;
    }
    int32_t prmMeasStatQ(uint32_t sequence, uint32_t segment, uint32_t step, int32_t* statuses) override {
        for (const Reading& reading : sequences_.at(sequence).results.at({segment, step}))
            statuses = std::fill_n(statuses, reading.values.size(), platform::status(reading.status));
        return 0;
    }

private:
    using Address = std::pair<uint32_t, uint32_t>;
    struct Step {
        std::string name;
        std::optional<int16_t> option = {};
        double offset = 0, gateDelay = 0;
        bool isAbsolute = false;
    };
    struct Member {
        uint32_t id, object;
    };
    struct Segment {
        std::vector<double> offsets; // one for each loop
        std::vector<Member> steps;
    };
    struct Sequence {
        std::vector<Member> segments;
        std::map<int16_t, double> items;
        std::map<Address, std::vector<Reading>> results;
    };

    void make(uint32_t* made, Step step) { steps_[*made = ++handles_] = std::move(step); }

    void play(Sequence& sequence, Address at, const Step& step, double segmentOffset, std::ostream& line) {
        if (step.name == "move" || step.name.starts_with("to")) {
            const double offset = step.offset + (step.isAbsolute ? 0 : segmentOffset);
            const double metres = step.name == "toRead" ? readOffset_ : step.name == "toWrite" ? 0 : offset;
            head_ = std::round(metres * 1e12) / 1e6 + 0.0;
            line << " @" << head_;
            return;
        }
        line << ' ' << step.name;
        const double revolutions = sequence.items[core::config::kReadErrorRepetition];
        if (step.name == "errors" && revolutions > 1) line << '*' << revolutions;
        if (step.option > 0) sequence.results[at].push_back(onRead({head_, step.gateDelay, *step.option}));
    }

    uint32_t handles_ = 1;
    std::map<uint32_t, Step> steps_;
    std::map<uint32_t, Segment> segments_;
    std::map<uint32_t, Sequence> sequences_;
    std::vector<std::string> runs_;
    double head_ = 0, readOffset_ = 0;
    uint16_t compensates_ = 0;
};

template <typename Core>
class PlayingSession : public ScriptedSession {
protected:
    void SetUp() override { open(); }
    ScriptedCore* newCore() override { return player = new Core(script); }

    /// The recorded calls since the last time whose names contain the word.
    std::vector<std::string> takeCalls(const std::string& word) const {
        std::vector<std::string> calls = player->takeCalls();
        std::erase_if(calls, [&](const std::string& call) { return call.find(word) >= call.find('('); });
        return calls;
    }

    Core* player = nullptr;
};

} // namespace test
