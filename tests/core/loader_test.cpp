#include "core/drivers/driver_binding.h"
#include "core/drivers/function_tables.h"
#include "core/drivers/loader.h"
#include "platform/settings.h"
#include "platform/status.h"
#include "tests/core/drivers.h"
#include "tkr7300_status.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

using namespace core;

using platform::status;

namespace {

/// What a program sees of one start of the test system.
struct TestSystem {
    explicit TestSystem(const std::vector<std::string>& names) : statuses(names.size(), -1) {
        std::vector<const char*> list;
        for (const std::string& name : names)
            list.push_back(name.c_str());
        result = loadRsrc(static_cast<std::int16_t>(list.size()), list.data(), statuses.data(), records, &manager);
    }
    ~TestSystem() { close(); }

    void close() {
        freeAllLibrary(records);
        if (manager) viClose(manager);
        manager = VI_NULL;
    }

    std::vector<std::int32_t> statuses;
    RsrcTable records;
    ViSession manager = 99;
    std::int32_t result;
};

const std::string kVspKey = std::string(platform::kProductKey) + "vsp";

/// The spinstand "K7849A" is chosen, on the given route.
void chooseSpinstand(std::int32_t enable, const std::string& driver) {
    platform::createRegKey(kVspKey + "\\Drivers");
    platform::writeRegLong(kVspKey, "enable", enable);
    platform::writeRegText(kVspKey, "CurrentSpinstand", "K7849A");
    platform::writeRegText(kVspKey + "\\Drivers", "K7849A", driver);
}

struct Loader : testing::Test {
    test::Environment environment;
    test::Drivers drivers{environment};
};

} // namespace

TEST_F(Loader, FindsTheTenInstrumentsOfTheBuiltInBench) {
    TestSystem system({"VXI0::1::INSTR", "VXI0::2::INSTR", "VXI0::3::INSTR", "VXI0::4::INSTR", "VXI0::5::INSTR",
                       "GPIB0::7::INSTR", "GPIB0::18::INSTR", "ASRL1::INSTR", "VXI0::6::INSTR", "GPIB0::19::INSTR"});
    ASSERT_EQ(system.result, 0);
    EXPECT_NE(system.manager, ViSession{VI_NULL});
    for (std::size_t i = 0; i < system.records.size(); ++i) {
        EXPECT_EQ(system.statuses[i], 0);
        EXPECT_EQ(system.records[i].moduleType, static_cast<InstrType>(i)); // the list is in this order
        EXPECT_TRUE(system.records[i].hModule);
    }
    EXPECT_STREQ(system.records[0].model, "K7161");
    EXPECT_STREQ(system.records[9].model, "7721");
    EXPECT_STREQ(system.records[9].instrRevision, "A.01.00");
    EXPECT_EQ(system.records[7].ssDriverType, SsDriverType::adapter);
    EXPECT_EQ(vmxt7161_Functions::slots[0].function, std::string("vmxt7161_init"));
    EXPECT_EQ(ssifK7161BFunctionSlots.init(nullptr, 0, 0, nullptr), 0);
}

TEST_F(Loader, KnowsVxiModulesByModelCodeAndVariant) {
    struct Case {
        std::string model;
        char revision;
        std::string library; // empty: not known
        InstrType type;
    };
    const Case cases[] = {
        {"K7161", 'B', "vmxt7161_32.dll", InstrType::headInterface},
        {"K7161", 'A', "", InstrType::none},
        {"K7162", 'P', "tkr7162_32.dll", InstrType::filterMatrix},
        {"K7163", 'B', "", InstrType::none},
        {"K7163", 'C', "vmxt7163_32.dll", InstrType::dataGenerator},
        {"K7163", 'D', "vmxt7163_32.dll", InstrType::dataGenerator},
        {"K7164", 'B', "tkr7164_32.dll", InstrType::parametric},
        {"K7164", 'C', "", InstrType::none},
        {"K7167", 'A', "tkr7167_32.dll", InstrType::readChannel},
        {"K7167", 'B', "tkr7167_32.dll", InstrType::readChannel},
        {"K7167", 'C', "vmxt7167_32.dll", InstrType::readChannel},
        {"K7166", 'A', "tkr7300sa_32.dll", InstrType::spectrumAnalyser},
        {"K7154", 'C', "vmxt7154_32.dll", InstrType::dualCounter},
        {"slot0", 'A', "", InstrType::none},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.model + c.revision);
        environment.bench("VXI0::3::INSTR " + c.model + " revision=" + c.revision);
        TestSystem system({"VXI0::3::INSTR"});
        const RsrcType& record = system.records[0];
        EXPECT_EQ(record.moduleType, c.type);
        EXPECT_EQ(record.dllName.value_or(""), c.library);
        EXPECT_EQ(system.result, c.library.empty() ? VI_ERROR_INV_RSRC_NAME : 0);
        EXPECT_EQ(record.revision, c.library.empty() ? RsrcType::kNoRevision : c.revision);
        EXPECT_EQ(record.model, c.library.empty() ? "" : c.model);
    }
}

