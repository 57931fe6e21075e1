// The functions of include/vmxt7167.h. Each one finds the module of its session and runs a row of commands.h or calls
// one member of a part; what that throws becomes the status.
#include "vmxt7167.h"

#include "modules/common/dsp/dsp_registry.h"
#include "modules/vmxt7167/commands.h"
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"

#include <string>

using namespace modules;
using namespace modules::k7167;

namespace {

auto& sessions = *new DspRegistry<CVmxt7167>(kInvalidSession, kNoMemory);

using NumberSegments = SegmentKind<int16_t>;
using TimeSegments = SegmentKind<double>;
using RegisterSegments = SegmentKind<Sequences::RegisterEntry>;

uint16_t readIoRegister(CVmxt7167& module, int32_t address) {
    return module.port().read<uint16_t>(readIo, valuesOf(address));
}
std::string definitionName(CVmxt7167& module) { return partOf<BoardInformation>(module).readChanInfoFileNameQ(); }

} // namespace

int32_t vmxt7167_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    return sessions.open(session, resource, idQuery, reset);
}
int32_t vmxt7167_close(uint32_t session) { return sessions.close(session); }
int32_t vmxt7167_reset(uint32_t session) { return sessions.call(session, &CVmxt7167::reset); }

int32_t vmxt7167_error_query(uint32_t session, int32_t* code, char* text) {
    return sessions.error_query(session, code, text);
}
int32_t vmxt7167_error_message(uint32_t session, int32_t status, char* text) {
    return sessions.error_message(session, status, text);
}
int32_t vmxt7167_set_error_callback(uint32_t session, vmxt7167_ErrorCallback callback, void* userData) {
    return sessions.set_error_callback(session, callback, userData);
}

int32_t vmxt7167_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return sessions.texts(
        session, {{driverRevision, &CVmxt7167::driverRevision}, {firmwareRevision, &CVmxt7167::firmwareRevision}});
}
int32_t vmxt7167_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serial) {
    return sessions.texts(session, {{driverRevision, &CVmxt7167::driverRevision},
                                    {firmwareRevision, &CVmxt7167::firmwareRevision},
                                    {hardwareRevision, &CVmxt7167::hardware_rev_Q},
                                    {serial, &CVmxt7167::serial_Q}});
}
int32_t vmxt7167_subIdn_Q(uint32_t session, char* chipName, char* prodText3, char* prodText1, char* cpldRevision,
                          char* serialNumber) {
    return sessions.call(session, &BoardInformation::subIdnQ, chipName, prodText3, prodText1, cpldRevision,
                         serialNumber);
}
int32_t vmxt7167_board_rev_Q(uint32_t session, char* boardRevision) {
    return sessions.texts(session, {{boardRevision, &CVmxt7167::board_rev_Q}});
}
int32_t vmxt7167_refCloc_Q(uint32_t session, double* frequency) {
    return sessions.ask(session, frequency, &BoardInformation::refClocQ);
}

int32_t vmxt7167_self_test(uint32_t session, int16_t* result, char* message) {
    return sessions.call(session, &CVmxt7167::self_test, result, message);
}
int32_t vmxt7167_self_test_result_Q(uint32_t session, int16_t* total, int16_t* passed, int16_t* failed,
                                    int16_t* skipped, char** lines) {
    return sessions.call(session, &Diagnostics::self_test_resultQ, total, passed, failed, skipped, lines);
}

int32_t vmxt7167_initImmSeq(uint32_t session, uint32_t sequence) {
    return sessions.call(session, &Sequences::initImmSeq, sequence);
}
int32_t vmxt7167_wai(uint32_t session) { return sessions.call(session, &CVmxt7167::wai); }
int32_t vmxt7167_abor(uint32_t session) { return sessions.call(session, &CVmxt7167::abor); }

int32_t vmxt7167_dspPoke(uint32_t session, uint32_t address, uint32_t value) {
    return sessions.call(session, &CVmxt7167::dspPoke, address, value);
}
int32_t vmxt7167_dspPeek(uint32_t session, uint32_t address, uint32_t* value) {
    return sessions.ask(session, value, &CVmxt7167::dspPeek, address);
}

