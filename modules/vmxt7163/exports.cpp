// The functions of include/vmxt7163.h. Each one finds the module of its session and runs a command of its manual or
// calls one member; what that throws becomes the status.
#include "vmxt7163.h"

#include "modules/common/dsp/dsp_registry.h"
#include "modules/vmxt7163/module.h"
#include "modules/vmxt7163/statuses.h"

using namespace modules;
using namespace modules::k7163;

namespace {

auto& sessions = *new DspRegistry<CVmxt7163>(VI_ERROR_INV_OBJECT, kNoMemory);

using NumberSegments = SegmentKind<int16_t>;
using RealSegments = SegmentKind<double>;

/// What a query of a data segment leaves in its outputs when it fails.
enum class OnFailure { unchanged, zero };

template <typename... Numbers>
int32_t queryDataSegment(uint32_t session, const Command& kind, OnFailure onFailure, int16_t dataSegment,
                         Numbers*... results) {
    auto query = [&](CVmxt7163& module, Numbers*... outputs) {
        if (onFailure == OnFailure::zero) give({}, outputs...);
        give(module.seg_Q(kind, dataSegment), outputs...);
    };
    return sessions.call(session, query, results...);
}

void selfTest(CVmxt7163& module, int16_t* result, char* message) {
    const CVmxt7163::Diagnosis found = module.diagnose();
    *result = found.result;
    platform::copyText(message, sessions.kTextSize, found.text);
    if (found.result == 0) module.reset();
}

} // namespace

// Session, identification and errors
int32_t vmxt7163_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    if (session) *session = 0;
    return sessions.open(session, resource, idQuery, reset);
}
int32_t vmxt7163_close(uint32_t session) { return sessions.close(session); }
int32_t vmxt7163_reset(uint32_t session) { return sessions.call(session, &CVmxt7163::reset); }
int32_t vmxt7163_self_test(uint32_t session, int16_t* result, char* message) {
    return sessions.call(session, selfTest, result, message);
}
int32_t vmxt7163_error_query(uint32_t session, int32_t* code, char* message) {
    return sessions.error_query(session, code, message);
}
int32_t vmxt7163_error_message(uint32_t session, int32_t status, char* message) {
    return sessions.error_message(session, status, message);
}
int32_t vmxt7163_set_error_callback(uint32_t session, vmxt7163_ErrorCallback callback, void* userData) {
    return sessions.set_error_callback(session, callback, userData);
}
int32_t vmxt7163_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return sessions.texts(
        session, {{driverRevision, &CVmxt7163::driverRevision}, {firmwareRevision, &CVmxt7163::firmwareRevision}});
}
int32_t vmxt7163_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serialNumber) {
    return sessions.texts(session, {{driverRevision, &CVmxt7163::driverRevision},
                                    {firmwareRevision, &CVmxt7163::firmwareRevision},
                                    {hardwareRevision, &CVmxt7163::hardware_rev_Q},
                                    {serialNumber, &CVmxt7163::serial_Q}});
}
int32_t vmxt7163_board_rev_Q(uint32_t session, char* boardRevision) {
    return sessions.texts(session, {{boardRevision, &CVmxt7163::board_rev_Q}});
}

// Channel bit rate (bit/s) and clocks
int32_t vmxt7163_chanBitRateImm(uint32_t session, double bitRate) {
    return sessions.call(session, &CVmxt7163::chan_bit_rate_imm, bitRate);
}
int32_t vmxt7163_chanBitRate_Q(uint32_t session, double* bitRate) {
    return sessions.query(session, chanBitRateImm, bitRate);
}
int32_t vmxt7163_chanBitRateRang_Q(uint32_t session, double* minimum, double* maximum) {
    return sessions.call(session, &CVmxt7163::chan_bit_rate_rang_Q, minimum, maximum);
}
int32_t vmxt7163_clocRefSour(uint32_t session, int16_t source) { return sessions.set(session, clocRefSour, source); }
int32_t vmxt7163_clocRefSour_Q(uint32_t session, int16_t* source) {
    return sessions.query(session, clocRefSour, source);
}
int32_t vmxt7163_clocOutSour(uint32_t session, int16_t source) { return sessions.set(session, clocOutSour, source); }
int32_t vmxt7163_clocOutSour_Q(uint32_t session, int16_t* source) {
    return sessions.query(session, clocOutSour, source);
}

