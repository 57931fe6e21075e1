// What all module classes have from ModuleDriver, shown on a module with two driver families.
#include "core/module/module_driver.h"

#include "platform/status.h"
#include "tests/core/module/fake_driver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace core;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr auto& newer = fMatFunctionSlots;
constexpr auto& older = paramFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D31, tkr7300_ERROR_OVERFLOW},
    {0xBFFC0D32, tkr7300_ERROR_HARD},
    {0x3FFC0D37, tkr7300_WARNING_MEAS_OVER},
};
constexpr platform::CodeStatus kOlderStatuses[] = {{0xBFFC0D32, tkr7300_ERROR_RESET}};
constexpr ModuleDescription::FunctionText kTexts[] = {{"setLine", "CGauge::setLine()"}};
constexpr ModuleDescription kModule = {
    .file = "..\\module\\cgauge",
    .index = ModuleIndex::oscilloscope,
    .driver = {basicFunctions<fMatFunctionSlots>, kStatuses},
    .functionTexts = kTexts,
    .olderRevisions = "AB",
    .olderDriver = {basicFunctions<paramFunctionSlots>, kOlderStatuses},
};

class CGauge {
public:
    std::int32_t setGain(std::int16_t gain) { return driver.call(newer.gain, "gain")(gain); }
    double qryGain() const { return driver.query(newer.outpGainVal_Q, 7.5)(3); }
    // Only the older driver has these.
    void setLine(std::int16_t line) {
        driver.call(driver.choose(older.trigSour, ModuleDriver::Lacks::unsupported))(line);
    }
    void setPhase(double phase) { driver.call(driver.choose(older.baseSampPhas, ModuleDriver::Lacks::nothing))(phase); }
    // And only the newer one this.
    void setFilter(std::int16_t filter) {
        driver.call(driver.choose(ModuleDriver::Lacks::unsupported, newer.filtSel))(filter);
    }
    std::int32_t fetchWave(std::int16_t* points, double* first, double* second) {
        return driver.fetch(older.fetch_Q, older.abor)(points, first, second);
    }

    ModuleDriver driver{kModule};
};

template <typename Action>
CTestErrorInfo errorOf(Action action) {
    try {
        action();
    } catch (const CTestErrorInfo& error) {
        return error;
    }
    return {};
}

class ModuleDriverTest : public testing::Test {
protected:
    ModuleDriverTest() { fake.texts["revision_query"] = {"C.01.00.07", "3"}; }

    void open(char revision = 'C') {
        record.revision = revision;
        gauge.driver.init(record, 0, "");
        fake.takeCalls();
    }

    FakeDriver fake{fMatFunctionSlots, paramFunctionSlots};
    CGauge gauge;
    RsrcType record;
};

TEST_F(ModuleDriverTest, ConvertsStatusesAndThrowsThoseThatEndAnOperation) {
    open();
    struct {
        std::uint32_t driver, core;
        bool throws;
    } cases[] = {
        {0, 0, false},
        {0xBFFC0D31, 0x80001107, false}, // the class's own, tolerated
        {0xBFFC0D32, 0x80001111, true},
        {0x3FFC0D37, 0x00001120, false},
        {0xBFFC0D13, 0x80001003, true}, // common to all drivers
        {0xBFFC0D77, 0x80400D77, true}, // marked with the module
        {0xBFFF0015, 0xBFFF0015, true}, // VISA's
    };
    for (const auto& row : cases) {
        fake.statuses["gain"] = row.driver;
        std::int32_t result = 0;
        CTestErrorInfo error = errorOf([&] { result = gauge.setGain(1); });
        EXPECT_EQ(static_cast<std::uint32_t>(row.throws ? error.qryCode() : result), row.core)
            << std::hex << row.driver;
        EXPECT_EQ(error.qryCode() != 0, row.throws) << std::hex << row.driver;
    }
}

TEST_F(ModuleDriverTest, ErrorsNameTheClassAndTheFunction) {
    open('A');
    fake.statuses["gain"] = fake.statuses["trigSour"] = 0xBFFC0D32;
    CTestErrorInfo error = errorOf([&] { gauge.setGain(1); });
    EXPECT_STREQ(error.qryFunc(), "CGauge::setGain ()");
    EXPECT_STREQ(error.qryFile(), "..\\module\\cgauge");
    EXPECT_STREQ(error.qryDesc(), "gain");
    EXPECT_GT(error.qryLine(), 0);
    EXPECT_STREQ(errorOf([&] { gauge.setLine(1); }).qryFunc(), "CGauge::setLine()"); // a text of its own
}

