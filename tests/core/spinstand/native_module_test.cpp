// The spinstand module over the functions of an adapter or a plug-in: what it calls, converts and answers by itself.
#include "core/spinstand/native_module.h"
#include "core/spinstand/route.h"
#include "tests/core/system/fake_machine.h"
#include "tests/support/expect_status.h"

#include <algorithm>
#include <array>
#include <cstring>

using namespace core;
using test::Calls;
using test::errorOf;

namespace {

enum class Route { none, adapter, plugIn };
using enum Route;

struct CoreSpinstandModule : test::FakeMachine {
    void openOn(Route route) {
        module.ssClose(record);
        record.revision = route == plugIn ? 'S' : RsrcType::kNoRevision;
        platform::copyText(record.rsrcName, "ASRL1::INSTR");
        if (route != none) module.ssInit(record, 7, "C.01.00.01");
    }
    void use(Route route) {
        openOn(route);
        driver.takeCalls();
    }
    /// A plug-in with nothing that it could leave out.
    void useBarePlugIn() {
#define SLOT(name)
#define OPTIONAL_SLOT(name) vspFunctionSlots.name = nullptr;
#include "core/slots/vsp.def"
#undef SLOT
#undef OPTIONAL_SLOT
        use(plugIn);
    }

    RsrcType record;
    CSsModule module;
};

using Numbers = std::vector<double>;

/// All that a query writes through its parameters.
template <typename Self, typename... Outputs>
Numbers outputs(Self& module, void (ISsModule::*query)(Outputs...) const) {
    std::tuple<std::remove_pointer_t<std::remove_reference_t<Outputs>>...> values;
    auto pass = []<typename Parameter>(auto& value) -> Parameter {
        if constexpr (std::is_pointer_v<Parameter>)
            return &value;
        else
            return value;
    };
    return std::apply(
        [&](auto&... value) {
            (module.*query)(pass.template operator()<Outputs>(value)...);
            return Numbers{static_cast<double>(value)...};
        },
        values);
}

} // namespace

TEST_F(CoreSpinstandModule, AnswersWithoutASpinstand) {
    EXPECT_FALSE(module.checkSsMod());
    EXPECT_EQ(module.qrySsType(), SsType{1});
    EXPECT_EQ(outputs(module, &ISsModule::qrySsDiskSize), (Numbers{0.095, 0.0125, 0.0475}));
    EXPECT_EQ(outputs(module, &ISsModule::qrySsDataArea), (Numbers{0.029, 8000, 2e-6}));
    EXPECT_EQ(outputs(module, &ISsModule::qrySsRpmRange), (Numbers{2400, 15000}));
    EXPECT_EQ(outputs(module, &ISsModule::qrySsSpindleAccelRange), (Numbers{500, 10000}));
    EXPECT_EQ(outputs(module, &ISsModule::qrySsHeadPos), (Numbers{0.029, 0}));
    EXPECT_EQ(module.qrySsSpindleAccel(), 10000);
    EXPECT_TRUE(module.isSsDrvUpFace() && module.isSsHlmUpFace(false) && module.isSsIndexPolPos());
    EXPECT_TRUE(module.qrySsHeadCassStat() && module.qrySsLoadable());
    EXPECT_FALSE(module.isSsSpindleShroudOpen() || module.qrySsHeadLoad() || module.qrySsHeadLoadQuerySupport());

    std::int32_t strategy = 0, count = 0;
    std::array<double, 10> values{};
    module.qrySsMicroPosStrategyData(&strategy, &count, values.data());
    EXPECT_EQ(std::pair(strategy, count), std::pair(2, 6));
    EXPECT_THAT(values, testing::ElementsAre(0.0003, 4e-8, 0.005, 0.0062, 666.67, 1e-7, 0, 0, 0, 0));

    module.sendSsCommand("P1=1");
    module.setSsMotor(1);
    EXPECT_EQ(module.qrySsMotor(), 1);
    module.ssReset(record);
    EXPECT_EQ(module.qrySsMotor(), 0);
    EXPECT_EQ(driver.takeCalls(), Calls{});
}

