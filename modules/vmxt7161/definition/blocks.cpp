#include "modules/vmxt7161/definition/blocks.h"

#include "modules/common/definition_file.h"
#include "modules/vmxt7161/definition/items.h"
#include "modules/vmxt7161/statuses.h"
#include "platform/failure.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

namespace modules::k7161 {

using namespace items;

namespace {

constexpr Keyword kBoardTypes[] = {{"Conventional", 1}, {"AOC", 2}, {"HSA", 3}};
constexpr Keyword kWriteOnly[] = {{"Write", 0}};
constexpr Keyword kDcrMethods[] = {{"CurrentBiasDirect", 0}, {"VoltageBiasBHC", 1}, {"CurrentBiasBHV", 2}};
constexpr Keyword kPolarityModes[] = {{"NormalMode", 0}, {"ReverseMode", 1}, {"OffMode", 2}};

/// A field that is a record with a table of its own.
template <typename Record>
Item<Record> record(const char* path) {
    return [=](Element element) { return readBlock<Record>(at(element, path)); };
}

template <typename List>
Item<List> records(const char* path, const char* entry) {
    return [=](Element element) {
        List list;
        for (Element child : firstChildren(at(element, path), entry, List::kMost))
            list.push_back(readBlock<typename List::value_type>(child));
        return list;
    };
}

/// It may stand at any depth.
SerialProtocol serialProtocol(Element block) {
    const std::vector<Element> found = block.descendants("SerialProtocol");
    if (found.empty()) throw platform::xml::Error("the IC has no SerialProtocol");
    return readBlock<SerialProtocol>(found.front());
}

/// A register has a name for those who read the file.
std::int32_t numberOfNamedRegister(Element element) {
    textOf(element, "Name");
    return numberOf(element, "Number");
}

std::array<CommandSequence, 4> stimulusModeSequences(Element block) {
    return {commandSequence("SeqSenseStimulusMode")(block)};
}

std::int32_t hasDcrCalibration(Element block) { return block.child("CalSenseDCR") ? 1 : 0; }

// The tables: each field in the order in which it travels, and where a file has it. How it travels follows from its
// type.
// clang-format off

void fieldsOf(haBdDefInfo_t& board, auto&& field) {
    field(board.boardType,                  keyword("BoardTypeInfo", "BoardType", kBoardTypes, 2));
    field(board.ctrlOut0SignalName,         name("CtrlOut0", "SignalName"));
    field(board.ctrlOut1SignalName,         name("CtrlOut1", "SignalName"));
    field(board.ctrlIOSignalName,           name("CtrlIO", "SignalName"));
    field(board.ctrlIOReadWrite,            keyword("CtrlIO", "ReadWrite", kWriteOnly, 1));
    field(board.ctrlIOInitStat,             keyword("CtrlIO", "InitStat", kLevels, 0));
    field(board.ctrlOut0InitStat,           keyword("CtrlOut0", "InitStat", kLevels, 0));
    field(board.ctrlOut1InitStat,           keyword("CtrlOut1", "InitStat", kLevels, 0));
    field(board.activeChanNo,               integer("ChannelInfo", "ActiveChanNo"));
    field(board.dummyChanNo,                integer("ChannelInfo", "DummyChanNo"));
    field(board.senseDCRMeasurementMethod,  optionalIn("SenseDCRMeasurement", keyword("", "Method", kDcrMethods, 0), 0));
}

void fieldsOf(SerialProtocol& serial, auto&& field) {
    field(serial.serClkSpeed,                keyword("SerClk", "Speed", kClockSpeeds));
    field(serial.serLinePat,                 linePatterns("SerLinePat"));
    field(serial.serResetBitEnable,          enabledBits("SerResetBit"));
    field(serial.serStartBitEnable,          enabledBits("SerStartBit"));
    field(serial.serStopBitEnable,           enabledBits("SerStopBit"));
    field(serial.serTranBitEnable,           enabledBits("SerTranBit"));
    field(serial.serResetBitStat,            highBits("SerResetBit"));
    field(serial.serStartBitStat,            highBits("SerStartBit"));
    field(serial.serStopBitStat,             highBits("SerStopBit"));
    field(serial.serTranBitStat,             highBits("SerTranBit"));
    field(serial.serAddrBitLength,           integer("SerAddr", "BitLength"));
    field(serial.serAddrBitOrder,            keyword("SerAddr", "BitOrder", kBitOrders));
    field(serial.serDataBitLength,           integer("SerData", "BitLength"));
    field(serial.serDataBitOrder,            keyword("SerData", "BitOrder", kBitOrders));
    field(serial.serBitPatWriteReadBitMask,  integer("SerBitPatWriteRead", "BitMask"));
    field(serial.serBitPatWriteReadWritePat, integer("SerBitPatWriteRead", "WritePat"));
    field(serial.serBitPatWriteReadReadPat,  integer("SerBitPatWriteRead", "ReadPat"));
    field(serial.serBitPatChipSelectBitMask, integer("SerBitPatChipSelect", "BitMask"));
    field(serial.serBitPatChipSelectPat,     integer("SerBitPatChipSelect", "Pat"));
}

void fieldsOf(regMapElem_t& element, auto&& field) {
    field(element.number,                   numberOfNamedRegister);
    field(element.addr,                     integer("", "Addr"));
    field(element.writeMask,                integer("", "WriteMask"));
    field(element.readMask,                 integer("", "ReadMask"));
    field(element.preserveBit,              integer("", "PreserveBit"));
}

void fieldsOf(haIcDepInfo_t& ic, auto&& field) {
    field(ic.voltPosDefVal,                 real("PowerSupply/VoltPos", "DefVal"));
    field(ic.voltNegDefVal,                 real("PowerSupply/VoltNeg", "DefVal"));
    field(ic.regSenseStimulusMinVal,        integer("RegSenseStimulus/RegRange", "MinVal"));
    field(ic.regSenseStimulusMaxVal,        integer("RegSenseStimulus/RegRange", "MaxVal"));
    field(ic.regWriteCurrentMinVal,         integer("RegWriteCurrent/RegRange", "MinVal"));
    field(ic.regWriteCurrentMaxVal,         integer("RegWriteCurrent/RegRange", "MaxVal"));
    field(ic.regHeadSelectMinVal,           integer("RegHeadSelect/RegRange", "MinVal"));
    field(ic.regHeadSelectMaxVal,           integer("RegHeadSelect/RegRange", "MaxVal"));
    field(ic.serial,                        serialProtocol);
    field(ic.regMapElem,                    records<decltype(ic.regMapElem)>("RegMapInfo", "RegMapElem"));
    field(ic.regHeadSelect,                 roleMap("RegHeadSelect"));
    field(ic.regSenseStimulus,              roleMap("RegSenseStimulus"));
    field(ic.regWriteCurrent,               roleMap("RegWriteCurrent"));
    field(ic.regZin,                        roleMap("RegZin"));
    field(ic.regGain,                       roleMap("RegGain"));
    field(ic.regSenseStimulusMode,          roleMap("RegSenseStimulusMode"));
    field(ic.regSensePolMode,               roleMap("RegSensePolMode"));
    field(ic.senseStimulusMode,             modeList("RegSenseStimulusMode/SenseStimulusModeList",
                                                     "SenseStimulusModeElem", kStimulusModeNames));
    field(ic.sensePolMode,                  modeList("RegSensePolMode/SensePolModeList",
                                                     "SensePolModeElem", kPolarityModes));
    field(ic.ctrlLineName,                  ctrlLineNames);
}

void fieldsOf(RegisterValue& initial, auto&& field) {
    field(initial.regNo,                    integer("", "RegNo"));
    field(initial.regVal,                   integer("", "RegVal"));
}

void fieldsOf(haCtrlSWInfo_t& control, auto&& field) {
    field(control.regInitVal,                 records<decltype(control.regInitVal)>("RegInitValList", "RegInitVal"));
    field(control.seqInit,                    commandSequence("SeqInit"));
    field(control.seqCurrentOn,               commandSequence("SeqCurrentOn"));
    field(control.seqCurrentOff,              commandSequence("SeqCurrentOff"));
    field(control.seqSenseStimulus,           commandSequence("SeqSenseStimulus"));
    field(control.seqWriteCurrent,            commandSequence("SeqWriteCurrent"));
    field(control.seqSenseStimulusMode,       stimulusModeSequences);
    field(control.seqSenseDCRMeasurementPre,  optionalIn("SeqSenseDCRMeasurementPre", commandSequence(""), {}));
    field(control.seqSenseDCRMeasurementPost, optionalIn("SeqSenseDCRMeasurementPost", commandSequence(""), {}));
    field(control.infoCalInfoDataType,        keyword("RelatedInfo/InfoCalInfo", "DataTypeInfo", kDataTypes));
    field(control.ctrlLineName,               ctrlLineNames);
}

void fieldsOf(calLine_t& line, auto&& field) {
    field(line.calRValue,                   real("CalR", "CalRValue"));
    field(line.segments,                    calSegments);
    field(line.calMinVal,                   real("CalLimitVal", "CalMinVal"));
    field(line.calMaxVal,                   real("CalLimitVal", "CalMaxVal"));
}

void fieldsOf(haCalInfo_t& calibration, auto&& field) {
    field(calibration.calWriteCurrent,      record<calLine_t>("CalWriteCurrent"));
    field(calibration.calSenseCurrent,      record<calLine_t>("CalSenseCurrent"));
    field(calibration.calSenseVoltage,      record<calLine_t>("CalSenseVoltage"));
    field(calibration.calSensePower,        record<calLine_t>("CalSensePower"));
    field(calibration.gainTable,            gainTable);
    field(calibration.senseDcrValid,        hasDcrCalibration);
    field(calibration.senseDcrGain,         optionalIn("CalSenseDCR", real("", "Gain"), 1));
    field(calibration.senseDcrOffset,       optionalIn("CalSenseDCR", real("", "Offset"), 0));
    field(calibration.senseDcrResistance,   optionalIn("CalSenseDCR", real("", "Resistance"), 0));
}

// clang-format on

/// Carries values between a block and its words, in the direction for which it was made. So each type says once how
/// it travels: a count is passed before the entries that it sizes.
class Transfer {
public:
    explicit Transfer(std::vector<std::uint32_t>& words) : sent_(&words) {}
    explicit Transfer(const std::function<std::uint32_t()>& nextWord) : nextWord_(&nextWord) {}

