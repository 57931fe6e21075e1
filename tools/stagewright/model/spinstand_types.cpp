#include "tools/stagewright/model/spinstand_types.h"

#include "interfaces/micro_properties.h"
#include "tools/stagewright/model/fileio.h"
#include "tools/stagewright/model/settings.h"

#include <span>
#include <utility>

namespace stagewright {

namespace {

using namespace setting;

/// A setting, and the key of each of its values.
struct Preset {
    Setting setting;
    std::vector<std::string> keys;
};

/// In the order of the spindle driver's properties.
constexpr const char* kDriverKeys[] = {"DriverRot", "DriverType"};
constexpr std::size_t kPresetStageProperties = 11; // all but nBacklash

void addProperties(std::vector<Preset>& presets, micro::PropertyList list, Setting (*settingOf)(std::int16_t)) {
    for (std::int16_t id = 0; const micro::Property& property : list) {
        Setting setting = settingOf(id++);
        setting.zeros = {std::int32_t{}};
        if (property.type == micro::ValueType::kInt16) setting.zeros = {std::int16_t{}};
        if (property.type == micro::ValueType::kDouble) setting.zeros = {0.0};
        presets.push_back({setting, {property.name}});
    }
}

/// In the order in which they are sent.
std::vector<Preset> presets() {
    std::vector<Preset> all = {{hardwareRevision(), {"HardwareRevision"}},
                               {spinstandType(), {"SpinstandType"}},
                               {headFaceText(), {"HeadFace"}},
                               {diskSize(), {"DiskSizeMin", "DiskSizeMax"}}};
    addProperties(all, std::span(micro::kStageProperties).first(kPresetStageProperties), stageProperty);
    all.push_back({spindleSpeedRange(), {"SpeedMin", "SpeedMax"}});
    addProperties(all, micro::kSpindleProperties, spindleProperty);
    all.insert(all.end(), {{stopperAngle(STOPPERPOS_OD), {"StopperOuter"}},
                           {stopperAngle(STOPPERPOS_ID), {"StopperInner"}},
                           {stageConfiguration(STAGECONF_STAGE_TO_SPINDLE), {"Stage2Spindle"}},
                           {stageConfiguration(STAGECONF_STAGE_TO_REF), {"Stage2Ref"}},
                           {stageConfiguration(STAGECONF_OFFSET), {"StageOffset"}}});
    return all;
}

SpinstandTypeRecord emptyRecord() {
    SpinstandTypeRecord record = {{"Name", std::string()}, {"Description", std::string()}};
    for (const char* key : kDriverKeys)
        record[key] = std::int16_t{};
    for (const auto& [setting, keys] : presets())
        for (std::size_t i = 0; i < keys.size(); ++i)
            record[keys[i]] = setting.zeros.at(i);
    return record;
}

std::vector<SpinstandTypeRecord> readTypes(fileio::Reader file, const Report& report) {
    const int count = file.readInt();
    if (count < 1) throw FieldError("There must be at least one type.");
    std::vector<SpinstandTypeRecord> types(count, emptyRecord());
    while (!file.endOfFile()) {
        const std::string key = file.readStr();
        for (SpinstandTypeRecord& type : types) {
            if (const auto field = type.find(key); field != type.end()) {
                field->second = file.readLike(field->second);
            } else {
                file.readStr();
                report({"Unknown Parameter : " + key});
            }
        }
    }
    return types;
}

} // namespace

std::vector<SpinstandTypeRecord> readSpinstandTypeFile(const std::filesystem::path& file, const Report& report) {
    std::vector<SpinstandTypeRecord> types;
    attempt(
        [&](const Message& why) {
            report({"The spinstand types can't be read.\n" + why.text, why.title});
        },
        [&] { types = readTypes(fileio::Reader(file), report); });
    return types;
}

std::string getSpinstandTypeName(const std::vector<SpinstandTypeRecord>& types, int index) {
    return index >= 0 && std::cmp_less(index, types.size()) ? std::get<std::string>(types[index].at("Name")) : "";
}

void applySpinstandType(const Device& device, const SpinstandTypeRecord& type, const Report& report) {
    for (const auto& [setting, keys] : presets()) {
        Values values;
        for (const std::string& key : keys)
            values.push_back(type.at(key));
        setting.set(device, values);
    }
    for (std::int16_t id = 0; const char* key : kDriverKeys)
        if (device.ask(&Svc::GetSpindleDriverProperty, id++) != type.at(key))
            return report({"Warning : Invalid Spindle Driver."});
}

} // namespace stagewright
