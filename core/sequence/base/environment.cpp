#include "core/sequence/base/environment.h"

#include "core/sequence/sequence.h"

#include <cassert>
#include <utility>

namespace core {
namespace {

std::atomic<std::uint32_t> lastHandle = 0; // one count for all cores of the process

constexpr UpdateFlags kFlagOfParameter[] = {
    changed::kBitRate,          changed::kEraseCurrent,     changed::kWriteCurrent,     changed::kSenseCurrent,
    changed::kSenseVoltage,     changed::kSensePower,       changed::kPrecompensation0, changed::kPrecompensation1,
    changed::kPrecompensation2, changed::kPrecompensation3, changed::kHeadPosition,
};
static_assert(std::size(kFlagOfParameter) == kNumberParameterTypes);

UpdateFlags flagOf(TestProperty property) {
    switch (property) {
    case TestProperty::dataPattern:
        return changed::kDataPattern;
    case TestProperty::option:
        return changed::kOption;
    case TestProperty::repetitionCount:
        return changed::kRepetitionCount;
    case TestProperty::triggerDelay:
        return changed::kTriggerDelay;
    case TestProperty::aperture:
        return changed::kAperture;
    case TestProperty::gateMode:
        return changed::kGate;
    default:
        return 0;
    }
}

} // namespace

CTestEnvironment::CTestEnvironment(ISeqThread* thread) : thread_(thread) {
    for (int module = 0; module < kTestModules; ++module)
        modules_.emplace_back(TestModule{module});
}

CTestEnvironment::~CTestEnvironment() { assert(objects_.empty()); }

void CTestEnvironment::init(ISysModule* system, ISeqThread* thread) {
    system_ = system;
    thread_ = thread;
    reset();
}

void CTestEnvironment::reset() {
    ampGain = 1.0;
    headRadius = 0.0;
    rpm = 1;
    erasFreq = 1.0;
    bertRepetitions_ = system_->qryBertReadErrRep();
    bertErrorThreshold_ = system_->qryBertErrThr();
}

// The list of objects

std::uint32_t CTestEnvironment::enlist(CTestObjectHndl& object) {
    std::uint32_t handle = 0;
    while (handle == 0 || byHandle_.contains(handle))
        handle = ++lastHandle;
    std::list<CTestObjectHndl*> entry{&object}; // joins the list when nothing can fail any more
    byHandle_.emplace(handle, entry.begin());
    objects_.splice(objects_.begin(), entry);
    return handle;
}

void CTestEnvironment::delist(std::uint32_t handle) { objects_.erase(byHandle_.extract(handle).mapped()); }

CTestObjectHndl* CTestEnvironment::getObject(ObjectType type, std::uint32_t handle) const {
    auto found = byHandle_.find(handle);
    if (found == byHandle_.end()) return nullptr;
    CTestObjectHndl* object = *found->second;
    return object->qryObjType() == type ? object : nullptr;
}

std::vector<CTestObjectHndl*> CTestEnvironment::objectsOf(ObjectType type) const {
    std::vector<CTestObjectHndl*> found;
    for (CTestObjectHndl* object : objects_)
        if (object->qryObjType() == type) found.push_back(object);
    return found;
}

// An object takes its parameters and nodes with it, but never another object of its own type.
void CTestEnvironment::deleteAll(ObjectType type) {
    for (CTestObjectHndl* object : objectsOf(type))
        delete object;
}

void CTestEnvironment::closeAll(ObjectType type) {
    for (CTestObjectHndl* object : objectsOf(type))
        object->close();
}

// Changes

void CTestEnvironment::settingChange() {
    for (CTestSequence* sequence : setupSequences_)
        sequence->settingChange();
}

void CTestEnvironment::update(UpdateFlags flags) {
    for (CTestSegment* segment : setupSegments_)
        segment->update(flags);
    settingChange();
}

void CTestEnvironment::updateAll() {
    update(changed::kAll);
    for (CTestSequence* sequence : setupSequences_)
        sequence->updateTriggerPorts();
}

template <typename Subject>
void CTestEnvironment::updateUsersOf(const Subject* subject, UpdateFlags flags) {
    for (CTestSegment* segment : setupSegments_)
        if (segment->isUsedIn(subject)) segment->update(flags);
    settingChange();
}

void CTestEnvironment::updateTestParameter(const CTestParameter<double>* parameter) {
    updateUsersOf(parameter, kFlagOfParameter[static_cast<std::size_t>(parameter->qryType())]);
}

void CTestEnvironment::updateTestParameter(const CTestParameter<CBertRegElem>* parameter) {
    updateUsersOf(parameter, changed::kRegisters);
}

void CTestEnvironment::updateTestProperty(const CTestModule* module, TestProperty property) {
    updateUsersOf(module, flagOf(property));
}

void CTestEnvironment::updateDataPattern(const CTestDataPattern* pattern, bool clock) {
    updateUsersOf(pattern, changed::kDataPattern | (clock ? changed::kBitRate : 0));
}

void CTestEnvironment::updateBertRepCoun(std::int32_t count) {
    if (std::exchange(bertRepetitions_, count) != count) update(changed::kRepetitionCount);
}

void CTestEnvironment::updateBertErrThr(double threshold) {
    if (std::exchange(bertErrorThreshold_, threshold) != threshold) update(changed::kErrorThreshold);
}

void CTestEnvironment::setNosAll(int sectors) {
    for (CTestSegment* segment : setupSegments_)
        segment->setNos(sectors);
    settingChange();
}

void CTestEnvironment::updateSeqNop(const CTestSegment* segment) {
    for (CTestSequence* sequence : setupSequences_)
        sequence->updateSeqNop(segment);
}

// Runs

void CTestEnvironment::execOtherSequence() {
    for (CTestSequence* sequence : setupSequences_)
        sequence->execOtherSequence();
    if (external_) external_->execOtherSequence();
}

void CTestEnvironment::setCurrent(CTestSequence* sequence) {
    std::lock_guard lock(currentMutex_);
    current_ = sequence;
}

// Stopping the modules needs nothing of the sequence, so this neither follows the pointer nor queues behind wai().
void CTestEnvironment::abort() {
    if (current_ != nullptr) system_->abor();
}

void CTestEnvironment::wai() {
    std::lock_guard lock(currentMutex_);
    if (CTestSequence* sequence = current_) sequence->waiSequence();
}

} // namespace core
