// The exported functions of the older read channel's driver library.
#include "tkr7167.h"

#include "rig/standins/read_channel/module.h"

#include <algorithm>
#include <cstddef>
#include <vector>

using namespace rig::standins;
using namespace rig::standins::read_channel;

namespace {

constexpr std::size_t kMostSteps = 1024;
constexpr std::int32_t kMostRegisters = 256; // in one transfer
constexpr std::int16_t kMostRegistersOfAPoint = 16;
constexpr const char* kTestSignals[Module::kTestSignals][2] = {{"FILT", "Output of the low-pass filter"},
                                                               {"RCLK", "Recovered clock"}};

using Instrument = Module;
using WrongByte = TrackReading::WrongByte;
Driver<Instrument> driver(0x71670001);

void putBits(int32_t* count, uint8_t* packed, const std::vector<bool>& bits) {
    put(count, bits.size());
    if (!packed) return;
    std::fill_n(packed, (bits.size() + 7) / 8, 0);
    for (std::size_t i = 0; i < bits.size(); ++i)
        packed[i / 8] |= bits[i] << (7 - i % 8);
}

/// Gives the status of the whole fetch.
Status putCounts(int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* sectors, int32_t* notCounted,
                 const std::vector<Count>& counts) {
    put(count, counts.size());
    putColumn(statuses, counts, &Count::status);
    putColumn(errorBytes, counts, &Count::errorBytes);
    putColumn(sectors, counts, &Count::sectors);
    putColumn(notCounted, counts, &Count::notCounted);
    return std::ranges::count(counts, kOverflow, &Count::status) ? kOverflow : 0;
}

void putWrongBytes(int32_t* sectors, int32_t* positions, uint16_t* read, uint16_t* written,
                   const std::vector<WrongByte>& wrong) {
    putColumn(sectors, wrong, &WrongByte::sector);
    putColumn(positions, wrong, &WrongByte::position);
    putColumn(read, wrong, &WrongByte::read);
    putColumn(written, wrong, &WrongByte::written);
}

Module::Registers registersOf(int16_t perPoint, int16_t count, const int16_t* addresses, const int16_t* upperBits,
                              const int16_t* lowerBits, const int16_t* values) {
    platform::requirePointers(kOutOfRange, upperBits, lowerBits, values);
    if (perPoint < 1 || perPoint > kMostRegistersOfAPoint || listed(count, addresses).size() % perPoint != 0)
        throw Failure{kOutOfRange};
    Module::Registers registers{perPoint, {}};
    for (int16_t i = 0; i < count; ++i) {
        const int32_t address = addresses[i] == -1 ? -1 : static_cast<uint16_t>(addresses[i]);
        registers.fields.push_back({address, upperBits[i], lowerBits[i], values[i]});
        registers.fields.back().check();
    }
    return registers;
}

void checkTransfer(int32_t count, const uint16_t* addresses, const uint16_t* values) {
    if (count < 1 || count > kMostRegisters || !addresses || !values) throw Failure{kOutOfRange};
}

int16_t sweepKind(int16_t category) { return ChannelIc::tuning(category).affectsWriting ? 1 : 2; }

} // namespace

#define EXPORT(name) tkr7167_##name
#include "rig/standins/exports.inc"

int32_t tkr7167_set_error_callback(uint32_t session, tkr7167_ErrorCallback callback, void* userData) {
    return driver.setErrorCallback(session, callback, userData);
}
int32_t tkr7167_subIdn_Q(uint32_t session, char* text1, char* text2, char* text3, char* text4, char* text5) {
    return driver.call(session, [&](Module&) {
        put(text1, "RC410");
        put(text2, "K7167-66501");
        put(text3, "A");
        put(text4, "1.2");
        put(text5, "JP66501001");
    });
}

