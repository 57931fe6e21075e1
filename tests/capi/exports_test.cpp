// What holds for every function that the public headers declare. Their list is read from the headers by the build.
#include "platform/library.h"
#include "tests/capi/fixture.h"

#include <algorithm>
#include <atomic>
#include <set>
#include <string_view>
#include <thread>
#include <type_traits>

namespace test {
namespace {

struct Function {
    std::string_view name;
    /// With a zero or a null pointer for everything but the session.
    std::int32_t (*call)(std::uint32_t session);
    bool takesPointer;
};

template <auto function, typename... Parameters>
constexpr Function describe(std::string_view name, std::int32_t (*)(std::uint32_t, Parameters...)) {
    return {name, [](std::uint32_t session) { return function(session, Parameters{}...); },
            (std::is_pointer_v<Parameters> || ...)};
}

constexpr Function kFunctions[] = {
#define FUNCTION(name) describe<tkr7300_##name>(#name, tkr7300_##name),
#include "functions.inc"
};

bool hasAny(std::string_view name, std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [&](std::string_view word) { return name.find(word) != name.npos; });
}

bool needsOption(std::string_view name) { return hasAny(name, {"ositionControl", "ubseg"}); }

bool needsModule(std::string_view name) {
    if (name.starts_with("BER_"))
        return !hasAny(name, {"udsState", "trackOffsetComp", "_errorPoint_Q", "_error_Q", "_sectorErrorPoint_Q",
                              "_sectorError_Q", "_sectorData", "_errorHistogram_Q"});
    if (hasAny(name, {"wave", "Wave"})) return name != "wavePoint_Q" && name != "wave_Q";
    return hasAny(name, {"OptSa", "opcornNoiseCt"}) && !name.starts_with("narrowBandTaaOptSa");
}

using CapiExports = SessionTest;

TEST_F(CapiExports, EachRefusesABadHandleOrFirstTheMissingOption) {
    ASSERT_EQ(std::size(kFunctions) + 2, 938u) << "with tkr7300_init and tkr7300_error_message";
    open();
    for (const Function& function : kFunctions)
        for (const std::uint32_t handle : {0u, 12345u, session + 1})
            EXPECT_STATUS(function.call(handle), needsOption(function.name) ? 0x8000100D : 0x80000001) << function.name;
    EXPECT_EQ(nextError().code, 0u);
}

TEST_F(CapiExports, ThoseOfAnAbsentModuleAndNoOthersSaySo) {
    open();
    for (const Function& function : kFunctions) {
        if (function.name == "close") continue;
        EXPECT_EQ(function.call(session) == tkr7300_ERROR_NOT_INIT, needsModule(function.name)) << function.name;
    }
}

TEST_F(CapiExports, NullPointersAreRefusedAndEachFailureIsRecordedOnce) {
    open(kWholeBench);
    const std::set<std::string_view> takeNull = {"set_error_callback",
                                                 "BER_channelIcAdaptiveRegister",
                                                 "BER_channelBoardRomData",
                                                 "BER_channelBoardRomData_Q",
                                                 "rbw_Q",
                                                 "vbw_Q",
                                                 "acqStat_Q",
                                                 "writeDelayTime_Q",
                                                 "readDelayTime_Q",
                                                 "readMRDelayTime_Q",
                                                 "writeAperTime_Q",
                                                 "readAperTime_Q",
                                                 "readMRAperTime_Q",
                                                 "waveTcNlts2_Q",
                                                 "close"};
    for (const Function& function : kFunctions) {
        if (!function.takesPointer || takeNull.contains(function.name)) continue;
        const std::int32_t status = function.call(session);
        EXPECT_LT(status, 0) << function.name;
        EXPECT_STATUS(status, nextError().code) << function.name;
        EXPECT_EQ(nextError().code, 0u) << function.name;
    }
}

// For the thread sanitizer. The tables of the drivers' functions belong to the process.
TEST_F(CapiExports, ASessionWithoutModulesLeavesTheirTablesAloneWhileOthersOpenAndClose) {
    open();
    std::atomic<bool> othersAreDone = false;
    const std::jthread others([&] {
        for (const auto& resources : {kWholeBench, {kOlderReadChannel}, kWholeBench}) {
            std::uint32_t other = 0;
            std::int32_t each[tkr7300_MAX_RESOURCES];
            EXPECT_STATUS(tkr7300_init(static_cast<std::int16_t>(resources.size()), resources.data(), each, &other), 0);
            EXPECT_STATUS(tkr7300_close(other, each), 0);
        }
        othersAreDone = true;
    });
    do {
        EXPECT_STATUS(tkr7300_reset(session, statuses), 0);
        EXPECT_STATUS(tkr7300_driveState(session, 1), 0);
        EXPECT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
        for (const Function& function : kFunctions)
            if (!hasAny(function.name, {"close", "reeRun", "driveState", "executionMode"})) function.call(session);
    } while (!othersAreDone);
}

TEST_F(CapiExports, OrdinalsNameTheirFunctions) {
    const auto library = platform::Library::load("tkr7300_32.dll");
    const std::pair<std::uint32_t, const char*> known[] = {
        {1, "tkr7300_init"},          {10, "tkr7300_close"},
        {93, "tkr7300_driveState_Q"}, {740, "tkr7300_spinStandInterface_indexTriggerSource"},
        {408, "tkr7300_subIdn_Q"},    {10000, "tkr7300opt_checkId"}};
    for (const auto& [ordinal, name] : known) {
        EXPECT_NE(library->find(ordinal), nullptr) << name;
        EXPECT_EQ(library->find(ordinal), library->find(name));
    }
    EXPECT_EQ(library->find(11u), nullptr);
}

} // namespace
} // namespace test
