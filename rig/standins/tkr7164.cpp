// The exported functions of the parametric module's driver library.
#include "tkr7164.h"

#include "rig/signal/signal_model.h"
#include "rig/standins/parametric.h"

using namespace rig::standins;

namespace {

constexpr std::size_t kMostSteps = 1024, kMostSubsegments = 16;

using Instrument = Parametric;
Driver<Instrument> driver(0x71640001);

/// Pairs go to the caller as two lists.
void putPairs(std::int16_t* count, double* positive, double* negative, const std::vector<Parametric::Pair>& pairs) {
    put(count, pairs.size());
    for (std::size_t i = 0; i < pairs.size(); ++i) {
        if (positive) positive[i] = pairs[i].positive;
        if (negative) negative[i] = pairs[i].negative;
    }
}

Status firstWarning(const Parametric::Results& results) {
    for (Status status : results.statuses)
        if (status != 0) return status;
    return 0;
}

Status fetchRaw(std::uint32_t session, Parametric::Measurement measurement, std::int16_t* points, double* positive,
                double* negative) {
    return driver.afterReadings(session, [&](Parametric& module) {
        const auto& raw = module.results().raw;
        auto found = raw.find(measurement);
        if (found == raw.end()) throw Failure{Parametric::kNoData};
        putPairs(points, positive, negative, found->second);
    });
}

} // namespace

#define EXPORT(name) tkr7164_##name
#include "rig/standins/exports.inc"

SETTING_PAIR(taaRef, double, double)
SETTING_PAIR(baseRef, double, double)
SETTING(pwRef, double)
SETTING_PAIR(pwThr, double, uint16_t)
SETTING_PAIR(basePllThr, double, uint16_t)
SETTING(basePllRefSour, int16_t)
SETTING(baseSampPhas, double)
SETTING(noiseRange, double)
SETTING(noiseFreq, double)
SETTING(trigSour, int16_t)
SETTING(trigPol, int16_t)
SETTING(gatePol, int16_t)
int32_t tkr7164_segLoopMode(uint32_t session, uint16_t mode) {
    return driver.set(session, &Instrument::segLoopMode, mode);
}

LIMITS(taaRefRange_Q, taaRef, double)
LIMITS(baseRefRange_Q, baseRef, double)
LIMITS(pwRefRange_Q, pwRef, double)
LIMITS(inpRange_Q, rang, double)
LIMITS(chanBitRateRange_Q, chanBitRate, double)
LIMITS(repPerRange_Q, chanBitRepPer, int16_t)
LIMITS(trigDelRange_Q, trigDel, double)
LIMITS(gateAperRange_Q, gateAper, double)
LIMITS(histAperRange_Q, histAper, double)

SEGMENTS(MeasPar, measPar, int16_t)
SEGMENTS(ChanBitRate, chanBitRate, double)
SEGMENTS(ChanBitRepPer, chanBitRepPer, int16_t)
SEGMENTS(Aper, aper, double)
SEGMENTS(TrigDel, trigDel, double)
SEGMENTS(Rang, rang, double)

int32_t tkr7164_seq(uint32_t session, uint32_t* sequence, int16_t count, const int16_t* points, const uint32_t* measPar,
                    const uint32_t* chanBitRate, const uint32_t* chanBitRepPer, const uint32_t* aper,
                    const uint32_t* trigDel, const uint32_t* rang) {
    return driver.call(session, [&](Parametric& module) {
        if (!sequence || !measPar || !chanBitRate || !chanBitRepPer || !aper || !trigDel || !rang)
            throw Failure{kOutOfRange};
        auto counts = listed(count, points, kMostSteps);
        std::vector<Parametric::Step> steps;
        for (std::size_t i = 0; i < counts.size(); ++i)
            steps.push_back({counts[i], measPar[i], chanBitRate[i], chanBitRepPer[i], aper[i], trigDel[i], rang[i]});
        *sequence = module.defineSequence(std::move(steps));
    });
}
int32_t tkr7164_seq_Q(uint32_t session, uint32_t sequence, int16_t* count, int16_t* points, uint32_t* measPar,
                      uint32_t* chanBitRate, uint32_t* chanBitRepPer, uint32_t* aper, uint32_t* trigDel,
                      uint32_t* rang) {
    return driver.call(session, [&](Parametric& module) {
        const std::vector<Parametric::Step>& steps = module.sequences.at(sequence);
        put(count, steps.size());
        putColumn(points, steps, &Parametric::Step::points);
        putColumn(measPar, steps, &Parametric::Step::measPar);
        putColumn(chanBitRate, steps, &Parametric::Step::chanBitRate);
        putColumn(chanBitRepPer, steps, &Parametric::Step::chanBitRepPer);
        putColumn(aper, steps, &Parametric::Step::aper);
        putColumn(trigDel, steps, &Parametric::Step::trigDel);
        putColumn(rang, steps, &Parametric::Step::rang);
    });
}
int32_t tkr7164_seqDel(uint32_t session, uint32_t sequence) {
    return driver.call(session, [&](Parametric& module) { module.sequences.remove(sequence); });
}
int32_t tkr7164_subseg(uint32_t session, int16_t count, const double* lengths) {
    return driver.call(session, [&](Parametric& module) {
        if (count == 0) return module.subsegmentLengths.clear();
        auto list = listed(count, lengths, kMostSubsegments);
        module.subsegmentLengths.assign(list.begin(), list.end());
    });
}
int32_t tkr7164_subseg_Q(uint32_t session, int16_t* count, double* lengths) {
    return driver.call(session, [&](Parametric& module) { putList(count, lengths, module.subsegmentLengths); });
}

