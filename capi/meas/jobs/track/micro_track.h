// Makes a track narrow: writes it, and erases on both sides, closer and closer, until a given share of its amplitude is
// left.
#pragma once

#include "capi/meas/jobs/amplitude.h"

namespace capi {

class CMicroTrackSeq : public CSeqJob {
public:
    explicit CMicroTrackSeq(CTkr7300MeasBase&);

    void run() override;

private:
    void trim(double distance);

    CNarrowBandTaaSeq writing_, reading_;
};

} // namespace capi