int32_t vmxt7167_segPran(uint32_t session, int16_t* segment, int32_t coefficient, int32_t initialValue) {
    return sessions.ask(session, segment, &DataSegments::segPran, coefficient, initialValue);
}
int32_t vmxt7167_segPran_Q(uint32_t session, int16_t segment, int32_t* coefficient, int32_t* initialValue) {
    return sessions.call(session, &DataSegments::segPranQ, segment, coefficient, initialValue);
}
int32_t vmxt7167_segBloc(uint32_t session, int16_t* segment, int32_t bits, const uint8_t* data) {
    return sessions.ask(session, segment, &DataSegments::segBloc, bits, data);
}
int32_t vmxt7167_segBloc_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data) {
    return sessions.call(session, &DataSegments::segBlocQ, segment, bits, data);
}
int32_t vmxt7167_segCle(uint32_t session, int16_t segment) {
    return sessions.call(session, &DataSegments::segCle, segment);
}
int32_t vmxt7167_segType_Q(uint32_t session, int16_t segment, int16_t* type) {
    return sessions.ask(session, type, &DataSegments::segTypeQ, segment);
}
int32_t vmxt7167_segBitData_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data) {
    return sessions.call(session, &DataSegments::segDataBitQ, segment, bits, data);
}

int32_t vmxt7167_writeRom(uint32_t session, int32_t address, int32_t count, const int32_t* data) {
    return sessions.call(session, &Rom::writeRom, address, count, MayBeNull(data));
}
int32_t vmxt7167_readRom(uint32_t session, int32_t address, int32_t count, int32_t* data) {
    return sessions.call(session, &Rom::readRom, address, count, MayBeNull(data));
}
int32_t vmxt7167_romSize_Q(uint32_t session, int32_t* words) { return sessions.query(session, romSize, words); }
int32_t vmxt7167_writeIo(uint32_t session, int32_t address, int32_t value) {
    return sessions.run(session, writeIo, address, value);
}
int32_t vmxt7167_readIo(uint32_t session, int32_t address, int32_t* value) {
    return sessions.ask(session, value, readIoRegister, address);
}

int32_t vmxt7167_prodInfo(uint32_t session, const char* text1, const char* text2, const char* text3,
                          const char* serialNumber) {
    return sessions.call(session, &BoardInformation::prodInfo, text1, text2, text3, serialNumber);
}
int32_t vmxt7167_prodInfo_Q(uint32_t session, char* text1, char* text2, char* text3, char* serialNumber) {
    return sessions.call(session, &BoardInformation::prodInfoQ, text1, text2, text3, serialNumber);
}
int32_t vmxt7167_chipInfo(uint32_t session, const char* name, const char* description) {
    return sessions.call(session, &BoardInformation::chipInfo, name, description);
}
int32_t vmxt7167_chipInfo_Q(uint32_t session, char* name, char* description) {
    return sessions.call(session, &BoardInformation::chipInfoQ, name, description);
}
int32_t vmxt7167_cpldRev(uint32_t session, const char* revision) {
    return sessions.call(session, &BoardInformation::cpldRev, revision);
}
int32_t vmxt7167_cpldRev_Q(uint32_t session, char* revision) {
    return sessions.call(session, &BoardInformation::cpldRevQ, revision);
}
int32_t vmxt7167_saveProdInfo(uint32_t session) { return sessions.call(session, &BoardInformation::saveProdInfo); }

int32_t vmxt7167_memTest(uint32_t session, int16_t selection) {
    return sessions.call(session, &Diagnostics::memTest, selection);
}
int32_t vmxt7167_memTestResult_Q(uint32_t session, int16_t* result, int32_t* value1, int32_t* value2, int32_t* value3) {
    return sessions.call(session, &Diagnostics::memTestResultQ, result, value1, value2, value3);
}
int32_t vmxt7167_memTestTimeout(uint32_t session, int32_t seconds) {
    return sessions.call(session, &Diagnostics::memTestTimeout, seconds);
}
int32_t vmxt7167_memTestTimeout_Q(uint32_t session, int32_t* seconds) {
    return sessions.ask(session, seconds, &Diagnostics::memTestTimeoutQ);
}
int32_t vmxt7167_execWrit(uint32_t session, int16_t segment) {
    return sessions.call(session, &Sequences::execWrit, segment);
}
int32_t vmxt7167_execRead(uint32_t session, int16_t segment) {
    return sessions.call(session, &Sequences::execRead, segment);
}
int32_t vmxt7167_frunWrit(uint32_t session, int16_t segment) {
    return sessions.call(session, &Sequences::frunWrit, segment);
}
int32_t vmxt7167_frunRead(uint32_t session, int16_t segment) {
    return sessions.call(session, &Sequences::frunRead, segment);
}
int32_t vmxt7167_dcBus_Q(uint32_t session, int16_t bus, double* volts) {
    return sessions.read(session, dcBusQ, volts, bus);
}
int32_t vmxt7167_statLED(uint32_t session, int16_t state) {
    return sessions.call(session, &Diagnostics::statLED, state);
}

