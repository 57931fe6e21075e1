// Names of VISA resources: "VXI0::3::INSTR", "GPIB0::18::INSTR", "ASRL1::INSTR". Case does not matter, the
// board number and the class at the end may be left out.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform::visa {

struct ResourceName {
    enum class Bus { vxi, gpib, serial };

    Bus bus;
    std::uint16_t board;
    std::uint16_t address; // logical address or GPIB address; 0 for a serial line
    std::string text;      // written out in full

    static std::optional<ResourceName> parse(std::string_view name);

    /// Equal for all names of one resource. A text that is no resource name stays as it is.
    static std::string canonical(std::string_view name) {
        const auto resource = parse(name);
        return resource ? resource->text : std::string(name);
    }
};

} // namespace platform::visa
