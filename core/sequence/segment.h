// A segment is a list of primitives that is run a number of times, with a parameter of each type that gives each loop
// a base for the primitives' offsets. While a sequence has it set up, it has hardware segments in the modules, and
// programs those again that a change has made stale.
#pragma once

#include "core/sequence/base/update_flags.h"
#include "core/sequence/primitive/primitive.h"
#include "core/sequence/segment_id_set.h"

#include <cstdint>
#include <iosfwd>
#include <vector>

namespace core {

class TKR7300CORE_API CTestSegment final : public CTestObjectHndl, public ParameterSet {
public:
    static constexpr ObjectType kObjectType = ObjectType::segment;

    CTestSegment(CTestEnvironment* environment, int loops);
    ~CTestSegment() override;

    void setNumOfLoop(int loops);
    int qryNumOfLoop() const { return loops_; }

    /// Null completes the segment.
    const CTestPrimitiveList* addTestPrimitive(CTestPrimitive* primitive);
    bool isCompleted() const { return primitives_.isCompleted(); }
    int qryTestPrimitiveListLen() const { return static_cast<int>(qryTestPrimitiveList().size()); }
    const std::vector<CTestPrimitive*>& qryTestPrimitiveList() const { return primitives_.members(); }

    // The segment's own values, one for each loop.
    int qryTestParameterListLen() const { return loops_; }
    std::vector<double> qryTestParameterList(TestParameterType type) const;
    std::vector<CBertRegElem> qryTestRegisterList() const;

    // Test points: loop after loop, those of the primitives that do an operation on a module (null: on any) or
    // drive a trigger line.
    int qryTestListLen(int sectors, TestOperation operation, const CTestModuleInfo* info) const;
    int qryTestListLen(int sectors, ModuleTrigLineType line) const;
    /// Of one loop, up to the node `stop` or the end.
    int qryLoopListLen(int sectors, TestOperation operation, const CTestModuleInfo* info,
                       const CTestPrimitiveList* stop = nullptr) const;
    // The primitive or the value at each of them.
    std::vector<const CTestPrimitive*> qryTestList(int sectors, TestOperation operation,
                                                   const CTestModuleInfo* info) const;
    std::vector<const CTestPrimitive*> qryTestList(int sectors, ModuleTrigLineType line) const;
    std::vector<double> qryTestList(TestParameterType type, int sectors, TestOperation operation,
                                    const CTestModuleInfo* info) const;
    std::vector<CBertRegElem> qryTestRegisterList(int sectors, TestOperation operation,
                                                  const CTestModuleInfo* info) const;
    /// As many as the segment sets, or as a primitive of the read channel that does not follow it, if that is more.
    int qryRegistersPerPoint() const;

    /// The first or the last primitive that does that, or null.
    const CTestPrimitiveList* findTestPrimitive(TestOperation operation, const CTestModuleInfo* info, TestOption option,
                                                bool forward) const;
    bool isUsedIn(TestOperation operation, const CTestModuleInfo* info) const;
    /// Whether a change of this parameter, test module or pattern concerns the segment.
    template <typename Subject>
    bool isUsedIn(const Subject* subject) const {
        if constexpr (requires { follows(subject); })
            if (follows(subject)) return true;
        return primitives_.any([&](const CTestPrimitive& primitive) { return primitive.isUsedIn(subject); });
    }
    /// Its points on the read channel.
    std::int32_t qryBertOperNum(BertOperType operation) const;

    // For sequences. Each setup() that was counted, also one that failed, is followed by one free().
    void setup(int sectors);
    void free();
    bool isSetup() const { return setups_ > 0; }
    void setNos(int sectors);
    void update(UpdateFlags flags) { pending_ |= flags; }
    /// After a failure everything that was pending still is.
    void execUpdate();
    bool isUpdateBertRegSeg() const { return (pending_ & changed::kRegisters) != 0; }
    const CTestSegmentId* qryTestSegmentId() const { return &ids_; }

    void print(std::ostream& out) const;

private:
    class Programmer;

    /// What gates depend on that changes without notice: the main trigger delay, which each sequence sets for itself,
    /// and whether the sense current of each primitive is absolute.
    struct GateBasis {
        double mainTriggerDelay = 0.0;
        std::vector<bool> fixedSenseCurrents;

        bool operator==(const GateBasis&) const = default;
    };

    GateBasis gateBasis() const;
    void setSegment(UpdateFlags flags);
    void delSegment();

    int loops_;
    MemberList<CTestPrimitiveList> primitives_;
    int setups_ = 0;
    int sectors_ = -1; // of the sequence that was set up or run last
    UpdateFlags pending_ = changed::kAll;
    GateBasis gateBasis_; // of the gates that the modules have
    CTestSegmentId ids_;
};

} // namespace core
