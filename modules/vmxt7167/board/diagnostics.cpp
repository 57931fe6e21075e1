#include "modules/vmxt7167/board/diagnostics.h"

#include "modules/vmxt7167/commands.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <string>

namespace modules::k7167 {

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

constexpr std::size_t kReportLines = 32;
constexpr std::int16_t kKnownMemTests = 0x3; // bits of a selection

/// What "% 5.1f" gives, but with a period in every locale: programs read these lines.
std::string voltageText(double volts) {
    char digits[320]; // the longest double has 309 digits before the point
    std::string text(digits, std::to_chars(digits, std::end(digits), volts, std::chars_format::fixed, 1).ptr);
    if (!std::signbit(volts)) text.insert(0, 1, ' ');
    return text.insert(0, 5 - std::min<std::size_t>(text.size(), 5), ' ');
}

} // namespace

/// The results of the last self test, a line for each.
Diagnostics::SelfTestReport Diagnostics::selfTestReport(const char* text) {
    CDspExecParam list = port_.attempt(selfTestResultQ);
    port_.errors.check(list.status(), text);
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
            const double volts = list.popReturnValue<double>();
            line += " : " + (code == kPassed || code == kWrongVoltage ? voltageText(volts) : "-----") + 'V';
        }
        report.lines.push_back(std::move(line));
    }
    return report;
}

test_t Diagnostics::runSelfTest() {
    const CDspCore::Hold held = port_.dsp.hold();
    const bool ran = port_.attempt(selfTest).status() == 0;
    const SelfTestReport report = selfTestReport("in self_teset");
    char text[128];
    std::snprintf(text, sizeof text, "Total Test = %d, Pass = %d, fail = %d, skip = %d", report.total, report.passed,
                  report.failed, report.skipped);
    return {static_cast<std::int16_t>(ran && report.failed == 0 ? 0 : -1), text};
}

void Diagnostics::self_test_resultQ(std::int16_t* total, std::int16_t* passed, std::int16_t* failed,
                                    std::int16_t* skipped, char** lines) {
    *total = *passed = *failed = *skipped = 0;
    for (char* line : std::span(lines, kReportLines)) {
        platform::requirePointers(driver_status::kOutOfRange, line);
        *line = '\0';
    }
    const SelfTestReport report = selfTestReport(selfTestResultQ.failure);
    give(valuesOf(report.total, report.passed, report.failed, report.skipped), total, passed, failed, skipped);
    for (const std::string& line : report.lines)
        platform::copyText(*lines++, kTextSize, line);
}

void Diagnostics::memTest(std::int16_t selection) {
    port_.errors.require(selection & kKnownMemTests, "in memTest()");
    const CDspCore::Hold held = port_.dsp.hold();
    try {
        const Command& test = k7167::memTest;
        port_.errors.check(port_.dsp.dspExecWait(test.code(), selection, memTestTimeoutVal_), test.failure);
    } catch (const platform::Failure& failure) {
        if (failure.status == driver_status::kNoAnswer) port_.dsp.dspAbort();
        throw;
    }
}

void Diagnostics::memTestResultQ(std::int16_t* result, std::int32_t* value1, std::int32_t* value2,
                                 std::int32_t* value3) {
    CDspExecParam answer = port_.run(k7167::memTestResultQ);
    *result = answer.popReturnValue<std::int16_t>();
    for (std::int32_t* value : {value1, value2, value3})
        *value = answer.popReturnValue<std::int32_t>();
}

void Diagnostics::memTestTimeout(std::int32_t seconds) {
    port_.errors.require(seconds >= 0);
    memTestTimeoutVal_ = seconds;
}

} // namespace modules::k7167