// Single patterns, periods and lengths in bits
int32_t vmxt7163_selPatt(uint32_t session, int16_t pattern) { return sessions.set(session, selPatt, pattern); }
int32_t vmxt7163_selPatt_Q(uint32_t session, int16_t* pattern) { return sessions.query(session, selPatt, pattern); }
int32_t vmxt7163_repPatt(uint32_t session, int16_t period) { return sessions.set(session, repPatt, period); }
int32_t vmxt7163_repPatt_Q(uint32_t session, int16_t* period) { return sessions.query(session, repPatt, period); }
int32_t vmxt7163_chirPatt(uint32_t session, int16_t start, int16_t stop) {
    return sessions.set(session, chirPatt, start, stop);
}
int32_t vmxt7163_chirPatt_Q(uint32_t session, int16_t* start, int16_t* stop) {
    return sessions.query(session, chirPatt, start, stop);
}
int32_t vmxt7163_pranPatt(uint32_t session, int32_t coefficient, int32_t initialValue) {
    return sessions.set(session, pranPatt, coefficient, initialValue);
}
int32_t vmxt7163_pranPatt_Q(uint32_t session, int32_t* coefficient, int32_t* initialValue) {
    return sessions.query(session, pranPatt, coefficient, initialValue);
}
int32_t vmxt7163_blockPatt(uint32_t session, int32_t bitCount, const char* pattern) {
    return sessions.call(session, &CVmxt7163::block_patt, bitCount, pattern);
}
int32_t vmxt7163_blockPatt_Q(uint32_t session, int32_t* bitCount, char* pattern) {
    return sessions.call(session, &CVmxt7163::block_patt_Q, bitCount, pattern);
}
int32_t vmxt7163_prePatt(uint32_t session, int16_t period, int16_t wordLength) {
    return sessions.call(session, &CVmxt7163::pre_patt, period, wordLength);
}
int32_t vmxt7163_prePatt_Q(uint32_t session, int16_t* period, int16_t* wordLength) {
    return sessions.query(session, prePatt, period, wordLength);
}
int32_t vmxt7163_preDataPol(uint32_t session, int16_t polarity) { return sessions.set(session, preDataPol, polarity); }
int32_t vmxt7163_preDataPol_Q(uint32_t session, int16_t* polarity) {
    return sessions.query(session, preDataPol, polarity);
}
int32_t vmxt7163_postDataPol(uint32_t session, int16_t polarity) {
    return sessions.set(session, postDataPol, polarity);
}
int32_t vmxt7163_postDataPol_Q(uint32_t session, int16_t* polarity) {
    return sessions.query(session, postDataPol, polarity);
}
int32_t vmxt7163_writeDataPolMode(uint32_t session, int16_t mode) {
    return sessions.set(session, writeDataPolMode, mode);
}
int32_t vmxt7163_writeDataPolMode_Q(uint32_t session, int16_t* mode) {
    return sessions.query(session, writeDataPolMode, mode);
}

// Gate and data timing in seconds
int32_t vmxt7163_gateDel(uint32_t session, double seconds) { return sessions.set(session, gateDel, seconds); }
int32_t vmxt7163_gateDel_Q(uint32_t session, double* seconds) { return sessions.query(session, gateDel, seconds); }
int32_t vmxt7163_gateAper(uint32_t session, double seconds) { return sessions.set(session, gateAper, seconds); }
int32_t vmxt7163_gateAper_Q(uint32_t session, double* seconds) { return sessions.query(session, gateAper, seconds); }
int32_t vmxt7163_gateDest(uint32_t session, int16_t destination) {
    return sessions.set(session, gateDest, destination);
}
int32_t vmxt7163_gateDest_Q(uint32_t session, int16_t* destination) {
    return sessions.query(session, gateDest, destination);
}
int32_t vmxt7163_gateContMode(uint32_t session, int16_t mode) { return sessions.set(session, gateContMode, mode); }
int32_t vmxt7163_gateContMode_Q(uint32_t session, int16_t* mode) { return sessions.query(session, gateContMode, mode); }
int32_t vmxt7163_dataDel(uint32_t session, double seconds) { return sessions.set(session, dataDel, seconds); }
int32_t vmxt7163_dataDel_Q(uint32_t session, double* seconds) { return sessions.query(session, dataDel, seconds); }
int32_t vmxt7163_dataAper(uint32_t session, double seconds) { return sessions.set(session, dataAper, seconds); }
int32_t vmxt7163_dataAper_Q(uint32_t session, double* seconds) { return sessions.query(session, dataAper, seconds); }
int32_t vmxt7163_dataDelOffset(uint32_t session, double seconds) {
    return sessions.call(session, &CVmxt7163::data_del_offset, seconds);
}
int32_t vmxt7163_dataDelOffset_Q(uint32_t session, double* seconds) {
    return sessions.query(session, dataDelOffset, seconds);
}
int32_t vmxt7163_dataAperOffset(uint32_t session, double seconds) {
    return sessions.call(session, &CVmxt7163::data_aper_offset, seconds);
}
int32_t vmxt7163_dataAperOffset_Q(uint32_t session, double* seconds) {
    return sessions.query(session, dataAperOffset, seconds);
}

