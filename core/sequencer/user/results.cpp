#include "core/sequencer/user/results.h"

#include "core/sequencer/user/lookup.h"

#include <algorithm>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;
constexpr Range kRepetitions{1, 1000000};

} // namespace

BertOptCategType convOptCategType(std::int16_t category, const ErrorSource& source) {
    source.require(1 <= category && category <= 4);
    return static_cast<BertOptCategType>(category - 1);
}

struct UserResults::Place {
    CTestSequence& sequence;
    const CTestSegmentList* segment;
    const CTestPrimitiveList* primitive;

    const CTestModule& reader(const CTestModuleInfo* info) const {
        const CTestModule* module = primitive->member()->searchTestModule(TestOperation::read, info);
        if (!module) kSource.raise(tkr7300_ERROR_INV_BAS_ID, "No Measurement.");
        return *module;
    }

    /// Any later read has replaced the module's raw data, whatever it measures.
    void requireLast(const CTestModuleInfo* info) const {
        const CTestPrimitiveList* last = nullptr;
        if (sequence.findLastRead(info, last) != segment) kSource.raise(tkr7300_ERROR_INV_SEG_ID, "Not Last Segment.");
        if (last != primitive) kSource.raise(tkr7300_ERROR_INV_BAS_ID, "Not Last Primitive.");
    }

    bool followsReadOf(const CTestModuleInfo* info) const {
        return sequence.qryTestListLen(TestOperation::read, info, segment) > 0 ||
               segment->member()->qryLoopListLen(1, TestOperation::read, info, primitive) > 0;
    }
};

/// The last read of its module in a sequence.
struct UserResults::Read : Place {
    const CTestModule& module;
    TestOption option;
};

UserResults::Place UserResults::placeOf(Handle sequence, Handle segmentId, Handle primitiveId) const {
    return {getTestSequence(context_, sequence), &getTestSegmentList(context_, segmentId),
            &getTestPrimitiveList(context_, primitiveId)};
}

UserResults::Place UserResults::idlePlace(Handle sequence, Handle segmentId, Handle primitiveId) {
    context_.abort();
    return placeOf(sequence, segmentId, primitiveId);
}

UserResults::Read UserResults::lastRead(Handle sequence, Handle segmentId, Handle primitiveId) {
    const Place place = idlePlace(sequence, segmentId, primitiveId);
    const CTestModule& module = place.reader(nullptr);
    const bool errorRate = matches(TestOption::bitErrorRateOrQuality, module.option());
    const TestOption option = errorRate ? TestOption::bitErrorRateOrQuality : module.option();
    const CTestModuleInfo* info = module.qryModule();
    place.requireLast(info);
    // The oscilloscope is armed once, and takes the first trigger of a run.
    if (info->qryTestModule() == TestModule::oscilloscope && place.followsReadOf(info))
        kSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return {place, module, option};
}

UserResults::Read UserResults::checkBertValidLastReadHndl(Handle sequence, Handle segmentId, Handle primitiveId) {
    const Place place = idlePlace(sequence, segmentId, primitiveId);
    const CTestModule& module = place.reader(context_.environment.getTestModuleInfo(TestModule::readChannel));
    if (!matches(TestOption::bitErrorRateOrQuality, module.option()))
        kSource.raise(tkr7300_ERROR_INV_BAS_ID, "Not BER Module.");
    place.requireLast(module.qryModule());
    return {place, module, module.option()};
}

void UserResults::prmResultPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int16_t* loops,
                                 std::int16_t* points, std::int16_t* valuesPerPoint) const {
    const Place at = placeOf(sequence, segmentId, primitiveId);
    const CTestModule* module = nullptr;
    int loopCount = 0, pointsPerLoop = 0, length = 0;
    at.sequence.qryTestResultListLen(at.segment, at.primitive, nullptr, TestOption::any, module, loopCount,
                                     pointsPerLoop, length);
    *loops = pointCount(loopCount);
    *points = pointCount(pointsPerLoop);
    *valuesPerPoint = pointCount(length);
}

std::int32_t UserResults::prmResultQ(Handle sequence, Handle segmentId, Handle primitiveId, double* values) {
    const Place at = idlePlace(sequence, segmentId, primitiveId);
    return at.sequence.qryTestResultList(at.segment, at.primitive, nullptr, TestOption::any, values);
}

std::int32_t UserResults::prmMeasStatQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* statuses) {
    const Place at = idlePlace(sequence, segmentId, primitiveId);
    return at.sequence.qryTestMeasStatList(at.segment, at.primitive, nullptr, TestOption::any, statuses);
}

