// A program that loads the function interface by name and closes its session in an exit handler older than that. All
// libraries have destroyed their static objects by then.
#include "platform/imports.h"
#include "tests/support/bench.h"
#include "tests/support/environment.h"
#include "tkr7300.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <string>

namespace test {
namespace {

struct Interface : platform::Imports {
    K7300_IMPORT(tkr7300_init);
    K7300_IMPORT(tkr7300_hgaDimension);
    K7300_IMPORT(tkr7300_hgaCassette);
    K7300_IMPORT(tkr7300_driveState);
    K7300_IMPORT(tkr7300_measureTaa);
    K7300_IMPORT(tkr7300_close);
};

std::optional<Interface> interface;
std::uint32_t session = 0;

void measureAndClose() {
    std::array<std::int32_t, tkr7300_MAX_RESOURCES> statuses{};
    const bool measured = interface->tkr7300_measureTaa(session, 0, 1) == 0;
    const bool closed = interface->tkr7300_close(session, statuses.data()) == 0;
    if (!measured || !closed || std::ranges::count(statuses, 0) != tkr7300_MAX_RESOURCES) std::_Exit(EXIT_FAILURE);
}

void runProgram(bool hasCassette) {
    std::atexit(measureAndClose);
    interface.emplace(Interface{{"tkr7300_32.dll", -1}});
    std::int32_t statuses[tkr7300_MAX_RESOURCES];
    const auto& [length, offset, height, angle, width] = kBenchHga;
    const bool isReady =
        interface->tkr7300_init(kWholeBench.size(), kWholeBench.data(), statuses, &session) == 0 &&
        (!hasCassette || (interface->tkr7300_hgaDimension(session, length, offset, height, angle, width) == 0 &&
                          interface->tkr7300_hgaCassette(session, kBenchCassette) == 0)) &&
        interface->tkr7300_driveState(session, 1) == 0 && interface->tkr7300_measureTaa(session, 0, 1) == 0;
    if (!isReady) std::_Exit(2);
    std::exit(EXIT_SUCCESS);
}

class ProgramEndDeathTest : public testing::TestWithParam<std::string> {
protected:
    Environment environment;
};

TEST_P(ProgramEndDeathTest, TheSessionCanStillMeasureAndBeClosed) {
    const std::string route = GetParam();
    prepareInstallation();
    if (route == "PlugIn") usePlugInSpinstand();
    if (route == "Component") useComponentSpinstand();
    if (route == "Micro") useComponentSpinstand("vmxt7849_32", "Vmxt7849.CoDriver");
    EXPECT_EXIT(runProgram(route == "Adapter" || route == "Component"), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

INSTANTIATE_TEST_SUITE_P(, ProgramEndDeathTest, testing::Values("Adapter", "PlugIn", "Component", "Micro"),
                         [](const auto& info) { return info.param; });

} // namespace
} // namespace test