// Data segments: bit patterns in the module, known by their numbers
int32_t vmxt7163_segErase(uint32_t session, int16_t* dataSegment, int16_t polarity) {
    return sessions.ask(session, dataSegment, &CVmxt7163::seg, &segErase, valuesOf(polarity));
}
int32_t vmxt7163_segErase_Q(uint32_t session, int16_t dataSegment, int16_t* polarity) {
    return queryDataSegment(session, segErase, OnFailure::unchanged, dataSegment, polarity);
}
int32_t vmxt7163_segRep(uint32_t session, int16_t* dataSegment, int16_t period) {
    return sessions.ask(session, dataSegment, &CVmxt7163::seg, &segRep, valuesOf(period));
}
int32_t vmxt7163_segRep_Q(uint32_t session, int16_t dataSegment, int16_t* period) {
    return queryDataSegment(session, segRep, OnFailure::zero, dataSegment, period);
}
int32_t vmxt7163_segChir(uint32_t session, int16_t* dataSegment, int16_t start, int16_t stop) {
    return sessions.ask(session, dataSegment, &CVmxt7163::seg, &segChir, valuesOf(start, stop));
}
int32_t vmxt7163_segChir_Q(uint32_t session, int16_t dataSegment, int16_t* start, int16_t* stop) {
    return queryDataSegment(session, segChir, OnFailure::zero, dataSegment, start, stop);
}
int32_t vmxt7163_segPran(uint32_t session, int16_t* dataSegment, int32_t coefficient, int32_t initialValue,
                         int16_t modulation) {
    return sessions.ask(session, dataSegment, &CVmxt7163::seg, &segPran,
                        valuesOf(coefficient, initialValue, modulation));
}
int32_t vmxt7163_segPran_Q(uint32_t session, int16_t dataSegment, int32_t* coefficient, int32_t* initialValue,
                           int16_t* modulation) {
    return queryDataSegment(session, segPran, OnFailure::zero, dataSegment, coefficient, initialValue, modulation);
}
int32_t vmxt7163_segHarmElim(uint32_t session, int16_t* dataSegment) {
    return sessions.ask(session, dataSegment, &CVmxt7163::seg, &segHarmElim, valuesOf());
}
int32_t vmxt7163_segBloc(uint32_t session, int16_t* dataSegment, int32_t bitCount, const uint8_t* packedBits) {
    return sessions.ask(session, dataSegment, &CVmxt7163::seg_bloc, bitCount, packedBits);
}
int32_t vmxt7163_segBloc_Q(uint32_t session, int16_t dataSegment, int32_t* bitCount, uint8_t* packedBits) {
    return sessions.call(session, &CVmxt7163::seg_bloc_Q, dataSegment, bitCount, packedBits);
}
int32_t vmxt7163_segCle(uint32_t session, int16_t dataSegment) { return sessions.run(session, segCle, dataSegment); }
int32_t vmxt7163_segDataSel(uint32_t session, int16_t dataSegment) {
    return sessions.set(session, segDataSel, dataSegment);
}
int32_t vmxt7163_segDataSel_Q(uint32_t session, int16_t* dataSegment) {
    return sessions.query(session, segDataSel, dataSegment);
}
int32_t vmxt7163_segType_Q(uint32_t session, int16_t dataSegment, int16_t* kind) {
    return sessions.read(session, segType_Q, kind, dataSegment);
}
int32_t vmxt7163_segChanBitData_Q(uint32_t session, int16_t dataSegment, int32_t* bitCount, uint8_t* packedBits) {
    return sessions.call(session, &CVmxt7163::seg_chan_bit_data_Q, dataSegment, bitCount, packedBits);
}