int32_t tkr7164_initImmSeq(uint32_t session, uint32_t sequence) {
    return driver.call(session, [&](Parametric& module) { module.startSequence(sequence); });
}
int32_t tkr7164_initHistSample(uint32_t session, int32_t samples, double triggerDelay, double aperture, double range) {
    return driver.call(session,
                       [&](Parametric& module) { module.startHistogram(samples, triggerDelay, aperture, range); });
}
int32_t tkr7164_wai(uint32_t session) {
    return driver.afterReadings(session, [](Parametric&) {});
}
int32_t tkr7164_abor(uint32_t session) {
    return driver.call(session, [](Parametric& module) { module.readings.cancel(); });
}

int32_t tkr7164_fetch_Q(uint32_t session, int16_t* points, double* positive, double* negative) {
    return driver.afterReadings(session, [&](Parametric& module) {
        const Parametric::Results& results = module.results();
        putPairs(points, positive, negative, results.points);
        return firstWarning(results);
    });
}
int32_t tkr7164_fetchSubseg_Q(uint32_t session, int16_t subsegment, int16_t* points, double* positive,
                              double* negative) {
    return driver.afterReadings(session, [&](Parametric& module) {
        const Parametric::Results& results = module.results();
        if (subsegment < 0 || static_cast<std::size_t>(subsegment) >= results.subsegments.size())
            throw Failure{kOutOfRange};
        putPairs(points, positive, negative, results.subsegments[subsegment]);
        return firstWarning(results);
    });
}
int32_t tkr7164_measStat_Q(uint32_t session, int16_t* points, int32_t* statuses) {
    return driver.afterReadings(session,
                                [&](Parametric& module) { putList(points, statuses, module.results().statuses); });
}
int32_t tkr7164_calcStat_Q(uint32_t session, int16_t* points, int32_t* statuses) {
    return tkr7164_measStat_Q(session, points, statuses);
}
int32_t tkr7164_fetchTaaRaw_Q(uint32_t session, int16_t* points, double* positive, double* negative) {
    return fetchRaw(session, Parametric::taa, points, positive, negative);
}
int32_t tkr7164_fetchPwRaw_Q(uint32_t session, int16_t* points, double* positive, double* negative) {
    return fetchRaw(session, Parametric::pulseWidth, points, positive, negative);
}
int32_t tkr7164_fetchBaseHist_Q(uint32_t session, double* volts, int32_t* positiveCounts, int32_t* negativeCounts) {
    return driver.afterReadings(session, [&](Parametric& module) {
        const auto& histogram = module.results().histogram;
        if (!histogram) throw Failure{Parametric::kNoData};
        if (volts) std::ranges::copy(histogram->volts, volts);
        if (positiveCounts) std::ranges::copy(histogram->positiveCounts, positiveCounts);
        if (negativeCounts) std::ranges::copy(histogram->negativeCounts, negativeCounts);
    });
}
int32_t tkr7164_measDCV_Q(uint32_t session, double* volts) {
    return driver.call(session, [&](Parametric&) { put(volts, rig::signalModel().readNoiseVolts()); });
}