int32_t vmxt7167_seqSegOper(uint32_t session, uint32_t* handle, int16_t count, const int16_t* operations) {
    return sessions.ask(session, handle, of(&Sequences::operSegList, &NumberSegments::define), count, operations);
}
int32_t vmxt7167_seqSegOperRedef(uint32_t session, uint32_t handle, int16_t count, const int16_t* operations) {
    return sessions.call(session, of(&Sequences::operSegList, &NumberSegments::redefine), handle, count, operations);
}
int32_t vmxt7167_seqSegOper_Q(uint32_t session, uint32_t handle, int16_t* count, int16_t* operations) {
    return sessions.call(session, of(&Sequences::operSegList, &NumberSegments::query), handle, count, operations);
}
int32_t vmxt7167_seqSegOperDel(uint32_t session, uint32_t handle) {
    return sessions.call(session, of(&Sequences::operSegList, &NumberSegments::remove), handle);
}
int32_t vmxt7167_seqSegDataSeg(uint32_t session, uint32_t* handle, int16_t count, const int16_t* dataSegments) {
    return sessions.ask(session, handle, of(&Sequences::dataSegList, &NumberSegments::define), count, dataSegments);
}
int32_t vmxt7167_seqSegDataSegRedef(uint32_t session, uint32_t handle, int16_t count, const int16_t* dataSegments) {
    return sessions.call(session, of(&Sequences::dataSegList, &NumberSegments::redefine), handle, count, dataSegments);
}
int32_t vmxt7167_seqSegDataSeg_Q(uint32_t session, uint32_t handle, int16_t* count, int16_t* dataSegments) {
    return sessions.call(session, of(&Sequences::dataSegList, &NumberSegments::query), handle, count, dataSegments);
}
int32_t vmxt7167_seqSegDataSegDel(uint32_t session, uint32_t handle) {
    return sessions.call(session, of(&Sequences::dataSegList, &NumberSegments::remove), handle);
}
int32_t vmxt7167_seqSegReadChanReg(uint32_t session, uint32_t* handle, int16_t setting, int16_t count,
                                   const int32_t* addresses, const int32_t* upperBits, const int32_t* lowerBits,
                                   const int32_t* values) {
    return sessions.ask(session, handle, &Sequences::seqSegReadChanRegDef, setting, count, addresses, upperBits,
                        lowerBits, values);
}
int32_t vmxt7167_seqSegReadChanRegRedef(uint32_t session, uint32_t handle, int16_t setting, int16_t count,
                                        const int32_t* addresses, const int32_t* upperBits, const int32_t* lowerBits,
                                        const int32_t* values) {
    return sessions.call(session, &Sequences::seqSegReadChanRegRedef, handle, setting, count, addresses, upperBits,
                         lowerBits, values);
}
int32_t vmxt7167_seqSegReadChanReg_Q(uint32_t session, uint32_t handle, int16_t* setting, int16_t* count,
                                     int32_t* addresses, int32_t* upperBits, int32_t* lowerBits, int32_t* values) {
    return sessions.call(session, &Sequences::seqSegReadChanRegQ, handle, setting, count, addresses, upperBits,
                         lowerBits, values);
}
int32_t vmxt7167_seqSegReadChanRegDel(uint32_t session, uint32_t handle) {
    return sessions.call(session, of(&Sequences::readChanRegSegList, &RegisterSegments::remove), handle);
}
int32_t vmxt7167_seqSegExtWritGateDel(uint32_t session, uint32_t* handle, int16_t count, const double* seconds) {
    return sessions.ask(session, handle, of(&Sequences::extWritGateDelSegList, &TimeSegments::define), count, seconds);
}
int32_t vmxt7167_seqSegExtWritGateDelRedef(uint32_t session, uint32_t handle, int16_t count, const double* seconds) {
    return sessions.call(session, of(&Sequences::extWritGateDelSegList, &TimeSegments::redefine), handle, count,
                         seconds);
}
int32_t vmxt7167_seqSegExtWritGateDel_Q(uint32_t session, uint32_t handle, int16_t* count, double* seconds) {
    return sessions.call(session, of(&Sequences::extWritGateDelSegList, &TimeSegments::query), handle, count, seconds);
}
int32_t vmxt7167_seqSegExtWritGateDelDel(uint32_t session, uint32_t handle) {
    return sessions.call(session, of(&Sequences::extWritGateDelSegList, &TimeSegments::remove), handle);
}
int32_t vmxt7167_seqSegExtWritGateAper(uint32_t session, uint32_t* handle, int16_t count, const double* seconds) {
    return sessions.ask(session, handle, of(&Sequences::extWritGateAperSegList, &TimeSegments::define), count, seconds);
}
int32_t vmxt7167_seqSegExtWritGateAperRedef(uint32_t session, uint32_t handle, int16_t count, const double* seconds) {
    return sessions.call(session, of(&Sequences::extWritGateAperSegList, &TimeSegments::redefine), handle, count,
                         seconds);
}
int32_t vmxt7167_seqSegExtWritGateAper_Q(uint32_t session, uint32_t handle, int16_t* count, double* seconds) {
    return sessions.call(session, of(&Sequences::extWritGateAperSegList, &TimeSegments::query), handle, count, seconds);
}
int32_t vmxt7167_seqSegExtWritGateAperDel(uint32_t session, uint32_t handle) {
    return sessions.call(session, of(&Sequences::extWritGateAperSegList, &TimeSegments::remove), handle);
}

