// Every setting of the spinstand, once: the values that it consists of, and the calls that read and change them.
// Windows, exported files and the type file all go through these.
#pragma once

#include "tools/stagewright/model/device.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace stagewright {

/// Entries of enumerations are 16-bit numbers.
using Values = std::vector<Variant>;

/// What the device takes in one call.
struct Setting {
    /// A zero of each value's type, where the types are known without asking.
    Values zeros;
    std::function<Values(const Device&)> get;
    /// None for what can only be read.
    std::function<void(const Device&, const Values&)> set = {};
};

struct Choice {
    std::int16_t id;
    std::string name;
};
using Choices = std::vector<Choice>;

/// An entry of one of the driver's lists.
struct Property {
    std::string name;
    Setting setting;
    std::string unit = {};
    Choices choices = {};
};
using Properties = std::vector<Property>;

namespace setting {

// What a test program sets, too. Lengths are metres.
Setting spindleSpeed();
Setting homeState();
Setting loadMethod();
Setting loadPosition(SsLoadConfigType type); // radius, skew, rpm
Setting dataArea();                          // inner radius, highest track, pitch
Setting diskSizeRestriction();

// What the settings memory keeps. Lengths of disk and stage are millimetres.
Setting hardwareRevision();
Setting serialNumber();
Setting settingUnknown();
Setting spinstandType();
Setting headFace();
Setting diskSize(); // least and greatest radius
Setting stopperAngle(StopperPositionType stopper);
Setting stageConfiguration(StageConfigType distance);
std::vector<Setting> stageDistances(); // all three
Setting spindleSpeedRange();
Setting spindleProperty(std::int16_t id);
Setting stageProperty(std::int16_t id);
Setting backlashCount(std::int16_t id);
Setting piezoSerial();
Setting piezoLoop();
/// The ranges of voltage and position, then the coefficients.
Setting piezoCalibration();
inline constexpr std::size_t kCalibrationRangeValues = 4;
/// Row after row of Lth, Ta, Ks, Lstep and Tstep.
Setting piezoControl();
inline constexpr std::size_t kControlValuesInRow = 5;

/// The speed for service work, which may leave the configured range a little.
Setting serviceSpeed();

Properties spindleProperties(const Device& device);
Properties spindleDriverProperties(const Device& device);
Properties stageProperties(const Device& device);
Properties piezoAdjust(const Device& device);
Properties backlashCounts(const Device& device);
Choices loadMethods(const Device& device);
Choices spinstandTypes(const Device& device);

// As files spell them.
Setting homeStateText();
Setting headFaceText();
Setting diskSizeRestrictionText();

/// The outputs of a method as values: records and arrays give their members.
template <typename Output>
void append(Values& values, const Output& output) {
    if constexpr (std::is_enum_v<Output>)
        values.emplace_back(static_cast<std::int16_t>(output));
    else if constexpr (std::is_same_v<Output, SsRadiusSkew>)
        values.insert(values.end(), {output.Radius, output.Skew});
    else if constexpr (std::is_same_v<Output, SsDataArea>)
        values.insert(values.end(), {output.InnerRadius, output.MaxTrack, output.Pitch});
    else if constexpr (std::is_same_v<Output, Reals>)
        values.insert(values.end(), output.begin(), output.end());
    else
        values.emplace_back(output);
}

template <typename... Outputs>
Values valuesOf(const std::tuple<Outputs...>& outputs) {
    Values values;
    std::apply([&](const Outputs&... output) { (append(values, output), ...); }, outputs);
    return values;
}

/// What a method answers, to be shown only: `answerOf(&ISpinstand::GetDiskSize)`.
template <typename Get, typename... Ids>
Setting answerOf(Get get, Ids... ids) {
    using Outputs = decltype(std::declval<Device>().askAll(get, ids...));
    return {valuesOf(Outputs{}), [=](const Device& device) { return valuesOf(device.askAll(get, ids...)); }};
}

} // namespace setting

} // namespace stagewright