TEST_F(CoreSpinstandModule, SettingsGoToTheFunctionOfEachRoute) {
    const double x[] = {0.1, 0.2}, y[] = {0.3, 0.4};
    const struct {
        std::function<void(ISsModule&)> set;
        std::string adapterCall, plugInCall; // "": nothing, "!": refused
    } cases[] = {
        {[](auto& m) { m.setSsDataArea(0.02, 100, 1e-6); }, "dataArea 0.02 100 1e-06", "dataArea 0.02 100 1e-06"},
        {[](auto& m) { m.setSsInhibitMargin(0.001); }, "inhibitMargin 0.001", ""},
        {[](auto& m) { m.setSsDriveConfigPivot(1, 2); }, "drvConfigPivot 1 2", "driveConfigPivot 1 2"},
        {[](auto& m) { m.setSsDriveConfigRadiusSkew(1, 2, 3, 4); }, "drvConfigRadiusSkew 1 2 3 4",
         "driveConfigRadiusSkew 1 2 3 4"},
        {[](auto& m) { m.setSsHgaCassette("K"); }, "hgaCassette 'K'", "hgaCassette 'K'"},
        {[](auto& m) { m.setSsHgaDimension(1, 2, 3, 4, 5); }, "hgaDimension 1 2 3 4 5", "hgaDimension 1 2 3 4 5"},
        {[&](auto& m) { m.setSsHgaCassetteDimension(1, 0, 2, x, y); }, "hgaCassetteDimension 1 0 2 [0.1 0.2] [0.3 0.4]",
         ""},
        {[](auto& m) { m.setSsDriveFace(false); }, "driveFace 1", ""},
        {[](auto& m) { m.setSsDiskClamp(1); }, "diskClamp 1", "diskClamp 1"},
        {[](auto& m) { m.setSsMotor(1); }, "motor 1", "spindleMotor 1"},
        {[](auto& m) { m.setSsRpm(1, 7200); }, "rpm 1 7200", "spindleSpeed 7200"},
        {[](auto& m) { m.setSsSpindleAccel(900); }, "spindleAccel 900", "spindleAcceleration 900"},
        {[](auto& m) { m.setSsHeadLoadSequence(); }, "", "headLoadSequence"},
        {[](auto& m) { m.setSsHeadUnloadSequence(); }, "", "headUnloadSequence"},
        {[](auto& m) { m.setSsHeadLoadPos(0.03, 5); }, "", "loadPosition 0.03 5"},
        {[](auto& m) { m.moveSsHomePos(); }, "homePos", "homePos"},
        {[](auto& m) { m.setSsHeadPos(0.03, 5, 1); }, "pos 0.03 5 1", "headPosition 0.03 5"},
        {[&](auto& m) { m.setSsProp(1, x); }, "property 1 [0.1]", ""},
        {[](auto& m) { m.setSsDiskSizeRestriction(0); }, "diskSizeLimitation 0", ""},
        {[](auto& m) { m.setSsCheckShroudForm(1); }, "checkShroudForm 1", ""},
        {[](auto& m) { m.setSsShroudForm(1, 2); }, "shroudForm 1 2", ""},
        {[](auto& m) { m.setSsSettlingTime(2, 0.5); }, "settlingTime 2 0.5", ""},
        {[](auto& m) { m.setSsRampIn(1); }, "rampIn 1", ""},
        {[](auto& m) { m.waitForSsState(); }, "wai", ""},
        {[](auto& m) { m.setSsTtlOutput(3, 1); }, "ttlOutput 3 1", "!"},
        {[](auto& m) { m.sendSsCommand("P1=1"); }, "sendCommand 'P1=1'", "!"},
    };
    for (Route route : {adapter, plugIn, none}) {
        use(route);
        for (const auto& c : cases) {
            const std::string expected = route == adapter ? c.adapterCall : route == plugIn ? c.plugInCall : "";
            SCOPED_TRACE(c.adapterCall + c.plugInCall);
            EXPECT_STATUS(errorOf([&] { c.set(module); }).qryCode(), expected == "!" ? 0x8000111Fu : 0u);
            EXPECT_EQ(driver.takeCalls(), expected.size() > 1 ? Calls{expected} : Calls{});
        }
    }
}