std::int32_t UserResults::prmSubsegResultQ(Handle sequence, Handle segmentId, Handle primitiveId,
                                           std::int16_t subSegment, double* values) {
    const Place at = idlePlace(sequence, segmentId, primitiveId);
    return at.sequence.qrySubsegResultList(at.segment, at.primitive, nullptr, TestOption::any, subSegment, values);
}

void UserResults::wavePoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* count,
                            std::int16_t* length) {
    const Read read = lastRead(sequence, segmentId, primitiveId);
    int values = 0;
    read.sequence.qryTestResultWaveLen(read.segment, read.primitive, read.module.qryModule(), read.option, *count,
                                       values);
    *length = pointCount(values);
}

std::int32_t UserResults::waveQ(Handle sequence, Handle segmentId, Handle primitiveId, double* values) {
    const Read read = lastRead(sequence, segmentId, primitiveId);
    return read.sequence.qryTestResultWave(read.segment, read.primitive, read.module.qryModule(), read.option, values);
}

void UserResults::rawErrPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* count) {
    *count = 0;
    checkBertValidLastReadHndl(sequence, segmentId, primitiveId).sequence.qryTestResultRawBertErrLen(*count);
}

std::int32_t UserResults::rawErrQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* sectors,
                                  std::int32_t* positions, std::int32_t* read, std::int32_t* written) {
    return checkBertValidLastReadHndl(sequence, segmentId, primitiveId)
        .sequence.qryTestResultRawBertErr(sectors, positions, read, written);
}

void UserResults::rawErrSectPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t sector,
                                  std::int32_t* count) {
    *count = 0;
    checkBertValidLastReadHndl(sequence, segmentId, primitiveId)
        .sequence.qryTestResultRawBertSectErrLen(sector, *count);
}

std::int32_t UserResults::rawErrSectQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t sector,
                                      std::int32_t* positions, std::int32_t* read, std::int32_t* written) {
    return checkBertValidLastReadHndl(sequence, segmentId, primitiveId)
        .sequence.qryTestResultRawBertSectErr(sector, positions, read, written);
}

void UserResults::rawBertSectUserDataPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t sector,
                                           std::int32_t* count) {
    *count = 0;
    checkBertValidLastReadHndl(sequence, segmentId, primitiveId)
        .sequence.qryTestResultRawBertUserDataLen(sector, *count);
}

std::int32_t UserResults::rawBertSectUserDataQ(Handle sequence, Handle segmentId, Handle primitiveId,
                                               std::int32_t sector, std::int32_t* read, std::int32_t* written) {
    const Read last = checkBertValidLastReadHndl(sequence, segmentId, primitiveId);
    int length = 0;
    last.sequence.qryTestResultRawBertUserDataLen(sector, length);
    system_.qryBertSectUserData(last.module.pattern()->qryBertDatPatId(), sector, written);
    std::fill_n(read, length, 0);
    return last.sequence.qryTestResultRawBertUserData(sector, read);
}

std::int32_t UserResults::errLengHistQ(Handle sequence, std::int32_t* histogram) {
    context_.abort();
    return getTestSequence(context_, sequence).qryTestResultBertErrLengHist(histogram);
}

void UserResults::readErrorRepetition(std::int32_t revolutions) {
    kSource.require(kRepetitions.holds(revolutions));
    context_.abort();
    system_.setBertReadErrRep(revolutions);
    context_.environment.updateBertRepCoun(revolutions);
}

UserResults::Handle UserResults::defineBertChanOptHndl(std::int16_t category, Handle handle, Handle segmentId) {
    context_.abort();
    const BertOptCategType type = convOptCategType(category, kSource);
    CTestSequence& sequence = getTestSequence(context_, handle);
    const CTestSegment& segment = segmentOf(context_, sequence, segmentId);
    if (!sequence.isSetup() || !segment.isSetup()) kSource.raise(tkr7300_ERROR_SEQ_NOT_SETUP);
    if (segment.isUpdateBertRegSeg() || segment.qryNumOfLoop() != system_.qryBertChanOptSwpSize())
        kSource.raise(tkr7300_ERROR_INV_SEG_HNDL);
    // The module evaluates each run itself, and its input range must stay as it is meanwhile.
    sequence.setFetchTiming(false);
    sequence.setBertUpdateMode(false);
    return system_.defBertChanOptHndl(type, segment.qryTestSegmentId());
}

void UserResults::deleteBertChanOptHndl(Handle optimisation) {
    context_.abort();
    system_.delBertChanOptHndl(optimisation);
}

std::uint16_t UserResults::execBertChanOpt(Handle sequence, Handle optimisation) {
    context_.abort();
    if (!getTestSequence(context_, sequence).qryExecEndStatus()) kSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return system_.execBertChanOpt(optimisation);
}

} // namespace core
