// The flat functions of tracefold.h: each checks its arguments, builds the waveform, runs one analysis and stores the
// results. Failures become codes and reach the caller's error handler here.
#include "tracefold.h"

#include "wave/analyses.h"
#include "wave/errors.h"
#include "wave/write_pattern.h"

#include <atomic>
#include <bit>
#include <cstring>
#include <limits>

using namespace tracefold;

namespace {

std::atomic<tracefold_ErrorHandler> errorHandler = nullptr;

/// Reports the exception being handled and returns its code.
std::int32_t report(const char* function) noexcept {
    const trfold_errorinfo error = currentError();
    try {
        if (const auto handler = errorHandler.load()) handler(function, error.getNum(), error.getDesc());
    } catch (...) { // thrown by the handler, not to pass through a C function
    }
    return error.getNum();
}

/// Runs the body of a flat function that was given these pointers.
template <class Body>
std::int32_t call(const char* function, std::initializer_list<const void*> pointers, Body body) {
    try {
        for (const void* pointer : pointers)
            require(pointer != nullptr, kInvalidArgument, "argument has NULL pointers.");
        body();
        return 0;
    } catch (...) {
        return report(function);
    }
}

template <class T>
cm_vector<T> copy(std::int32_t size, const T* values) {
    return cm_vector<T>(values, values + size);
}

/// Samples that lie `step` apart.
UniformWave waveform(std::int32_t size, const double* samples, double step) { return {0.0, step, copy(size, samples)}; }

void requireSamples(std::int32_t waveSize) { require(waveSize >= 1, kInvalidSize, "invalid size."); }
void requireRate(std::int32_t overSampRate, const char* text = "") { require(overSampRate >= 1, kInvalidRange, text); }
void requirePulseArguments(std::int32_t waveSize, std::int32_t overSampRate, double threshold) {
    requireSamples(waveSize);
    requireRate(overSampRate, "invalid argument(OverSampRate)");
    require(0.0 <= threshold && threshold <= 1.0, kInvalidRange, "Threshold range(0.0-1.0)");
}
void requirePatternArguments(std::int32_t waveSize, std::int32_t writeDataSize, std::int32_t overSampRate) {
    require(waveSize >= 1 && writeDataSize >= 1, kInvalidSize, "invalid size.");
    requireRate(overSampRate);
    require(waveSize == std::int64_t{writeDataSize} * overSampRate, kInvalidSize, "invalid size or OverSampRate.");
}

/// Stores the first results; what there are too few of is 0.
void storePoints(const UniformWave& wave, std::int32_t count, double* xs, double* ys) {
    for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i) {
        xs[i] = i < wave.size() ? wave.x(i) : 0.0;
        ys[i] = i < wave.size() ? wave.y(i) : 0.0;
    }
}

/// A pseudo-random pattern of full length (2^k - 1 bits, from 127 on) is known so well that the record is best compared
/// with its ideal waveform.
bool isPseudoRandom(const cm_vector<int>& writeData) {
    return countOnes(writeData) != 2 && writeData.size() >= 127 && std::has_single_bit(writeData.size() + 1);
}

} // namespace

std::int32_t tracefold_error_message(std::int32_t code, char* message) {
    return call(__func__, {message}, [&] { std::strcpy(message, get_trfold_error_message(code).c_str()); });
}

tracefold_ErrorHandler tracefold_set_error_handler(tracefold_ErrorHandler handler) {
    return errorHandler.exchange(handler);
}

