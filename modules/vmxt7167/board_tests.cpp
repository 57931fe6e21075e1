// The tests that the module runs on itself, its supply voltages and its status light.
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"

#include <cstdio>

namespace modules::k7167 {

using platform::Status;

namespace {

struct SelfTest {
    const char* name;
    bool hasVoltage;
};
constexpr SelfTest kSelfTests[] = {
    {"FPGA Data Check.", false}, {"FPGA Config.", false}, {"DC Bus    GND", true},       {"DC Bus + 1.5V", true},
    {"DC Bus + 3.3V", true},     {"DC Bus + 5.0V", true}, {"DC Bus - 5.2V", true},       {"DC Bus +12.0V", true},
    {"DC Bus -12.0V", true},     {"DC Bus - 2.0V", true}, {"FPGA Access Check.", false}, {"SRAM Memory Check,", false}};

enum TestCode : std::int32_t { kPassed = 0, kWrongVoltage = -4, kSkipped = -5 };

constexpr std::uint16_t kLightPatterns[] = {0, 2, 1, 3}; // by state

} // namespace

/// The results of the last self test, a line for each.
CVmxt7167::SelfTestReport CVmxt7167::selfTestReport(const char* text) {
    CDspExecParam list = exec(701, text);
    std::array<std::int32_t, std::size(kSelfTests)> codes;
    for (std::int32_t& code : codes)
        code = list.popReturnValue<std::int32_t>();

    SelfTestReport report;
    for (std::size_t i = 0; i < codes.size(); ++i) {
        const std::int32_t code = codes[i];
        ++report.total;
        ++(code == kPassed ? report.passed : code == kSkipped ? report.skipped : report.failed);
        std::string line = code == kPassed ? "PASS : " : code == kSkipped ? "SKIP : " : "FAIL : ";
        line += kSelfTests[i].name;
        if (kSelfTests[i].hasVoltage) {
            char volts[32];
            std::snprintf(volts, sizeof volts, " : % 5.1fV", list.popReturnValue<double>());
            line += code == kPassed || code == kWrongVoltage ? volts : " : -----V";
        }
        report.lines.push_back(std::move(line));
    }
    return report;
}

/// Ends with a reset, whose failure does not count.
test_t CVmxt7167::self_test() {
    auto resetQuietly = [this] {
        try {
            reset();
        } catch (const platform::Failure&) {
        }
    };
    try {
        const bool ran = dsp_.dspExecWait(700, 0) == 0;
        const SelfTestReport report = selfTestReport("in self_teset");
        char text[128];
        std::snprintf(text, sizeof text, "Total Test = %d, Pass = %d, fail = %d, skip = %d", report.total,
                      report.passed, report.failed, report.skipped);
        resetQuietly();
        return {static_cast<std::int16_t>(ran && report.failed == 0 ? 0 : -1), text};
    } catch (const platform::Failure&) {
        resetQuietly();
        throw;
    }
}

void CVmxt7167::memTest(std::int16_t selection) {
    if (!(selection & 3)) errorReport(driver_status::kOutOfRange, "in memTest()");
    try {
        check(dsp_.dspExecWait(710, selection, memTestTimeoutVal_), place());
    } catch (const platform::Failure& error) {
        if (error.status == driver_status::kNoAnswer) dsp_.dspAbort();
        throw;
    }
}

void CVmxt7167::memTestResultQ(std::int16_t* result, std::int32_t* value1, std::int32_t* value2, std::int32_t* value3) {
    CDspExecParam list = exec(711, "in memTestReportQ()");
    *result = list.popReturnValue<std::int16_t>();
    for (std::int32_t* value : {value1, value2, value3})
        *value = list.popReturnValue<std::int32_t>();
}

void CVmxt7167::memTestTimeout(std::int32_t seconds) {
    require(seconds >= 0);
    memTestTimeoutVal_ = seconds;
}

double CVmxt7167::dcBusQ(std::int16_t bus) {
    if (bus < 0 || bus > 7) errorReport(driver_status::kOutOfRange, "dcBusQ()");
    return exec(1000, "in dcBusQ()", bus).popReturnValue<double>();
}

void CVmxt7167::statLED(std::int16_t state) {
    if (state < 0 || state > 3) errorReport(driver_status::kOutOfRange, "statLED()");
    dsp_.dspLedDisp(kLightPatterns[state]);
}

} // namespace modules::k7167