TEST_F(CoreSpinstandModule, OpensEachRouteInItsOwnWay) {
    driver.texts["idn_Q"] = {"library", "driver", "firmware", "serial"};
    openOn(adapter);
    EXPECT_EQ(driver.takeCalls(), (Calls{"init 'ASRL1::INSTR' 1 1", "revision_query", "idn_Q", "headFaceDir_Q"}));
    EXPECT_EQ(record.session, module.qrySsSession());
    EXPECT_STREQ(record.hardwareRevision, "");
    EXPECT_STREQ(record.instrRevision, "firmware");
    EXPECT_STREQ(record.serialNumber, "serial");

    driver.texts["revision_query"] = {"C.01.01.00"};
    EXPECT_ERROR(openOn(adapter), 0x80000008, "DLL");
    EXPECT_TRUE(module.checkSsMod()); // for the close that follows
    use(none);
    openOn(plugIn); // whose revision is its own business
    EXPECT_EQ(driver.takeCalls(), (Calls{"open 'ASRL1::INSTR'", "init", "idn_Q"}));
}

TEST_F(CoreSpinstandModule, PlugInThatCannotInitialiseIsClosedAgain) {
    driver.statuses = {{"init", 0xBFFC0E07}, {"close", 0xBFFC0D43}};
    driver.texts["error_message"] = {"No air"};
    EXPECT_ERROR(openOn(plugIn), 0x80001150, "No air;");
    EXPECT_EQ(calls({"init", "error_message", "close"}), (Calls{"init", "error_message -1074000377", "close"}));
    EXPECT_STATUS(record.status, 0x80001150);
    EXPECT_FALSE(module.checkSsMod());
}

TEST_F(CoreSpinstandModule, EachRouteHasItsOwnStatuses) {
    const struct {
        std::uint32_t status, onAdapter, onPlugIn;
    } cases[] = {
        {0xBFFC0D41, 0x8000110A, 0xBFFF0012},
        {0xBFFC0D61, 0x8000110C, 0x80001003},
        {0xBFFC0D63, 0x80001110, 0x80001105},
        {0xBFFC0D83, 0x80000002, 0x8000111C},
        {0xBFFC0D85, 0x81000D85, 0xBFFC0D85},
        {0xBFFC0D36, 0x8000110D, 0xBFFC0D36},
        {0xBFFC0E00, 0x81000E00, 0x80001150},
        {0xBFFC0FFF, 0x81000FFF, 0x80001150},
        {0xBFFF0015, 0xBFFF0015, 0xBFFF0015},
        {0x3FFC0E05, 0, 0},
        {0x80001107, 0, 0},
    };
    for (Route route : {adapter, plugIn}) {
        use(route);
        for (const auto& c : cases) {
            driver.statuses["track"] = c.status;
            EXPECT_STATUS(errorOf([&] { module.setSsSeekTrack(1); }).qryCode(),
                          route == adapter ? c.onAdapter : c.onPlugIn)
                << std::hex << c.status;
        }
    }
}