// Sequence segments: the values that one setting takes point by point, at most 1024
int32_t vmxt7163_seqSegChanBitRate(uint32_t session, uint32_t* segment, int16_t count, const double* bitRates) {
    return sessions.ask(session, segment, of(&CVmxt7163::bitRateSegments, &RealSegments::define), count, bitRates);
}
int32_t vmxt7163_seqSegChanBitRateRedef(uint32_t session, uint32_t segment, int16_t count, const double* bitRates) {
    return sessions.call(session, of(&CVmxt7163::bitRateSegments, &RealSegments::redefine), segment, count, bitRates);
}
int32_t vmxt7163_seqSegChanBitRate_Q(uint32_t session, uint32_t segment, int16_t* count, double* bitRates) {
    return sessions.call(session, of(&CVmxt7163::bitRateSegments, &RealSegments::query), segment, count, bitRates);
}
int32_t vmxt7163_seqSegChanBitRateDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&CVmxt7163::bitRateSegments, &RealSegments::remove), segment);
}
int32_t vmxt7163_seqSegDataSeg(uint32_t session, uint32_t* segment, int16_t count, const int16_t* dataSegments) {
    return sessions.ask(session, segment, of(&CVmxt7163::dataSegments, &NumberSegments::define), count, dataSegments);
}
int32_t vmxt7163_seqSegDataSegRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* dataSegments) {
    return sessions.call(session, of(&CVmxt7163::dataSegments, &NumberSegments::redefine), segment, count,
                         dataSegments);
}
int32_t vmxt7163_seqSegDataSeg_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* dataSegments) {
    return sessions.call(session, of(&CVmxt7163::dataSegments, &NumberSegments::query), segment, count, dataSegments);
}
int32_t vmxt7163_seqSegDataSegDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&CVmxt7163::dataSegments, &NumberSegments::remove), segment);
}
int32_t vmxt7163_seqSegGateDel(uint32_t session, uint32_t* segment, int16_t count, const double* seconds) {
    return sessions.ask(session, segment, of(&CVmxt7163::gateDelaySegments, &RealSegments::define), count, seconds);
}
int32_t vmxt7163_seqSegGateDelRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds) {
    return sessions.call(session, of(&CVmxt7163::gateDelaySegments, &RealSegments::redefine), segment, count, seconds);
}
int32_t vmxt7163_seqSegGateDel_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds) {
    return sessions.call(session, of(&CVmxt7163::gateDelaySegments, &RealSegments::query), segment, count, seconds);
}
int32_t vmxt7163_seqSegGateDelDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&CVmxt7163::gateDelaySegments, &RealSegments::remove), segment);
}
int32_t vmxt7163_seqSegGateAper(uint32_t session, uint32_t* segment, int16_t count, const double* seconds) {
    return sessions.ask(session, segment, of(&CVmxt7163::gateApertureSegments, &RealSegments::define), count, seconds);
}
int32_t vmxt7163_seqSegGateAperRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds) {
    return sessions.call(session, of(&CVmxt7163::gateApertureSegments, &RealSegments::redefine), segment, count,
                         seconds);
}
int32_t vmxt7163_seqSegGateAper_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds) {
    return sessions.call(session, of(&CVmxt7163::gateApertureSegments, &RealSegments::query), segment, count, seconds);
}
int32_t vmxt7163_seqSegGateAperDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&CVmxt7163::gateApertureSegments, &RealSegments::remove), segment);
}
int32_t vmxt7163_seqSegDataDel(uint32_t session, uint32_t* segment, int16_t count, const double* seconds) {
    return sessions.ask(session, segment, of(&CVmxt7163::dataDelaySegments, &RealSegments::define), count, seconds);
}
int32_t vmxt7163_seqSegDataDelRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds) {
    return sessions.call(session, of(&CVmxt7163::dataDelaySegments, &RealSegments::redefine), segment, count, seconds);
}
int32_t vmxt7163_seqSegDataDel_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds) {
    return sessions.call(session, of(&CVmxt7163::dataDelaySegments, &RealSegments::query), segment, count, seconds);
}
int32_t vmxt7163_seqSegDataDelDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&CVmxt7163::dataDelaySegments, &RealSegments::remove), segment);
}
int32_t vmxt7163_seqSegDataAper(uint32_t session, uint32_t* segment, int16_t count, const double* seconds) {
    return sessions.ask(session, segment, of(&CVmxt7163::dataApertureSegments, &RealSegments::define), count, seconds);
}
int32_t vmxt7163_seqSegDataAperRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds) {
    return sessions.call(session, of(&CVmxt7163::dataApertureSegments, &RealSegments::redefine), segment, count,
                         seconds);
}
int32_t vmxt7163_seqSegDataAper_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds) {
    return sessions.call(session, of(&CVmxt7163::dataApertureSegments, &RealSegments::query), segment, count, seconds);
}
int32_t vmxt7163_seqSegDataAperDel(uint32_t session, uint32_t segment) {
    return sessions.call(session, of(&CVmxt7163::dataApertureSegments, &RealSegments::remove), segment);
}

