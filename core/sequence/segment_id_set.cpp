#include "core/sequence/segment_id_set.h"

#include "core/sequence/base/environment.h"
#include "core/sequence/system_view.h"

namespace core {
namespace {

template <typename Id>
Id withLimitsOf(TestParameterType type, const CTestEnvironment& environment) {
    double min = 0, max = 0;
    environment.getTestParameterInfo(type).qryMinMax(min, max);
    return Id(min, max);
}

CParamSegId parametricId(const CTestEnvironment& environment) {
    const ISysModule& system = environment.system();
    double minRate = 0, maxRate = 0, minRange = 0, maxRange = 0;
    double minDelay = 0, maxDelay = 0, minAperture = 0, maxAperture = 0;
    std::int16_t minPeriod = 0, maxPeriod = 0;
    environment.getTestParameterInfo(TestParameterType::bitRate).qryMinMax(minRate, maxRate);
    system.qryRepPerRange(&minPeriod, &maxPeriod);
    system.paramModule().qryParamRangMinMax(minRange, maxRange);
    system.paramModule().qryParamTrigRange(&minDelay, &maxDelay, &minAperture, &maxAperture);
    return {minRate, maxRate, minPeriod, maxPeriod, minRange, maxRange, minDelay, maxDelay, minAperture, maxAperture};
}

} // namespace

CTestSegmentId::CTestSegmentId(const CTestEnvironment* environment)
    : writCurr(withLimitsOf<CWritCurrSegId>(TestParameterType::writeCurrent, *environment)),
      sensCurr(withLimitsOf<CSensCurrSegId>(senseParameter(environment->system().qrySensStimMode()), *environment)),
      datGen(withLimitsOf<CDatGenSegId>(TestParameterType::bitRate, *environment)), param(parametricId(*environment)) {}

} // namespace core
