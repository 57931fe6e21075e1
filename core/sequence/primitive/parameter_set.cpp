#include "core/sequence/primitive/parameter_set.h"

#include <ostream>
#include <utility>

namespace core {

ParameterSet::ParameterSet(CTestEnvironment* environment) : registers_(environment, TestParameterType::registers) {
    for (int type = 0; type < kNumberParameterTypes; ++type)
        numbers_.emplace_back(environment, TestParameterType{type});
}

std::size_t ParameterSet::indexOf(TestParameterType type) {
    const auto index = static_cast<std::size_t>(type);
    return index < kNumberParameterTypes ? index : 0;
}

const CTestParameterBase& ParameterSet::any(TestParameterType type) const {
    if (type == TestParameterType::registers) return registers_;
    return number(type);
}

CTestParameterBase& ParameterSet::any(TestParameterType type) {
    return const_cast<CTestParameterBase&>(std::as_const(*this).any(type));
}

void ParameterSet::printParameters(std::ostream& out, std::string_view indent) const {
    using enum TestParameterType;
    constexpr std::pair<TestParameterType, const char*> kPrinted[] = {
        {bitRate, "bitRate:"},       {senseCurrent, "sensCurr:"}, {senseVoltage, "sensVolt:"}, {sensePower, "sensPow:"},
        {eraseCurrent, "erasCurr:"}, {writeCurrent, "writCurr:"}, {headPosition, "headPos:"},
    };
    for (auto [type, label] : kPrinted)
        out << indent << label << number(type) << std::endl;
}

} // namespace core
