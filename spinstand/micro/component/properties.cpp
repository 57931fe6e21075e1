#include "spinstand/micro/component/properties.h"

#include "spinstand/micro/component/results.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string_view>

namespace spinstand::micro {

namespace {

struct AsNumber {
    double operator()(std::monostate) const { return 0; }
    double operator()(bool truth) const { return truth ? -1 : 0; }
    double operator()(auto number) const { return number; }
    double operator()(const std::string& text) const {
        std::string_view digits = text;
        digits = digits.substr(0, digits.find_last_not_of(' ') + 1);
        digits.remove_prefix(std::min(digits.find_first_not_of(" +"), digits.size()));
        double number = 0;
        const auto [end, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
        if (failure != std::errc() || end != digits.data() + digits.size() || !std::isfinite(number))
            throw Failure{E_FAIL};
        return number;
    }
};

template <typename Whole>
double roundedTo(double number) {
    const double whole = std::nearbyint(number);
    if (!(std::numeric_limits<Whole>::min() <= whole && whole <= std::numeric_limits<Whole>::max()))
        throw Failure{E_FAIL};
    return whole;
}

} // namespace

void GetList(PropertyList list, Ids* ids, Names* names, Names* units) {
    Names allUnits;
    *ids = {};
    *names = {};
    for (const Property& property : list) {
        ids->push_back(static_cast<std::int16_t>(ids->size()));
        names->push_back(property.name);
        allUnits.push_back(property.unit);
    }
    if (units) *units = allUnits;
}

void GetEnumList(PropertyList list, std::int16_t id, Ids* values, Names* names) {
    static constexpr Choice kNoChoice[] = {{0, ""}};
    *values = {};
    *names = {};
    for (const Choice& choice : isIn(list, id) && !list[id].choices.empty() ? list[id].choices : kNoChoice) {
        values->push_back(choice.value);
        names->push_back(choice.name);
    }
}

double numberOf(const Variant& value, ValueType type) {
    const double number = std::visit(AsNumber{}, value);
    if (type == ValueType::kInt16) return roundedTo<std::int16_t>(number);
    return type == ValueType::kInt32 ? roundedTo<std::int32_t>(number) : number;
}

Variant variantOf(double number, ValueType type) {
    if (type == ValueType::kInt16) return static_cast<std::int16_t>(wholeNumber(number));
    if (type == ValueType::kInt32) return wholeNumber(number);
    return type == ValueType::kBool ? Variant(number != 0) : Variant(number);
}

} // namespace spinstand::micro