int32_t vmxt7167_seq(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                     const uint32_t* operations, const uint32_t* dataSegments, const uint32_t* readChanRegs,
                     const uint32_t* extWritGateDels, const uint32_t* extWritGateApers) {
    return sessions.ask(session, sequence, &Sequences::seqDef, steps, counts,
                        Sequences::SegmentArrays<const uint32_t>{operations, dataSegments, readChanRegs,
                                                                 extWritGateDels, extWritGateApers});
}
int32_t vmxt7167_seq_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* operations,
                       uint32_t* dataSegments, uint32_t* readChanRegs, uint32_t* extWritGateDels,
                       uint32_t* extWritGateApers) {
    return sessions.call(
        session, &Sequences::seqQ, sequence, steps, counts,
        Sequences::SegmentArrays<uint32_t>{operations, dataSegments, readChanRegs, extWritGateDels, extWritGateApers});
}
int32_t vmxt7167_seqDel(uint32_t session, uint32_t sequence) {
    return sessions.call(session, &Sequences::seqDel, sequence);
}

int32_t vmxt7167_sectCoun(uint32_t session, int32_t sectors) { return sessions.set(session, sectCoun, sectors); }
int32_t vmxt7167_sectCoun_Q(uint32_t session, int32_t* sectors) { return sessions.query(session, sectCoun, sectors); }
int32_t vmxt7167_sectPrePattLeng(uint32_t session, int32_t length) {
    return sessions.set(session, sectPrePattLeng, length);
}
int32_t vmxt7167_sectPrePattLeng_Q(uint32_t session, int32_t* length) {
    return sessions.query(session, sectPrePattLeng, length);
}
int32_t vmxt7167_sectDataLeng(uint32_t session, int32_t length) { return sessions.set(session, sectDataLeng, length); }
int32_t vmxt7167_sectDataLeng_Q(uint32_t session, int32_t* length) {
    return sessions.query(session, sectDataLeng, length);
}
int32_t vmxt7167_sectByteCoun_Q(uint32_t session, int32_t* bytes) {
    return sessions.read(session, sectByteCounQ, bytes);
}
int32_t vmxt7167_sectStat(uint32_t session, int16_t sector, uint16_t state) {
    return sessions.run(session, sectStat, sector, state);
}
int32_t vmxt7167_sectStat_Q(uint32_t session, int16_t sector, uint16_t* state) {
    return sessions.read(session, sectStatQ, state, sector);
}

