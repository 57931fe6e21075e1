#include "examples/track_profile.h"

#include "tkr7164.h"
#include "vmxt7161.h"
#include "vmxt7163.h"

#include <stdexcept>
#include <string>

namespace {

// The trigger lines, and the bit of a pattern that takes the next head position.
constexpr std::int16_t kGeneratorLine = 0, kParametricLine = 1;
constexpr std::int16_t kMoveHead = 0x4000;

// A square wave of 10 MHz.
constexpr double kBitRate = 1e8;
constexpr std::int16_t kBitsOfAHalfWave = 5;

} // namespace

TrackProfile::Module::Module(const char* resource, Init init, Close close, ErrorMessage message)
    : resource_(resource), close_(close), message_(message) {
    // The second 1 resets the module. Beside a tkr7300 session it must be 0, or that session measures wrong.
    check(init(resource, 1, 1, &session_));
}

void TrackProfile::Module::check(std::int32_t status) const {
    if (status >= 0) return;
    char text[256] = "the module can't be opened";
    message_(session_, status, text);
    throw std::runtime_error(std::string(resource_) + ": " + text);
}

TrackProfile::TrackProfile()
    : head_("VXI0::1::INSTR", vmxt7161_init, vmxt7161_close, vmxt7161_error_message),
      generator_("VXI0::3::INSTR", vmxt7163_init, vmxt7163_close, vmxt7163_error_message),
      parametric_("VXI0::4::INSTR", tkr7164_init, tkr7164_close, tkr7164_error_message) {
    head_(vmxt7161_trackTime, kRevolutionSeconds);
    head_(vmxt7161_currStat, 1);
    head_(vmxt7161_writCurrImm, 0.04);  // amperes
    head_(vmxt7161_sensCurrImm, 0.005); // amperes

    std::int16_t pattern = 0;
    generator_(vmxt7163_trigSour, kGeneratorLine);
    generator_(vmxt7163_chanBitRateImm, kBitRate);
    generator_(vmxt7163_segRep, &pattern, kBitsOfAHalfWave);
    generator_(vmxt7163_segDataSel, pattern);
    generator_(vmxt7163_gateAper, kRevolutionSeconds);
    generator_(vmxt7163_dataAper, kRevolutionSeconds);

    const std::int16_t amplitude = 0;
    const double aperture = 8e-3, delay = 0; // seconds
    const double range = 0.8;                // volts
    parametric_(tkr7164_trigSour, kParametricLine);
    parametric_(tkr7164_seqSegMeasPar, &readingSegments_[0], 1, &amplitude);
    parametric_(tkr7164_seqSegChanBitRate, &readingSegments_[1], 1, &kBitRate);
    parametric_(tkr7164_seqSegChanBitRepPer, &readingSegments_[2], 1, &kBitsOfAHalfWave);
    parametric_(tkr7164_seqSegAper, &readingSegments_[3], 1, &aperture);
    parametric_(tkr7164_seqSegTrigDel, &readingSegments_[4], 1, &delay);
    parametric_(tkr7164_seqSegRang, &readingSegments_[5], 1, &range);
}

std::vector<double> TrackProfile::measure(double track, const std::vector<double>& offsets) const {
    std::vector<double> positions{track};
    for (double offset : offsets)
        positions.push_back(track + offset);

    // Those who follow are started first; they wait for their triggers.
    auto points = static_cast<std::int16_t>(offsets.size());
    const std::uint32_t readings = defineReadings(points);
    try {
        parametric_(tkr7164_initImmSeq, readings);
        generator_(vmxt7163_initImm);
        runHeadInterface(positions);
        generator_(vmxt7163_wai);
    } catch (...) {
        // Who still waits for a trigger would hold up the next call for ever.
        head_.attempt(vmxt7161_abor);
        generator_.attempt(vmxt7163_abor);
        parametric_.attempt(tkr7164_abor);
        throw;
    }

    std::vector<double> volts(offsets.size()), negative(offsets.size());
    parametric_(tkr7164_fetch_Q, &points, volts.data(), negative.data());
    parametric_(tkr7164_seqDel, readings);
    for (std::size_t i = 0; i < volts.size(); ++i)
        volts[i] += negative[i];
    return volts;
}

std::uint32_t TrackProfile::defineReadings(std::int16_t points) const {
    const std::uint32_t* segment = readingSegments_;
    std::uint32_t sequence = 0;
    parametric_(tkr7164_seq, &sequence, 1, &points, &segment[0], &segment[1], &segment[2], &segment[3], &segment[4],
                &segment[5]);
    return sequence;
}

/// A segment that is shorter than the points repeats its last value.
void TrackProfile::runHeadInterface(const std::vector<double>& positions) const {
    const auto points = static_cast<std::int16_t>(positions.size());
    const std::int32_t everyRevolution = 1;
    const std::int16_t writeThenRead[] = {kMoveHead | 1 << kGeneratorLine, kMoveHead | 1 << kParametricLine};
    std::uint32_t intervals = 0, patterns = 0, places = 0, triggers = 0, moves = 0;
    head_(vmxt7161_seqSegTrigInt, &intervals, 1, &everyRevolution);
    head_(vmxt7161_seqSegTrigPat, &patterns, 2, writeThenRead);
    head_(vmxt7161_seqSegHeadPosFine, &places, points, positions.data(), nullptr);
    head_(vmxt7161_seqTrig, &triggers, 1, &points, &intervals, &patterns);
    head_(vmxt7161_seqHeadPos, &moves, 1, &points, &places);

    head_(vmxt7161_initImmSeq, triggers, 0, 0, moves, 0, 0);
    head_(vmxt7161_wai);

    head_(vmxt7161_seqTrigDel, triggers);
    head_(vmxt7161_seqHeadPosDel, moves);
    head_(vmxt7161_seqSegTrigIntDel, intervals);
    head_(vmxt7161_seqSegTrigPatDel, patterns);
    head_(vmxt7161_seqSegHeadPosFineDel, places);
}
