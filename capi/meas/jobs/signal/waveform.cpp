#include "capi/meas/jobs/signal/waveform.h"

#include "tracefold.h"

#include <algorithm>
#include <string>
#include <utility>

namespace capi {
namespace {

/// The codes of the waveform library that have a status of their own.
constexpr struct {
    Range codes;
    std::int32_t status;
} kAnalysisErrors[] = {
    {{-14, -14}, tkr7300_ERROR_PEAK_NOT_FOUND}, {{-13, -11}, tkr7300_ERROR_THRESHOLD_NOT_FOUND},
    {{-10, -10}, tkr7300_ERROR_PEAK_NOT_FOUND}, {{-9, -7}, tkr7300_ERROR_RESAMP_FAILED},
    {{-5, -5}, tkr7300_ERROR_MEM_ALLOC},
};

void check(const char* analysis, std::int32_t code) {
    if (code == 0) return;
    for (const auto& [codes, status] : kAnalysisErrors)
        if (codes.holds(code)) kJobSource.raise(status, analysis);
    std::string description = analysis;
    description.append(" (waveform internal error code = ").append(std::to_string(code)).append(")");
    kJobSource.raise(tkr7300_ERROR_INTERNAL, description.c_str());
}

template <typename Value>
std::int32_t sizeOf(const std::vector<Value>& values) {
    return static_cast<std::int32_t>(values.size());
}

/// A pattern with an odd number of transitions comes twice before its signal repeats.
std::vector<std::int32_t> periodOfSelectedPattern(Core& core) {
    const std::string text = patternBits(core, pattern::kSelected);
    std::vector<std::int32_t> bits(patternCycleLength(core, pattern::kSelected));
    for (std::size_t i = 0; i < bits.size(); ++i)
        bits[i] = text[i % text.size()] == '1';
    return bits;
}

} // namespace

CWaveSeq::CWaveSeq(CTkr7300MeasBase& meas, std::int16_t seqType)
    : CMeasSeq(meas, MeasJobType::wave),
      scope_(writeThenRead(meas, sequence, seqType, meas.primitives().write, meas.primitives().readModule4Option8, 1)) {
    sequence.setup();
}

void CWaveSeq::run() {
    waveform_.reset();
    Waveform wave{.bitRate = answer(meas.core, &Core::channelBitRateQ),
                  .samplesPerBit = answer(meas.core, &Core::waveOverSampleRateQ),
                  .bits = periodOfSelectedPattern(meas.core),
                  .resampled = {},
                  .averaged = {}};
    const std::int32_t periods = answer(meas.core, &Core::waveAverageQ), bits = sizeOf(wave.bits);

    // The record begins anywhere in the pattern, so it needs one period more than is averaged. The core acquires this
    // number of bits once for each average.
    sequence.configure(config::kWavePoints, bits + (bits - 1) / periods + 1);
    sequence.configure(config::kWaveSampleRate, wave.bitRate);
    CMeasSeq::run();
    const Readings record = scope_.wave();
    if (record.status < 0) kJobSource.raise(record.status);

    wave.averaged.resize(wave.bits.size() * wave.samplesPerBit);
    wave.resampled.resize(wave.averaged.size() * periods);
    check("Waveform(Resampling)",
          tracefold_resampleWaveform(sizeOf(record.values), record.values.data(), bits, wave.bits.data(),
                                     answer(meas.core, &Core::waveSampClocQ), wave.bitRate, wave.samplesPerBit,
                                     sizeOf(wave.resampled), wave.resampled.data()));
    check("Waveform(Averaging)", tracefold_waveAverage(sizeOf(wave.resampled), wave.resampled.data(),
                                                       sizeOf(wave.averaged), wave.averaged.data()));
    waveform_ = std::move(wave);
}

template <typename... Outputs>
const CWaveSeq::Waveform& CWaveSeq::waveformFor(Outputs*... outputs) const {
    ((*outputs = 0), ...);
    return waveform();
}

void CWaveSeq::dataSizeQ(std::int32_t* size) const { *size = sizeOf(waveform().resampled); }

void CWaveSeq::dataQ(double* volts) const { std::ranges::copy(waveform().resampled, volts); }

void CWaveSeq::averageDataSizeQ(std::int32_t* size) const { *size = sizeOf(waveform().averaged); }

void CWaveSeq::averageDataQ(double* volts) const { std::ranges::copy(waveform().averaged, volts); }

void CWaveSeq::dipulseQ(double* x, double* y) const {
    const Waveform& wave = waveform();
    check("Waveform(Dipulse Extraction)",
          tracefold_waveDipulse_Q(sizeOf(wave.averaged), wave.averaged.data(), sizeOf(wave.bits), wave.bits.data(),
                                  wave.samplesPerBit, x, y));
}

void CWaveSeq::correlationQ(double* x, double* y) const {
    const Waveform& wave = waveform();
    check("Waveform(Auto-Correlation)",
          tracefold_waveCorrelation_Q(sizeOf(wave.averaged), wave.averaged.data(), wave.samplesPerBit, x, y));
}

void CWaveSeq::taaQ(double* taa, double* positive, double* negative, double* asymmetry) const {
    const Waveform& wave = waveformFor(taa, positive, negative, asymmetry);
    check("Waveform(TAA)",
          tracefold_waveTaa_Q(sizeOf(wave.averaged), wave.averaged.data(), taa, positive, negative, asymmetry));
}

// The library counts in bits. The asymmetry is a ratio, and has no unit to change.
void CWaveSeq::pulseWidthQ(double threshold, double* width, double* positive, double* negative,
                           double* asymmetry) const {
    const Waveform& wave = waveformFor(width, positive, negative, asymmetry);
    check("Waveform(PW)", tracefold_wavePw_Q(sizeOf(wave.averaged), wave.averaged.data(), wave.samplesPerBit, threshold,
                                             width, positive, negative, asymmetry));
    for (double* time : {width, positive, negative})
        *time /= wave.bitRate;
}

void CWaveSeq::baselineQ(double* baseline, double* first, double* second, double* difference) const {
    const Waveform& wave = waveformFor(baseline, first, second, difference);
    check("Waveform(Baseline)",
          tracefold_waveBaseLine_Q(sizeOf(wave.averaged), wave.averaged.data(), baseline, first, second, difference));
}

void CWaveSeq::timeAsymmetryQ(double* asymmetry, double* first, double* second) const {
    const Waveform& wave = waveformFor(asymmetry, first, second);
    check("Waveform(Time Asymmetry)", tracefold_waveTimAsym_Q(sizeOf(wave.averaged), wave.averaged.data(),
                                                              wave.samplesPerBit, asymmetry, first, second));
    for (double* time : {asymmetry, first, second})
        *time /= wave.bitRate;
}

void CWaveSeq::snrQ(double* decibels) const {
    const Waveform& wave = waveformFor(decibels);
    check("Waveform(Auto-Correlation SNR)",
          tracefold_waveAcSnr_Q(sizeOf(wave.resampled), wave.resampled.data(), sizeOf(wave.averaged), decibels));
}

void CWaveSeq::dipulseNltsQ(double position, double* nlts) const {
    const Waveform& wave = waveformFor(nlts);
    check("Waveform(NLTS of the Dipulse Extract method)",
          tracefold_waveDeNlts_Q(sizeOf(wave.averaged), wave.averaged.data(), sizeOf(wave.bits), wave.bits.data(),
                                 wave.samplesPerBit, position, nlts));
}

void CWaveSeq::correlationNltsQ(double position, double* nlts) const {
    const Waveform& wave = waveformFor(nlts);
    check("Waveform(NLTS of the Time Correlation method)",
          tracefold_waveTcNlts_Q(sizeOf(wave.averaged), wave.averaged.data(), wave.samplesPerBit, position, nlts));
}

} // namespace capi