TEST_F(CoreSpinstandModule, ErrorsNameTheOperationAndBoundThePlugInsText) {
    use(plugIn);
    driver.statuses = {{"track_Q", 0xBFFC0E05}, {"spindleAcceleration", 0xBFFC0D61}};
    driver.texts["error_message"] = {std::string(600, 'x')};
    const CTestErrorInfo error = errorOf([&] { module.qrySsSeekTrack(); });
    EXPECT_EQ(error.qryDesc(), std::string(254, 'x') + ";");
    EXPECT_STREQ(error.qryFile(), "..\\module\\cssmod");
    EXPECT_STREQ(error.qryFunc(), "CSsModule::qrySsSeekTrack ()");
    EXPECT_STREQ(errorOf([&] { module.setSsSpindleAccel(1); }).qryFunc(), "CSsModule::setSsSpindleAccel()");
    EXPECT_STREQ(errorOf([&] { module.sendSsCommand(""); }).qryFunc(), "CSsModule::sendSsCommand()");
}

TEST_F(CoreSpinstandModule, PlugInsHeadAtHomeIsNoError) {
    driver.statuses = {{"track_Q", 0xBFFC0D83}, {"headPosition_Q", 0xBFFC0D83}, {"headLoad_Q", 0xBFFC0D83}};
    driver.answers["headLoad_Q"] = {1};
    use(plugIn);
    EXPECT_EQ(module.qrySsSeekTrack(), -1);
    EXPECT_EQ(outputs(module, &ISsModule::qrySsHeadPos), (Numbers{0, 0}));
    EXPECT_EQ(module.qrySsHeadLoad(), 0);
    use(adapter);
    EXPECT_ERROR(module.qrySsSeekTrack(), 0x80000002, "");
}

TEST_F(CoreSpinstandModule, PlugInMayLeaveFunctionsOut) {
    driver.answers["dutType_Q"] = {1};
    driver.answers["dataArea_Q"] = {0.02, 10000, 2.5e-6};
    useBarePlugIn();
    EXPECT_TRUE(module.isSsSpindleShroudOpen());
    EXPECT_EQ(outputs(module, &ISsModule::qrySsSpindleAccelRange), (Numbers{10000, 10000}));
    EXPECT_EQ(module.qrySsMicroPosContCoef(false), 1.0);
    EXPECT_DOUBLE_EQ(module.qrySsDataAreaOuterRadius(), 0.045);
    EXPECT_TRUE(module.qrySsLoadable() && module.qrySsHeadCassStat() && module.isSsHlmUpFace(false));
    EXPECT_FALSE(module.qrySsHeadLoad() || module.qrySsHeadLoadSupport() || module.qrySsHeadPosSupport() ||
                 module.qrySsHeadLoadSequenceSupport() || module.qrySsHeadFaceSenseSupport());
    EXPECT_ERROR(module.setSsHeadLoadSequence(), 0x8000111F, "");
    EXPECT_ERROR(module.setSsHeadUnloadSequence(), 0x8000111F, "");
    module.setSsDiskClamp(1);
    module.setSsDriveFace(false);
    EXPECT_FALSE(module.isSsDrvUpFace());
    EXPECT_EQ(commands(), Calls{});
}

TEST_F(CoreSpinstandModule, PlugInWithoutHomeMoveUnloadsByItsSequence) {
    vspFunctionSlots.homePos = nullptr;
    use(plugIn);
    module.moveSsHomePos();
    EXPECT_EQ(commands(), Calls{"headUnloadSequence"});
}

TEST_F(CoreSpinstandModule, ConvertsTheAdaptersRangesAndTypes) {
    use(adapter);
    driver.answers["rpmRange_Q"] = {999.6, 15000.4};
    driver.answers["spindleAccelRange_Q"] = {99.2, 4000.8};
    EXPECT_EQ(outputs(module, &ISsModule::qrySsRpmRange), (Numbers{1000, 15000}));
    EXPECT_EQ(outputs(module, &ISsModule::qrySsSpindleAccelRange), (Numbers{100, 4000}));

    const struct {
        double code;
        int type;
        bool sensesLoad, positiveIndex;
    } cases[] = {{0, 0, false, true}, {3, 3, false, true}, {4, 4, true, true},   {5, 6, true, false},
                 {10, 5, true, true}, {11, 7, true, true}, {15, 8, true, false}, {6, 1, false, true}};
    for (const auto& c : cases) {
        driver.answers["spinstandType_Q"] = {c.code};
        EXPECT_EQ(module.qrySsType(), SsType{c.type}) << c.code;
        EXPECT_EQ(module.qrySsHeadLoadQuerySupport(), c.sensesLoad) << c.code;
        EXPECT_EQ(module.isSsIndexPolPos(), c.positiveIndex) << c.code;
    }
}

