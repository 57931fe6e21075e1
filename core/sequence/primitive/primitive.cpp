#include "core/sequence/primitive/primitive.h"

#include "core/sequence/base/environment.h"
#include "core/sequence/base/errors.h"

#include <ostream>

namespace core {
namespace {

constexpr std::int32_t kMaxRepetitions = 1000000;

CTestModule* memberOf(const CTestModuleList* node) { return node ? node->member() : nullptr; }

} // namespace

CTestModule::CTestModule(CTestEnvironment* environment, TestOperation operation)
    : CTestObjectHndl(environment, kObjectType), operation_(operation) {}

void CTestModule::setModule(const CTestModuleInfo* info) {
    if (isAssigned()) kTestSource.raise(tkr7300_ERROR_UDS_INTERNAL);
    kTestSource.require(info && info->isValidOpe(operation_));
    info_ = info;
}

bool CTestModule::isCompleted() const {
    return isAssigned() && (operation_ == TestOperation::move || pattern_) &&
           (!info_->isOpt(operation_) || option_ != TestOption::none);
}

void CTestModule::requireAssigned() const {
    if (!isAssigned()) kTestSource.raise(tkr7300_ERROR_UDS_INTERNAL);
}

void CTestModule::requireProperty(TestProperty given, TestProperty ofThatType) const {
    requireAssigned();
    kTestSource.require(given == ofThatType);
}

bool CTestModule::isSectored(bool wanted) const {
    requireAssigned();
    return info_->isSectored(wanted);
}

TestGateMode CTestModule::qryGateMode() const {
    requireAssigned();
    return gate_.mode;
}

void CTestModule::setTestProperty(TestProperty property, CTestDataPattern* pattern) {
    requireProperty(property, TestProperty::dataPattern);
    kTestSource.require(pattern != nullptr);
    pattern_.reset(pattern);
    environment().updateTestProperty(this, property);
}

void CTestModule::setTestProperty(TestProperty property, TestOption option) {
    requireProperty(property, TestProperty::option);
    kTestSource.require(info_->isValidOpt(option));
    option_ = option;
    environment().updateTestProperty(this, property);
}

void CTestModule::setTestProperty(TestProperty property, std::int32_t count) {
    requireProperty(property, TestProperty::repetitionCount);
    kTestSource.require(1 <= count && count <= kMaxRepetitions);
    repetitions_ = count;
    environment().updateTestProperty(this, property);
}

void CTestModule::setTestProperty(TestProperty property, double value) {
    requireAssigned();
    if (property == TestProperty::triggerDelay) {
        gate_.setDelay(value);
    } else if (property == TestProperty::aperture) {
        gate_.setAperture(value);
    } else {
        kTestSource.require(property == TestProperty::ratio && 0.0 <= value && value <= 1.0);
        ratio_ = value;
    }
    environment().updateTestProperty(this, property);
}

void CTestModule::setTestProperty(TestProperty property, TestGateMode mode) {
    requireProperty(property, TestProperty::gateMode);
    if (mode == gate_.mode) return;
    gate_.mode = mode;
    environment().updateTestProperty(this, property);
}

void CTestModule::qryTestProperty(TestProperty property, CTestDataPattern*& pattern) const {
    requireProperty(property, TestProperty::dataPattern);
    pattern = pattern_.get();
}

void CTestModule::qryTestProperty(TestProperty property, TestOption& option) const {
    requireProperty(property, TestProperty::option);
    option = option_;
}

void CTestModule::qryTestProperty(TestProperty property, std::int32_t& count) const {
    requireProperty(property, TestProperty::repetitionCount);
    count = repetitions_;
}

void CTestModule::qryTestProperty(TestProperty property, double& value) const {
    requireAssigned();
    if (property == TestProperty::triggerDelay) {
        value = gate_.delay();
    } else if (property == TestProperty::aperture) {
        value = gate_.aperture();
    } else {
        kTestSource.require(property == TestProperty::ratio);
        value = ratio_;
    }
}

void CTestModule::qryTestProperty(TestProperty property, TestGateMode& mode) const {
    requireProperty(property, TestProperty::gateMode);
    mode = gate_.mode;
}

BertOperType CTestModule::bertOperation() const {
    if (operation_ != TestOperation::read) return BertOperType::write;
    if (option_ == TestOption::channelQuality) return BertOperType::readQuality;
    return option_ == TestOption::bitErrorRateDummy ? BertOperType::readDummy : BertOperType::readErrors;
}

void CTestModule::print(std::ostream& out) const {
    out << "      Module: " << qryObjHndl() << " ope=" << operation_ << " opt=" << option_
        << " repCoun=" << repetitions_ << std::endl;
}

CTestPrimitive::CTestPrimitive(CTestEnvironment* environment, bool sectored)
    : CTestObjectHndl(environment, kObjectType), ParameterSet(environment), sectored_(sectored) {}

const CTestModuleList* CTestPrimitive::addTestModule(CTestModule* module) {
    if (isCompleted()) kTestSource.raise(tkr7300_ERROR_UDS_INTERNAL);
    if (module) {
        kTestSource.require(module->isSectored(sectored_));
        const TestModule added = module->qryModule()->qryTestModule();
        kTestSource.require(
            !modules_.any([&](const CTestModule& held) { return held.qryModule()->isConflict(added); }));
        if (!module->isCompleted()) kTestSource.raise(tkr7300_ERROR_UDS_INTERNAL);
    }
    return modules_.add(environment(), this, module);
}

CTestModule* CTestPrimitive::searchTestModule(TestOperation operation, const CTestModuleInfo* info) const {
    return memberOf(modules_.find(true, [&](const CTestModule& module) {
        return (!info || module.qryModule() == info) &&
               (operation == TestOperation::any || operation == module.qryTestOperation());
    }));
}

CTestModule* CTestPrimitive::searchTestModule(const CTestModuleInfo* info) const {
    return searchTestModule(TestOperation::any, info);
}

CTestModule* CTestPrimitive::searchTestModule(ModuleTrigLineType line) const {
    return memberOf(
        modules_.find(true, [&](const CTestModule& module) { return module.qryModule()->qryTrig() == line; }));
}

bool CTestPrimitive::isUsedIn(TestOperation operation, const CTestModuleInfo* info) const {
    return modules_.any([&](const CTestModule& module) {
        return (!info || module.qryModule() == info) && matches(operation, module.qryTestOperation());
    });
}

bool CTestPrimitive::isUsedIn(const CTestModule* module) const {
    return modules_.any([&](const CTestModule& held) { return &held == module; });
}

bool CTestPrimitive::isUsedIn(const CTestDataPattern* pattern) const {
    return modules_.any(
        [&](const CTestModule& module) { return module.pattern() && module.pattern()->cmpDataPattern(pattern, true); });
}

int CTestPrimitive::qryTestParameterListLen(int sectors, TestOperation operation, const CTestModuleInfo* info) const {
    return isUsedIn(operation, info) ? pointsFor(sectors) : 0;
}

int CTestPrimitive::qryTestParameterListLen(int sectors, ModuleTrigLineType line) const {
    return isUsedIn(line) ? pointsFor(sectors) : 0;
}

std::vector<double> CTestPrimitive::qryTestParameterList(TestParameterType type, int sectors, TestOperation operation,
                                                         const CTestModuleInfo* info, double base) const {
    const int points = qryTestParameterListLen(sectors, operation, info);
    return points == 0 ? std::vector<double>() : number(type).qryValue(points, base);
}

std::vector<CBertRegElem> CTestPrimitive::qryTestRegisterList(int sectors, TestOperation operation,
                                                              const CTestModuleInfo* info,
                                                              const CBertRegElem& base) const {
    const int points = qryTestParameterListLen(sectors, operation, info);
    return points == 0 ? std::vector<CBertRegElem>() : registers().qryValue(points, base);
}

void CTestPrimitive::print(std::ostream& out) const {
    out << "    Primitive: " << qryObjHndl() << " sector=" << (sectored_ ? 'T' : 'F') << std::endl;
    printParameters(out, "      ");
    for (const CTestModule* module : modules_.members())
        module->print(out);
}

} // namespace core
