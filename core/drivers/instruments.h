// The numberings of instruments. Several look alike and differ, so each is a type of its own and mixing them up
// does not compile. Their values are kept in settings and cross the system's interfaces.
#pragma once

#include <cstdint>

namespace core {

/// The kind of instrument behind a resource.
enum class InstrType : std::int32_t {
    headInterface = 0,    // K7161
    filterMatrix = 1,     // K7162
    dataGenerator = 2,    // K7163
    parametric = 3,       // K7164
    readChannel = 4,      // K7167
    oscilloscope = 5,     // GPIB 611, 613
    spectrumAnalyser = 6, // K7166, GPIB 7720A
    spinstand = 7,
    dualCounter = 8,         // K7154
    optSpectrumAnalyser = 9, // GPIB 7721
    none = 10,
};

/// The module that convDrvStatus() marks in a driver's status, by bit 18 + index.
enum class ModuleIndex : std::int32_t {
    headInterface = 0,
    filterMatrix = 1,
    dataGenerator = 2,
    parametric = 3,
    oscilloscope = 4,
    spectrumAnalyser = 5,
    spinstand = 6,
    readChannel = 8,
    dualCounter = 9,
    optSpectrumAnalyser = 10,
};

/// What a step of a user's test sequence works with.
enum class TestModule : std::int32_t {
    headPosition = 0,
    dataGenerator = 1,
    parametric = 2,
    oscilloscope = 3,
    spectrumAnalyser = 4,
    gateOutput = 5,
    readChannel = 6,
    optSpectrumAnalyser = 7,
};

/// What such a step does there.
enum class TestOperation : std::int32_t {
    move = 0,
    erase = 1,
    write = 2,
    read = 3,
    eraseWrite = 4,
    any = 5,
};

/// What a step that reads measures.
enum class TestOption : std::int32_t {
    taa = 0,
    pulseWidth = 1,
    baseline = 2,
    noiseTaa = 3,
    noiseBaseline = 4,
    level = 5,
    spectrum = 6,
    wave = 7,
    none = 8,
    any = 9,
    bitErrorRate = 10,
    channelQuality = 11,
    bitErrorRateDummy = 12,
    bitErrorRateOrQuality = 13,
};

/// Hardware sequences that one test sequence programs.
enum class ModuleSeqTypeList : std::int32_t {
    trigger = 0,
    bnc1 = 1,
    bnc2 = 2,
    headPosition = 3,
    writeCurrent = 4,
    senseCurrent = 5,
    dataGenerator = 6,
    parametric = 7,
    oscilloscope = 8,
    spectrumAnalyser = 9,
    readChannel = 10,
    dualCounter = 11,
    optSpectrumAnalyser = 12,
};
inline constexpr int kModuleSeqTypes = 13;

/// Kinds of values that a hardware segment holds. The oscilloscope and the spectrum analysers have none to program;
/// their kinds only take part when a segment is deleted.
enum class ModuleSegTypeList : std::int32_t {
    triggerInterval = 0,
    triggerPattern = 1,
    bnc1 = 2,
    bnc2 = 3,
    headPosition = 4,
    writeCurrent = 5,
    senseCurrent = 6,
    dataPattern = 7,
    dataGeneratorBitRate = 8,
    precompensation0 = 9,
    precompensation1 = 10,
    precompensation2 = 11,
    precompensation3 = 12,
    gateDelay = 13,
    dataDelay = 14,
    gateAperture = 15,
    dataAperture = 16,
    repetitionPeriod = 17,
    parametricBitRate = 18,
    measurement = 19,
    range = 20,
    parametricTriggerDelay = 21,
    parametricAperture = 22,
    oscilloscope = 23,
    spectrumAnalyser = 24,
    readChannelOperation = 25,
    readChannelDataSegment = 26,
    readChannelRegisters = 27,
    writeGateDelay = 28,
    writeGateAperture = 29,
    optSpectrumAnalyser = 31,
};

/// A trigger line. Every module's trigger port takes 0 to 7 as the same number and maps the others in its own way.
enum class ModuleTrigLineType : std::int32_t { bnc1 = 8, bnc2 = 9, none = 17 };

/// 0 or 1; each input and output says what they mean to it.
enum class ModulePolarityType : std::int32_t {};

/// How the polarity of the sense current goes from one read to the next, 0 to 2; that of the write data, 0 or 1.
enum class ModuleSensCurrPolModeType : std::int32_t {};
enum class ModuleWritDataPolModeType : std::int32_t {};

enum class ModuleErasType : std::int32_t { dcPositive = 0, dcNegative = 1, ac = 2 };

/// Whether the data generator can precompensate.
enum class ModulePrecInfoType : std::int32_t { available = 0, noOption = 1, notSupported = 2 };

/// What the read channel does at a point of a sequence.
enum class BertOperType : std::int32_t { write = 1, readErrors = 2, readQuality = 3, readDummy = 4 };

/// Sub-boards with product information of their own: 0 to 3 in the head interface module, 4 to 7 in the filter matrix.
enum class SubModuleType : std::int32_t { headAmpBuffer = 2, headAmp = 3, firstFilter = 4, readChannel = 8 };

/// The logic levels of the write data that a head amplifier takes, 0 or 1.
enum class ModuleSignalLevelType : std::int32_t {};

/// The line that carries the write gate to the head interface, 0 to 2; older modules know only 0.
enum class ModuleWriteGateType : std::int32_t {};

/// How the core reaches the spinstand.
enum class SsDriverType : std::int32_t { adapter = 0, plugIn = 1, com = 2, none = 3 };

} // namespace core
