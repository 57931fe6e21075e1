// One parameter of each type, as every primitive and every segment has them. A type that does not exist stands for
// the bit rate.
#pragma once

#include "core/sequence/primitive/parameter.h"

#include <deque>
#include <iosfwd>
#include <string_view>

namespace core {

class TKR7300CORE_API ParameterSet {
public:
    void setTestParameterMode(TestParameterType type, bool fix) { any(type).setMode(fix); }
    bool qryTestParameterMode(TestParameterType type) const { return any(type).qryMode(); }
    void setTestParameterElemCoun(TestParameterType type, int count) { any(type).setElemCoun(count); }
    int qryTestParameterElemCoun(TestParameterType type) const { return any(type).qryElemCoun(); }

    /// With the arguments of any CTestParameter::setValue(), for numbers or for register elements.
    template <typename... Arguments>
    void setTestParameter(TestParameterType type, const Arguments&... arguments) {
        if constexpr (requires(CTestParameter<double> & number) { number.setValue(arguments...); })
            numbers_[indexOf(type)].setValue(arguments...);
        else
            registers_.setValue(arguments...);
    }

protected:
    explicit ParameterSet(CTestEnvironment* environment);
    ~ParameterSet() = default;

    const CTestParameter<double>& number(TestParameterType type) const { return numbers_[indexOf(type)]; }
    const CTestParameter<CBertRegElem>& registers() const { return registers_; }
    /// Whether a change of that parameter shows in this set.
    bool follows(const CTestParameter<double>* other) const { return number(other->qryType()).cmpTestParameter(other); }
    bool follows(const CTestParameter<CBertRegElem>* other) const { return registers_.cmpTestParameter(other); }
    void printParameters(std::ostream& out, std::string_view indent) const;

private:
    static std::size_t indexOf(TestParameterType type);
    CTestParameterBase& any(TestParameterType type);
    const CTestParameterBase& any(TestParameterType type) const;

    std::deque<CTestParameter<double>> numbers_;
    CTestParameter<CBertRegElem> registers_;
};

} // namespace core
