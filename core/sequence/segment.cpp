#include "core/sequence/segment.h"

#include "core/sequence/base/environment.h"
#include "core/sequence/base/errors.h"
#include "core/sequence/system_view.h"

#include <algorithm>
#include <limits>
#include <ostream>
#include <utility>

namespace core {
namespace {

using Primitives = std::vector<CTestPrimitive*>;

/// A count that no int holds stays one that every limit refuses.
int times(int loops, int pointsOfLoop) {
    using Limits = std::numeric_limits<int>;
    return static_cast<int>(std::clamp<std::int64_t>(std::int64_t{loops} * pointsOfLoop, Limits::min(), Limits::max()));
}

template <typename... Selection>
std::vector<const CTestPrimitive*> pointsOf(const Primitives& primitives, int loops, int sectors,
                                            Selection... selection) {
    std::vector<const CTestPrimitive*> ofLoop, points;
    for (const CTestPrimitive* primitive : primitives)
        ofLoop.insert(ofLoop.end(), primitive->qryTestParameterListLen(sectors, selection...), primitive);
    for (int loop = 0; loop < loops; ++loop)
        points.insert(points.end(), ofLoop.begin(), ofLoop.end());
    return points;
}

/// `bases` has the segment's value for each loop.
template <typename T, typename ValuesOf>
std::vector<T> valuesOf(const Primitives& primitives, const std::vector<T>& bases, ValuesOf ofPrimitive) {
    std::vector<T> values;
    for (const T& base : bases)
        for (const CTestPrimitive* primitive : primitives)
            for (T& value : ofPrimitive(*primitive, base))
                values.push_back(std::move(value));
    return values;
}

} // namespace

CTestSegment::CTestSegment(CTestEnvironment* environment, int loops)
    : CTestObjectHndl(environment, kObjectType), ParameterSet(environment), loops_(loops), ids_(environment) {}

CTestSegment::~CTestSegment() {
    while (isSetup())
        ignoreErrors([this] { free(); });
}

void CTestSegment::setNumOfLoop(int loops) {
    if (loops == loops_) return;
    loops_ = loops;
    if (!isSetup()) return;
    environment().updateSeqNop(this);
    update(changed::kAll);
}

const CTestPrimitiveList* CTestSegment::addTestPrimitive(CTestPrimitive* primitive) {
    if (isCompleted()) kTestSource.raise(tkr7300_ERROR_SEG_COMPLETE);
    if (primitive && !primitive->isCompleted()) kTestSource.raise(tkr7300_ERROR_UDS_INTERNAL);
    return primitives_.add(environment(), this, primitive);
}

// Test points

std::vector<double> CTestSegment::qryTestParameterList(TestParameterType type) const {
    return number(type).qryValue(loops_, 0.0);
}

std::vector<CBertRegElem> CTestSegment::qryTestRegisterList() const {
    return registers().qryValue(loops_, CBertRegElem(std::max(registers().qryElemCoun(), 0), {0, 0, 0, 0}));
}

int CTestSegment::qryLoopListLen(int sectors, TestOperation operation, const CTestModuleInfo* info,
                                 const CTestPrimitiveList* stop) const {
    return primitives_.sum(stop, [&](const CTestPrimitive& primitive) {
        return primitive.qryTestParameterListLen(sectors, operation, info);
    });
}

int CTestSegment::qryTestListLen(int sectors, TestOperation operation, const CTestModuleInfo* info) const {
    return times(loops_, qryLoopListLen(sectors, operation, info));
}

int CTestSegment::qryTestListLen(int sectors, ModuleTrigLineType line) const {
    auto points = [&](const CTestPrimitive& primitive) { return primitive.qryTestParameterListLen(sectors, line); };
    return times(loops_, primitives_.sum(nullptr, points));
}

std::vector<const CTestPrimitive*> CTestSegment::qryTestList(int sectors, TestOperation operation,
                                                             const CTestModuleInfo* info) const {
    return pointsOf(primitives_.members(), loops_, sectors, operation, info);
}

std::vector<const CTestPrimitive*> CTestSegment::qryTestList(int sectors, ModuleTrigLineType line) const {
    return pointsOf(primitives_.members(), loops_, sectors, line);
}

std::vector<double> CTestSegment::qryTestList(TestParameterType type, int sectors, TestOperation operation,
                                              const CTestModuleInfo* info) const {
    return valuesOf(primitives_.members(), qryTestParameterList(type), [&](const CTestPrimitive& step, double base) {
        return step.qryTestParameterList(type, sectors, operation, info, base);
    });
}

std::vector<CBertRegElem> CTestSegment::qryTestRegisterList(int sectors, TestOperation operation,
                                                            const CTestModuleInfo* info) const {
    return valuesOf(primitives_.members(), qryTestRegisterList(), [&](const CTestPrimitive& step, const auto& base) {
        return step.qryTestRegisterList(sectors, operation, info, base);
    });
}

int CTestSegment::qryRegistersPerPoint() const {
    constexpr TestParameterType kRegisters = TestParameterType::registers;
    const CTestModuleInfo* readChannel = environment().getTestModuleInfo(TestModule::readChannel);
    int count = qryTestParameterElemCoun(kRegisters);
    for (const CTestPrimitive* primitive : primitives_.members())
        if (primitive->isUsedIn(TestOperation::any, readChannel) && primitive->qryTestParameterMode(kRegisters))
            count = std::max(count, primitive->qryTestParameterElemCoun(kRegisters));
    return count;
}

const CTestPrimitiveList* CTestSegment::findTestPrimitive(TestOperation operation, const CTestModuleInfo* info,
                                                          TestOption option, bool forward) const {
    return primitives_.find(forward, [&](const CTestPrimitive& primitive) {
        return primitive.isUsedIn(operation, info) && matches(option, primitive.searchTestModule(info)->option());
    });
}

bool CTestSegment::isUsedIn(TestOperation operation, const CTestModuleInfo* info) const {
    return primitives_.any([&](const CTestPrimitive& primitive) { return primitive.isUsedIn(operation, info); });
}

std::int32_t CTestSegment::qryBertOperNum(BertOperType operation) const {
    const CTestModuleInfo* readChannel = environment().getTestModuleInfo(TestModule::readChannel);
    auto points = [&](const CTestPrimitive& primitive) {
        const CTestModule* module = primitive.searchTestModule(readChannel);
        return module && module->bertOperation() == operation ? 1 : 0;
    };
    return times(loops_, primitives_.sum(nullptr, points));
}

// Set-up

void CTestSegment::setup(int sectors) {
    if (!isCompleted()) kTestSource.raise(tkr7300_ERROR_SEG_IN_EDIT);
    const bool first = setups_++ == 0;
    if (first) environment().setupSegments_.push_front(this);
    if (!first && sectors == sectors_) return;
    sectors_ = sectors;
    update(changed::kWholeSegment);
    execUpdate();
}

void CTestSegment::free() {
    if (!isSetup() || --setups_ > 0) return;
    environment().setupSegments_.remove(this);
    pending_ = changed::kAll;
    delSegment();
}

void CTestSegment::setNos(int sectors) {
    if (sectors == sectors_) return;
    sectors_ = sectors;
    if (isSetup()) update(changed::kWholeSegment);
}

CTestSegment::GateBasis CTestSegment::gateBasis() const {
    GateBasis basis{environment().system().qryTriggerDelay(), {}};
    for (const CTestPrimitive* primitive : primitives_.members())
        basis.fixedSenseCurrents.push_back(primitive->qryTestParameterMode(TestParameterType::senseCurrent));
    return basis;
}

void CTestSegment::execUpdate() {
    if (GateBasis basis = gateBasis(); basis != gateBasis_) {
        gateBasis_ = std::move(basis);
        update(changed::kGate);
    }
    setSegment(pending_);
    pending_ = 0;
}

void CTestSegment::print(std::ostream& out) const {
    out << "  Segment: " << qryObjHndl() << " loopCoun=" << loops_ << " update_mode=0x" << std::hex << pending_
        << std::dec << std::endl;
    printParameters(out, "    ");
    for (const CTestPrimitive* primitive : primitives_.members())
        primitive->print(out);
}

} // namespace core
