#include "tools/stagewright/model/config_file.h"

#include "tools/stagewright/model/fileio.h"
#include "tools/stagewright/model/settings.h"

#include <algorithm>
#include <cassert>
#include <ctime>
#include <iterator>
#include <span>
#include <string>
#include <utility>

namespace stagewright {

namespace {

using fileio::textOf;
using namespace setting;

struct Export {
    const Device& device;
    fileio::Writer file;

    void line(const std::string& label, std::span<const Variant> values) {
        if (!label.empty()) file.write(label);
        for (const Variant& value : values)
            file.write(value);
        file.writeCrLf();
    }
    void line(const std::string& label, const std::vector<Setting>& settings) {
        Values all;
        for (const Setting& setting : settings)
            std::ranges::copy(setting.get(device), std::back_inserter(all));
        line(label, all);
    }
    void count(std::size_t number) { line("Nop", Values{static_cast<std::int32_t>(number)}); }
    void heading(const std::string& rule, std::string_view text) {
        file.printComment(rule);
        file.printComment(text);
        file.printComment(rule);
    }
};

struct Import {
    const Device& device;
    fileio::Reader file;
    const Report& report;
    std::string_view key = {}; // of the block that is being read
    std::vector<std::pair<std::string_view, Action>> refused = {};

    void apply(const Setting& setting, const Values& values) {
        const Action set = [this, setting, values] { setting.set(device, values); };
        if (!attempt(ignore, set)) refused.emplace_back(key, set);
    }
    void take(const std::vector<Setting>& settings) {
        for (const Setting& setting : settings) {
            Values values;
            for (const Variant& zero : setting.zeros)
                values.push_back(file.readLike(zero));
            apply(setting, values);
        }
    }
    /// Labels are for people, and are not checked.
    void skipLabel() { file.readStr(); }
    void readLabelledReals(Values& values, int count) {
        skipLabel();
        for (int i = 0; i < count; ++i)
            values.emplace_back(file.readDbl());
    }
    int readCount() {
        skipLabel();
        const int count = file.readInt();
        if (count < 1) throw FieldError("Nop must be at least 1.");
        return count;
    }
};

struct Block {
    std::string_view key;
    std::function<void(Export&)> write;
    /// None for a block that only informs.
    std::function<void(Import&)> read = {};
};

std::vector<Setting> settingsOf(const Properties& properties) {
    std::vector<Setting> settings;
    for (const Property& property : properties)
        settings.push_back(property.setting);
    return settings;
}

// The blocks. Writer and reader of each stand side by side.

/// One line of values, below the names of its columns.
Block oneLine(std::string_view key, const std::vector<Setting>& settings, const char* columns = nullptr) {
    return {key,
            [=](Export& out) {
                if (columns) out.file.printComment(columns);
                out.line("", settings);
            },
            [=](Import& in) { in.take(settings); }};
}

void writeLoadPosition(Export& out) {
    out.file.printComment("n,Radius,Skew,RPM");
    out.line("Load", {loadPosition(SSLOADCONF_LOAD)});
    out.line("Unload", {loadPosition(SSLOADCONF_UNLOAD)});
}

void readLoadPosition(Import& in) {
    for (const SsLoadConfigType type : {SSLOADCONF_LOAD, SSLOADCONF_UNLOAD}) {
        in.skipLabel();
        in.take({loadPosition(type)});
    }
}

std::vector<Setting> stopperAngles() { return {stopperAngle(STOPPERPOS_OD), stopperAngle(STOPPERPOS_ID)}; }

void writeStopperPosition(Export& out) {
    out.file.printComment("Outer,Inner");
    out.line("", stopperAngles());
    out.file.printComment(",Radius,Skew");
    for (const auto& [name, stopper] : {std::pair("Outer,", STOPPERPOS_OD), std::pair("Inner,", STOPPERPOS_ID)}) {
        const auto [radius, skew] = out.device.askAll(&Svc::Stopper2RadiusSkew, stopper);
        out.file.printComment(name + textOf(radius) + ',' + textOf(skew));
    }
}

void readStopperPosition(Import& in) { in.take(stopperAngles()); }

void writeStageConfigurationComment(Export& out) {
    std::string values;
    for (const Setting& distance : stageDistances())
        values += ',' + textOf(std::get<double>(distance.get(out.device).at(0)));
    out.file.printComment(",Stage2Spindle,Stage2Ref,Offset");
    out.file.printComment(values);
}

/// They end at the next key, also at one that is disabled or misspelt: what stands below that is not to be applied.
void readProperties(Import& in, const Properties& properties) {
    bool isInDamagedLine = false; // which has been reported
    while (!in.file.endOfFile() && in.file.current().find('%') == std::string_view::npos) {
        const auto property = std::ranges::find(properties, in.file.readStr(), &Property::name);
        const bool isKnown = property != properties.end();
        if (isInDamagedLine && !isKnown && !in.file.isAtTypeTag()) continue;
        isInDamagedLine = !attempt(in.report, [&] {
            if (isKnown) return in.apply(property->setting, {in.file.readVariant()});
            if (in.file.isAtTypeTag()) in.file.readStr();
            throw FieldError("Property Name does not match");
        });
    }
}

/// A line for each property: name, type tag and value.
Block propertyLines(std::string_view key, Properties (*list)(const Device&)) {
    return {key,
            [list](Export& out) {
                for (const Property& property : list(out.device)) {
                    out.file.write(property.name);
                    out.file.writeVariant(property.setting.get(out.device).at(0));
                    out.file.writeCrLf();
                }
            },
            [list](Import& in) { readProperties(in, list(in.device)); }};
}

void writePiezoCalCoef(Export& out) {
    const Values values = piezoCalibration().get(out.device);
    const auto coefficients = std::span(values).subspan(kCalibrationRangeValues);
    out.line("Volt", std::span(values).subspan(0, 2));
    out.line("Position", std::span(values).subspan(2, 2));
    out.count(coefficients.size());
    out.line("Coef", coefficients);
}

void readPiezoCalCoef(Import& in) {
    Values values;
    in.readLabelledReals(values, 2);
    in.readLabelledReals(values, 2);
    in.readLabelledReals(values, in.readCount());
    in.apply(piezoCalibration(), values);
}

void writePiezoAdjust(Export& out) {
    const std::vector<Setting> dacs = settingsOf(piezoAdjust(out.device));
    out.count(dacs.size());
    out.line("DAC", dacs);
}

void readPiezoAdjust(Import& in) {
    in.skipLabel();
    in.file.readInt(); // the device's list tells how many there are
    in.skipLabel();
    in.take(settingsOf(piezoAdjust(in.device)));
}

void writePiezoControlData(Export& out) {
    const Values values = piezoControl().get(out.device);
    const std::size_t rows = values.size() / kControlValuesInRow;
    out.count(rows);
    out.file.printComment("n,Lth,Ta,Ks,Lstep,Tstep");
    for (std::size_t row = 0; row < rows; ++row)
        out.line(std::to_string(row), std::span(values).subspan(row * kControlValuesInRow, kControlValuesInRow));
}

void readPiezoControlData(Import& in) {
    Values values;
    for (int rows = in.readCount(); rows > 0; --rows)
        in.readLabelledReals(values, kControlValuesInRow);
    in.apply(piezoControl(), values);
}

void writePiezoCalData(Export& out) {
    const auto [voltages, positions] = out.device.askAll(&Svc::GetPiezoCalibrationData);
    out.count(voltages.size());
    out.line("Volt", Values(voltages.begin(), voltages.end()));
    out.line("Position", Values(positions.begin(), positions.end()));
}

void writeBacklashCompensationData(Export& out) { out.line("", settingsOf(backlashCounts(out.device))); }
void readBacklashCompensationData(Import& in) { in.take(settingsOf(backlashCounts(in.device))); }

constexpr std::string_view kFreeTextKey = "%PiezoSerial";

const Block* blockOf(std::string_view key) {
    static const Block kBlocks[] = {
        oneLine("%SpindleSpeed", {spindleSpeed()}),
        oneLine("%HomeState", {homeStateText()}),
        oneLine("%LoadMethod", {loadMethod()}),
        {"%LoadPosition", writeLoadPosition, readLoadPosition},
        oneLine("%DataArea", {dataArea()}, "InnerRadius,MaxTrack,Pitch"),
        oneLine("%DiskSizeRestriction", {diskSizeRestrictionText()}),
        {"%StopperPosition", writeStopperPosition, readStopperPosition},
        oneLine("%StageConfiguration", stageDistances(), "Stage2Spindle,Stage2Ref,Offset"),
        {"# %StageConfiguration", writeStageConfigurationComment},
        oneLine("%SettingUnknown", {settingUnknown()}),
        oneLine("%SpinstandType", {spinstandType()}),
        oneLine("%HeadFace", {headFaceText()}),
        oneLine("%DiskSize", {diskSize()}),
        oneLine("%SpindleSpeedRange", {spindleSpeedRange()}),
        propertyLines("%SpindleProperty", spindleProperties),
        propertyLines("%StageProperty", stageProperties),
        oneLine(kFreeTextKey, {piezoSerial()}),
        {"%PiezoCalCoef", writePiezoCalCoef, readPiezoCalCoef},
        {"%PiezoAdjust", writePiezoAdjust, readPiezoAdjust},
        {"%PiezoControlData", writePiezoControlData, readPiezoControlData},
        {"%PiezoCalData", writePiezoCalData},
        {"%BacklashCompensationData", writeBacklashCompensationData, readBacklashCompensationData},
    };
    key.remove_prefix(std::min(key.find_first_not_of(' '), key.size()));
    const auto found = std::ranges::find(kBlocks, key.substr(0, key.find_last_not_of(' ') + 1), &Block::key);
    return found == std::end(kBlocks) ? nullptr : found;
}

std::string dateAndTime() {
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    char text[64];
    return {text, std::strftime(text, sizeof text, "%x %X", localtime_r(&now, &local))};
}

void writeFileHeader(Export& out) {
    const std::string rule(33, '#');
    out.file.printComment(rule);
    out.file.printComment(dateAndTime());
    out.file.printComment("Hardware : " + out.device.ask(&Svc::GetHardwareRevision));
    out.file.printComment("Driver   : " + out.device.ask(&Svc::GetDriverRevision));
    out.file.printComment("Firmware : " + out.device.ask(&Svc::GetFirmwareRevision));
    out.file.printComment("Serial   : " + out.device.ask(&Svc::GetSerialNumber));
    out.file.printComment(rule);
    out.file.writeCrLf();
}

void writeSection(Export& out, const Section& section) {
    writeFileHeader(out);
    out.heading(std::string(32, '='), section.title);
    for (const std::string_view key : section.keys) {
        out.heading(std::string(32, '-'), key);
        out.file.print2Str(key);
        const Block* block = blockOf(key);
        assert(block);
        block->write(out);
        out.file.flush();
    }
}

void readSection(Import& in, const Section& section) {
    while (!in.file.endOfFile()) {
        const Block* block = blockOf(in.file.readStr());
        if (!block || !block->read || in.file.endOfFile()) continue;
        if (std::ranges::find(section.keys, block->key) != section.keys.end()) {
            in.key = block->key;
            std::erase_if(in.refused, [&](const auto& refusal) { return refusal.first == in.key; }); // the later wins
            attempt(in.report, [&] { block->read(in); });
        } else if (block->key == kFreeTextKey) {
            in.file.readStr(); // it could look like a key
        }
    }
}

/// A later block may have made room for what was refused: the restriction to the disk stands behind the load position.
void retryRefused(const Import& in) {
    std::string reasons;
    for (const auto& refusal : in.refused)
        attempt([&](const Message& why) { reasons += '\n' + std::string(refusal.first) + " - " + why.text; },
                refusal.second);
    if (!reasons.empty()) in.report({"The spinstand did not take these settings:" + reasons});
}

} // namespace

void exportConfigFile(const Device& device, const Section& section, const std::filesystem::path& file,
                      const Report& report) {
    attempt(report, [&] {
        Export out = {device, fileio::Writer(file)};
        attempt([&](const Message& why) { report({"The export is incomplete.\n" + why.text}); },
                [&] { writeSection(out, section); });
    });
}

void importConfigFile(const Device& device, const Section& section, const std::filesystem::path& file,
                      const Report& report) {
    attempt(report, [&] {
        Import in = {device, fileio::Reader(file), report};
        readSection(in, section);
        retryRefused(in);
    });
}

} // namespace stagewright