std::int32_t tracefold_resampleWaveform(std::int32_t waveSize, const double* wave, std::int32_t writeDataSize,
                                        const std::int32_t* writeData, double sampleRate, double bitRate,
                                        std::int32_t overSampRate, std::int32_t resultSize, double* result) {
    return call(__func__, {wave, writeData, result}, [&] {
        require(waveSize >= 1 && resultSize >= 1 && writeDataSize >= 1, kInvalidSize, "invalid array size.");
        const double gridLength = (waveSize - 1.0) * (1.0 / sampleRate) * bitRate * overSampRate;
        require(sampleRate > 0.0 && bitRate > 0.0 && overSampRate >= 1 && std::isfinite(sampleRate) &&
                    std::isfinite(bitRate) && gridLength < std::numeric_limits<std::int32_t>::max(),
                kInvalidRange, "invalid rate.");
        require(resultSize >= std::int64_t{writeDataSize} * overSampRate, kInvalidRange, "invalid wave size.");

        const cm_vector<int> pattern = copy(writeDataSize, writeData);
        double clockRatio;
        const auto resampled = resampleWave(waveform(waveSize, wave, 1.0 / sampleRate), pattern, bitRate, overSampRate,
                                            !isPseudoRandom(pattern), clockRatio);
        require(resampled.size() >= static_cast<std::size_t>(resultSize), kWaveTooShort,
                "calcurated wave size is shorter than wave size.");
        std::copy_n(resampled.samples.begin(), resultSize, result);
    });
}

std::int32_t tracefold_waveAverage(std::int32_t waveSize, const double* wave, std::int32_t aveSize, double* aveData) {
    return call(__func__, {wave, aveData}, [&] {
        require(waveSize >= 1 && aveSize >= 1, kInvalidSize, "invalid size.");
        require(waveSize / aveSize >= 1, kInvalidSize, "waveSize is too short.");
        const auto average = aveWave(waveform(waveSize, wave, 1.0), aveSize, waveSize / aveSize);
        std::copy(average.samples.begin(), average.samples.end(), aveData);
    });
}

std::int32_t tracefold_waveTaa_Q(std::int32_t waveSize, const double* wave, double* taa, double* taaPlus,
                                 double* taaMinus, double* taaAsymmetry) {
    return call(__func__, {wave, taa, taaPlus, taaMinus, taaAsymmetry}, [&] {
        requireSamples(waveSize);
        const auto amplitudes = TAA(waveform(waveSize, wave, 1.0));
        *taaPlus = amplitudes[0];
        *taaMinus = amplitudes[1];
        *taa = amplitudes[2];
        *taaAsymmetry = amplitudes[3];
    });
}

std::int32_t tracefold_wavePw_Q(std::int32_t waveSize, const double* wave, std::int32_t overSampRate, double threshold,
                                double* pw, double* pwPlus, double* pwMinus, double* pwAsymmetry) {
    return call(__func__, {wave, pw, pwPlus, pwMinus, pwAsymmetry}, [&] {
        requirePulseArguments(waveSize, overSampRate, threshold);
        const auto widths = PWxx(waveform(waveSize, wave, 1.0 / overSampRate), threshold);
        *pwPlus = widths[0];
        *pwMinus = widths[1];
        *pw = widths[2];
        *pwAsymmetry = widths[3];
    });
}

std::int32_t tracefold_waveBaseLine_Q(std::int32_t waveSize, const double* wave, double* baseLine, double* baseLine1,
                                      double* baseLine2, double* baseLineDiff) {
    return call(__func__, {wave, baseLine, baseLine1, baseLine2, baseLineDiff}, [&] {
        requireSamples(waveSize);
        const auto levels = BaseLine(waveform(waveSize, wave, 1.0));
        *baseLine1 = levels[0];
        *baseLine2 = levels[1];
        *baseLine = levels[2];
        *baseLineDiff = levels[3];
    });
}

std::int32_t tracefold_waveParam_Q(std::int32_t waveSize, const double* wave, std::int32_t overSampRate,
                                   double threshold, double* row0, double* row1, double* row2, double* row3) {
    return call(__func__, {wave, row0, row1, row2, row3}, [&] {
        requirePulseArguments(waveSize, overSampRate, threshold);
        const auto parameters = ParamAll(waveform(waveSize, wave, 1.0 / overSampRate), threshold);
        double* const rows[] = {row0, row1, row2, row3};
        for (std::size_t r = 0; r < 4; ++r)
            for (std::size_t c = 0; c < (r == 3 ? 3 : 4); ++c)
                rows[r][c] = parameters(r, c);
    });
}

