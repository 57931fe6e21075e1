// What a test needs to open the whole built-in bench through the core or the function interface: the resources, the
// settings that an installation has, and a head that reaches every track. Link platform; NEEDS whole_bench.
#pragma once

#include "platform/component/classes.h"
#include "platform/component/error.h"
#include "platform/settings.h"

#include <cstdint>
#include <string>
#include <vector>

namespace test {

inline constexpr char kHeadInterface[] = "VXI0::1::INSTR", kFilterMatrix[] = "VXI0::2::INSTR",
                      kDataGenerator[] = "VXI0::3::INSTR", kParametric[] = "VXI0::4::INSTR",
                      kReadChannel[] = "VXI0::5::INSTR", kOlderReadChannel[] = "VXI0::10::INSTR",
                      kDualCounter[] = "VXI0::6::INSTR", kOscilloscope[] = "GPIB0::7::INSTR",
                      kSpectrumAnalyser[] = "GPIB0::18::INSTR", kOptionalAnalyser[] = "GPIB0::19::INSTR",
                      kSpinstand[] = "ASRL1::INSTR";

inline const std::vector<const char*> kWholeBench = {
    kHeadInterface, kFilterMatrix, kDataGenerator,    kParametric,       kReadChannel,
    kDualCounter,   kOscilloscope, kSpectrumAnalyser, kOptionalAnalyser, kSpinstand};

/// For hgaCassette and hgaDimension; every open, reset and self-test forgets them.
inline constexpr char kBenchCassette[] = "K7846_88137";
inline constexpr double kBenchHga[] = {0.06, 0.001, 0.002, 0, 0.005};

/// In the registry of a test::Environment. The simulated cable loses nothing.
inline void prepareInstallation() {
    const std::string key = std::string(platform::kProductKey) + "Calibration";
    platform::createRegKey(key);
    platform::writeRegDouble(key, "coef", 0.0);
}

inline void selectSpinstand(std::int32_t route, const char* driver) {
    const std::string key = std::string(platform::kProductKey) + "vsp";
    platform::createRegKey(key + "\\Drivers");
    platform::writeRegLong(key, "enable", route);
    platform::writeRegText(key, "CurrentSpinstand", "Simulated");
    platform::writeRegText(key + "\\Drivers", "Simulated", driver);
}

/// From now on kSpinstand is the one behind this plug-in library.
inline void usePlugInSpinstand(const char* library = "vspsim_32.dll") { selectSpinstand(1, library); }

/// From now on kSpinstand is served by the component in this library. Link k7300component.
inline void useComponentSpinstand(const char* library = "vmxt784x", const char* name = "Vmxt784x.CoDriver") {
    platform::component::check(platform::component::registerLibrary(library));
    selectSpinstand(2, name);
}

} // namespace test
