// A user's test sequence: segments in a row, a number of sectors and a configuration. It is built, completed, set up
// in the modules, run any number of times and asked for results. This header brings all that is needed to compose one.
#pragma once

#include "core/sequence/base/environment.h"
#include "core/sequence/configuration.h"
#include "core/sequence/runnable.h"
#include "core/sequence/segment.h"

#include <bitset>
#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>
#include <vector>

namespace core {

class SequenceResults;
struct ResultBuffer;

class TKR7300CORE_API CTestSequence final : public CTestObjectHndl, public CTestSeqBase {
public:
    static constexpr ObjectType kObjectType = ObjectType::sequence;

    CTestSequence(CTestEnvironment* environment, int sectors);
    ~CTestSequence() override;

    /// Null completes the sequence.
    const CTestSegmentList* addTestSegment(CTestSegment* segment);
    bool isCompleted() const { return segments_.isCompleted(); }
    int qryNumOfSector() const { return sectors_; }
    int qryTestSegmentListLen() const { return static_cast<int>(qryTestSegmentList().size()); }
    const std::vector<CTestSegment*>& qryTestSegmentList() const { return segments_.members(); }
    bool isUsedIn(const CTestSegment* segment) const;
    /// The test points of the segments before the node `stop`, or of all.
    int qryTestListLen(TestOperation operation, const CTestModuleInfo* info,
                       const CTestSegmentList* stop = nullptr) const;
    /// The nodes of the first or the last primitive that does that; both null if none does.
    const CTestSegmentList* findTestPrimitive(TestOperation operation, const CTestModuleInfo* info, TestOption option,
                                              const CTestPrimitiveList*& found, bool forward) const;
    /// The nodes of the read with which a module ends a run, whatever it measures; both null if it never reads.
    const CTestSegmentList* findLastRead(const CTestModuleInfo* info, const CTestPrimitiveList*& found) const;
    void print(std::ostream& out) const;

    // A change drops the results. A value of another type than the item's is neither taken nor given.
    void setTestConfig(TestConfigType item, ConfigValue value);
    void setTestConfig(TestConfigType item, std::int16_t count, const double* values);
    template <typename T>
    void qryTestConfig(TestConfigType item, T& value) const {
        if (auto answer = configuration_.query(item, T())) value = std::get<T>(*answer);
    }
    void qryTestConfig(TestConfigType item, std::int16_t* count, double* values) const;
    /// True, as at first: point results are fetched right after the run. False: when they are first asked for.
    void setFetchTiming(bool afterRun);
    bool qryFetchTiming() const { return fetchAfterRun_; }
    /// Whether each run adapts the read channel's input range.
    void setBertUpdateMode(bool on) { bertUpdateMode_ = on; }
    bool qryBertUpdateMode() const { return bertUpdateMode_; }

    /// Programs the modules; a second time only with what has changed.
    void setup();
    void free();
    void close() override { free(); }
    bool isSetup() const { return setup_; }

    void exec() override;
    void abor() override { aborSequence(); }
    void execOtherSequence() override { executionEnded_ = false; }
    // These two come from other threads.
    void aborSequence();
    void waiSequence();
    /// Whether the modules hold the results of a whole run of this sequence as it is now.
    bool qryExecEndStatus() const { return executionEnded_; }
    double qryAmpGainAtExec() const { return ampGainAtExec_; }

    // Results of one primitive at one place in the sequence. A null module is the one with which it reads. Amplitudes
    // are those at the head, and statuses are merged.

