#include "tools/stagewright/model/settings.h"

#include <algorithm>
#include <array>

namespace stagewright::setting {

namespace {

template <typename Input>
Input as(const Values& values, std::size_t index) {
    const Variant& value = values.at(index);
    if constexpr (std::is_same_v<Input, Variant>)
        return value;
    else if constexpr (std::is_enum_v<Input>)
        return static_cast<Input>(std::get<std::int16_t>(value));
    else
        return std::get<Input>(value);
}

Setting with(Setting setting, decltype(Setting::set) set) {
    setting.set = std::move(set);
    return setting;
}

/// For a setter that takes what its getter gives.
template <typename Get, typename Set, typename... Ids>
Setting between(Get get, Set set, Ids... ids) {
    using Inputs = decltype(std::declval<Device>().askAll(get, ids...));
    return with(answerOf(get, ids...), [=](const Device& device, const Values& values) {
        [&]<std::size_t... i>(std::index_sequence<i...>) {
            device.call(set, ids..., as<std::tuple_element_t<i, Inputs>>(values, i)...);
        }
        (std::make_index_sequence<std::tuple_size_v<Inputs>>());
    });
}

struct Spelling {
    Variant value;
    std::string text;
};

/// The same setting as a text. A text without a value stands for zero, a value without a text is an empty one.
Setting spelled(const Setting& setting, const std::vector<Spelling>& spellings) {
    return {{std::string()},
            [=](const Device& device) -> Values {
                const auto found = std::ranges::find(spellings, setting.get(device).at(0), &Spelling::value);
                return {found == spellings.end() ? "" : found->text};
            },
            [=](const Device& device, const Values& values) {
                const auto found = std::ranges::find(spellings, as<std::string>(values, 0), &Spelling::text);
                setting.set(device, found == spellings.end() ? setting.zeros : Values{found->value});
            }};
}

template <typename Enumeration>
Variant entry(Enumeration value) {
    return static_cast<std::int16_t>(value);
}

Choices choicesOf(const std::tuple<Ids, Names>& list) {
    const auto& [ids, names] = list;
    Choices choices;
    for (std::size_t i = 0; i < ids.size(); ++i)
        choices.push_back({ids[i], names.at(i)});
    return choices;
}

using SettingById = Setting (*)(std::int16_t id);

Properties listed(const Device& device, HRESULT (Svc::*list)(Ids*, Names*), SettingById settingOf) {
    Properties properties;
    for (const auto& [id, name] : choicesOf(device.askAll(list)))
        properties.push_back({name, settingOf(id)});
    return properties;
}

Properties listed(const Device& device, HRESULT (Svc::*list)(Ids*, Names*, Names*),
                  HRESULT (Svc::*enumeration)(std::int16_t, Ids*, Names*), SettingById settingOf) {
    const auto [ids, names, units] = device.askAll(list);
    Properties properties;
    for (std::size_t i = 0; i < ids.size(); ++i)
        properties.push_back(
            {names.at(i), settingOf(ids[i]), units.at(i), choicesOf(device.askAll(enumeration, ids[i]))});
    return properties;
}

Setting spindleDriverProperty(std::int16_t id) { return answerOf(&Svc::GetSpindleDriverProperty, id); }
Setting piezoDac(std::int16_t id) { return between(&Svc::GetPiezoAdjust, &Svc::SetPiezoAdjust, id); }

} // namespace

// clang-format off
Setting spindleSpeed()      { return between(&ISpinstand::GetSpindleRpm,  &ISpinstand::SetSpindleRpm); }
Setting homeState()         { return between(&ISpinstand::GetStateAtHome, &ISpinstand::SetStateAtHome); }
Setting loadMethod()        { return between(&ISpinstand::GetLoadType,    &ISpinstand::SetLoadType); }
Setting hardwareRevision()  { return between(&Svc::GetHardwareRevision,        &Svc::SetHardwareRevision); }
Setting serialNumber()      { return between(&Svc::GetSerialNumber,            &Svc::SetSerialNumber); }
Setting settingUnknown()    { return between(&Svc::GetSettingUnknownFlag,      &Svc::SetSettingUnknownFlag); }
Setting spinstandType()     { return between(&Svc::GetSpinstandType,           &Svc::SetSpinstandType); }
Setting headFace()          { return between(&Svc::GetHeadFace,                &Svc::SetHeadFace); }
Setting diskSize()          { return between(&Svc::GetDiskSizeConfig,          &Svc::SetDiskSizeConfig); }
Setting spindleSpeedRange() { return between(&Svc::GetSpindleSpeedRangeConfig, &Svc::SetSpindleSpeedRangeConfig); }
Setting piezoSerial()       { return between(&Svc::GetPiezoSerialNumber,       &Svc::SetPiezoSerialNumber); }
Setting piezoLoop()         { return between(&Svc::get_PiezoLoop,              &Svc::put_PiezoLoop); }
Setting serviceSpeed()      { return between(&Svc::GetSpindleSpeed,            &Svc::SetSpindleSpeed); }
// clang-format on

Setting spindleProperty(std::int16_t id) { return between(&Svc::GetSpindleProperty, &Svc::SetSpindleProperty, id); }
Setting stageProperty(std::int16_t id) { return between(&Svc::GetStageProperty, &Svc::SetStageProperty, id); }
Setting backlashCount(std::int16_t id) { return between(&Svc::GetBacklashCompen, &Svc::SetBacklashCompen, id); }

Setting diskSizeRestriction() {
    return between(&IDiskSizeRestriction::GetDiskSizeRestriction, &IDiskSizeRestriction::SetDiskSizeRestriction);
}

Setting stopperAngle(StopperPositionType stopper) {
    return between(&Svc::GetStopperPosition, &Svc::SetStopperPosition, stopper);
}

Setting stageConfiguration(StageConfigType distance) {
    return between(&Svc::GetStageConfiguration, &Svc::SetStageConfiguration, distance);
}

std::vector<Setting> stageDistances() {
    return {stageConfiguration(STAGECONF_STAGE_TO_SPINDLE), stageConfiguration(STAGECONF_STAGE_TO_REF),
            stageConfiguration(STAGECONF_OFFSET)};
}

Setting loadPosition(SsLoadConfigType type) {
    return with(answerOf(&ILoadConfig::GetLoadConfig, type), [type](const Device& device, const Values& values) {
        const SsRadiusSkew position = {as<double>(values, 0), as<double>(values, 1)};
        try {
            device.call(&ILoadConfig::SetLoadConfig, type, &position, as<std::int32_t>(values, 2));
        } catch (const Error& error) {
            if (error.status != kArgumentIgnored) throw; // it has taken the radius, from which the skew follows
        }
    });
}

Setting dataArea() {
    return with(answerOf(&ISpinstand::GetDataArea), [](const Device& device, const Values& values) {
        const SsDataArea area = {as<double>(values, 0), as<std::int32_t>(values, 1), as<double>(values, 2)};
        device.call(&ISpinstand::SetDataArea, &area);
    });
}

Setting piezoCalibration() {
    return with(answerOf(&Svc::GetPiezoCalCoef), [](const Device& device, const Values& values) {
        const auto real = [&](std::size_t index) { return as<double>(values, index); };
        Reals coefficients;
        for (std::size_t i = kCalibrationRangeValues; i < values.size(); ++i)
            coefficients.push_back(real(i));
        device.call(&Svc::SetPiezoCalCoef, real(0), real(1), real(2), real(3), coefficients);
    });
}

Setting piezoControl() {
    return {{},
            [](const Device& device) {
                const auto [lth, ta, ks, lstep, tstep] = device.askAll(&Svc::GetPiezoControlData);
                Values values;
                for (std::size_t row = 0; row < lth.size(); ++row)
                    values.insert(values.end(), {lth[row], ta.at(row), ks.at(row), lstep.at(row), tstep.at(row)});
                return values;
            },
            [](const Device& device, const Values& values) {
                std::array<Reals, kControlValuesInRow> columns;
                for (std::size_t i = 0; i < values.size(); ++i)
                    columns[i % columns.size()].push_back(as<double>(values, i));
                const auto& [lth, ta, ks, lstep, tstep] = columns;
                device.call(&Svc::SetPiezoControlData, lth, ta, ks, lstep, tstep);
            }};
}

Properties spindleProperties(const Device& device) {
    return listed(device, &Svc::GetSpindlePropertyList, &Svc::GetSpindlePropertyEnumList, spindleProperty);
}

Properties spindleDriverProperties(const Device& device) {
    return listed(device, &Svc::GetSpindleDriverPropertyList, &Svc::GetSpindleDriverPropertyEnumList,
                  spindleDriverProperty);
}

Properties stageProperties(const Device& device) {
    return listed(device, &Svc::GetStagePropertyList, &Svc::GetStagePropertyEnumList, stageProperty);
}

Properties piezoAdjust(const Device& device) { return listed(device, &Svc::GetPiezoAdjustList, piezoDac); }
Properties backlashCounts(const Device& device) { return listed(device, &Svc::GetBacklashCompenList, backlashCount); }
Choices loadMethods(const Device& device) { return choicesOf(device.askAll(&ISpinstand::GetLoadTypeList)); }
Choices spinstandTypes(const Device& device) { return choicesOf(device.askAll(&Svc::GetSpinstandTypeList)); }

Setting homeStateText() {
    return spelled(homeState(), {{entry(SSSPINDLE_STOP), "HOMESTATE_STOP"},
                                 {entry(SSSPINDLE_STANDBY), "HOMESTATE_STANDBY"},
                                 {entry(SSSPINDLE_RUN), "HOMESTATE_RUN"}});
}

Setting headFaceText() {
    return spelled(headFace(), {{entry(SSHEADFACE_UPFACE), "SSHEADFACE_UPFACE"},
                                {entry(SSHEADFACE_DOWNFACE), "SSHEADFACE_DOWNFACE"}});
}

Setting diskSizeRestrictionText() { return spelled(diskSizeRestriction(), {{true, "True"}, {false, "False"}}); }

} // namespace stagewright::setting