SETTING(writGatePol, int16_t)
SETTING(readGatePol, int16_t)
SETTING(trigPol, int16_t)
SETTING(trigSour, int16_t)
SETTING(trigDel, double)
SETTING(gateJitter, double)
SETTING(outpFfl, uint16_t)
SETTING(refCloc, double)
SETTING(clocSour, int16_t)
SETTING(userDataRate, double)
SETTING(inpRang, double)
SETTING(erasFreq, double)
SETTING(sectCoun, int32_t)
SETTING(sectDataLeng, int32_t)
SETTING(sectPrePattLeng, int32_t)
SETTING(tracPrePattLeng, int32_t)
SETTING(gapLeng, int32_t)
SETTING(precStat, uint16_t)
SETTING(readErrRep, int32_t)
SETTING(filtProgFc, double)
SETTING(filtProgBoost, double)
SETTING(detType, int16_t)
SETTING(testSignSel, int16_t)
SETTING_PAIR(dataLogMode, uint16_t, uint16_t)
int32_t tkr7167_writDataMode(uint32_t session, int16_t encoding, uint16_t value1, uint16_t value2) {
    return driver.set(session, &Module::writDataMode, encoding, value1, value2);
}
int32_t tkr7167_writDataMode_Q(uint32_t session, int16_t* encoding, uint16_t* value1, uint16_t* value2) {
    return driver.get(session, &Module::writDataMode, encoding, value1, value2);
}
int32_t tkr7167_precVal(uint32_t session, int16_t pattern, double value) {
    return driver.call(session, [&](Module& module) { module.precVal(pattern).set(value); });
}
int32_t tkr7167_precVal_Q(uint32_t session, int16_t pattern, double* value) {
    return driver.call(session, [&](Module& module) { module.precVal(pattern).get(value); });
}
int32_t tkr7167_tracGatePer(uint32_t session, double seconds) {
    return driver.call(session, [&](Module& module) { module.setTrackPeriod(seconds); });
}
int32_t tkr7167_tracGatePer_Q(uint32_t session, double* seconds) {
    return driver.call(session, [&](Module& module) { put(seconds, module.trackPeriod()); });
}
int32_t tkr7167_sectByteCoun_Q(uint32_t session, int32_t* bytes) {
    return driver.call(session, [&](Module& module) { put(bytes, module.sectorBytes()); });
}
int32_t tkr7167_byteLeng_Q(uint32_t session, int16_t* bits) {
    return driver.call(session, [&](Module&) { put(bits, kByteBits); });
}
int32_t tkr7167_prePattRepPer_Q(uint32_t session, int16_t* period) {
    return driver.call(session, [&](Module&) { put(period, 2); });
}
int32_t tkr7167_updateState(uint32_t session) {
    return driver.call(session, [&](Module&) { /* nothing here lags behind the registers */ });
}

// Patterns