    void pass(std::int32_t& value) { passWord(value); }
    void pass(float& value) { passWord(value); }

    /// A character a word up to the terminator, 16 words at most. A name that fills them comes back cut.
    void pass(std::string& name) {
        std::string passed;
        for (std::size_t i = 0; i <= kLongestName; ++i) {
            std::int32_t character = i < name.size() ? static_cast<signed char>(name[i]) : 0;
            pass(character);
            if (static_cast<char>(character) == '\0') break;
            passed += static_cast<char>(character);
        }
        name = passed.substr(0, kLongestName);
    }

    template <typename Entry, std::size_t kSize>
    void pass(std::array<Entry, kSize>& entries) {
        passEach(entries);
    }
    template <typename Entry, std::size_t kMost>
    void pass(CountedList<Entry, kMost>& list) {
        list.resize(passCount(list.size(), kMost));
        passEach(list);
    }
    template <typename Entry, std::size_t kMost>
    void pass(EndedList<Entry, kMost>& list) {
        if (sent_) passEach(list);
        while (!sent_ && peek() != 0) {
            require(list.size() < kMost);
            pass(list.emplace_back());
        }
        std::int32_t end = 0;
        pass(end);
    }

    void pass(regMap_t& entry) { passAll(entry.kind, entry.number, entry.mask, entry.shiftNum); }
    void pass(comType_t& command) { passAll(command.cmdCode, command.param); }
    void pass(GainCell& cell) { passAll(cell.zin, cell.voltageGain, cell.gain); }