TEST_F(CoreSpinstandModule, TheFaceQueryTellsOfTheSensorAndTheCassette) {
    driver.statuses["headFaceDir_Q"] = 0xBFFC0D39;
    use(adapter);
    EXPECT_FALSE(module.qrySsHeadFaceSenseSupport());

    driver.statuses = {{"headFaceDir_Q", 0xBFFC0D92}, {"headFace_Q", 0xBFFC0D81}};
    for (Route route : {adapter, plugIn}) {
        use(route);
        EXPECT_TRUE(module.qrySsHeadFaceSenseSupport());
        EXPECT_EQ(module.qrySsHeadCassStat(), 0);
        EXPECT_TRUE(module.isSsHlmUpFace(true));
        EXPECT_ERROR(module.isSsHlmUpFace(false), 0x80001106, "");
    }
    driver.statuses["headFace_Q"] = 0xBFFC0D43;
    EXPECT_ERROR(module.qrySsHeadCassStat(), 0xBFFF003E, "");
}

TEST_F(CoreSpinstandModule, LongCalibrationTableIsCutToTheCallersRoom) {
    ssFunctionSlots.microPosCalData_Q = [](std::uint32_t, std::int16_t* count, double* volts, double* positions) {
        *count = 51;
        std::fill_n(volts, *count, 1.0);
        std::fill_n(positions, *count, 2.0);
        return 0;
    };
    use(adapter);
    std::array<double, 3> volts{}, positions{};
    std::int16_t count = 0;
    module.qrySsMicroPosCalData(&count, volts.data(), positions.data(), 2);
    EXPECT_EQ(count, 2);
    EXPECT_THAT(volts, testing::ElementsAre(1, 1, 0));
    EXPECT_THAT(positions, testing::ElementsAre(2, 2, 0));
}

TEST_F(CoreSpinstandModule, WaitsForTheHeadUntilItsTimeIsUp) {
    use(adapter);
    EXPECT_ERROR(module.waitSsHeadLoad(1, 5), 0xBFFF0015, "");
    int polls = 0;
    during = [&](const std::string&) { driver.answers["headLoad_Q"] = {++polls >= 3 ? 1.0 : 0.0}; };
    module.waitSsHeadLoad(1, 3'600'000);
    EXPECT_EQ(polls, 4);
}

TEST(CoreSpinstandRoute, BelongsToTheRecordsThatItWasTakenFrom) {
    RsrcType records[2];
    records[1].moduleType = InstrType::spinstand;
    records[1].ssDriverType = SsDriverType::com;
    platform::copyText(records[1].progId, "Maker.Driver");
    const CSsProgId component = CSsProgId::of(records), without = CSsProgId::of({records, 1});
    EXPECT_EQ(component.qryComProgId(), "Maker.Driver");
    EXPECT_ERROR(without.qryComProgId(), 0x80001010, "Spinstand Driver Type");
}

TEST(CoreSpinstandRoute, ResultsOfComponentsBecomeStatuses) {
    const std::pair<std::uint32_t, std::uint32_t> cases[] = {
        {0, 0},          {0x80004002, 0x8000111F}, {0x80040409, 0xBFFF0011}, {0x80048401, 0x00001003},
        {1, 0x80001150}, {0x8004040A, 0x80001150}, {0x800A0007, 0x80000002}};
    for (auto [result, status] : cases)
        EXPECT_STATUS(CSsProgId::convHresult(platform::status(result)), status);
}