std::int32_t tracefold_waveTimAsym_Q(std::int32_t waveSize, const double* wave, std::int32_t overSampRate,
                                     double* timeAsym, double* timeAsym1, double* timeAsym2) {
    return call(__func__, {wave, timeAsym, timeAsym1, timeAsym2}, [&] {
        requireSamples(waveSize);
        requireRate(overSampRate);
        const auto timing = TimeAsym(waveform(waveSize, wave, 1.0 / overSampRate));
        *timeAsym = timing[0];
        *timeAsym1 = timing[1];
        *timeAsym2 = timing[2];
    });
}

std::int32_t tracefold_waveAcSnr_Q(std::int32_t waveSize, const double* wave, std::int32_t nCycle, double* snr) {
    return call(__func__, {wave, snr}, [&] {
        requireSamples(waveSize);
        require(nCycle >= 1, kInvalidSize, "");
        *snr = ACSNR(copy(waveSize, wave), nCycle);
    });
}

std::int32_t tracefold_waveDeNlts_Q(std::int32_t waveSize, const double* wave, std::int32_t writeDataSize,
                                    const std::int32_t* writeData, std::int32_t overSampRate, double bitPosition,
                                    double* nlts) {
    return call(__func__, {wave, writeData, nlts}, [&] {
        requirePatternArguments(waveSize, writeDataSize, overSampRate);
        const auto dipulse = echoDeconv(waveform(waveSize, wave, 1.0 / overSampRate), copy(writeDataSize, writeData));
        *nlts = DeVal(dipulse.points(), bitPosition, 6.0);
    });
}

std::int32_t tracefold_waveTcNlts_Q(std::int32_t waveSize, const double* wave, std::int32_t overSampRate,
                                    double bitPosition, double* nlts) {
    return call(__func__, {wave, nlts}, [&] {
        requireSamples(waveSize);
        requireRate(overSampRate);
        *nlts = ACVal(AutoCorr(waveform(waveSize, wave, 1.0 / overSampRate)).points(), bitPosition, 6.0);
    });
}

std::int32_t tracefold_waveTcNlts2_Q(std::int32_t waveSize, const double* wave, std::int32_t overSampRate,
                                     std::int32_t patternSize, double bitPosition, double* nlts) {
    return call(__func__, {wave, nlts}, [&] {
        requireSamples(waveSize);
        requireRate(overSampRate);
        require(patternSize >= 1, kInvalidRange, "");
        *nlts =
            ac_nlts(waveform(waveSize, wave, 1.0 / overSampRate), patternSize / overSampRate, 0, 1, bitPosition, 6.0);
    });
}

std::int32_t tracefold_waveDipulse_Q(std::int32_t waveSize, const double* wave, std::int32_t writeDataSize,
                                     const std::int32_t* writeData, std::int32_t overSampRate, double* dipulseX,
                                     double* dipulseY) {
    return call(__func__, {wave, writeData, dipulseX, dipulseY}, [&] {
        requirePatternArguments(waveSize, writeDataSize, overSampRate);
        const auto dipulse = echoDeconv(waveform(waveSize, wave, 1.0 / overSampRate), copy(writeDataSize, writeData));
        storePoints(dipulse, waveSize, dipulseX, dipulseY);
    });
}

std::int32_t tracefold_waveCorrelation_Q(std::int32_t waveSize, const double* wave, std::int32_t overSampRate,
                                         double* corrX, double* corrY) {
    return call(__func__, {wave, corrX, corrY}, [&] {
        requireSamples(waveSize);
        requireRate(overSampRate);
        storePoints(AutoCorr(waveform(waveSize, wave, 1.0 / overSampRate)), waveSize, corrX, corrY);
    });
}

std::int32_t tracefold_waveCorrelation2_Q(std::int32_t waveSize, const double* wave, std::int32_t overSampRate,
                                          std::int32_t corrSize, double* corrX, double* corrY) {
    return call(__func__, {wave, corrX, corrY}, [&] {
        require(corrSize >= 0 && waveSize >= std::int64_t{4} * corrSize, kInvalidSize, "invalid size.");
        requireRate(overSampRate);
        const auto correlation =
            AutoCorr2(waveform(4 * corrSize, wave, 1.0 / overSampRate), corrSize / overSampRate, 0, 1);
        storePoints(correlation, corrSize, corrX, corrY);
    });
}