    void pass(CalSegments& segments) {
        const std::size_t count = passCount(segments.calGain.size(), CalSegments::kMost);
        segments.calCrossPos.resize(std::max<std::size_t>(count, 1) - 1);
        segments.calGain.resize(count);
        segments.calOffs.resize(count);
        passEach(segments.calCrossPos);
        for (std::size_t i = 0; i < count; ++i)
            passAll(segments.calGain[i], segments.calOffs[i]);
    }
    void pass(GainTable& table) {
        passAll(table.zinColumnCount, table.gainRowCount);
        require(GainTable::fits(table.gainRowCount, table.zinColumnCount));
        table.cells.resize(static_cast<std::size_t>(table.zinColumnCount * table.gainRowCount));
        passEach(table.cells);
    }

    /// What has a table of fields.
    template <typename Record>
    void pass(Record& record) {
        fieldsOf(record, [this](auto& value, const auto&) { this->pass(value); });
    }

private:
    static void require(bool good) {
        if (!good) throw platform::Failure{kInvalidData};
    }

    std::uint32_t peek() {
        if (!peeked_) peeked_ = (*nextWord_)();
        return *peeked_;
    }
    template <typename Number>
    void passWord(Number& value) {
        if (sent_) return sent_->push_back(std::bit_cast<std::uint32_t>(value));
        value = std::bit_cast<Number>(peek());
        peeked_.reset();
    }
    std::size_t passCount(std::size_t size, std::size_t most) {
        auto count = static_cast<std::int32_t>(size);
        pass(count);
        require(count >= 0 && std::cmp_less_equal(count, most));
        return static_cast<std::size_t>(count);
    }
    void passAll(auto&... values) { (pass(values), ...); }
    void passEach(auto& entries) {
        for (auto& entry : entries)
            pass(entry);
    }

    std::vector<std::uint32_t>* sent_ = nullptr; // null on the way back
    const std::function<std::uint32_t()>* nextWord_ = nullptr;
    std::optional<std::uint32_t> peeked_;
};

} // namespace

template <typename Block>
Block readBlock(Element element) {
    Block block{};
    fieldsOf(block, [element](auto& value, const auto& item) { value = item(element); });
    return block;
}

template <typename Block>
std::vector<std::uint32_t> wordsOf(Block block) {
    std::vector<std::uint32_t> words;
    Transfer(words).pass(block);
    return words;
}

template <typename Block>
Block blockFrom(const std::function<std::uint32_t()>& nextWord) {
    Block block{};
    Transfer(nextWord).pass(block);
    return block;
}

#define BLOCK(Block)                                                                                                   \
    template Block readBlock<Block>(Element);                                                                          \
    template std::vector<std::uint32_t> wordsOf<Block>(Block);                                                         \
    template Block blockFrom<Block>(const std::function<std::uint32_t()>&);
BLOCK(haBdDefInfo_t)
BLOCK(haIcDepInfo_t)
BLOCK(haCtrlSWInfo_t)
BLOCK(haCalInfo_t)

} // namespace modules::k7161