TEST_F(Loader, KnowsGpibInstrumentsByTheModelInTheirReply) {
    struct Case {
        std::string reply;
        InstrType type;
        std::string model, serial, firmware;
    };
    const Case cases[] = {
        {"DELMORE-STANWAY,611,12,A.1", InstrType::oscilloscope, "611", "12", "A.1"},
        {"OTHER,613,12,A.1", InstrType::oscilloscope, "613", "12", "A.1"},
        {"OTHER,7720A,12,A.1,B", InstrType::spectrumAnalyser, "7720A", "12", "A.1,B"},
        {"OTHER,7721B,123,A.1", InstrType::optSpectrumAnalyser, "7721B", "123", "A.1"},
        {"OTHER,7721", InstrType::optSpectrumAnalyser, "", "", ""},
        {"OTHER,7721,123", InstrType::optSpectrumAnalyser, "7721", "", ""},
        {"OTHER,7720,12,A.1", InstrType::none, "", "", ""},
        {"7721", InstrType::none, "", "", ""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.reply);
        environment.bench("GPIB0::7::INSTR 611 idn=" + c.reply);
        TestSystem system({"GPIB0::7::INSTR"});
        const RsrcType& record = system.records[0];
        EXPECT_EQ(record.moduleType, c.type);
        EXPECT_EQ(system.result, c.type == InstrType::none ? VI_ERROR_INV_RSRC_NAME : 0);
        EXPECT_EQ(record.model, c.model);
        EXPECT_EQ(record.serialNumber, c.serial);
        EXPECT_EQ(record.instrRevision, c.firmware);
    }
}

TEST_F(Loader, ReachesTheSpinstandByTheRouteOfTheSettings) {
    struct Case {
        std::string resource;
        std::int32_t enable;
        std::string driver;
        SsDriverType route;
        char revision;
    };
    const char none = RsrcType::kNoRevision;
    const Case cases[] = {
        {"ASRL1::INSTR", 0, "x", SsDriverType::adapter, none},
        {"VSP", 3, "x", SsDriverType::adapter, none},
        {"VSP", 1, "plugin.dll", SsDriverType::plugIn, 'S'},
        {"ASRL1::INSTR", 0x10001, "plugin.dll", SsDriverType::plugIn, 'S'}, // 16 bits count
        {"VSP", 2, "Maker.Spinstand", SsDriverType::com, 'T'},
        {"ASRL1::INSTR", 2, "Maker.Spinstand", SsDriverType::com, 'T'},
        {"VSP0", 0, "Maker.Spinstand", SsDriverType::com, 'T'},
        {"VSP::K7849A::INSTR", 0, "Maker.Spinstand", SsDriverType::com, 'T'},
        {"VSP::Other::INSTR", 0, "Maker.Spinstand", SsDriverType::none, none},
        {"VSP", 2, "", SsDriverType::none, none},
        {"VSP", 2, std::string(256, 'x'), SsDriverType::none, none},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.resource + " " + std::to_string(c.enable));
        chooseSpinstand(c.enable, c.driver);
        TestSystem system({c.resource});
        const RsrcType& record = system.records[0];
        EXPECT_EQ(system.result, c.route == SsDriverType::none ? VI_ERROR_INV_RSRC_NAME : 0);
        EXPECT_EQ(record.ssDriverType, c.route);
        EXPECT_EQ(record.revision, c.revision);
        EXPECT_EQ(record.progId, c.route == SsDriverType::com ? c.driver : "");
        EXPECT_EQ(record.dllName.has_value(), c.route == SsDriverType::adapter || c.route == SsDriverType::plugIn);
    }
}