int32_t tkr7167_segRep(uint32_t session, int16_t* segment, int16_t period) {
    return driver.call(session, [&](Module& module) { put(segment, module.addPattern(Module::repetitive, period)); });
}
int32_t tkr7167_segRep_Q(uint32_t session, int16_t segment, int16_t* period) {
    return driver.call(session,
                       [&](Module& module) { put(period, module.pattern(segment, Module::repetitive).first); });
}
int32_t tkr7167_segChir(uint32_t session, int16_t* segment, int16_t start, int16_t stop) {
    return driver.call(session, [&](Module& module) { put(segment, module.addPattern(Module::chirp, start, stop)); });
}
int32_t tkr7167_segChir_Q(uint32_t session, int16_t segment, int16_t* start, int16_t* stop) {
    return driver.call(session, [&](Module& module) {
        put(start, module.pattern(segment, Module::chirp).first);
        put(stop, module.pattern(segment).second);
    });
}
int32_t tkr7167_segPran(uint32_t session, int16_t* segment, int32_t coefficient, int32_t initialValue) {
    return driver.call(session, [&](Module& module) {
        put(segment, module.addPattern(Module::pseudoRandom, coefficient, initialValue));
    });
}
int32_t tkr7167_segPran_Q(uint32_t session, int16_t segment, int32_t* coefficient, int32_t* initialValue) {
    return driver.call(session, [&](Module& module) {
        put(coefficient, module.pattern(segment, Module::pseudoRandom).first);
        put(initialValue, module.pattern(segment).second);
    });
}
int32_t tkr7167_segBloc(uint32_t session, int16_t* segment, int32_t bits, const uint8_t* data) {
    return driver.call(session, [&](Module& module) { put(segment, module.addPattern(Module::block, bits, 0, data)); });
}
int32_t tkr7167_segBloc_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data) {
    return driver.call(session,
                       [&](Module& module) { putBits(bits, data, module.pattern(segment, Module::block).data.bits); });
}
int32_t tkr7167_segErase(uint32_t session, int16_t* segment, int16_t kind) {
    return driver.call(session, [&](Module& module) { put(segment, module.addPattern(Module::erase, kind)); });
}
int32_t tkr7167_segErase_Q(uint32_t session, int16_t segment, int16_t* kind) {
    return driver.call(session, [&](Module& module) { put(kind, module.pattern(segment, Module::erase).first); });
}
int32_t tkr7167_segCle(uint32_t session, int16_t segment) {
    return driver.call(session, [&](Module& module) { module.clearPattern(segment); });
}
int32_t tkr7167_segType_Q(uint32_t session, int16_t segment, int16_t* type) {
    return driver.call(session, [&](Module& module) { put(type, static_cast<int16_t>(module.pattern(segment).type)); });
}
int32_t tkr7167_segBitData_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data) {
    return driver.call(session, [&](Module& module) { putBits(bits, data, module.pattern(segment).data.bits); });
}
int32_t tkr7167_sectUserData_Q(uint32_t session, int16_t segment, int32_t sector, uint16_t* data) {
    return driver.call(session, [&](Module& module) {
        if (sector < 0 || sector >= module.sectCoun.value()) throw Failure{kOutOfRange};
        putList(nullptr, data, module.sectorData(segment));
    });
}

// Segments and sequences

SEGMENTS(Oper, oper, int16_t)
SEGMENTS(DataSeg, dataSeg, int16_t)

int32_t tkr7167_seqSegReadChanMultReg(uint32_t session, uint32_t* segment, int16_t registers, int16_t count,
                                      const int16_t* addresses, const int16_t* upperBits, const int16_t* lowerBits,
                                      const int16_t* values) {
    return driver.call(session, [&](Module& module) {
        put(segment, module.registers.add(registersOf(registers, count, addresses, upperBits, lowerBits, values)));
    });
}
int32_t tkr7167_seqSegReadChanMultRegRedef(uint32_t session, uint32_t segment, int16_t registers, int16_t count,
                                           const int16_t* addresses, const int16_t* upperBits, const int16_t* lowerBits,
                                           const int16_t* values) {
    return driver.call(session, [&](Module& module) {
        module.registers.at(segment) = registersOf(registers, count, addresses, upperBits, lowerBits, values);
    });
}
int32_t tkr7167_seqSegReadChanMultReg_Q(uint32_t session, uint32_t segment, int16_t* registers, int16_t* count,
                                        int16_t* addresses, int16_t* upperBits, int16_t* lowerBits, int16_t* values) {
    return driver.call(session, [&](Module& module) {
        const auto& [perPoint, fields] = module.registers.at(segment);
        put(registers, perPoint);
        put(count, fields.size());
        putColumn(addresses, fields, &Field::address);
        putColumn(upperBits, fields, &Field::upperBit);
        putColumn(lowerBits, fields, &Field::lowerBit);
        putColumn(values, fields, &Field::value);
    });
}
int32_t tkr7167_seqSegReadChanMultRegDel(uint32_t session, uint32_t segment) {
    return driver.call(session, [&](Module& module) { module.removeSegment(module.registers, segment); });
}
int32_t tkr7167_seqSegReadChanReg(uint32_t session, uint32_t* segment, int16_t count, const int16_t* addresses,
                                  const int16_t* upperBits, const int16_t* lowerBits, const int16_t* values) {
    return tkr7167_seqSegReadChanMultReg(session, segment, 1, count, addresses, upperBits, lowerBits, values);
}
int32_t tkr7167_seqSegReadChanRegRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* addresses,
                                       const int16_t* upperBits, const int16_t* lowerBits, const int16_t* values) {
    return tkr7167_seqSegReadChanMultRegRedef(session, segment, 1, count, addresses, upperBits, lowerBits, values);
}
int32_t tkr7167_seqSegReadChanReg_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* addresses,
                                    int16_t* upperBits, int16_t* lowerBits, int16_t* values) {
    return tkr7167_seqSegReadChanMultReg_Q(session, segment, nullptr, count, addresses, upperBits, lowerBits, values);
}
int32_t tkr7167_seqSegReadChanRegDel(uint32_t session, uint32_t segment) {
    return tkr7167_seqSegReadChanMultRegDel(session, segment);
}

