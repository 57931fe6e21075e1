#include "core/sequence/primitive/parameter.h"

#include "core/sequence/base/environment.h"
#include "core/sequence/base/errors.h"

#include <algorithm>
#include <ostream>
#include <type_traits>

namespace core {
namespace {

using core::within;
bool within(const CBertRegElem& value, const CBertRegElem& min, const CBertRegElem& max) {
    return !(value < min || value > max);
}

template <typename T>
const CTestParameterInfo<T>& limitsOf(CTestEnvironment& environment, TestParameterType type) {
    if constexpr (std::is_same_v<T, double>)
        return environment.getTestParameterInfo(type);
    else
        return environment.getRegisterInfo();
}

constexpr std::int32_t CBertRegParam::*kFields[] = {&CBertRegParam::address, &CBertRegParam::highBit,
                                                    &CBertRegParam::lowBit, &CBertRegParam::value};

// Point `index` of a sweep over `count` points; the last is the end itself, free of rounding.
double sweepPoint(double start, double end, int index, int count, int /*registers*/) {
    return index == count - 1 ? end : start + index * ((end - start) / (count - 1));
}

CBertRegElem sweepPoint(const CBertRegElem& start, const CBertRegElem& end, int index, int count, int registers) {
    const auto size = static_cast<std::size_t>(std::max(registers, 0));
    CBertRegElem point = end;
    point.resize(index == count - 1 ? std::max(size, end.size()) : size);
    if (index == count - 1) return point;
    for (std::size_t k = 0; k < size; ++k)
        for (auto field : kFields) {
            const std::int64_t first = start.entry(k).*field;
            const std::int64_t step = (end.entry(k).*field - first) / (count - 1);
            point[k].*field = static_cast<std::int32_t>(first + index * step);
        }
    return point;
}

void addBase(double& value, double base, int /*registers*/) { value += base; }

void addBase(CBertRegElem& element, const CBertRegElem& base, int registers) {
    if (static_cast<std::size_t>(registers) != base.size() || element.size() < base.size()) element.resize(base.size());
    for (std::size_t k = 0; k < base.size(); ++k) {
        const CBertRegParam offset = element[k];
        for (auto field : kFields)
            element[k].*field = static_cast<std::int32_t>(std::int64_t{offset.*field} + base[k].*field);
        // "No register" is not a number to add.
        if (offset.address < 0)
            element[k].address = base[k].address;
        else if (base[k].address < 0)
            element[k].address = offset.address;
    }
}

} // namespace

template <typename T>
void CTestParameterInfo<T>::setMinMax(const T& min, const T& max) {
    kTestSource.require(!(min > max));
    min_ = min;
    max_ = max;
}

template <typename T>
void CTestParameterInfo<T>::qryMinMax(T& min, T& max) const {
    min = min_;
    max = max_;
}

template <typename T>
void CTestParameterInfo<T>::chkMinMax(const T& value) const {
    kTestSource.require(min_ == max_ || within(value, min_, max_));
}

template <typename T>
CTestParameter<T>::CTestParameter(CTestEnvironment* environment, TestParameterType type)
    : CTestParameterBase(environment, type), limits_(limitsOf<T>(*environment, type)) {}

template <typename T>
void CTestParameter<T>::check(const T& value) const {
    if (qryMode()) limits_.chkMinMax(value);
}

template <typename T>
void CTestParameter<T>::setValue(const T& start, const T& end) {
    check(start);
    check(end);
    start_ = start;
    end_ = end;
    list_.clear();
    reference_.reset();
    environment().updateTestParameter(this);
}

template <typename T>
void CTestParameter<T>::setValue(int count, const T* values) {
    kTestSource.require(count >= 1 && values);
    for (int i = 0; i < count; ++i)
        check(values[i]);
    list_.assign(values, values + count);
    reference_.reset();
    environment().updateTestParameter(this);
}

template <typename T>
void CTestParameter<T>::setValue(CTestParameter* other) {
    kTestSource.require(other && other->qryType() == qryType() && !chainHolds(other, this));
    reference_.reset(other);
    list_.clear();
    environment().updateTestParameter(this);
}

template <typename T>
std::vector<T> CTestParameter<T>::qryValue(int count, const T& base) const {
    kTestSource.require(count >= 1);
    std::vector<T> values;
    if (reference_) {
        values = reference_->qryValue(count, base);
    } else if (!list_.empty()) {
        values = list_;
        values.resize(count, list_.back());
    } else {
        values.reserve(count);
        for (int i = 0; i < count; ++i)
            values.push_back(sweepPoint(start_, end_, i, count, qryElemCoun()));
    }
    if (!qryMode())
        for (T& value : values)
            addBase(value, base, qryElemCoun());
    return values;
}

template class CTestParameterInfo<double>;
template class CTestParameterInfo<CBertRegElem>;
template class CTestParameter<double>;
template class CTestParameter<CBertRegElem>;

TKR7300CORE_API std::ostream& operator<<(std::ostream& out, const CTestParameter<double>& parameter) {
    const CTestParameter<double>* reference = parameter.qryReference();
    out << parameter.qryObjHndl() << " par=" << (reference ? reference->qryObjHndl() : 0);
    if (reference) return out << " {" << *reference << "}";
    out << " start=" << parameter.start_ << " end=" << parameter.end_ << " coun=" << parameter.list_.size()
        << " fix=" << int{parameter.qryMode()} << " val={";
    for (std::size_t i = 0; i < parameter.list_.size(); ++i)
        out << (i > 0 ? ", " : "") << parameter.list_[i];
    return out << "}";
}

} // namespace core