TEST_F(Loader, SpinstandNeedsNoSettingsForTheAdapterOnly) {
    EXPECT_EQ(TestSystem({"ASRL1::INSTR"}).records[0].dllName, "tkr7300ss_32.dll");
    EXPECT_EQ(TestSystem({"VSP0"}).result, VI_ERROR_INV_RSRC_NAME);
    platform::createRegKey(kVspKey);
    platform::writeRegLong(kVspKey, "enable", 1);
    EXPECT_EQ(TestSystem({"VSP"}).result, VI_ERROR_INV_RSRC_NAME); // none is chosen
    platform::writeRegText(kVspKey, "CurrentSpinstand", "K7849A");
    EXPECT_EQ(TestSystem({"VSP"}).result, tkr7300_ERROR_FUNCTION_NOT_LOADED); // it has no library
}

TEST_F(Loader, RefusesOtherNames) {
    for (const std::string& name : {std::string("vxi0::3::INSTR"), std::string("TCPIP0::host::INSTR"), std::string(),
                                    "VXI0::3::INSTR" + std::string(300, ' ')})
        EXPECT_EQ(TestSystem({name}).result, VI_ERROR_INV_RSRC_NAME) << name;
    TestSystem analyser({"VXI0::99::INSTR,1"}); // a comma names the analyser adapter, and nothing is asked there
    EXPECT_EQ(analyser.result, 0);
    EXPECT_EQ(analyser.records[0].dllName, "tkr7300sa_32.dll");
}

TEST_F(Loader, CountsFromNoneToTen) {
    TestSystem none({});
    EXPECT_EQ(none.result, 0);
    EXPECT_NE(none.manager, ViSession{VI_NULL});
    EXPECT_EQ(none.records[0].status, VI_ERROR_RSRC_NFOUND);
    ViSession manager = 99;
    for (std::int16_t count : {-1, 11}) {
        EXPECT_EQ(loadRsrc(count, nullptr, nullptr, none.records, &manager), tkr7300_ERROR_INV_PARAMETER);
        EXPECT_EQ(manager, ViSession{VI_NULL});
    }
}

TEST_F(Loader, GivesTheLastFailureAndLoadsNothing) {
    TestSystem system({"VXI0::77::INSTR", "bad", "VXI0::1::INSTR"});
    EXPECT_EQ(system.result, VI_ERROR_INV_RSRC_NAME);
    EXPECT_LT(system.statuses[0], 0);
    EXPECT_NE(system.statuses[0], VI_ERROR_INV_RSRC_NAME); // what VISA said
    EXPECT_EQ(system.statuses[1], VI_ERROR_INV_RSRC_NAME);
    EXPECT_EQ(system.statuses[2], 0);
    EXPECT_EQ(system.records[2].moduleType, InstrType::headInterface);
    EXPECT_EQ(system.manager, ViSession{VI_NULL});
    EXPECT_FALSE(drivers.isLoaded("vmxt7161_32"));
}

TEST_F(Loader, PassesOnWhatVisaSays) {
    environment.bench("GPIB0::7::INSTR 611 fail=timeout\nVXI0::1::INSTR K7161 fail=timeout");
    EXPECT_EQ(TestSystem({"GPIB0::7::INSTR"}).result, VI_ERROR_TMO);
    EXPECT_EQ(TestSystem({"VXI0::1::INSTR"}).result, VI_ERROR_TMO);

    environment.bench("no bench at all");
    TestSystem system({"VXI0::1::INSTR"});
    EXPECT_LT(system.result, 0);
    EXPECT_EQ(system.statuses[0], -1); // not even looked at
    EXPECT_EQ(system.manager, ViSession{VI_NULL});
}

TEST_F(Loader, RefusesTwoInstrumentsOfOneKind) {
    TestSystem system({"VXI0::1::INSTR", "VXI0::3::INSTR", "VXI0::8::INSTR"});
    EXPECT_EQ(system.result, tkr7300_ERROR_OPEN);
    EXPECT_EQ(system.statuses, (std::vector<std::int32_t>{0, tkr7300_ERROR_OPEN, tkr7300_ERROR_OPEN}));
    EXPECT_FALSE(drivers.isLoaded("vmxt7161_32"));
}

