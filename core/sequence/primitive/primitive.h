// A primitive is one step of a segment: a move, an erase, a write, a read, or a write and a read in one turn of the
// disk. It has a parameter of each type, and a test module for each instrument that acts in it.
#pragma once

#include "core/sequence/base/member_list.h"
#include "core/sequence/primitive/data_pattern.h"
#include "core/sequence/primitive/gate.h"
#include "core/sequence/primitive/module_info.h"
#include "core/sequence/primitive/parameter_set.h"

#include <cstdint>
#include <iosfwd>
#include <vector>

namespace core {

enum class TestProperty : std::int32_t {
    dataPattern = 0,     // CTestDataPattern*
    option = 1,          // TestOption
    repetitionCount = 2, // std::int32_t
    triggerDelay = 3,    // double
    aperture = 4,        // double
    gateMode = 5,        // TestGateMode
    ratio = 6,           // double
};

/// What one instrument does in a primitive. It has properties once it knows its instrument.
class TKR7300CORE_API CTestModule final : public CTestObjectHndl {
public:
    static constexpr ObjectType kObjectType = ObjectType::module;

    CTestModule(CTestEnvironment* environment, TestOperation operation);

    void setModule(const CTestModuleInfo* info);
    const CTestModuleInfo* qryModule() const { return info_; }
    TestOperation qryTestOperation() const { return operation_; }
    bool isAssigned() const { return info_ != nullptr; }
    /// It has the pattern and the option that its operation needs.
    bool isCompleted() const;
    bool isSectored(bool wanted) const;

    void setTestProperty(TestProperty property, CTestDataPattern* pattern);
    void setTestProperty(TestProperty property, TestOption option);
    void setTestProperty(TestProperty property, std::int32_t count);
    void setTestProperty(TestProperty property, double value);
    void setTestProperty(TestProperty property, TestGateMode mode);
    void qryTestProperty(TestProperty property, CTestDataPattern*& pattern) const;
    void qryTestProperty(TestProperty property, TestOption& option) const;
    void qryTestProperty(TestProperty property, std::int32_t& count) const;
    void qryTestProperty(TestProperty property, double& value) const;
    void qryTestProperty(TestProperty property, TestGateMode& mode) const;

    TestGateMode qryGateMode() const;
    const Gate& gate() const { return gate_; }
    TestOption option() const { return option_; }
    /// Of a module on the read channel.
    BertOperType bertOperation() const;
    /// Null for a move.
    CTestDataPattern* pattern() const { return pattern_.get(); }

    void print(std::ostream& out) const;

private:
    void requireAssigned() const;
    void requireProperty(TestProperty given, TestProperty ofThatType) const;

    const CTestModuleInfo* info_ = nullptr;
    TestOperation operation_;
    TestOption option_ = TestOption::none;
    Link<CTestDataPattern> pattern_;
    std::int32_t repetitions_ = 1;
    double ratio_ = 0.0;
    Gate gate_{Gate::Of::testModule};
};

class TKR7300CORE_API CTestPrimitive final : public CTestObjectHndl, public ParameterSet {
public:
    static constexpr ObjectType kObjectType = ObjectType::primitive;

    /// One that is sectored has a test point in each sector, any other a single one.
    CTestPrimitive(CTestEnvironment* environment, bool sectored);

    /// Null completes the primitive.
    const CTestModuleList* addTestModule(CTestModule* module);
    bool isCompleted() const { return modules_.isCompleted(); }
    bool qrySectored() const { return sectored_; }
    int pointsFor(int sectors) const { return sectored_ ? sectors : 1; }
    int qryTestModuleListLen() const { return static_cast<int>(qryTestModuleList().size()); }
    const std::vector<CTestModule*>& qryTestModuleList() const { return modules_.members(); }

    // In all that follows a null description stands for any module.

    /// The first that fits, or null. Here an operation is only itself or any.
    CTestModule* searchTestModule(TestOperation operation, const CTestModuleInfo* info) const;
    CTestModule* searchTestModule(const CTestModuleInfo* info) const;
    CTestModule* searchTestModule(ModuleTrigLineType line) const;

    bool isUsedIn(TestOperation operation, const CTestModuleInfo* info) const;
    bool isUsedIn(ModuleTrigLineType line) const { return searchTestModule(line) != nullptr; }
    bool isUsedIn(const CTestModule* module) const;
    bool isUsedIn(const CTestDataPattern* pattern) const;
    template <typename T>
    bool isUsedIn(const CTestParameter<T>* parameter) const {
        return follows(parameter);
    }

    /// Its test points: none where it does not do that.
    int qryTestParameterListLen(int sectors, TestOperation operation, const CTestModuleInfo* info) const;
    int qryTestParameterListLen(int sectors, ModuleTrigLineType line) const;
    /// The value at each of them.
    std::vector<double> qryTestParameterList(TestParameterType type, int sectors, TestOperation operation,
                                             const CTestModuleInfo* info, double base) const;
    std::vector<CBertRegElem> qryTestRegisterList(int sectors, TestOperation operation, const CTestModuleInfo* info,
                                                  const CBertRegElem& base) const;

    void print(std::ostream& out) const;

private:
    bool sectored_;
    MemberList<CTestModuleList> modules_;
};

} // namespace core
