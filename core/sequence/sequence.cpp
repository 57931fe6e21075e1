// Building a sequence, and setting it up in the modules.
#include "core/sequence/sequence.h"

#include "core/sequence/base/errors.h"
#include "core/sequence/results/buffers.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <ostream>
#include <utility>

namespace core {
namespace {

using Kind = ModuleSeqTypeList;

/// A hardware sequence, and which test points are its steps.
struct HardwareSequence {
    Kind kind;
    TestOperation operation = TestOperation::any;
    std::optional<TestModule> module = {};
    std::optional<ModuleTrigLineType> line = {};

    std::size_t bit() const { return static_cast<std::size_t>(kind); }
    bool ofHeadInterface() const { return kind <= Kind::senseCurrent; }
};

// In the order in which they are programmed and deleted.
constexpr HardwareSequence kHardwareSequences[] = {
    {.kind = Kind::trigger},
    {.kind = Kind::bnc1, .line = ModuleTrigLineType::bnc1},
    {.kind = Kind::bnc2, .line = ModuleTrigLineType::bnc2},
    {.kind = Kind::headPosition, .module = TestModule::headPosition},
    {.kind = Kind::writeCurrent, .operation = TestOperation::eraseWrite},
    {.kind = Kind::senseCurrent, .operation = TestOperation::read},
    {.kind = Kind::dataGenerator, .module = TestModule::dataGenerator},
    {.kind = Kind::parametric, .module = TestModule::parametric},
    {.kind = Kind::oscilloscope, .module = TestModule::oscilloscope},
    {.kind = Kind::spectrumAnalyser, .module = TestModule::spectrumAnalyser},
    {.kind = Kind::readChannel, .module = TestModule::readChannel},
    {.kind = Kind::optSpectrumAnalyser, .module = TestModule::optSpectrumAnalyser},
};

constexpr std::bitset<kModuleSeqTypes> kEverySequence = (1U << kModuleSeqTypes) - 1;
constexpr std::bitset<kModuleSeqTypes> kOfHeadInterface = (1U << static_cast<int>(Kind::dataGenerator)) - 1;

/// The modules count in 16 bits.
std::int16_t asCount(std::int64_t count) {
    kTestSource.require(0 <= count && count <= std::numeric_limits<std::int16_t>::max());
    return static_cast<std::int16_t>(count);
}

int stepsOf(const CTestSegment& segment, const HardwareSequence& sequence, int sectors,
            const CTestEnvironment& environment) {
    if (sequence.line) return segment.qryTestListLen(sectors, *sequence.line);
    const CTestModuleInfo* info = sequence.module ? environment.getTestModuleInfo(*sequence.module) : nullptr;
    return segment.qryTestListLen(sequence.kind == Kind::trigger ? 1 : sectors, sequence.operation, info);
}

} // namespace

CTestSequence::CTestSequence(CTestEnvironment* environment, int sectors)
    : CTestObjectHndl(environment, kObjectType), sectors_(sectors), configuration_(system()),
      results_(std::make_unique<SequenceResults>(system())) {
    kTestSource.require(1 <= sectors && sectors <= std::numeric_limits<std::int16_t>::max());
}

CTestSequence::~CTestSequence() {
    ignoreErrors([this] { free(); });
}

const CTestSegmentList* CTestSequence::addTestSegment(CTestSegment* segment) {
    if (isCompleted()) kTestSource.raise(tkr7300_ERROR_SEQ_COMPLETE);
    if (segment && !segment->isCompleted()) kTestSource.raise(tkr7300_ERROR_SEG_IN_EDIT);
    return segments_.add(environment(), this, segment);
}

bool CTestSequence::isUsedIn(const CTestSegment* segment) const {
    return std::ranges::count(segments_.members(), segment) > 0;
}

int CTestSequence::qryTestListLen(TestOperation operation, const CTestModuleInfo* info,
                                  const CTestSegmentList* stop) const {
    return segments_.sum(
        stop, [&](const CTestSegment& segment) { return segment.qryTestListLen(sectors_, operation, info); });
}

std::int32_t CTestSequence::qryBertOperNum(BertOperType operation) const {
    return segments_.sum(nullptr, [&](const CTestSegment& segment) { return segment.qryBertOperNum(operation); });
}

const CTestSegmentList* CTestSequence::findTestPrimitive(TestOperation operation, const CTestModuleInfo* info,
                                                         TestOption option, const CTestPrimitiveList*& found,
                                                         bool forward) const {
    found = nullptr;
    return segments_.find(forward, [&](const CTestSegment& segment) {
        found = segment.findTestPrimitive(operation, info, option, forward);
        return found != nullptr;
    });
}

const CTestSegmentList* CTestSequence::findLastRead(const CTestModuleInfo* info,
                                                    const CTestPrimitiveList*& found) const {
    found = nullptr;
    return segments_.find(false, [&](const CTestSegment& segment) {
        if (segment.qryNumOfLoop() > 0)
            found = segment.findTestPrimitive(TestOperation::read, info, TestOption::any, false);
        return found != nullptr;
    });
}

void CTestSequence::print(std::ostream& out) const {
    const auto polarity = configuration_.get<ModuleSensCurrPolModeType>(TestConfigType::senseCurrentPolarity);
    out << "Sequence: " << qryObjHndl() << std::endl;
    out << "  NOS:" << sectors_ << " sensCurrPolMode: " << static_cast<int>(polarity) << std::endl;
    for (const CTestSegment* segment : segments_.members())
        segment->print(out);
}

// Changes

void CTestSequence::setTestConfig(TestConfigType item, ConfigValue value) {
    if (configuration_.set(item, value)) settingChange();
}

void CTestSequence::setTestConfig(TestConfigType item, std::int16_t count, const double* values) {
    if (item == TestConfigType::subsegments) configuration_.setSubsegments(count, values);
    settingChange();
}

void CTestSequence::qryTestConfig(TestConfigType item, std::int16_t* count, double* values) const {
    if (item != TestConfigType::subsegments) return;
    *count = static_cast<std::int16_t>(configuration_.subsegments().size());
    std::ranges::copy(configuration_.subsegments(), values);
}

void CTestSequence::setFetchTiming(bool afterRun) {
    if (std::exchange(fetchAfterRun_, afterRun) != afterRun) settingChange();
}

void CTestSequence::settingChange() {
    executionEnded_ = false;
    results_->freeResultBuf();
}

void CTestSequence::updateSeqNop(const CTestSegment* segment) {
    if (!isUsedIn(segment)) return;
    settingChange();
    for (const HardwareSequence& sequence : kHardwareSequences)
        if (sequence.ofHeadInterface() || segment->isUsedIn(TestOperation::any, infoOf(*sequence.module)))
            stale_.set(sequence.bit());
}

// The steps of the BNC outputs are the points of the modules that are routed there.
void CTestSequence::updateTriggerPorts() { stale_ |= kOfHeadInterface; }

// Set-up

void CTestSequence::setup() {
    if (!isCompleted()) kTestSource.raise(tkr7300_ERROR_SEQ_IN_EDIT);
    const bool first = !setup_;
    if (!first) {
        updateMainTriggerDelay();
        updateSegments();
    }
    undoingOnFailure(
        [&] {
            checkType();
            first ? setupFirst() : execUpdateNop();
        },
        [this] { free(); });
}

/// Also before each run, since a new loop count can break the rules.
void CTestSequence::checkType() {
    spectrum_ = endsWithSpectrum(TestModule::spectrumAnalyser);
    optSpectrum_ = endsWithSpectrum(TestModule::optSpectrumAnalyser);
    // Only one of the two can be the source of the write data.
    auto takesPart = [&](TestModule module) { return qryTestListLen(TestOperation::any, infoOf(module)) > 0; };
    if (takesPart(TestModule::readChannel) && takesPart(TestModule::dataGenerator))
        kTestSource.raise(tkr7300_ERROR_INV_SEQ);
    using enum TestModule;
    for (TestModule module :
         {dataGenerator, parametric, oscilloscope, spectrumAnalyser, readChannel, optSpectrumAnalyser})
        if (takesForeignTrigger(module)) kTestSource.raise(tkr7300_ERROR_INV_SEQ);
}

/// A module takes every trigger on its line until it has had all its points. One of a step without it brings its later
/// points forward, which shows unless all steps from there on read alike.
bool CTestSequence::takesForeignTrigger(TestModule module) const {
    ModuleTrigLineType line = infoOf(module)->qryTrig();
    // The first analyser's trigger also goes to BNC 2, whichever line it has; one on the GPIB hears no backplane line.
    if (module == TestModule::spectrumAnalyser && line != ModuleTrigLineType::bnc1 &&
        !system().qryVxiTriggerSupport(InstrType::spectrumAnalyser))
        line = ModuleTrigLineType::bnc2;
    if (line == ModuleTrigLineType::none) return false;
    auto raisesLine = [&](const CTestPrimitive& primitive) {
        return primitive.isUsedIn(line) ||
               (line == ModuleTrigLineType::bnc2 &&
                primitive.isUsedIn(TestOperation::any, infoOf(TestModule::spectrumAnalyser)));
    };
    const CTestPrimitive* foreign = nullptr;
    bool shows = false;
    for (const CTestSegment* segment : segments_.members())
        for (int loop = 0; loop < std::min(segment->qryNumOfLoop(), 3); ++loop) // further ones show nothing new
            for (const CTestPrimitive* primitive : segment->qryTestPrimitiveList()) {
                const bool takesPart = primitive->isUsedIn(TestOperation::any, infoOf(module));
                if (!foreign && !takesPart && raisesLine(*primitive)) foreign = primitive;
                if (foreign && !readAlike(*foreign, *primitive)) shows = true;
                if (shows && takesPart) return true;
            }
    return false;
}

/// Whether both only read, in the same sectors and with the same stimulus.
bool CTestSequence::readAlike(const CTestPrimitive& first, const CTestPrimitive& second) const {
    const TestParameterType stimulus = senseParameter(system().qrySensStimMode());
    auto onlyReads = [&](const CTestPrimitive& primitive) {
        return !primitive.isUsedIn(TestOperation::move, nullptr) &&
               !primitive.isUsedIn(TestOperation::eraseWrite, nullptr) && primitive.qryTestParameterMode(stimulus);
    };
    auto stimuliOf = [&](const CTestPrimitive& primitive) {
        return primitive.qryTestParameterList(stimulus, sectors_, TestOperation::read, nullptr, 0);
    };
    return onlyReads(first) && onlyReads(second) && stimuliOf(first) == stimuliOf(second);
}

/// A spectrum takes as many turns of the disk as it needs, so it must be the very last point, and the only such.
bool CTestSequence::endsWithSpectrum(TestModule analyser) const {
    const CTestPrimitiveList *spectrum = nullptr, *last = nullptr;
    const CTestSegmentList* segment =
        findTestPrimitive(TestOperation::read, infoOf(analyser), TestOption::spectrum, spectrum, true);
    if (!segment) return false;
    const CTestSegmentList* lastSegment = findTestPrimitive(TestOperation::any, nullptr, TestOption::any, last, false);
    if (segment != lastSegment || spectrum != last || segment->member()->qryNumOfLoop() != 1)
        kTestSource.raise(tkr7300_ERROR_INV_SEQ);
    return true;
}

void CTestSequence::setupFirst() {
    environment().setupSequences_.push_front(this);
    setup_ = true;
    updateMainTriggerDelay();
    system().setOutTrigSectCoun(static_cast<std::int16_t>(sectors_));
    for (CTestSegment* segment : segments_.members()) {
        ++segmentsSetUp_;
        segment->setup(sectors_);
    }
    updateSegments(); // one that another sequence had set up may have changed since
    setSequences(kEverySequence);
    stale_.reset();
}

void CTestSequence::free() {
    if (!setup_) return;
    settingChange();
    if (environment().current_ == this) environment().setCurrent(nullptr);
    environment().setupSequences_.remove(this);
    setup_ = false;
    stale_.reset();

    FirstError error;
    error.attempt([&] { delSequences(kEverySequence); });
    const std::size_t segments = std::exchange(segmentsSetUp_, 0);
    for (std::size_t i = 0; i < segments; ++i)
        error.attempt([&] { segments_.members()[i]->free(); });
    error.raise();
}

void CTestSequence::updateMainTriggerDelay() {
    using Mode = TestMainTrigDelayMode;
    Mode mode = configuration_.get<Mode>(TestConfigType::mainTriggerDelayMode);
    if (mode != Mode::minimum && mode != Mode::trackOffsetCompensation) mode = Mode::automatic;
    const double delay = system().qrySysTrigDelay(mode);
    if (system().qryTriggerDelay() != delay) system().setTriggerDelay(delay);
}

/// A segment may have served a sequence with another number of sectors meanwhile.
void CTestSequence::updateSegments() {
    for (CTestSegment* segment : segments_.members()) {
        segment->setNos(sectors_);
        segment->execUpdate();
    }
}

void CTestSequence::setSequences(SequenceKinds kinds) {
    std::vector<const CTestSegmentId*> segmentIds;
    for (const CTestSegment* segment : segments_.members())
        segmentIds.push_back(segment->qryTestSegmentId());
    for (const HardwareSequence& sequence : kHardwareSequences) {
        if (!kinds[sequence.bit()]) continue;
        std::vector<std::int16_t> steps;
        for (const CTestSegment* segment : segments_.members())
            steps.push_back(asCount(stepsOf(*segment, sequence, sectors_, environment())));
        const std::int16_t count = asCount(std::ssize(steps));
        relabelErrors([&] { system().setSeq(&ids_, count, steps.data(), segmentIds.data(), sequence.kind); });
    }
}

void CTestSequence::delSequences(SequenceKinds kinds) {
    FirstError error;
    for (const HardwareSequence& sequence : kHardwareSequences)
        if (kinds[sequence.bit()]) error.attempt([&] { system().delSeq(&ids_, sequence.kind); });
    relabelErrors([&] { error.raise(); });
}

/// Module by module.
void CTestSequence::execUpdateNop() {
    auto rebuild = [&](SequenceKinds kinds) {
        if ((stale_ & kinds).none()) return;
        delSequences(kinds);
        setSequences(kinds);
    };
    rebuild(kOfHeadInterface);
    for (const HardwareSequence& sequence : kHardwareSequences)
        if (!sequence.ofHeadInterface()) rebuild(SequenceKinds().set(sequence.bit()));
    stale_.reset();
}

} // namespace core