TEST_F(ModuleDriverTest, AnAbsentModuleIsLeftAlone) {
    EXPECT_TRUE(gauge.driver.isOlder()); // what it answers without a driver depends on this
    record.selfTestResult = 5;
    gauge.driver.selfTest(record);
    gauge.driver.reset(record);
    gauge.driver.close(record);
    gauge.setGain(1);
    gauge.setFilter(1);
    EXPECT_EQ(gauge.qryGain(), 7.5);
    EXPECT_EQ(record.selfTestResult, 0);
    EXPECT_EQ(record.status, 0);
    EXPECT_EQ(errorOf([&] { gauge.fetchWave(nullptr, nullptr, nullptr); }).qryCode(), tkr7300_ERROR_DATA_CORRUPT);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());
}

TEST_F(ModuleDriverTest, InitComparesAsMuchOfTheRevisionAsAsked) {
    std::strcpy(record.rsrcName, "VXI0::4::INSTR");
    gauge.driver.init(record, 7, "C.01.00.01");
    EXPECT_EQ(record.session, gauge.driver.session());
    EXPECT_THAT(fake.takeCalls(), ElementsAre("init 'VXI0::4::INSTR' 1 1", "revision_query"));

    CTestErrorInfo error = errorOf([&] { gauge.driver.init(record, 7, "C.02.00.01"); });
    EXPECT_EQ(error.qryCode(), tkr7300_ERROR_REVISION);
    EXPECT_STREQ(error.qryDesc(), "DLL");
    EXPECT_EQ(record.status, tkr7300_ERROR_REVISION);
    EXPECT_TRUE(gauge.driver.present());
}

TEST_F(ModuleDriverTest, IdentificationFillsTheRecordAndFailsWithTheDriversOwnStatus) {
    open();
    fake.texts["idn_Q"] = {"C.2", "driver", "F.03", "JP1"};
    gauge.driver.identify(record, newer.idn_Q);
    EXPECT_STREQ(record.hardwareRevision, "C.2");
    EXPECT_STREQ(record.instrRevision, "F.03");
    EXPECT_STREQ(record.serialNumber, "JP1");

    fake.statuses["idn_Q"] = 0xBFFC0D32;
    CTestErrorInfo error = errorOf([&] { gauge.driver.identify(record, newer.idn_Q); });
    EXPECT_EQ(static_cast<std::uint32_t>(error.qryCode()), 0xBFFC0D32);
}

TEST_F(ModuleDriverTest, CloseMakesTheModuleAbsentEvenWhenTheDriverFails) {
    open();
    fake.statuses["close"] = 0xBFFC0D32;
    EXPECT_EQ(errorOf([&] { gauge.driver.close(record); }).qryCode(), tkr7300_ERROR_HARD);
    EXPECT_EQ(record.status, tkr7300_ERROR_HARD);
    EXPECT_EQ(record.session, 0u);
    EXPECT_FALSE(gauge.driver.present());
}

TEST_F(ModuleDriverTest, AFailedFetchClearsTheInstrumentAndIsStillReturnedWhenTolerated) {
    open();
    fake.statuses["fetch_Q"] = 0xBFFC0D31;
    fake.answers["fetch_Q"] = {1, 0.5, 0.25};
    std::int16_t points = 0;
    double first = 0, second = 0;
    EXPECT_EQ(gauge.fetchWave(&points, &first, &second), tkr7300_ERROR_OVERFLOW);
    EXPECT_EQ(second, 0.25);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("fetch_Q", "abor"));
}

TEST_F(ModuleDriverTest, TheRevisionChoosesTheDriverFamily) {
    open('B');
    gauge.setLine(3);
    gauge.setPhase(0.5);
    EXPECT_EQ(errorOf([&] { gauge.setFilter(1); }).qryCode(), tkr7300_ERROR_NSUP_FUNC);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("trigSour 3", "baseSampPhas 0.5"));

    open('C');
    gauge.setFilter(1);
    gauge.setPhase(0.5);
    CTestErrorInfo error = errorOf([&] { gauge.setLine(3); });
    EXPECT_EQ(error.qryCode(), tkr7300_ERROR_NSUP_FUNC);
    EXPECT_STREQ(error.qryFunc(), "CGauge::setLine()");
    EXPECT_THAT(fake.takeCalls(), ElementsAre("filtSel 1"));

    // The functions that all drivers have follow, too.
    paramFunctionSlots.reset = [](std::uint32_t) { return platform::status(0xBFFC0D32); };
    gauge.driver.reset(record);
    open('A');
    EXPECT_EQ(errorOf([&] { gauge.driver.reset(record); }).qryCode(), tkr7300_ERROR_RESET);
}

} // namespace
