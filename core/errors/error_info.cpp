#include "core/errors/error_info.h"

#include "platform/status.h"
#include "platform/text.h"
#include "platform/visa/visa.h"
#include "tkr7300_status.h"

#include <atomic>
#include <iterator>
#include <string>

namespace core {

using platform::copyText;

constexpr CTestErrorInfo::ErrMsgInfo CTestErrorInfo::errMsgInfo[89] = {
    {tkr7300_ERROR_INV_ID, "tkr7300_ERROR_INV_ID: ID was invalid. Was the tkr7300_init() successful? "},
    {tkr7300_ERROR_MEM_ALLOC, "tkr7300_ERROR_MEM_ALLOC: Memory Allocation Error. "},
    {tkr7300_ERROR_OPEN, "tkr7300_ERROR_OPEN: Can't Open tkr7300 System. "},
    {tkr7300_ERROR_CLOSE, "tkr7300_ERROR_CLOSE: Error Occurred When Close tkr7300 System. "},
    {tkr7300_ERROR_RESET, "tkr7300_ERROR_RESET: Reset Failed on tkr7300 System. "},
    {tkr7300_ERROR_SELFTEST, "tkr7300_ERROR_SELFTEST: Self-test Failed on tkr7300 System. "},
    {tkr7300_ERROR_QUEUE_OVERFLOW, "tkr7300_ERROR_QUEUE_OVERFLOW: Queue Overflow. "},
    {tkr7300_ERROR_REVISION, "tkr7300_ERROR_REVISION: Sub DLLs and/or module firmware revision conflict. "},
    {tkr7300_ERROR_FUNCTION_NOT_LOADED, "tkr7300_ERROR_FUNCTION_NOT_LOADED: Function is not loaded. "},
    {tkr7300_ERROR_PARAMETER_SET_FAILED, "tkr7300_ERROR_PARAMETER_SET_FAILED: Parameter Set Failed. "},
    {tkr7300_ERROR_INV_TRIG_PORT, "tkr7300_ERROR_INV_TRIG_PORT: Invalid Trigger Port. "},
    {tkr7300_ERROR_INV_PARAMETER, "tkr7300_ERROR_INV_PARAMETER: Invalid Parameter. "},
    {tkr7300_WARNING_INV_PARAMETER, "tkr7300_WARNING_INV_PARAMETER: Invalid Parameter is ignored."},
    {tkr7300_ERROR_INV_DATA_TYPE, "tkr7300_ERROR_INV_DATA_TYPE: Invalid Data Type. "},
    {tkr7300_ERROR_DATA_CORRUPT, "tkr7300_ERROR_DATA_CORRUPT: Data Corrupt. "},
    {tkr7300_ERROR_PEAK_NOT_FOUND, "tkr7300_ERROR_PEAK_NOT_FOUND: No Peak. "},
    {tkr7300_ERROR_D50_NOT_FOUND, "tkr7300_ERROR_D50_NOT_FOUND: D50 Not Found. "},
    {tkr7300_ERROR_INV_DATA_SIZE, "tkr7300_ERROR_INV_DATA_SIZE: Invalid Data Size. "},
    {tkr7300_ERROR_INV_DRIVE_CONDITION, "tkr7300_ERROR_INV_DRIVE_CONDITION: Invalid Drive Condition. "},
    {tkr7300_WARNING_INV_DRIVE_CONDITION,
     "tkr7300_WARNING_INV_DRIVE_CONDITION: Insufficient preparation or condition on drive. "},
    {tkr7300_ERROR_AUTO_CONFIG_FAILED, "tkr7300_ERROR_AUTO_CONFIG_FAILED: Auto Configuration Failed. "},
    {tkr7300_ERROR_CONFLICT_PREC_PATTERN, "tkr7300_ERROR_CONFLICT_PREC_PATTERN: Precompensation Pattern is Conflict. "},
    {tkr7300_ERROR_MICRO_TRACK_FAILED,
     "tkr7300_ERROR_MICRO_TRACK_FAILED: Create Micro Track Failed (can't reach specified level). "},
    {tkr7300_ERROR_NO_OPTION, "tkr7300_ERROR_NO_OPTION: Option not installed. "},
    {tkr7300_ERROR_INTERNAL, "tkr7300_ERROR_INTERNAL: Internal Error (Unexpected Error of Sub-Module). "},
    {tkr7300_ERROR_RESAMP_FAILED, "tkr7300_ERROR_RESAMP_FAILED: Waveform Resampling Failed. "},
    {tkr7300_ERROR_THRESHOLD_NOT_FOUND, "tkr7300_ERROR_THRESHOLD_NOT_FOUND: Threshold Level Not Found. "},
    {tkr7300_ERROR_NSUP_HAMP, "tkr7300_ERROR_NSUP_HAMP: Installed head amplifier is not supported. "},
    {tkr7300_ERROR_NSUP_SENS_CURR_POL,
     "tkr7300_ERROR_NSUP_SENS_CURR_POL: Installed head amplifier does not support this functionality. "},
    {tkr7300_ERROR_MEMORY, "tkr7300_ERROR_MEMORY: Calibration Data or User Data Check Sum Failed. "},
    {tkr7300_ERROR_HARD_MISS, "tkr7300_ERROR_HARD_MISS: Hardware Not Detected. "},
    {tkr7300_ERROR_OVERFLOW, "tkr7300_ERROR_OVERFLOW: Overflow Detected. "},
    {tkr7300_ERROR_UNDERFLOW, "tkr7300_ERROR_UNDERFLOW: Underflow Detected. "},
    {tkr7300_ERROR_PLL_UNLOCK, "tkr7300_ERROR_PLL_UNLOCK: PLL Unlock Detected. "},
    {tkr7300_ERROR_MOTOR_FAULT, "tkr7300_ERROR_MOTOR_FAULT: Spinstand Control Error. "},
    {tkr7300_ERROR_INTERLOCK, "tkr7300_ERROR_INTERLOCK: Spinstand Interlocked. "},
    {tkr7300_ERROR_INV_POSITION, "tkr7300_ERROR_INV_POSITION: Spinstand Invalid Position. "},
    {tkr7300_ERROR_NDEF_HGA, "tkr7300_ERROR_NDEF_HGA: HGA cassette and/or HGA length is undefined. "},
    {tkr7300_ERROR_NSUP_HGA_CASSETTE,
     "tkr7300_ERROR_NSUP_HGA_CASSETTE: Specified HGA cassette type is not supported. "},
    {tkr7300_ERROR_SHROUD_OPEN, "tkr7300_ERROR_SHROUD_OPEN: Shroud is open. "},
    {tkr7300_ERROR_TOO_MANY_RETRY, "tkr7300_ERROR_TOO_MANY_RETRY: Too many retry. "},
    {tkr7300_ERROR_STAGE_INHIBIT_POS,
     "tkr7300_ERROR_STAGE_INHIBIT_POS: A head target position was set to the inhibit area. "},
    {tkr7300_ERROR_HARD, "tkr7300_ERROR_HARD: Hardware Error. "},
    {tkr7300_ERROR_HARD_HAMP, "tkr7300_ERROR_HARD_HAMP: Hardware Error (Head Amp) Detected. "},
    {tkr7300_ERROR_THERMAL_ASPERITY, "tkr7300_ERROR_THERMAL_ASPERITY: Thermal Asperity Detected. "},
    {tkr7300_ERROR_AUTO_RANGE_FAIL, "tkr7300_ERROR_AUTO_RANGE_FAIL: Auto ranging failed. "},
    {tkr7300_ERROR_PAT_MISMATCH, "tkr7300_ERROR_PAT_MISMATCH: Data type mismatch. "},
    {tkr7300_ERROR_OPT_FAIL, "tkr7300_ERROR_OPT_FAIL: Optimization is failed."},
    {tkr7300_ERROR_EXCESS_TRACK_DATA, "tkr7300_ERROR_EXCESS_TRACK_DATA: Too much data per track."},
    {tkr7300_ERROR_INACCURATE_BER, "tkr7300_ERROR_INACCURATE_BER: BER error queue overflow."},
    {tkr7300_ERROR_NOT_INIT, "tkr7300_ERROR_NOT_INIT: Required Module/Option is not initialized."},
    {tkr7300_ERROR_UNAVAILABLE_PINNO, "tkr7300_ERROR_UNAVAILABLE_PINNO: The specified pin is not available."},
    {tkr7300_ERROR_INV_REGISTRY_DATA, "tkr7300_ERROR_INV_REGISTRY_DATA: Invalid registry data."},
    {tkr7300_ERROR_NSUP_CHAN_IC, "tkr7300_ERROR_NSUP_CHAN_IC: Installed BER daughter board is not supported."},
    {tkr7300_ERROR_NSUP_CONF, "tkr7300_ERROR_NSUP_CONF: The specified configuration is not supported."},
    {tkr7300_ERROR_INV_SETUP, "tkr7300_ERROR_INV_SETUP: Unable to start operation because setup is invalid."},
    {tkr7300_ERROR_CAL_FAILED, "tkr7300_ERROR_CAL_FAILED: Calibration is failed."},
    {tkr7300_ERROR_CAL_DATA_CORRUPT, "tkr7300_ERROR_CAL_DATA_CORRUPT: Calibration data corrupt."},
    {tkr7300_ERROR_NSUP_FUNC, "tkr7300_ERROR_NSUP_FUNC: The specified function is not supported."},
    {tkr7300_WARNING_MEAS_OVER, "tkr7300_WARNING_MEAS_OVER: Input signal is over. "},
    {tkr7300_WARNING_MEAS_UNDER, "tkr7300_WARNING_MEAS_UNDER: Input signal is under. "},
    {tkr7300_WARNING_MEAS, "tkr7300_WARNING_MEAS: Error or Warning is detected in measurement. "},
    {tkr7300_ERROR_NSUP_PREC, "tkr7300_ERROR_NSUP_PREC: Write precompensation is not supported. "},
    {tkr7300_ERROR_PES_DATA, "tkr7300_ERROR_PES_DATA: Position error signal data is not acceptable. "},
    {tkr7300_WARNING_PES_DATA, "tkr7300_WARNING_PES_DATA: Position error signal data is not acceptable. "},
    {tkr7300_ERROR_TRACK_OFFSET_COMP_FAILED,
     "tkr7300_ERROR_TRACK_OFFSET_COMP_FAILED: Track Offset Compensation Failed. "},
    {tkr7300_ERROR_SPINSTAND_SPECIFIC, "tkr7300_ERROR_SPINSTAND_SPECIFIC: Spinstand specific error is detected. "},
    {tkr7300_ERROR_INV_GATE_TIME, "tkr7300_ERROR_INV_GATE_TIME: Invalid Gate Time Setting. "},
    {tkr7300_ERROR_FILE_ACCESS, "tkr7300_ERROR_FILE_ACCESS: File access error. "},
    {tkr7300_ERROR_UDS_INTERNAL,
     "tkr7300_ERROR_UDS_INTERNAL: Internal Error (Unexpected Error of User Defined Sequence). "},
    {tkr7300_ERROR_INV_SEQ_HNDL, "tkr7300_ERROR_INV_SEQ_HNDL: Invalid Sequence Handle. "},
    {tkr7300_ERROR_INV_SEG_HNDL, "tkr7300_ERROR_INV_SEG_HNDL: Invalid Segment Handle. "},
    {tkr7300_ERROR_INV_BAS_HNDL, "tkr7300_ERROR_INV_BAS_HNDL: Invalid Base Segment Handle. "},
    {tkr7300_ERROR_INV_SEG_ID, "tkr7300_ERROR_INV_SEG_ID: Invalid Segment ID. "},
    {tkr7300_ERROR_INV_BAS_ID, "tkr7300_ERROR_INV_BAS_ID: Invalid Base Segment ID. "},
    {tkr7300_ERROR_SEG_IN_EDIT, "tkr7300_ERROR_SEG_IN_EDIT: Segment is not completed. "},
    {tkr7300_ERROR_SEG_COMPLETE, "tkr7300_ERROR_SEG_COMPLETE: Segment is already completed. "},
    {tkr7300_ERROR_SEQ_IN_EDIT, "tkr7300_ERROR_SEQ_IN_EDIT: Sequence is not completed. "},
    {tkr7300_ERROR_SEQ_COMPLETE, "tkr7300_ERROR_SEQ_COMPLETE: Sequence is already completed. "},
    {tkr7300_ERROR_SEQ_NOT_SETUP, "tkr7300_ERROR_SEQ_NOT_SETUP: Sequence is not setup. "},
    {tkr7300_ERROR_INV_SEQ, "tkr7300_ERROR_INV_SEQ: Sequence is invalid. "},
    {0x3FFC0101, "VI_WARN_NSUP_ID_QUERY: Identification query not supported. "},
    {0x3FFC0102, "VI_WARN_NSUP_RESET: Reset not supported. "},
    {0x3FFC0103, "VI_WARN_NSUP_SELF_TEST: Self-test not supported. "},
    {0x3FFC0104, "VI_WARN_NSUP_ERROR_QUERY: Error query not supported. "},
    {0x3FFC0105, "VI_WARN_NSUP_REV_QUERY: Instrument revision query not supported. "},
    {0xBFFC0011, "VI_ERROR_FAIL_ID_QUERY: Instrument identification query failed. "},
    {0xBFFC0012, "VI_ERROR_INV_RESPONSE:  "},
    {0x00000000, "VI_SUCCESS: No error. "},
};

namespace {

std::atomic<CTestErrorInfo::ExtErrMsgFunc> extErrMsgFunc = nullptr;

const char* orEmpty(const char* text) { return text ? text : ""; }

} // namespace

CTestErrorInfo::CTestErrorInfo(std::int32_t code, const char* desc, const char* file, const char* func,
                               std::int32_t line)
    : Failure{code}, line_(line) {
    copyText(desc_, orEmpty(desc));
    copyText(file_, orEmpty(file));
    copyText(func_, orEmpty(func));
}

CTestErrorInfo::CTestErrorInfo(const CTestErrorInfo& base, const char* file, const char* func, std::int32_t line)
    : CTestErrorInfo(base.status, base.desc_, file, func, line) {}

void CTestErrorInfo::qryTestErrorDesc(std::int32_t& code, char (&text)[256]) const {
    code = status;
    char message[256];
    qryTestErrorMsg(status, message);
    std::string whole = message;
    whole.append(desc_).append(" @ ").append(func_).append(" ").append(file_);
    copyText(text, whole.append(":Line ").append(std::to_string(line_)));
}

void CTestErrorInfo::qryTestErrorMsg(std::int32_t code, char (&text)[256]) {
    if (const auto known = platform::lookUp(errMsgInfo, code)) return copyText(text, *known);

    text[0] = '\0';
    ExtErrMsgFunc external = extErrMsgFunc;
    if (external && external(code, text) == 0) return;

    bool isVisa = (code & 0x7FFF0000) == 0x3FFF0000;
    if (isVisa && viStatusDesc(VI_NULL, code, text) == VI_SUCCESS) return;

    copyText(text, "Unknown error");
}

void CTestErrorInfo::setExtErrorMsgFunc(ExtErrMsgFunc function) { extErrMsgFunc = function; }

} // namespace core