int32_t vmxt7167_userSyncPatt(uint32_t session, int16_t position, int16_t bits, uint32_t pattern) {
    return sessions.run(session, userSyncPatt, position, bits, pattern);
}
int32_t vmxt7167_userSyncPatt_Q(uint32_t session, int16_t* position, int16_t* bits, uint32_t* pattern) {
    return sessions.call(session, &Patterns::userSyncPattQ, position, bits, pattern);
}
int32_t vmxt7167_userSyncStat(uint32_t session, uint16_t state) { return sessions.set(session, userSyncStat, state); }
int32_t vmxt7167_userSyncStat_Q(uint32_t session, uint16_t* state) {
    return sessions.query(session, userSyncStat, state);
}
int32_t vmxt7167_byteLeng(uint32_t session, int16_t bits) { return sessions.call(session, &Patterns::byteLeng, bits); }
int32_t vmxt7167_byteLeng_Q(uint32_t session, int16_t* bits) { return sessions.query(session, byteLeng, bits); }
int32_t vmxt7167_prePatt(uint32_t session, uint32_t pattern) {
    return sessions.call(session, &Patterns::prePatt, pattern);
}
int32_t vmxt7167_prePatt_Q(uint32_t session, uint32_t* pattern) {
    return sessions.ask(session, pattern, &Patterns::prePattQ);
}
int32_t vmxt7167_prePattRepPer_Q(uint32_t session, int16_t* period) {
    return sessions.ask(session, period, &Patterns::prePattRepPerQ);
}
int32_t vmxt7167_firstSyncPatt(uint32_t session, int16_t count, const uint32_t* bytes) {
    return sessions.call(session, &Patterns::firstSyncPatt, count, bytes);
}
int32_t vmxt7167_firstSyncPatt_Q(uint32_t session, int16_t* count, uint32_t* bytes) {
    return sessions.call(session, &Patterns::firstSyncPattQ, count, bytes);
}
int32_t vmxt7167_syncPatt_Q(uint32_t session, int16_t* count, uint32_t* bytes) {
    return sessions.call(session, &Patterns::syncPattQ, count, bytes);
}
int32_t vmxt7167_updateState(uint32_t session) { return sessions.call(session, &Patterns::updateState); }

int32_t vmxt7167_trigSour(uint32_t session, int16_t source) { return sessions.set(session, trigSour, source); }
int32_t vmxt7167_trigSour_Q(uint32_t session, int16_t* source) { return sessions.query(session, trigSour, source); }
int32_t vmxt7167_armSour(uint32_t session, int16_t source) { return sessions.set(session, armSour, source); }
int32_t vmxt7167_armSour_Q(uint32_t session, int16_t* source) { return sessions.query(session, armSour, source); }
int32_t vmxt7167_sectTrigSour(uint32_t session, int16_t source) { return sessions.set(session, sectTrigSour, source); }
int32_t vmxt7167_sectTrigSour_Q(uint32_t session, int16_t* source) {
    return sessions.query(session, sectTrigSour, source);
}
int32_t vmxt7167_sectTrigEnableDelay(uint32_t session, double seconds) {
    return sessions.set(session, sectTrigEnableDelay, seconds);
}
int32_t vmxt7167_sectTrigEnableDelay_Q(uint32_t session, double* seconds) {
    return sessions.query(session, sectTrigEnableDelay, seconds);
}
int32_t vmxt7167_writGateDest(uint32_t session, int16_t destination) {
    return sessions.set(session, writGateDest, destination);
}
int32_t vmxt7167_writGateDest_Q(uint32_t session, int16_t* destination) {
    return sessions.query(session, writGateDest, destination);
}
int32_t vmxt7167_gatePer(uint32_t session, double seconds) { return sessions.set(session, gatePer, seconds); }
int32_t vmxt7167_gatePer_Q(uint32_t session, double* seconds) { return sessions.query(session, gatePer, seconds); }
int32_t vmxt7167_writGateDel(uint32_t session, double seconds) { return sessions.set(session, writGateDel, seconds); }
int32_t vmxt7167_writGateDel_Q(uint32_t session, double* seconds) {
    return sessions.query(session, writGateDel, seconds);
}
int32_t vmxt7167_writGateAper(uint32_t session, double seconds) { return sessions.set(session, writGateAper, seconds); }
int32_t vmxt7167_writGateAper_Q(uint32_t session, double* seconds) {
    return sessions.query(session, writGateAper, seconds);
}
int32_t vmxt7167_readGateDel(uint32_t session, double seconds) { return sessions.set(session, readGateDel, seconds); }
int32_t vmxt7167_readGateDel_Q(uint32_t session, double* seconds) {
    return sessions.query(session, readGateDel, seconds);
}
int32_t vmxt7167_readGateAper(uint32_t session, double seconds) { return sessions.set(session, readGateAper, seconds); }
int32_t vmxt7167_readGateAper_Q(uint32_t session, double* seconds) {
    return sessions.query(session, readGateAper, seconds);
}
int32_t vmxt7167_syncWind(uint32_t session, double seconds) { return sessions.set(session, syncWind, seconds); }
int32_t vmxt7167_syncWind_Q(uint32_t session, double* seconds) { return sessions.query(session, syncWind, seconds); }
int32_t vmxt7167_syncWindMode(uint32_t session, int16_t mode) { return sessions.set(session, syncWindMode, mode); }
int32_t vmxt7167_syncWindMode_Q(uint32_t session, int16_t* mode) { return sessions.query(session, syncWindMode, mode); }
int32_t vmxt7167_outpGateSel(uint32_t session, int16_t mask) { return sessions.set(session, outpGateSel, mask); }
int32_t vmxt7167_outpGateSel_Q(uint32_t session, int16_t* mask) { return sessions.query(session, outpGateSel, mask); }
int32_t vmxt7167_outpGatePol(uint32_t session, int16_t polarity) {
    return sessions.set(session, outpGatePol, polarity);
}
int32_t vmxt7167_outpGatePol_Q(uint32_t session, int16_t* polarity) {
    return sessions.query(session, outpGatePol, polarity);
}
int32_t vmxt7167_inpGatePol(uint32_t session, int16_t polarity) { return sessions.set(session, inpGatePol, polarity); }
int32_t vmxt7167_inpGatePol_Q(uint32_t session, int16_t* polarity) {
    return sessions.query(session, inpGatePol, polarity);
}

