// What all test objects of one core share: the limits of parameters, the descriptions of the modules, the list of
// objects, and the settings that every sequence depends on. It tells the segments and sequences that are set up of
// each change. Everything but abort() and wai() is called under the core's lock.
#pragma once

#include "core/sequence/base/object.h"
#include "core/sequence/base/update_flags.h"
#include "core/sequence/primitive/module_info.h"
#include "core/sequence/primitive/parameter.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <list>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace core {

class CTestDataPattern;
class CTestModule;
class CTestSegment;
class CTestSeqBase;
class CTestSequence;
class ISeqThread;
class ISysModule;
enum class TestProperty : std::int32_t;

class TKR7300CORE_API CTestEnvironment {
public:
    using ObjectType = CTestObjectHndl::ObjectType;

    explicit CTestEnvironment(ISeqThread* thread = nullptr);
    ~CTestEnvironment();
    CTestEnvironment(const CTestEnvironment&) = delete;
    CTestEnvironment& operator=(const CTestEnvironment&) = delete;

    /// Parameters can be made before this; patterns, segments and sequences ask the aggregate when they are made.
    void init(ISysModule* system, ISeqThread* thread);
    /// Forgets what it has heard of the system's settings, which a reset has replaced.
    void reset();
    ISysModule& system() const { return *system_; }
    /// May be null.
    ISeqThread* thread() const { return thread_; }

    CTestModuleInfo* getTestModuleInfo(TestModule module) { return &modules_.at(static_cast<std::size_t>(module)); }
    const CTestModuleInfo* getTestModuleInfo(TestModule module) const {
        return &modules_.at(static_cast<std::size_t>(module));
    }
    /// The limits of every type but the registers.
    CTestParameterInfo<double>& getTestParameterInfo(TestParameterType type) {
        return limits_.at(static_cast<std::size_t>(type));
    }
    const CTestParameterInfo<double>& getTestParameterInfo(TestParameterType type) const {
        return limits_.at(static_cast<std::size_t>(type));
    }
    CTestParameterInfo<CBertRegElem>& getRegisterInfo() { return registerLimits_; }

    /// Null unless an object of this environment has that number and that type.
    CTestObjectHndl* getObject(ObjectType type, std::uint32_t handle) const;
    template <typename Object>
    Object* getObject(std::uint32_t handle) const {
        return static_cast<Object*>(getObject(Object::kObjectType, handle));
    }
    /// Newest first. For deleteAll() all objects of the type were made with `new` and have no other owner.
    void deleteAll(ObjectType type);
    void closeAll(ObjectType type);

    // As the sequencer saw them last; it stores a new value and then calls the update that belongs to it.
    double ampGain = 1.0;
    double headRadius = 0.0;
    std::int32_t rpm = 1;
    double erasFreq = 1.0; // of the AC erase, in Hz

    double qryRpm() const { return rpm; }
    double qryErasFreq() const { return erasFreq; }
    std::int32_t qryBertRepCoun() const { return bertRepetitions_; }
    double qryBertErrThr() const { return bertErrorThreshold_; }

    // Each of these marks the segments concerned, and every sequence that is set up loses its results.
    void update(UpdateFlags flags);
    void updateAmpGain() { update(changed::kAmplifierGain); }
    void updateHeadRadius() { update(changed::kHeadRadius); }
    void updateRpm() { update(changed::kSpindleSpeed); }
    void updateErasFreq() { update(changed::kEraseFrequency); }
    void updateRangMode() { update(changed::kRangeMode); }
    void updateIsoPulseRef() { update(changed::kIsolatedPulseReference); }
    void updateInpRange() { update(changed::kInputRange); }
    /// Also for a trigger port that moved.
    void updateAll();
    void updateBertRepCoun(std::int32_t count);
    void updateBertErrThr(double threshold);
    void updateTestParameter(const CTestParameter<double>* parameter);
    void updateTestParameter(const CTestParameter<CBertRegElem>* parameter);
    void updateTestProperty(const CTestModule* module, TestProperty property);
    /// `clock`: the pattern has or had a say in the rate at which it is written, as a flux pattern has.
    void updateDataPattern(const CTestDataPattern* pattern, bool clock);
    void setNosAll(int sectors);
    void settingChange();
    /// The loop count of a segment changed, and with it the steps of the sequences that hold it.
    void updateSeqNop(const CTestSegment* segment);

    /// A sequence that is no user sequence and must hear of other runs; null for none.
    void setExtSeq(CTestSeqBase* sequence) { external_ = sequence; }
    void execOtherSequence();

    // For the user sequence that runs or ran last, from any thread.
    void abort();
    void wai();

private:
    friend class CTestObjectHndl;
    friend class CTestSegment;
    friend class CTestSequence;

    std::uint32_t enlist(CTestObjectHndl& object);
    void delist(std::uint32_t handle);
    std::vector<CTestObjectHndl*> objectsOf(ObjectType type) const;
    template <typename Subject>
    void updateUsersOf(const Subject* subject, UpdateFlags flags);
    void setCurrent(CTestSequence* sequence);

    ISysModule* system_ = nullptr;
    ISeqThread* thread_;
    std::array<CTestParameterInfo<double>, kNumberParameterTypes> limits_;
    CTestParameterInfo<CBertRegElem> registerLimits_;
    std::vector<CTestModuleInfo> modules_;
    std::int32_t bertRepetitions_ = 1;
    double bertErrorThreshold_ = 0.0;

    std::list<CTestObjectHndl*> objects_; // newest first
    std::unordered_map<std::uint32_t, std::list<CTestObjectHndl*>::iterator> byHandle_;
    std::list<CTestSegment*> setupSegments_;
    std::list<CTestSequence*> setupSequences_;
    CTestSeqBase* external_ = nullptr;

    std::mutex currentMutex_; // held to change current_ and to follow it: a sequence is not freed under a waiter
    std::atomic<CTestSequence*> current_ = nullptr;
};

} // namespace core