int32_t tkr7167_seq(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                    const uint32_t* operations, const uint32_t* dataSegments, const uint32_t* readChanRegs) {
    return driver.call(session, [&](Module& module) {
        platform::requirePointers(kOutOfRange, sequence, operations, dataSegments, readChanRegs);
        std::vector<Module::Step> list;
        for (int16_t points : listed(steps, counts, kMostSteps))
            list.push_back({points, *operations++, *dataSegments++, *readChanRegs++});
        *sequence = module.defineSequence(list);
    });
}
int32_t tkr7167_seq_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* operations,
                      uint32_t* dataSegments, uint32_t* readChanRegs) {
    return driver.call(session, [&](Module& module) {
        const std::vector<Module::Step>& list = module.sequences.at(sequence);
        put(steps, list.size());
        putColumn(counts, list, &Module::Step::points);
        putColumn(operations, list, &Module::Step::oper);
        putColumn(dataSegments, list, &Module::Step::dataSeg);
        putColumn(readChanRegs, list, &Module::Step::registers);
    });
}
int32_t tkr7167_seqDel(uint32_t session, uint32_t sequence) {
    return driver.call(session, [&](Module& module) { module.sequences.remove(sequence); });
}
int32_t tkr7167_initImmSeq(uint32_t session, uint32_t sequence) {
    return driver.call(session, [&](Module& module) { module.startSequence(sequence); });
}
int32_t tkr7167_wai(uint32_t session) {
    return driver.afterReadings(session, [&](Module&) {});
}
int32_t tkr7167_abor(uint32_t session) {
    return driver.call(session, [&](Module& module) { module.readings.cancel(); });
}

// Results

int32_t tkr7167_fetch_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* sectors,
                        int32_t* notCounted) {
    return driver.afterReadings(session, [&](Module& module) {
        return putCounts(count, statuses, errorBytes, sectors, notCounted, module.points());
    });
}
int32_t tkr7167_fetchSect_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* sectors,
                            int32_t* notCounted) {
    return driver.afterReadings(session, [&](Module& module) {
        return putCounts(count, statuses, errorBytes, sectors, notCounted, module.lastReading().sectors());
    });
}
int32_t tkr7167_fetchChanQual_Q(uint32_t session, int16_t* count, double* quality, int32_t* sectors,
                                int32_t* notCounted) {
    return driver.afterReadings(session, [&](Module& module) {
        putColumn(quality, module.points(), &Count::quality);
        putCounts(count, nullptr, nullptr, sectors, notCounted, module.points());
    });
}
int32_t tkr7167_fetchRawChanQual_Q(uint32_t session, int16_t* count, double* quality) {
    return driver.afterReadings(session, [&](Module& module) {
        put(count, module.lastReading().sectors().size());
        putColumn(quality, module.lastReading().sectors(), &Count::quality);
    });
}
int32_t tkr7167_fetchErrLengHist_Q(uint32_t session, int32_t* histogram) {
    return driver.afterReadings(session, [&](Module& module) {
        platform::requirePointers(kOutOfRange, histogram);
        std::ranges::copy(module.lastReading().errorLengths(), histogram);
    });
}
int32_t tkr7167_fetchRawDataSize_Q(uint32_t session, int32_t* records) {
    return driver.afterReadings(session,
                                [&](Module& module) { put(records, module.lastReading().wrongBytes().size()); });
}
int32_t tkr7167_fetchRawData_Q(uint32_t session, int32_t* sectors, int32_t* positions, uint16_t* readWords,
                               uint16_t* writtenWords) {
    return driver.afterReadings(session, [&](Module& module) {
        putWrongBytes(sectors, positions, readWords, writtenWords, module.lastReading().wrongBytes());
    });
}
int32_t tkr7167_fetchSectRawDataSize_Q(uint32_t session, int32_t sector, int32_t* records) {
    return driver.afterReadings(session,
                                [&](Module& module) { put(records, module.lastReading().wrongBytes(sector).size()); });
}
int32_t tkr7167_fetchSectRawData_Q(uint32_t session, int32_t sector, int32_t* positions, uint16_t* readWords,
                                   uint16_t* writtenWords) {
    return driver.afterReadings(session, [&](Module& module) {
        putWrongBytes(nullptr, positions, readWords, writtenWords, module.lastReading().wrongBytes(sector));
    });
}
int32_t tkr7167_fetchSectReadData_Q(uint32_t session, int32_t sector, uint16_t* data) {
    return driver.afterReadings(session, [&](Module& module) {
        std::vector<uint16_t> read = module.lastReading().readData(sector);
        read.resize(module.sectDataLeng.value()); /* what the caller has room for */
        putList(nullptr, data, read);
    });
}