// Sequences: every step has a number of points and one segment of each kind
int32_t vmxt7163_seq(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* points,
                     const uint32_t* bitRateSegments, const uint32_t* dataSegments, const uint32_t* gateDelaySegments,
                     const uint32_t* gateApertureSegments, const uint32_t* dataDelaySegments,
                     const uint32_t* dataApertureSegments) {
    const CVmxt7163::SegmentArrays<const uint32_t> segments{bitRateSegments,   dataSegments,
                                                            gateDelaySegments, gateApertureSegments,
                                                            dataDelaySegments, dataApertureSegments};
    return sessions.ask(session, sequence, &CVmxt7163::seq, steps, points, segments);
}
int32_t vmxt7163_seq_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* points, uint32_t* bitRateSegments,
                       uint32_t* dataSegments, uint32_t* gateDelaySegments, uint32_t* gateApertureSegments,
                       uint32_t* dataDelaySegments, uint32_t* dataApertureSegments) {
    const CVmxt7163::SegmentArrays<uint32_t> segments{bitRateSegments,      dataSegments,      gateDelaySegments,
                                                      gateApertureSegments, dataDelaySegments, dataApertureSegments};
    return sessions.call(session, &CVmxt7163::seq_Q, sequence, steps, points, segments);
}
int32_t vmxt7163_seqDel(uint32_t session, uint32_t sequence) {
    return sessions.call(session, &CVmxt7163::seq_del, sequence);
}
int32_t vmxt7163_segLoopMode(uint32_t session, uint16_t on) { return sessions.set(session, segLoopMode, on != 0); }
int32_t vmxt7163_segLoopMode_Q(uint32_t session, uint16_t* on) {
    return sessions.ask(session, on, [](CVmxt7163& module) { return module.port().query(segLoopMode)[0] == 1; });
}

// Trigger and output
int32_t vmxt7163_trigSour(uint32_t session, int16_t source) { return sessions.set(session, trigSour, source); }
int32_t vmxt7163_trigSour_Q(uint32_t session, int16_t* source) { return sessions.query(session, trigSour, source); }
int32_t vmxt7163_trigCoun(uint32_t session, int32_t count) {
    return sessions.call(session, &CVmxt7163::trig_count, count);
}
int32_t vmxt7163_trigCoun_Q(uint32_t session, int32_t* count) {
    return sessions.ask(session, count, &CVmxt7163::trig_count_Q);
}
int32_t vmxt7163_trigImm(uint32_t session) { return sessions.run(session, trigImm); }
int32_t vmxt7163_initCont(uint32_t session, uint16_t on) {
    return sessions.call(session, &CVmxt7163::init_cont, on != 0);
}
int32_t vmxt7163_initCont_Q(uint32_t session, uint16_t* on) {
    return sessions.ask(session, on, &CVmxt7163::init_cont_seq_Q);
}
int32_t vmxt7163_initImm(uint32_t session) { return sessions.call(session, &CVmxt7163::init_imm); }
int32_t vmxt7163_initImmSeq(uint32_t session, uint32_t sequence) {
    return sessions.call(session, &CVmxt7163::init_imm_seq, sequence);
}
int32_t vmxt7163_wai(uint32_t session) { return sessions.call(session, &CVmxt7163::wai); }
int32_t vmxt7163_abor(uint32_t session) { return sessions.call(session, &CVmxt7163::abort); }
int32_t vmxt7163_initFrun(uint32_t session) { return sessions.call(session, &CVmxt7163::init_frun); }
int32_t vmxt7163_aborFrun(uint32_t session) { return sessions.call(session, &CVmxt7163::abort_frun); }