TEST_F(Loader, ReleasesAllWhenOneLibraryFails) {
    const std::vector<std::string> names{"VXI0::1::INSTR", "VXI0::3::INSTR", "VXI0::4::INSTR"};
    auto expectFailure = [&] {
        TestSystem system(names);
        EXPECT_EQ(system.result, tkr7300_ERROR_FUNCTION_NOT_LOADED);
        EXPECT_EQ(system.statuses, (std::vector<std::int32_t>{0, tkr7300_ERROR_FUNCTION_NOT_LOADED, 0}));
        EXPECT_EQ(system.manager, ViSession{VI_NULL});
        for (const char* library : {"vmxt7161_32", "vmxt7163_32", "tkr7164_32"})
            EXPECT_FALSE(drivers.isLoaded(library)) << library;
        EXPECT_EQ(ssifK7161BFunctionSlots.init, nullptr);
    };
    drivers.replace("vmxt7163_32", "incomplete");
    expectFailure();
    drivers.remove("vmxt7163_32");
    expectFailure();
}

TEST_F(Loader, PlugInMustBeAbleToLoadTheHead) {
    struct Case {
        std::string set;
        bool isTaken;
    };
    const Case cases[] = {
        {"complete", true},    {"no_index_delay", true}, {"only_sequences", true},     {"only_head_load", true},
        {"incomplete", false}, {"no_load_query", false}, {"no_position_query", false}, {"no_way_back", false},
        {"no_unload", false},  {"no_load", false},
    };
    chooseSpinstand(1, "plugin.dll");
    for (const Case& c : cases) {
        SCOPED_TRACE(c.set);
        drivers.replace("plugin", c.set);
        TestSystem system({"VSP"});
        EXPECT_EQ(system.result, c.isTaken ? 0 : tkr7300_ERROR_FUNCTION_NOT_LOADED);
        EXPECT_EQ(vspFunctionSlots.track2RadiusSkew != nullptr, c.isTaken);
        EXPECT_EQ(vspFunctionSlots.dat_indexDelay_Q != nullptr, c.isTaken && c.set != "no_index_delay");
    }
}

TEST_F(Loader, TablesStayAsLongAsSomebodyUsesThem) {
    chooseSpinstand(1, "plugin.dll");
    TestSystem first({"VSP", "VXI0::4::INSTR"}), second({"VSP", "VXI0::4::INSTR"});
    ASSERT_EQ(second.result, 0);
    first.close();
    EXPECT_EQ(first.records[0].hModule, nullptr);
    EXPECT_EQ(second.records[0].dllName, "plugin.dll");
    EXPECT_NE(vspFunctionSlots.open, nullptr);
    EXPECT_NE(paramFunctionSlots.init, nullptr);

    // Another plug-in would take the functions away from the spinstand that is in use.
    chooseSpinstand(1, K7300_STUBS "/no_index_delay/plugin.dll");
    EXPECT_EQ(TestSystem({"VSP"}).result, tkr7300_ERROR_FUNCTION_NOT_LOADED);
    EXPECT_NE(vspFunctionSlots.dat_indexDelay_Q, nullptr);

    second.close();
    EXPECT_EQ(vspFunctionSlots.open, nullptr);
    EXPECT_EQ(paramFunctionSlots.init, nullptr);
    EXPECT_EQ(TestSystem({"VSP"}).result, 0);
}

TEST_F(Loader, SystemsOpenAndCloseOnThreadsOfTheirOwn) {
    auto openAndClose = [] {
        for (int i = 0; i < 20; ++i) {
            TestSystem system({"VXI0::4::INSTR"});
            ASSERT_EQ(system.result, 0);
            ASSERT_EQ(paramFunctionSlots.wai(1), 0);
        }
    };
    std::jthread one(openAndClose), two(openAndClose);
}

TEST_F(Loader, OlderDriversAreBoundFromALibraryAtHand) {
    auto library = platform::Library::load("tkr7161_32.dll");
    EXPECT_EQ(getSsifFunction(library), 0);
    EXPECT_NE(ssifFunctionSlots.headAmpIcName_Q, nullptr);
    EXPECT_EQ(getDgenFunction(library), tkr7300_ERROR_FUNCTION_NOT_LOADED); // of another family
    EXPECT_EQ(getSsifFunction(nullptr), 0);
    EXPECT_EQ(ssifFunctionSlots.init, nullptr);
}
