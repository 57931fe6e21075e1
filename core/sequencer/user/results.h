// What the user's sequences measured, asked for by the sequence, the ID of a segment in it and the ID of a primitive
// in that. A module keeps waveforms and raw errors of its last read only. The optimisation of the read channel, which
// works on the results of one sequence run after run, is here too.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

/// Of the categories 1 to 4 of the interface; another is refused as an error of `source`.
BertOptCategType convOptCategType(std::int16_t category, const ErrorSource& source);

class UserResults {
public:
    using Handle = std::uint32_t;

    explicit UserResults(SequencerContext& context) : context_(context), system_(context.system) {}

    // Whatever returns a number here returns the status of the measurement.
    void prmResultPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int16_t* loops,
                        std::int16_t* points, std::int16_t* valuesPerPoint) const;
    std::int32_t prmResultQ(Handle sequence, Handle segmentId, Handle primitiveId, double* values);
    std::int32_t prmMeasStatQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* statuses);
    std::int32_t prmSubsegResultQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int16_t subSegment,
                                  double* values);
    void wavePoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* count, std::int16_t* length);
    std::int32_t waveQ(Handle sequence, Handle segmentId, Handle primitiveId, double* values);

    void rawErrPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* count);
    std::int32_t rawErrQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t* sectors,
                         std::int32_t* positions, std::int32_t* read, std::int32_t* written);
    void rawErrSectPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t sector,
                         std::int32_t* count);
    std::int32_t rawErrSectQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t sector,
                             std::int32_t* positions, std::int32_t* read, std::int32_t* written);
    void rawBertSectUserDataPoinQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t sector,
                                  std::int32_t* count);
    std::int32_t rawBertSectUserDataQ(Handle sequence, Handle segmentId, Handle primitiveId, std::int32_t sector,
                                      std::int32_t* read, std::int32_t* written);
    std::int32_t errLengHistQ(Handle sequence, std::int32_t* histogram);

    void readErrorRepetition(std::int32_t revolutions);
    std::int32_t readErrorRepetitionQ() const { return system_.qryBertReadErrRep(); }

    Handle defineBertChanOptHndl(std::int16_t category, Handle sequence, Handle segmentId);
    void deleteBertChanOptHndl(Handle optimisation);
    /// Not 0 while the sequence is to run again.
    std::uint16_t execBertChanOpt(Handle sequence, Handle optimisation);

private:
    struct Place;
    struct Read;

    Place placeOf(Handle sequence, Handle segmentId, Handle primitiveId) const;
    Place idlePlace(Handle sequence, Handle segmentId, Handle primitiveId);
    Read lastRead(Handle sequence, Handle segmentId, Handle primitiveId);
    Read checkBertValidLastReadHndl(Handle sequence, Handle segmentId, Handle primitiveId);

    SequencerContext& context_;
    CSysModule& system_;
};

} // namespace core
