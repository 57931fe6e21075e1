// Every call with the registers that it writes, by the numbers of the module's manual.
#include "tests/modules/traffic.h"
#include "tests/modules/vmxt7154/fixture.h"

#include <cstdio>

#define CALL(name, ...) test::Call(#name "(" #__VA_ARGS__ ")", vmxt7154_##name __VA_OPT__(, ) __VA_ARGS__)

using test::out;

namespace {

constexpr char kRange[] = "Out of Range .\\vmxt7154.cpp (", kChoice[] = "Invalid Parameter .\\vmxt7154.cpp (";

/// Pairs of an offset in A24 space and a value, as the log shows them.
std::string writes(std::initializer_list<std::pair<int, int>> all) {
    std::string text;
    for (auto [offset, value] : all) {
        char line[32];
        std::snprintf(line, sizeof line, "%s0x%06X 0x%04X", text.empty() ? "" : "; ", offset, value);
        text += line;
    }
    return text;
}

struct K7154Traffic : K7154, test::Traffic {
    K7154Traffic() : Traffic(module(), "out A24 ", vmxt7154_error_query, session) {}
};

} // namespace

TEST_F(K7154Traffic, Settings) {
    sends(CALL(trigPol, 0), writes({{2, 0x98}}));
    sends(CALL(armPol, 0), writes({{2, 0x88}}));
    sends(CALL(gatePol, 1), writes({{2, 0x188}}));
    sends(CALL(gatePol, 1), "");
    sends(CALL(trigSour, 3), writes({{6, 2}, {2, 0x183}}));
    sends(CALL(armSour, 9), writes({{6, 2}, {2, 0x1A3}}));
    fails(CALL(trigSour, 9), 0xBFFC0D13, kChoice);
    sends(CALL(trigCoun, 0x12345), writes({{10, 1}, {14, 0x2345}}));
    sends(CALL(trigDel, 0.024), writes({{18, 14}, {22, 42492}, {26, 14}, {30, 42492}})); // 959996
    sends(CALL(aper, 0.025), writes({{18, 14}, {22, 42492}, {26, 29}, {30, 59451}}));    // 1959995
    fails(CALL(trigDel, 0.0241), 0xBFFC0D13, kRange);
    sends(CALL(ovflBit, 31, 8), writes({{50, 0x3E8}}));
    fails(CALL(ovflBit, 8, 7), 0xBFFC0D13, kRange);
    sends(CALL(ledStat, 1), writes({{6, 1}}));
    sends(CALL(ledStat, 1), "");
    sends(CALL(att, 7), writes({{66, 0x33}}));
    sends(CALL(hyst, 0), writes({{82, 3067}}));
    sends(CALL(hyst, 2), writes({{82, 1801}}));
    sends(CALL(thrDac, 11, 4095), writes({{90, 11}, {94, 4095}}));
    sends(CALL(thrDacVolt, 0.1, -0.2), writes({{90, 428}, {94, 855}}));
    sends(CALL(measDCV_Q, 0, out), writes({{98, 5}}));
    sends(CALL(measDCV_Q, 1, out), writes({{98, 7}}));
    sends(CALL(measDCV_Q, 2, out), writes({{98, 6}}));
    sends(CALL(thr_Q, out, out), "");
    sends(CALL(calcThr, 0, 0, 1, 1, out, out), "");
    sends(CALL(self_test, out, out), "");
    sends(CALL(refGainCalData_Q, out, out, out), "");
    std::int32_t count = 0;
    sends(CALL(attGainCalData_Q, &count, out, out, out), "");
    sends(CALL(thrDacOffsCalData_Q, &count, out, out, out), "");
    sends(CALL(hystCalData_Q, &count, out, out), "");
}

