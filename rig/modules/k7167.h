// The read channel module: writes data segments to the disk of the signal model, reads them back and counts errors.
// Its commands, memory areas and ROM blocks are those of the module's manual.
#pragma once

#include "modules/common/dsp/command.h"
#include "rig/bus/dsp_module.h"
#include "rig/signal/recording.h"

#include <array>
#include <map>
#include <optional>
#include <random>

namespace rig {

class [[gnu::visibility("default")]] K7167 : public DspModule {
public:
    explicit K7167(const BenchEntry& entry);
    ~K7167() override { shutDown(); }

    /// What the module has counted at one read point, or in one sector.
    struct Count {
        std::uint32_t errorBytes = 0;
        std::uint32_t notCounted = 0; // sectors with more errors than the threshold allows
        std::uint32_t counted = 0;
        std::uint32_t bursts = 0;
        double quality = 0;       // summed over the bytes of a sector; lower is better
        std::uint32_t status = 0; // bits 0 and 1: errors overflowed; 2 and 3: bursts
    };
    /// Takes the place of a measurement: the next queries find these read points.
    void setResults(std::vector<Count> points);
    /// Changes a word of the board's ROM behind the driver's back.
    void setRomWord(std::size_t address, std::uint16_t word);

protected:
    std::int16_t execute(DspCommand & command) override;
    void restart() override;

private:
    struct DataSegment {
        std::uint32_t type = 0; // 0 empty, 1 pseudo-random, 2 block
        std::int32_t coefficient = 0, initialValue = 0;
        std::vector<bool> bits = {};
        std::optional<Recording> recording = {}; // takes long to make, so it is kept from its first use on

        const Recording& onTrack();
    };
    struct Segment {
        std::uint32_t type;
        std::vector<std::uint32_t> values;
    };
    struct Step {
        std::int32_t points;
        std::array<std::int32_t, 5> segments; // by type
    };
    struct RegisterField {
        std::int32_t address, upperBit, lowerBit;
        std::uint32_t value;
    };
    struct RawRecord {
        std::uint32_t sector, position, read, written;
    };

    /// All that a reset of the processor forgets.
    struct State {
        std::map<std::uint32_t, std::uint32_t> settings; // by the command that sets them
        double gatePeriodSeconds = 1e-5;
        double errorThreshold = 0;
        std::array<DataSegment, 4> dataSegments;
        std::map<std::uint32_t, std::vector<bool>> patterns; // by their number in the pattern query
        std::uint32_t userSyncPosition = 0;
        std::map<std::uint32_t, std::uint32_t> sectorStates; // 0: not read
        std::int32_t lastHandle = 0;
        std::map<std::int32_t, Segment> segments;
        std::map<std::int32_t, std::vector<Step>> sequences;
        std::map<std::int32_t, std::uint16_t> registers;
        std::map<std::pair<std::uint32_t, std::uint32_t>, std::vector<RegisterField>> registerLists;
        std::map<std::uint32_t, std::uint32_t> io;

        std::int32_t selectedSequence = 0;
        std::uint32_t selectedOperation = 0, selectedDataSegment = 0;
        std::uint32_t readDataSegment = 0;  // expected at the last read point
        std::vector<Count> points, sectors; // of the last measurement, of its last read point
        std::vector<RawRecord> rawRecords;  // wrong bytes of the last read point, by sector
        bool rawOverflow = false;
        std::mt19937 noise;
    };

    using Handler = std::int16_t (K7167::*)(DspCommand&);
    struct Row {
        std::uint32_t command;
        Handler handler;
    };
    static const Row kCommands[];

    std::int16_t succeed(DspCommand&) { return 0; }
    std::int16_t defineDataSegment(DspCommand & command);
    std::int16_t queryDataSegment(DspCommand & command);
    std::int16_t queryDataSegmentType(DspCommand & command);
    std::int16_t showPattern(DspCommand & command);
    std::int16_t setPattern(DspCommand & command);
    std::int16_t setUserSync(DspCommand & command);
    std::int16_t queryUserSync(DspCommand & command);
    std::int16_t sectorBytes(DspCommand & command);
    std::int16_t sectorState(DspCommand & command);
    std::int16_t querySectorState(DspCommand & command);
    std::int16_t setGatePeriod(DspCommand & command);
    std::int16_t setErrorThreshold(DspCommand & command);

    std::int16_t createSegment(DspCommand & command);
    std::int16_t loadSegment(DspCommand & command);
    std::int16_t deleteSegment(DspCommand & command);
    std::int16_t deleteSegments(DspCommand & command);
    std::int16_t createSequence(DspCommand & command);
    std::int16_t loadSequence(DspCommand & command);
    std::int16_t deleteSequence(DspCommand & command);
    std::int16_t deleteSequences(DspCommand & command);

    std::int16_t loadRegisterList(DspCommand & command);
    std::int16_t freeRegisterList(DspCommand & command);
    std::int16_t writeRegister(DspCommand & command);
    std::int16_t readRegister(DspCommand & command);
    std::int16_t moveRegisters(DspCommand & command);
    std::int16_t writeRom(DspCommand & command);
    std::int16_t readRom(DspCommand & command);
    std::int16_t writeIo(DspCommand & command);
    std::int16_t readIo(DspCommand & command);
    std::int16_t selfTestResult(DspCommand & command);
    std::int16_t memoryTestResult(DspCommand & command);
    std::int16_t supplyVoltage(DspCommand & command);

    std::int16_t selectSequence(DspCommand & command);
    std::int16_t startSequence(DspCommand & command);
    std::int16_t selectOperation(DspCommand & command);
    std::int16_t startOperation(DspCommand & command);
    std::int16_t fetch(DspCommand & command);

    std::uint32_t setting(const modules::Command& command) const { return state_.settings.at(command.code()); }
    std::uint16_t readRegister(std::int32_t address) const;
    void setRegister(const RegisterField& field);
    void applyRegisters(std::uint32_t command, std::uint32_t list);

    platform::Clock::duration doPoint(const Step& step, std::size_t point);
    platform::Clock::duration operate(std::uint32_t operation, std::uint32_t dataSegment);
    void readTrack();
    Count readSector(std::uint32_t sector, double byteErrorRate);
    std::vector<std::uint32_t> sectorData(std::uint32_t dataSegment) const;
    void fetchRawRecords(std::optional<std::uint32_t> sector);
    void fetchSectorData(std::int32_t dataSegment);

    State state_;
    std::vector<std::uint16_t> rom_;
};

} // namespace rig