// The read channel IC

int32_t tkr7167_readChanIdn_Q(uint32_t session, char* name, int32_t* chipRevision) {
    return driver.call(session, [&](Module&) {
        put(name, "RC410");
        put(chipRevision, 2);
    });
}
int32_t tkr7167_codeRate_Q(uint32_t session, double* rate) {
    return driver.call(session, [&](Module&) { put(rate, Module::kCodeRate); });
}
int32_t tkr7167_readChanRegCoun_Q(uint32_t session, int16_t* registers) {
    return driver.call(session, [&](Module&) { put(registers, ChannelIc::kTunings.size()); });
}
int32_t tkr7167_readChanRegAddr_Q(uint32_t session, int16_t* addresses) {
    return driver.call(session, [&](Module&) {
        putColumn(addresses, std::vector(ChannelIc::kTunings.begin(), ChannelIc::kTunings.end()),
                  &ChannelIc::Tuning::address);
    });
}
int32_t tkr7167_readChanRegBitLeng_Q(uint32_t session, int16_t* bits) {
    return driver.call(session, [&](Module&) { put(bits, 16); });
}
int32_t tkr7167_readChanReg(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t value) {
    return driver.call(session, [&](Module& module) { module.ic.write({address, upperBit, lowerBit, value}); });
}
int32_t tkr7167_readChanReg_Q(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t* value) {
    return driver.call(session, [&](Module& module) { put(value, module.ic.read({address, upperBit, lowerBit, 0})); });
}
int32_t tkr7167_readChanMultReg(uint32_t session, int32_t count, const uint16_t* addresses, const uint16_t* values) {
    return driver.call(session, [&](Module& module) {
        checkTransfer(count, addresses, values);
        for (int32_t i = 0; i < count; ++i)
            module.ic.write({addresses[i], 15, 0, values[i]});
    });
}
int32_t tkr7167_readChanMultReg_Q(uint32_t session, int32_t count, const uint16_t* addresses, uint16_t* values) {
    return driver.call(session, [&](Module& module) {
        checkTransfer(count, addresses, values);
        for (int32_t i = 0; i < count; ++i)
            put(&values[i], module.ic.read({addresses[i], 15, 0, 0}));
    });
}
int32_t tkr7167_readChanRegSave(uint32_t session, int16_t configuration) {
    return driver.call(session, [&](Module& module) { module.ic.save(configuration); });
}
int32_t tkr7167_readChanRegRecall(uint32_t session, int16_t configuration) {
    return driver.call(session, [&](Module& module) { module.ic.recall(configuration); });
}
int32_t tkr7167_readChanAdaptRegCollect(uint32_t session) {
    return driver.call(session, [&](Module& module) { module.ic.collectAdaptive(); });
}
int32_t tkr7167_readChanAdaptRegResume(uint32_t session) {
    return driver.call(session, [&](Module& module) { module.ic.resumeAdaptive(); });
}
int32_t tkr7167_readChanReset(uint32_t session) {
    return driver.call(session, [&](Module& module) { module.ic.reset(); });
}
int32_t tkr7167_firTapReset(uint32_t session) {
    return driver.call(session, [&](Module& module) { module.ic.reset(ChannelIc::kFirTaps); });
}
int32_t tkr7167_readChanProp(uint32_t session, int32_t property, const double* values) {
    return driver.call(session, [&](Module& module) { module.property(property).set(listed(1, values).front()); });
}
int32_t tkr7167_readChanProp_Q(uint32_t session, int32_t property, double* values) {
    return driver.call(session, [&](Module& module) { module.property(property).get(values); });
}
int32_t tkr7167_testSignCoun_Q(uint32_t session, int16_t* count) {
    return driver.call(session, [&](Module&) { put(count, Module::kTestSignals); });
}
int32_t tkr7167_testSignStr_Q(uint32_t session, int16_t index, char* text1, char* text2) {
    return driver.call(session, [&](Module& module) {
        if (!module.testSignSel.limits().accepts(index)) throw Failure{kOutOfRange};
        put(text1, kTestSignals[index][0]);
        put(text2, kTestSignals[index][1]);
    });
}

