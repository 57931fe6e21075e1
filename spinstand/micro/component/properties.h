// The property lists of interfaces/micro_properties.h as the service interface hands them out, and the values of
// properties as its clients give and get them.
#pragma once

#include "interfaces/micro_properties.h"
#include "interfaces/micro_service.h"

#include <cstdint>
#include <iterator>

namespace spinstand::micro {

using namespace interfaces::micro;

/// The units may be left out.
void GetList(PropertyList list, interfaces::Ids* ids, interfaces::Names* names, interfaces::Names* units);
/// A property without choices, and an unknown one, have one: 0 without a name.
void GetEnumList(PropertyList list, std::int16_t id, interfaces::Ids* values, interfaces::Names* names);

/// Whether the id is a place in this list or array.
bool isIn(const auto& list, std::int32_t id) { return 0 <= id && id < std::ssize(list); }

/// The value as a number that the type can hold; E_FAIL when there is none.
double numberOf(const interfaces::Variant& value, ValueType type);
/// A whole number of 16 bits is the low half of what is given.
interfaces::Variant variantOf(double number, ValueType type);

} // namespace spinstand::micro