    /// There are loops x points x length values; none if the primitive does not read so.
    void qryTestResultListLen(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                              const CTestModuleInfo* info, TestOption option, const CTestModule*& module, int& loops,
                              int& points, int& length);
    std::int32_t qryTestResultList(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                   const CTestModuleInfo* info, TestOption option, double* values);
    std::int32_t qrySubsegResultList(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                     const CTestModuleInfo* info, TestOption option, std::int16_t subsegment,
                                     double* values);
    std::int32_t qryTestMeasStatList(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                     const CTestModuleInfo* info, TestOption option, std::int32_t* statuses);
    /// A module keeps the waveform of its last point, the oscilloscope that of its first: count x length values.
    void qryTestResultWaveLen(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                              const CTestModuleInfo* info, TestOption option, int& count, int& length);
    std::int32_t qryTestResultWave(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                   const CTestModuleInfo* info, TestOption option, double* values);

    // What the read channel recorded at its last point.
    void qryTestResultRawBertErrLen(int& count);
    std::int32_t qryTestResultRawBertErr(std::int32_t* first, std::int32_t* second, std::int32_t* third,
                                         std::int32_t* fourth);
    void qryTestResultRawBertSectErrLen(int sector, int& count);
    std::int32_t qryTestResultRawBertSectErr(int sector, std::int32_t* first, std::int32_t* second,
                                             std::int32_t* third);
    void qryTestResultRawBertUserDataLen(int sector, int& count);
    std::int32_t qryTestResultRawBertUserData(int sector, std::int32_t* data);
    std::int32_t qryTestResultBertErrLengHist(std::int32_t* histogram);

private:
    friend class CTestEnvironment;
    using SequenceKinds = std::bitset<kModuleSeqTypes>;

    ISysModule& system() const { return environment().system(); }
    const CTestModuleInfo* infoOf(TestModule module) const { return environment().getTestModuleInfo(module); }
    std::int32_t qryBertOperNum(BertOperType operation) const;

    // What the environment tells it.
    void settingChange();
    void updateSeqNop(const CTestSegment* segment);
    void updateTriggerPorts();

    // Set-up.
    void checkType();
    bool endsWithSpectrum(TestModule analyser) const;
    bool takesForeignTrigger(TestModule module) const;
    bool readAlike(const CTestPrimitive& first, const CTestPrimitive& second) const;
    void updateMainTriggerDelay();
    void setupFirst();
    void updateSegments();
    void setSequences(SequenceKinds kinds);
    void delSequences(SequenceKinds kinds);
    void execUpdateNop();

    // The run, in sequence_run.cpp.
    void applyBertSettings();
    GateTiming analyserGate(TestModule analyser) const;
    void setupModules(const GateTiming& gate, const GateTiming& optionalGate);
    void startAndWait();
    void execSequence();

    // Results, in results/queries.cpp.
    void fetchResult();
    void fetchPoints(TestModule module);
    void fetchSubsegments();
    bool measuresErrorsOrQuality() const;
    void requireExecutionEnded() const;
    const ResultBuffer& checkTestResult(TestModule module, int subsegment);
    const ResultBuffer& checkTestResultWave(TestModule module, TestOption option);
    void checkTestResultRawBert() const;
    const CTestModule* findReader(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                  const CTestModuleInfo* info, TestOption option) const;
    std::int32_t qryResultList(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                               const CTestModule* reader, int subsegment, double* values, std::int32_t* statuses);
    void keepCalibration();
    double readPathGain(double frequency) const;

    int sectors_;
    SequenceConfiguration configuration_;
    MemberList<CTestSegmentList> segments_;
    bool fetchAfterRun_ = true;
    bool bertUpdateMode_ = true;

    bool setup_ = false;
    std::size_t segmentsSetUp_ = 0;               // fewer than all while a set-up is under way
    bool spectrum_ = false, optSpectrum_ = false; // it ends with a spectrum on that analyser
    CTestSequenceId ids_;
    SequenceKinds stale_; // hardware sequences that must be built again

    bool executionEnded_ = false;
    double ampGainAtExec_ = 1.0;
    std::map<double, double> calibrationAtExec_; // in dB over that of the amplifier's gain, by the frequency of a read
    std::unique_ptr<SequenceResults> results_;
};

} // namespace core