// Optimisation. Each category has one register field: address, upper bit, lower bit, number of values, the values.

int32_t tkr7167_chanOptReadChanRegSize_Q(uint32_t session, int16_t category, int16_t* size) {
    return driver.call(session, [&](Module&) {
        ChannelIc::tuning(category);
        put(size, 1);
    });
}
int32_t tkr7167_chanOptReadChanReg_Q(uint32_t session, int16_t category, int16_t index, int16_t* kind, int16_t* value1,
                                     int16_t* value2, int16_t* value3, int16_t* value4, int16_t* values) {
    return driver.call(session, [&](Module&) {
        if (index != 0) throw Failure{kOutOfRange};
        put(kind, sweepKind(category));
        put(value1, ChannelIc::tuning(category).address);
        put(value2, 3);
        put(value3, 0);
        put(value4, ChannelIc::kTuningValues);
        for (int16_t value = 0; values && value < ChannelIc::kTuningValues; ++value)
            values[value] = value;
    });
}
int32_t tkr7167_chanOptSeqType_Q(uint32_t session, int16_t category, int16_t* kind) {
    return driver.call(session, [&](Module&) { put(kind, sweepKind(category)); });
}
int32_t tkr7167_initChanOpt(uint32_t session, int16_t count, const int16_t* categories) {
    return driver.call(session, [&](Module& module) {
        for (int16_t category : listed(count, categories))
            module.ic.reset(ChannelIc::tuning(category).address);
    });
}
int32_t tkr7167_chanOptHndlDef(uint32_t session, int16_t category, uint32_t registerSegment, uint32_t* handle) {
    return driver.call(session,
                       [&](Module& module) { put(handle, module.beginOptimisation(category, registerSegment)); });
}
int32_t tkr7167_chanOptHndlDel(uint32_t session, uint32_t handle) {
    return driver.call(session, [&](Module& module) { module.endOptimisation(handle); });
}
int32_t tkr7167_execChanOpt(uint32_t session, uint32_t handle, uint16_t* result) {
    return driver.afterReadings(session, [&](Module& module) { put(result, module.continueOptimisation(handle)); });
}
int32_t tkr7167_initChanQualLevel(uint32_t session) {
    return driver.call(session, [&](Module& module) { module.narrowQualityRange(); });
}
int32_t tkr7167_adjustChanQualLevel(uint32_t session, double level, uint16_t* result) {
    return driver.call(session, [&](Module& module) { put(result, module.adjustQualityRange(level)); });
}
int32_t tkr7167_adjChanQualLevel(uint32_t session, uint16_t* result) {
    return driver.afterReadings(session, [&](Module& module) { put(result, module.adjustQualityRange()); });
}