// Service: diagnoses
int32_t vmxt7163_diagPattMem(uint32_t session) { return sessions.run(session, diagPattMem); }
int32_t vmxt7163_diagChanClock(uint32_t session) { return sessions.run(session, diagChanClock); }
int32_t vmxt7163_diagWritGate(uint32_t session) { return sessions.run(session, diagWritGate); }

// Service: skew calibration
int32_t vmxt7163_calSkewExec(uint32_t session, double bitRate, int32_t count) {
    return sessions.call(session, &CVmxt7163::cal_skew_exec, bitRate, count);
}
int32_t vmxt7163_calSkewStat(uint32_t session, uint16_t on) { return sessions.set(session, calSkewStat, on); }
int32_t vmxt7163_calSkewStat_Q(uint32_t session, uint16_t* on) {
    return sessions.ask(session, on, [](CVmxt7163& module) { return module.port().query(calSkewStat)[0] != 0; });
}
int32_t vmxt7163_calSkewSour(uint32_t session, int16_t source) { return sessions.set(session, calSkewSour, source); }
int32_t vmxt7163_calSkewSour_Q(uint32_t session, int16_t* source) {
    return sessions.query(session, calSkewSour, source);
}
int32_t vmxt7163_calSkewThr(uint32_t session, double threshold) { return sessions.set(session, calSkewThr, threshold); }
int32_t vmxt7163_calSkewThr_Q(uint32_t session, double* threshold) {
    return sessions.query(session, calSkewThr, threshold);
}
int32_t vmxt7163_calSkewDel(uint32_t session, int32_t delay) { return sessions.set(session, calSkewDel, delay); }
int32_t vmxt7163_calSkewDel_Q(uint32_t session, int32_t* delay) { return sessions.query(session, calSkewDel, delay); }
int32_t vmxt7163_calSkewDelVal(uint32_t session, int32_t value) { return sessions.set(session, calSkewDelVal, value); }
int32_t vmxt7163_calSkewDelVal_Q(uint32_t session, int32_t* value) {
    return sessions.query(session, calSkewDelVal, value);
}
int32_t vmxt7163_calSkewDelSweRangAuto(uint32_t session, uint16_t on) {
    return sessions.set(session, calSkewDelSweRangAuto, on);
}
int32_t vmxt7163_calSkewDelSweRangAuto_Q(uint32_t session, uint16_t* on) {
    return sessions.query(session, calSkewDelSweRangAuto, on);
}
int32_t vmxt7163_calSkewDelSweRang(uint32_t session, double first, double second) {
    return sessions.set(session, calSkewDelSweRang, first, second);
}
int32_t vmxt7163_calSkewDelSweRang_Q(uint32_t session, double* first, double* second) {
    return sessions.query(session, calSkewDelSweRang, first, second);
}
int32_t vmxt7163_calSkewInt(uint32_t session, int32_t interval) { return sessions.set(session, calSkewInt, interval); }
int32_t vmxt7163_calSkewInt_Q(uint32_t session, int32_t* interval) {
    return sessions.query(session, calSkewInt, interval);
}
int32_t vmxt7163_calSkewRes_Q(uint32_t session, int16_t* state, int32_t* firstResult, int32_t* secondResult,
                              int32_t* firstIndex, int32_t* lastIndex, uint32_t* values) {
    return sessions.call(session, &CVmxt7163::cal_skew_res_Q, state, firstResult, secondResult, firstIndex, lastIndex,
                         values);
}
int32_t vmxt7163_calSkewList_Q(uint32_t session, int32_t* state, int32_t* count, double* delays, int32_t* firstValues,
                               int32_t* secondValues) {
    return sessions.call(session, &CVmxt7163::cal_skew_list_Q, state, count, delays, firstValues, secondValues);
}

