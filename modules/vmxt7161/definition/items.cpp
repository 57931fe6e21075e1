#include "modules/vmxt7161/definition/items.h"

#include "modules/common/definition_file.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace modules::k7161::items {

using platform::xml::Error;

namespace {

using Parameters = std::vector<std::int32_t>;

constexpr Keyword kSwitch[] = {{"Off", 0}, {"On", 1}};
enum Direction { kBoth, kWrite, kRead };
constexpr Keyword kDirections[] = {{"Both", kBoth}, {"Write", kWrite}, {"Read", kRead}};
constexpr Keyword kChannelSymbols[] = {{"ActiveChannel", -1}, {"DummyChannel", -2}};
constexpr const char* kPhases[] = {"SerLinePatPre", "SerLinePatClk0", "SerLinePatClk1", "SerLinePatPost",
                                   "SerLinePatIdle"};

/// A control bit of the serial protocol.
struct BitItem {
    std::int32_t enable, state, direction;
};

BitItem readBitItem(Element element) {
    const std::int32_t enable = keyword("", "Enable", kSwitch)(element);
    return {enable, enable ? keyword("", "BitStat", kLevels)(element) : 0,
            keyword("", "ConfigType", kDirections)(element)};
}

/// Each item sets or clears the bits of its direction, so the last one holds.
Item<std::int32_t> controlBits(const char* name, std::int32_t BitItem::*value) {
    return [=](Element protocol) {
        std::int32_t bits = 0;
        for (Element element : at(protocol, "SerCtrlBits").descendants(name)) {
            const BitItem item = readBitItem(element);
            const std::int32_t mask = item.direction == kBoth ? kWrite | kRead : item.direction;
            bits = item.*value ? bits | mask : bits & ~mask;
        }
        return bits;
    };
}

// The parameters of the commands of a control sequence

Item<Parameters> integers(std::vector<const char*> attributes) {
    return [=](Element command) {
        Parameters values;
        for (const char* attribute : attributes)
            values.push_back(numberOf(command, attribute));
        return values;
    };
}

Item<Parameters> oneKeyword(const char* attribute, Keywords keywords) {
    return [=](Element command) { return Parameters{keyword("", attribute, keywords)(command)}; };
}

Parameters headChannel(Element command) {
    if (command.child("HeadChanSymbol")) return {keyword("HeadChanSymbol", "Symbol", kChannelSymbols, 0)(command)};
    const Element channel = command.child("HeadChanNo");
    if (!channel) return {};
    return {static_cast<std::int32_t>(std::strtoll(textOf(channel, "Number").c_str(), nullptr, 10))};
}

Parameters initialRegister(Element command) {
    return {numberOf(command, "RegNo"), command.attribute("RegVal") ? numberOf(command, "RegVal") : -1};
}

Parameters controlLine(Element command) {
    return {numberOf(command, "Number"), keyword("", "Stat", kLevels, 0)(command)};
}

Parameters stimulusMode(Element command) {
    return {command.attribute("Mode") ? keyword("", "Mode", kStimulusModeNames, kUnknownMode)(command) : kNoMode};
}

Parameters phases(Element command) {
    const auto patterns = linePatterns("")(command);
    return {patterns.begin(), patterns.end()};
}

Parameters bitItem(Element command) {
    const BitItem item = readBitItem(command);
    return {item.enable, item.state, item.direction};
}

struct CommandRow {
    std::string_view keyword;
    std::int32_t code;
    Item<Parameters> parameters;
};

comType_t readCommand(Element element) {
    // clang-format off
    static const CommandRow rows[] = {
        {"SeqCmdSenseStimulus",          1, integers({})},
        {"SeqCmdSenseDAC",               2, integers({"DacVal"})},
        {"SeqCmdWriteCurrent",           3, integers({})},
        {"SeqCmdWriteDAC",               4, integers({"DacVal"})},
        {"SeqCmdHeadSelect",             5, headChannel},
        {"SeqCmdInitReg",                6, initialRegister},
        {"SeqCmdWriteData",              7, integers({"Addr", "Data"})},
        {"SeqCmdWriteReg",               8, integers({"RegNo", "RegMsb", "RegLsb", "RegVal"})},
        {"SeqCmdCtrlLine",              14, controlLine},
        {"SeqCmdWaitTime",              15, integers({"Time_uSec"})},
        {"SeqCmdStimulusMode",          16, stimulusMode},
        {"SeqCmdSaveReg",               17, integers({"RegNo"})},
        {"SeqCmdRestoreReg",            18, integers({"RegNo"})},
        {"SeqCmdSerClk",                30, oneKeyword("Speed", kClockSpeeds)},
        {"SeqCmdSerLinePat",            31, phases},
        {"SeqCmdSerStartBit",           32, bitItem},
        {"SeqCmdSerTranBit",            33, bitItem},
        {"SeqCmdSerStopBit",            34, bitItem},
        {"SeqCmdSerAddrLen",            35, integers({"BitLength"})},
        {"SeqCmdSerAddrOrder",          36, oneKeyword("BitOrder", kBitOrders)},
        {"SeqCmdSerDataLen",            37, integers({"BitLength"})},
        {"SeqCmdSerDataOrder",          38, oneKeyword("BitOrder", kBitOrders)},
        {"SeqCmdSerWriteReadBitMask",   39, integers({"BitMask"})},
        {"SeqCmdSerWriteReadBit_Write", 40, integers({"WritePat"})},
        {"SeqCmdSerWriteReadBit_Read",  41, integers({"ReadPat"})},
        {"SeqCmdSerCSBitMask",          42, integers({"BitMask"})},
        {"SeqCmdSerCSPat",              43, integers({"Pat"})},
        {"SeqCmdSerResetBit",           44, bitItem},
        {"SeqCmdSerRestore",            50, integers({})},
    };
    // clang-format on
    const auto row = std::ranges::find(rows, element.name(), &CommandRow::keyword);
    if (row == std::end(rows)) throw Error("no such command: " + std::string(element.name()));
    comType_t command{row->code, {}};
    std::ranges::copy(row->parameters(element), command.param.begin());
    return command;
}

} // namespace