int32_t vmxt7167_burstThr(uint32_t session, int16_t length, int16_t flag) {
    return sessions.call(session, &Results::burstThr, length, flag);
}
int32_t vmxt7167_burstThr_Q(uint32_t session, int16_t* length, int16_t* flag) {
    return sessions.call(session, &Results::burstThrQ, length, flag);
}
int32_t vmxt7167_errThr(uint32_t session, double threshold) { return sessions.set(session, errThr, threshold); }
int32_t vmxt7167_errThr_Q(uint32_t session, double* threshold) { return sessions.query(session, errThr, threshold); }
int32_t vmxt7167_rawDataAccStat(uint32_t session, uint16_t state) {
    return sessions.set(session, rawDataAccStat, state);
}
int32_t vmxt7167_rawDataAccStat_Q(uint32_t session, uint16_t* state) {
    return sessions.query(session, rawDataAccStat, state);
}
int32_t vmxt7167_readErrRep(uint32_t session, int32_t value) { return sessions.set(session, readErrRep, value); }
int32_t vmxt7167_readErrRep_Q(uint32_t session, int32_t* value) { return sessions.query(session, readErrRep, value); }

int32_t vmxt7167_fetch_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* sectors,
                         int32_t* notCounted) {
    return sessions.call(session, &Results::fetch, pointErrors, count, statuses, errorBytes, sectors, notCounted);
}
int32_t vmxt7167_fetchSect_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* reads,
                             int32_t* notCounted) {
    return sessions.call(session, &Results::fetch, sectorErrors, count, statuses, errorBytes, reads, notCounted);
}
int32_t vmxt7167_fetchBurst_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* bursts, int32_t* sectors,
                              int32_t* notCounted) {
    return sessions.call(session, &Results::fetch, pointBursts, count, statuses, bursts, sectors, notCounted);
}
int32_t vmxt7167_fetchSectBurst_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* bursts, int32_t* reads,
                                  int32_t* notCounted) {
    return sessions.call(session, &Results::fetch, sectorBursts, count, statuses, bursts, reads, notCounted);
}
int32_t vmxt7167_fetchChanQual_Q(uint32_t session, int16_t* count, double* quality, int32_t* sectors,
                                 int32_t* notCounted) {
    return sessions.call(session, &Results::fetchChanQualQ, count, quality, sectors, notCounted);
}
int32_t vmxt7167_fetchRawChanQual_Q(uint32_t session, int16_t* count, double* quality) {
    return sessions.call(session, &Results::fetchRawChanQualQ, count, quality);
}