// Service: calibration data in flash, and the table of the programmable delay (1024 entries)
int32_t vmxt7163_writeCalData(uint32_t session) { return sessions.run(session, writeCalData); }
int32_t vmxt7163_calDataProgDel(uint32_t session, int32_t count, const int32_t* settings, const double* delays) {
    return sessions.call(session, &CVmxt7163::caldata_progdel, count, settings, delays);
}
int32_t vmxt7163_calDataProgDel_Q(uint32_t session, int32_t* count, int32_t* settings, double* delays) {
    return sessions.call(session, &CVmxt7163::caldata_progdel_Q, count, settings, delays);
}
int32_t vmxt7163_calDataProgDelCsum(uint32_t session, uint16_t checksum) {
    return sessions.set(session, calDataProgDelCsum, checksum);
}

// Service: clock generator
int32_t vmxt7163_vcoFreq(uint32_t session, double hertz) { return sessions.call(session, &CVmxt7163::vco_freq, hertz); }
int32_t vmxt7163_vcoFreq_Q(uint32_t session, double* hertz) { return sessions.query(session, vcoFreq, hertz); }
int32_t vmxt7163_vcoFreqDiv(uint32_t session, int16_t divider) {
    return sessions.call(session, &CVmxt7163::vco_freq_div, divider);
}
int32_t vmxt7163_vcoFreqDiv_Q(uint32_t session, int16_t* divider) {
    return sessions.query(session, vcoFreqDiv, divider);
}
int32_t vmxt7163_loadFreq(uint32_t session) { return sessions.run(session, loadFreq); }

// Service: monitors, LED, auxiliary port
int32_t vmxt7163_dcBus_Q(uint32_t session, int16_t channel, double* value) {
    return sessions.ask(session, value, &CVmxt7163::dc_bus_Q, channel);
}
int32_t vmxt7163_selDcBus(uint32_t session, int16_t channel) { return sessions.set(session, selDcBus, channel); }
int32_t vmxt7163_selDcBus_Q(uint32_t session, int16_t* channel) { return sessions.query(session, selDcBus, channel); }
int32_t vmxt7163_dcBusAd_Q(uint32_t session, int16_t* value) { return sessions.read(session, dcBusAd_Q, value); }
int32_t vmxt7163_temp_Q(uint32_t session, int16_t sensor, double* temperature) {
    return sessions.read(session, temp_Q, temperature, sensor);
}
int32_t vmxt7163_skewMonAd_Q(uint32_t session, int16_t channel, int16_t* value) {
    return sessions.read(session, skewMonAd_Q, value, channel);
}
int32_t vmxt7163_tickCount_Q(uint32_t session, int32_t* ticks) { return sessions.read(session, tickCount_Q, ticks); }
int32_t vmxt7163_statLED(uint32_t session, int16_t state) {
    return sessions.call(session, &CVmxt7163::stat_LED, state);
}
int32_t vmxt7163_outpPortAux(uint32_t session, int16_t value) { return sessions.set(session, outpPortAux, value); }
int32_t vmxt7163_outpPortAux_Q(uint32_t session, int16_t* value) { return sessions.query(session, outpPortAux, value); }

// Service: register window, pattern memory (at most 4096 words a call), DSP memory
int32_t vmxt7163_parenWrite(uint32_t session, int16_t address, int32_t value) {
    return sessions.run(session, parenWrite, address, value);
}
int32_t vmxt7163_parenRead(uint32_t session, int16_t address, int32_t* value) {
    return sessions.read(session, parenRead, value, address);
}
int32_t vmxt7163_patMem(uint32_t session, int32_t count, int32_t address, const uint32_t* words) {
    return sessions.call(session, &CVmxt7163::pat_mem, count, address, words);
}
int32_t vmxt7163_patMem_Q(uint32_t session, int32_t count, int32_t address, uint32_t* words) {
    return sessions.call(session, &CVmxt7163::pat_mem_Q, count, address, words);
}
int32_t vmxt7163_dspPoke(uint32_t session, uint32_t address, uint32_t value) {
    return sessions.call(session, &CVmxt7163::dspPoke, address, value);
}
int32_t vmxt7163_dspPeek(uint32_t session, uint32_t address, uint32_t* value) {
    return sessions.ask(session, value, &CVmxt7163::dspPeek, address);
}