Element at(Element element, std::string_view path) {
    while (!path.empty()) {
        const std::string_view child = path.substr(0, path.find('/'));
        element = need(element, child);
        path.remove_prefix(std::min(child.size() + 1, path.size()));
    }
    return element;
}

std::vector<Element> firstChildren(Element parent, std::string_view name, std::size_t most) {
    std::vector<Element> children = parent.children(name);
    children.resize(std::min(children.size(), most));
    return children;
}

Item<std::int32_t> integer(const char* path, const char* attribute) {
    return [=](Element element) { return numberOf(at(element, path), attribute); };
}

Item<float> real(const char* path, const char* attribute) {
    return [=](Element element) { return realOf(at(element, path), attribute); };
}

Item<std::string> name(const char* path, const char* attribute) {
    return [=](Element element) { return textOf(at(element, path), attribute).substr(0, kLongestName); };
}

Item<std::int32_t> keyword(const char* path, const char* attribute, Keywords keywords,
                           std::optional<std::int32_t> otherwise) {
    return [=](Element element) {
        const std::string text = textOf(at(element, path), attribute);
        const auto found = std::ranges::find(keywords, text, &Keyword::text);
        if (found != keywords.end()) return found->code;
        if (!otherwise) throw Error(std::string(attribute) + " can't be " + text);
        return *otherwise;
    };
}

CtrlLineNames ctrlLineNames(Element block) {
    CtrlLineNames names;
    for (Element line : at(block, "CtrlLineInfoList").children("CtrlLineInfo")) {
        const std::int32_t number = numberOf(line, "Number");
        if (number < 0 || number >= std::ssize(names)) throw Error("no control line " + std::to_string(number));
        names[number] = name("", "Name")(line);
    }
    return names;
}

Item<RoleMap> roleMap(const char* role) {
    return [=](Element block) {
        RoleMap map;
        for (Element entry : at(at(block, role), "RegMap").children()) {
            const bool isRegister = entry.name() == "Register";
            if (map.size() == RoleMap::kMost || (!isRegister && entry.name() != "CtrlLine")) continue;
            map.push_back({isRegister ? regMap_t::kRegister : regMap_t::kControlLine, numberOf(entry, "Number"),
                           isRegister ? numberOf(entry, "Mask") : 1, numberOf(entry, "ShiftNum")});
        }
        return map;
    };
}

Item<ModeList> modeList(const char* path, const char* entry, Keywords modes) {
    return [=](Element block) {
        ModeList list;
        list.fill(kNoMode);
        std::ranges::transform(firstChildren(at(block, path), entry, list.size()), list.begin(),
                               keyword("", "Mode", modes, kUnknownMode));
        return list;
    };
}

Item<std::array<std::int32_t, 5>> linePatterns(const char* path) {
    return [=](Element element) {
        const Element parent = at(element, path);
        std::array<std::int32_t, 5> patterns{};
        std::ranges::transform(kPhases, patterns.begin(), [&](const char* phase) {
            return keyword(phase, "ClkStat", kLevels)(parent) + 2 * keyword(phase, "DenStat", kLevels)(parent);
        });
        return patterns;
    };
}

Item<std::int32_t> enabledBits(const char* name) { return controlBits(name, &BitItem::enable); }
Item<std::int32_t> highBits(const char* name) { return controlBits(name, &BitItem::state); }

Item<CommandSequence> commandSequence(const char* path) {
    return [=](Element element) {
        CommandSequence sequence;
        for (Element command : firstChildren(at(element, path), {}, CommandSequence::kMost))
            sequence.push_back(readCommand(command));
        return sequence;
    };
}

CalSegments calSegments(Element line) {
    const Element list = at(line, "CalLineList");
    CalSegments segments;
    for (Element crossing : firstChildren(list, "CalCrossPos", CalSegments::kMost - 1))
        segments.calCrossPos.push_back(numberOf(crossing, "DACVal"));
    for (Element segment : firstChildren(list, "CalLineElem", CalSegments::kMost)) {
        segments.calGain.push_back(realOf(segment, "CalGain"));
        segments.calOffs.push_back(realOf(segment, "CalOffs"));
    }
    if (segments.calGain.empty()) return {};
    if (segments.calGain.size() != segments.calCrossPos.size() + 1)
        throw Error(std::string(line.name()) + " needs one segment more than it has crossings");
    return segments;
}

GainTable gainTable(Element block) {
    constexpr char kColumn[] = "CalZinGainElemZinColumn";
    const std::vector<Element> rows = at(block, "CalZinGainList").children("CalZinGainElemGainRow");
    const auto columns = rows.empty() ? 0 : std::ssize(rows.front().children(kColumn));
    if (!GainTable::fits(std::ssize(rows), columns)) throw Error("the gain table has 1 to 8 rows and 1 to 4 columns");

    GainTable table{static_cast<std::int32_t>(columns), static_cast<std::int32_t>(rows.size()), {}};
    for (Element row : rows) {
        const std::vector<Element> cells = row.children(kColumn);
        if (std::ssize(cells) != columns) throw Error("the rows of the gain table differ in length");
        for (Element cell : cells)
            table.cells.push_back({realOf(cell, "Zin"), realOf(cell, "VoltageGain"), realOf(cell, "Gain")});
    }
    return table;
}

} // namespace modules::k7161::items
