#include "tkr7300/position.h"

#include "capi/call.h"
#include "capi/meas/alignment/auto_alignment.h"
#include "capi/meas/position/compensation.h"
#include "capi/meas/position/position_control.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

int32_t tkr7300_trackOffsetCompPattern(uint32_t session, double frequency, double offset, double aperture) {
    return store(session, &Settings::compensationPattern, rule::compensationPattern, {frequency, offset, aperture});
}
int32_t tkr7300_trackOffsetCompPattern_Q(uint32_t session, double* frequency, double* offset, double* aperture) {
    return recall(session, &Settings::compensationPattern, frequency, offset, aperture);
}
int32_t tkr7300_trackOffsetCompPatternPosition(uint32_t session, double position) {
    return store(session, &Settings::compensationPosition, rule::compensationPosition, position);
}
int32_t tkr7300_trackOffsetCompPatternPosition_Q(uint32_t session, double* position) {
    return recall(session, &Settings::compensationPosition, position);
}
int32_t tkr7300_trackOffsetCompPatternState(uint32_t session, int16_t on) {
    return call(session, &Core::trackOffsetCompPatternState, on);
}
int32_t tkr7300_trackOffsetCompPatternState_Q(uint32_t session, int16_t* on) {
    return ask(session, on, flag(&Core::trackOffsetCompPatternStateQ));
}

int32_t tkr7300_trackOffsetCompProfile(uint32_t session, int16_t points, double range) {
    return store(session, &Settings::compensationProfile, rule::compensationProfile, {points, range});
}
int32_t tkr7300_trackOffsetCompProfile_Q(uint32_t session, int16_t* points, double* range) {
    return recall(session, &Settings::compensationProfile, points, range);
}
int32_t tkr7300_trackOffsetCompRevolution(uint32_t session, int16_t revolutions) {
    return store(session, &Settings::compensationRevolutions, rule::compensationRevolutions, revolutions);
}
int32_t tkr7300_trackOffsetCompRevolution_Q(uint32_t session, int16_t* revolutions) {
    return recall(session, &Settings::compensationRevolutions, revolutions);
}
int32_t tkr7300_trackOffsetCompValue(uint32_t session, double offset) {
    return call(session, &Core::trackOffsetCompValue, offset);
}
int32_t tkr7300_trackOffsetCompValue_Q(uint32_t session, double* offset) {
    return call(session, &Core::trackOffsetCompValueQ, offset);
}

int32_t tkr7300_writeTrackOffsetCompPattern(uint32_t session) {
    return runOnce<CompensationJob>({session, kDriveOn}, &CTrackOffsetCompensation::writePattern);
}
int32_t tkr7300_trackOffsetCompPatternAuto(uint32_t session) {
    return runOnce<CompensationJob>({session, kDriveOn}, &CTrackOffsetCompensation::writePatternAuto);
}
int32_t tkr7300_executeTrackOffsetComp(uint32_t session) {
    return runOnce<CompensationJob>({session, kDriveOn}, &CTrackOffsetCompensation::applyCompensation);
}
int32_t tkr7300_measureTrackOffsetPositionError(uint32_t session) {
    return call({session, kDriveOn}, [](CTkr7300Meas& meas) {
        meas.run(meas.kept<PositionErrorJob>(), Results::ofThisJob, Returns::atEnd);
    });
}
int32_t tkr7300_trackOffsetPositionError_Q(uint32_t session, double* error) {
    clear(error);
    return result(session, MeasJobType::positionError, &PositionErrorJob::positionErrorQ, error);
}

int32_t tkr7300_positionControlState(uint32_t session, uint16_t on) {
    return call({session, kPositionControl}, &Core::positionControlState, on);
}
int32_t tkr7300_positionControlState_Q(uint32_t session, uint16_t* on) {
    return call({session, kPositionControl}, &Core::positionControlStateQ, on);
}
int32_t tkr7300_positionControlMarkPattern(uint32_t session, int16_t pattern) {
    return call({session, kPositionControl}, &OptionalPatterns::positionControlMarkPattern, pattern);
}
int32_t tkr7300_positionControlMarkPattern_Q(uint32_t session, int16_t* pattern) {
    return ask({session, kPositionControl}, pattern, &OptionalPatterns::selected, OptPatternKind::positionControlMark);
}
int32_t tkr7300_positionControlMarkPitch(uint32_t session, double pitch) {
    return store({session, kPositionControl}, &Settings::markPitch, rule::markPitch, pitch);
}
int32_t tkr7300_positionControlMarkPitch_Q(uint32_t session, double* pitch) {
    return recall({session, kPositionControl}, &Settings::markPitch, pitch);
}
int32_t tkr7300_positionControlMarkGateConfig(uint32_t session, double writeDelay, double writeAperture,
                                              double readDelay, double readAperture) {
    return store({session, kPositionControl}, &Settings::markGates, rule::markGates,
                 {writeDelay, writeAperture, readDelay, readAperture});
}
int32_t tkr7300_positionControlMarkGateConfig_Q(uint32_t session, double* writeDelay, double* writeAperture,
                                                double* readDelay, double* readAperture) {
    return recall({session, kPositionControl}, &Settings::markGates, writeDelay, writeAperture, readDelay,
                  readAperture);
}
int32_t tkr7300_positionControlMarkProfile(uint32_t session, int16_t points, double range) {
    return store({session, kPositionControl}, &Settings::markProfile, rule::markProfile, {points, range});
}
int32_t tkr7300_positionControlMarkProfile_Q(uint32_t session, int16_t* points, double* range) {
    return recall({session, kPositionControl}, &Settings::markProfile, points, range);
}

int32_t tkr7300_writePositionControlMark(uint32_t session) {
    return runOnce<MarkWriteJob>({session, kPositionControl | kDriveOn});
}
int32_t tkr7300_executePositionControlComp(uint32_t session) {
    return runOnce<MarkCompensationJob>({session, kPositionControl | kDriveOn});
}
int32_t tkr7300_positionControlMarkProfileData_Q(uint32_t session, int16_t* points, double* offsets,
                                                 double* upperLevels, double* lowerLevels, double* signals) {
    const auto read = [](CTkr7300Meas& meas, auto... outputs) {
        meas.kept<CPositionControlMarkSeq>().profileDataQ(outputs...);
    };
    return call({session, kPositionControl}, read, points, offsets, upperLevels, lowerLevels, signals);
}

int32_t tkr7300_autoAlignmentAssumeRadius(uint32_t session, double radius) {
    return store(session, &Settings::alignmentRadius, rule::alignmentRadius, radius);
}
int32_t tkr7300_autoAlignmentAssumeRadius_Q(uint32_t session, double* radius) {
    return recall(session, &Settings::alignmentRadius, radius);
}
int32_t tkr7300_autoAlignmentFineTuneSkew(uint32_t session, int16_t count, const double* positiveSkews,
                                          const double* negativeSkews) {
    return call(session, &Settings::autoAlignmentFineTuneSkew, count, positiveSkews, negativeSkews);
}
int32_t tkr7300_autoAlignmentFineTuneSkew_Q(uint32_t session, int16_t* count, double* positiveSkews,
                                            double* negativeSkews) {
    return call(session, &Settings::autoAlignmentFineTuneSkewQ, count, positiveSkews, negativeSkews);
}
int32_t tkr7300_autoAlignment(uint32_t session) { return measure<CAutoAlignment>({session, kDriveOn}); }
int32_t tkr7300_autoAlignmentCurrentState_Q(uint32_t session, char* state) {
    return result({session, kNoLock}, MeasJobType::autoAlignment, &CAutoAlignment::currentState, state);
}
