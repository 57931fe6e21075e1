// A parameter says which value a quantity takes at each test point: one value, a sweep, a list, or whatever another
// parameter says. Its values are absolute and kept within the limits of its type, or offsets to a base that is given
// when they are asked for.
#pragma once

#include "core/sequence/base/object.h"
#include "core/sequence/primitive/register_element.h"

#include <cstdint>
#include <iosfwd>
#include <vector>

namespace core {

enum class TestParameterType : std::int32_t {
    bitRate = 0,
    eraseCurrent = 1,
    writeCurrent = 2,
    senseCurrent = 3,
    senseVoltage = 4,
    sensePower = 5,
    precompensation0 = 6,
    precompensation1 = 7,
    precompensation2 = 8,
    precompensation3 = 9,
    headPosition = 10,
    registers = 11, // the only one whose values are no numbers
};
inline constexpr int kNumberParameterTypes = 11;

/// The parameter that drives the head in a sense stimulus mode of the system.
constexpr TestParameterType senseParameter(std::int16_t mode) {
    return mode == 1   ? TestParameterType::senseVoltage
           : mode == 2 ? TestParameterType::sensePower
                       : TestParameterType::senseCurrent;
}

/// The limits of a type. Equal ones, as at first, refuse nothing.
template <typename T>
class TKR7300CORE_API CTestParameterInfo {
public:
    void setMinMax(const T& min, const T& max);
    void qryMinMax(T& min, T& max) const;
    void chkMinMax(const T& value) const;

private:
    T min_ = T();
    T max_ = T();
};

class TKR7300CORE_API CTestParameterBase : public CTestObjectHndl {
public:
    CTestParameterBase(CTestEnvironment* environment, TestParameterType type)
        : CTestObjectHndl(environment, ObjectType::parameter), type_(type) {}

    // These two tell nobody; the value that is set next does.
    void setMode(bool fix) { fix_ = fix; }
    /// The registers of each element.
    void setElemCoun(int count) { elementCount_ = count; }

    bool qryMode() const { return fix_; }
    int qryElemCoun() const { return elementCount_; }
    TestParameterType qryType() const { return type_; }

private:
    TestParameterType type_;
    bool fix_ = true;
    int elementCount_ = 1;
};

/// T is double or CBertRegElem. What is refused leaves the parameter as it was.
template <typename T>
class TKR7300CORE_API CTestParameter final : public CTestParameterBase {
public:
    CTestParameter(CTestEnvironment* environment, TestParameterType type);

    void setValue(const T& value) { setValue(value, value); }
    void setValue(const T& start, const T& end);
    /// The last value serves all further points.
    void setValue(int count, const T* values);
    /// Follows another parameter of the same type from now on.
    void setValue(CTestParameter* other);

    /// A sweep ends exactly at its end, also when it has one point.
    std::vector<T> qryValue(int count, const T& base = T()) const;
    /// The value for a single point.
    T qryValue() const { return qryValue(1).front(); }

    const CTestParameter* qryReference() const { return reference_.get(); }
    /// Whether both take their values from the same parameter.
    bool cmpTestParameter(const CTestParameter* other) const { return other && &chainEnd(*this) == &chainEnd(*other); }

    friend TKR7300CORE_API std::ostream& operator<<(std::ostream& out, const CTestParameter<double>& parameter);

private:
    void check(const T& value) const;

    const CTestParameterInfo<T>& limits_;
    // The first of the three sources that is there counts.
    Link<CTestParameter> reference_;
    std::vector<T> list_;
    T start_ = T();
    T end_ = T();
};

extern template class CTestParameterInfo<double>;
extern template class CTestParameterInfo<CBertRegElem>;
extern template class CTestParameter<double>;
extern template class CTestParameter<CBertRegElem>;

} // namespace core