int32_t vmxt7167_fetchLast_Q(uint32_t session, int32_t* errorBytes, int32_t* notCounted, int32_t* counted) {
    return sessions.call(session, &Results::fetchLast, fetchLastQ, errorBytes, notCounted, counted);
}
int32_t vmxt7167_fetchLastChanQual_Q(uint32_t session, double* quality, int32_t* notCounted, int32_t* counted) {
    return sessions.call(session, &Results::fetchLastChanQualQ, quality, notCounted, counted);
}
int32_t vmxt7167_fetchLastBurst_Q(uint32_t session, int32_t* bursts, int32_t* notCounted, int32_t* counted) {
    return sessions.call(session, &Results::fetchLast, fetchLastBurstQ, bursts, notCounted, counted);
}

int32_t vmxt7167_fetchRawDataSize_Q(uint32_t session, int32_t* records) {
    return sessions.ask(session, records, &Results::fetchRawDataSizeQ);
}
int32_t vmxt7167_fetchRawData_Q(uint32_t session, int32_t* sectors, int32_t* positions, int32_t* readBytes,
                                int32_t* writtenBytes) {
    return sessions.call(session, &Results::fetchRawDataQ, MayBeNull(sectors), MayBeNull(positions),
                         MayBeNull(readBytes), MayBeNull(writtenBytes));
}
int32_t vmxt7167_fetchSectRawDataSize_Q(uint32_t session, int32_t sector, int32_t* records) {
    return sessions.ask(session, records, &Results::fetchSectRawDataSizeQ, sector);
}
int32_t vmxt7167_fetchSectRawData_Q(uint32_t session, int32_t sector, int32_t* positions, int32_t* readBytes,
                                    int32_t* writtenBytes) {
    return sessions.call(session, &Results::fetchSectRawDataQ, sector, MayBeNull(positions), MayBeNull(readBytes),
                         MayBeNull(writtenBytes));
}

int32_t vmxt7167_sectUserData_Q(uint32_t session, int16_t segment, int32_t sector, int32_t* data) {
    return sessions.call(session, &Results::sectUserDataQ, segment, sector, data);
}
int32_t vmxt7167_fetchSectReadData_Q(uint32_t session, int32_t sector, int32_t* data) {
    return sessions.call(session, &Results::fetchSectReadDataQ, sector, data);
}

int32_t vmxt7167_readChanReg(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t value) {
    return sessions.call(session, &ReadChannel::readChanReg, address, upperBit, lowerBit, value);
}
int32_t vmxt7167_readChanReg_Q(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t* value) {
    return sessions.ask(session, value, &ReadChannel::readChanRegQ, address, upperBit, lowerBit);
}
int32_t vmxt7167_readChanMultReg(uint32_t session, int32_t count, const int32_t* addresses, const int32_t* values) {
    return sessions.call(session, &ReadChannel::readChanMultReg, count, addresses, values);
}
int32_t vmxt7167_readChanMultReg_Q(uint32_t session, int32_t count, const int32_t* addresses, int32_t* values) {
    return sessions.call(session, &ReadChannel::readChanMultRegQ, count, addresses, values);
}
int32_t vmxt7167_readChanIdn_Q(uint32_t session, char* name, int32_t* chipRevision) {
    return sessions.call(session, &ReadChannel::readChanIdnQ, name, chipRevision);
}

int32_t vmxt7167_readChanInfoFileName(uint32_t session, const char* name) {
    return sessions.call(session, &CVmxt7167::readChanInfoFileName, name);
}
int32_t vmxt7167_readChanInfoFileName_Q(uint32_t session, char* name) {
    return sessions.texts(session, {{name, definitionName}});
}
int32_t vmxt7167_readChanInfoFileStat_Q(uint32_t session, uint16_t* loaded) {
    return sessions.ask(session, loaded, &ReadChannel::readChanInfoFileStatQ);
}
int32_t vmxt7167_readChanBdInfo(uint32_t session, int32_t romWords, double referenceClock) {
    return sessions.call(session, &BoardInformation::readChanBdInfo, romWords, referenceClock);
}
int32_t vmxt7167_readChanBdInfo_Q(uint32_t session, int32_t* romWords, double* referenceClock) {
    return sessions.call(session, &BoardInformation::readChanBdInfoQ, romWords, referenceClock);
}
int32_t vmxt7167_saveReadChanBdInfo(uint32_t session) {
    return sessions.call(session, &BoardInformation::saveReadChanBdInfo);
}