TEST_F(K7154Traffic, ThresholdsFollowUnequalCalibrationData) {
    const std::int16_t selections[] = {2, 1}, decibels[] = {0, 10, 20};
    const std::int32_t positiveOffsets[] = {30, 16777217}, negativeOffsets[] = {50, -16777219};
    const double volts[] = {-5, -6}, positiveGains[] = {1, 0.25, 0.125}, negativeGains[] = {1, 0.5, 0.0625};
    sends(CALL(refGainCalData, 8, 0.5, 2), "");
    sends(CALL(attGainCalData, 3, decibels, positiveGains, negativeGains), "");
    sends(CALL(thrDacOffsCalData, 2, selections, positiveOffsets, negativeOffsets), "");
    sends(CALL(hystCalData, 2, selections, volts), "");
    fails(CALL(hyst, 0), 0xBFFC0D37, "hystData_Q");
    sends(CALL(hyst, 2), writes({{82, 2482}}));
    // The positive path could do with 10 dB, the negative one needs 20: gains of 0.5 and 1.
    sends(CALL(thr, 0.4, -0.1), writes({{90, 855 + 30}, {94, 428 + 50}}));
    double positive = 0, negative = 0;
    ASSERT_STATUS(vmxt7154_calcThr(session, 20, 2, 885, 478, &positive, &negative), 0);
    EXPECT_NEAR(positive, 0.4, 1e-9);
    EXPECT_NEAR(negative, -0.1001, 1e-9);

    // No float holds these offsets.
    std::int32_t count = 0, kept[2][3] = {};
    ASSERT_STATUS(vmxt7154_thrDacOffsCalData_Q(session, &count, out, kept[0], kept[1]), 0);
    EXPECT_EQ(std::tuple(count, kept[0][1], kept[1][1]), std::tuple(2, 16777217, -16777219));
}

TEST_F(K7154Traffic, EachCounterHasItsOwnRegistersAndOverflow) {
    ASSERT_STATUS(vmxt7154_initImmSeq(session), 0);
    ASSERT_STATUS(vmxt7154_wai(session), 0);
    for (std::uint16_t offset : {34, 38, 42, 46})
        vmxt7154_poke(session, 2, offset, offset);
    std::int32_t first = 0, second = 0;
    const std::tuple<std::uint16_t, std::int32_t, std::int32_t> cases[] = {
        {0x1900, 0x220026, 0x2A002E}, {0x1100, 0x7FFFFFFF, 0x2A002E}, {0x0900, 0x220026, 0x7FFFFFFF}};
    for (auto [status, firstCount, secondCount] : cases) {
        vmxt7154_poke(session, 1, 38, status);
        sends(CALL(fetch_Q, &first, &second), "");
        EXPECT_EQ(std::tuple(first, second), std::tuple(firstCount, secondCount));
    }
    sends(CALL(counData_Q, &first, &second), "");
    EXPECT_EQ(std::tuple(first, second), std::tuple(0x220026, 0x2A002E));
}

TEST_F(K7154Traffic, StartAbortAndReset) {
    const std::string abort = writes({{6, 0xB}, {6, 0x1B}, {6, 0xB}, {6, 3}, {66, 0}, {6, 2}});
    module().fail(rig::Fault::timeOut, "measure");
    sends(CALL(initImmSeq), writes({{6, 3}, {66, 0x18}, {6, 0xB}}));
    EXPECT_EQ(module().log("out A16 0x000024"), std::vector<std::string>{"out A16 0x000024 0x7E00"});
    sends(CALL(abor), abort);

    vmxt7154_trigSour(session, 0);
    vmxt7154_armSour(session, 1);
    vmxt7154_gatePol(session, 1);
    module().startLog();
    ASSERT_STATUS(vmxt7154_reset(session), 0);
    std::string sent;
    for (const std::string& line : module().log("out "))
        if (line.starts_with("out A16") || line.starts_with("out A24 0x0000")) // not the flash's commands
            sent += (sent.empty() ? "" : "; ") + line.substr(8);
    const std::string configuration = writes({{4, 0xFFAC}, {34, 0}, {32, 0}, {32, 0x100}, {4, 0xFFBC}, {4, 0xFFAC}});
    const std::string flash = writes({{4, 0xFFEC}, {4, 0xFFAC}});
    const std::string inputs = writes({{4, 0xFFAC}, {6, 2}, {2, 0x10}, {6, 2}, {2, 0x19}, {6, 2}, {2, 0x99}});
    const std::string counts = writes({{10, 0}, {14, 1}, {18, 0}, {22, 0}, {26, 0}, {30, 0}});
    const std::string levels = writes({{82, 2385}, {66, 0}, {90, 1924}, {94, 1924}, {28, 0}});
    const std::string rest = writes({{6, 2}, {6, 0x12}, {6, 2}, {6, 2}, {36, 0xFF00}, {66, 0}});
    EXPECT_EQ(sent, configuration + "; " + flash + "; " + flash + "; " + inputs + "; " + counts + "; " + levels + "; " +
                        rest);
}
