// The hardware segments of one test segment, one identifier for each module that can take part. The segment owns
// the set; the module aggregate hands its members to the module classes.
#pragma once

#include "core/export.h"
#include "core/module/segment_id.h"

namespace core {

class CTestEnvironment;

struct TKR7300CORE_API CTestSegmentId {
    CTestSegmentId() = default;
    /// With the ranges that are in force now; they do not follow later changes.
    explicit CTestSegmentId(const CTestEnvironment* environment);

    CTrigSegId trig;
    CBncSegId bnc1;
    CBncSegId bnc2;
    CHeadPosSegId headPos;
    CWritCurrSegId writCurr;
    CSensCurrSegId sensCurr;
    CDatGenSegId datGen;
    CParamSegId param;
    CDsoSegId dso;
    CSaSegId sa;
    CBertSegId bert;
    CDualCounSegId dualCoun;
    COptSaSegId optSa;
};

} // namespace core
