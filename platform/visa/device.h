// What stands behind a VISA resource. The VISA layer knows real serial lines itself; every other
// instrument is a Device that an instrument library supplies: today the simulated rig, loaded by name.
// Calls come from the threads of all sessions at once, so a device guards its own state.
#pragma once

#include "platform/clock.h"
#include "platform/visa/visa.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace platform::visa {

/// One line of a bench file: `VXI0::3::INSTR K7167 revision=C serial=JP0001`.
struct BenchEntry {
    std::string resource;
    std::string model;
    std::map<std::string, std::string> options;
    int line = 0; // 0: from the built-in bench
};

enum class Width { bits16, bits32 };

class Device {
public:
    virtual ~Device() = default;

    // VXI modules. Offsets count in bytes; a module without memory in a space answers VI_ERROR_BERR.
    virtual ViStatus in(ViUInt16 /*space*/, ViBusAddress /*offset*/, Width, std::uint32_t& /*value*/) {
        return VI_ERROR_NSUP_OPER;
    }
    virtual ViStatus out(ViUInt16 /*space*/, ViBusAddress /*offset*/, Width, std::uint32_t /*value*/) {
        return VI_ERROR_NSUP_OPER;
    }
    virtual ViStatus moveIn(ViUInt16 space, ViBusAddress offset, std::span<std::uint32_t> values);
    virtual ViStatus moveOut(ViUInt16 space, ViBusAddress offset, std::span<const std::uint32_t> values);

    // Message devices and serial lines. A read gives what has come by the deadline: VI_SUCCESS at the end of a
    // message, VI_SUCCESS_MAX_CNT when `data` is full, VI_ERROR_TMO with the bytes that came.
    virtual ViStatus write(std::span<const std::uint8_t> /*data*/, Clock::time_point /*deadline*/,
                           std::size_t& written) {
        written = 0;
        return VI_ERROR_NSUP_OPER;
    }
    virtual ViStatus read(std::span<std::uint8_t> /*data*/, Clock::time_point /*deadline*/, std::size_t& count) {
        count = 0;
        return VI_ERROR_NSUP_OPER;
    }
    virtual ViStatus clear() { return VI_ERROR_NSUP_OPER; }

    /// MANF_ID, MODEL_CODE, SLOT, VXI_LA of a module; false for what it does not have.
    virtual bool attribute(ViAttr /*attribute*/, std::uint16_t& /*value*/) const { return false; }

    /// Where the module's VXI signals go: called with the status/ID word, from any thread, and returns at once.
    /// One receiver for each resource, set when its first session opens.
    virtual void onSignal(std::function<void(std::uint16_t statusId)> /*receiver*/) {}
};

/// The one entry of an instrument library, `k7300_instrumentLibrary`.
class InstrumentLibrary {
public:
    virtual ~InstrumentLibrary() = default;
    /// The bench that is there without a bench file.
    virtual std::vector<BenchEntry> builtInBench() = 0;
    /// The device of an entry, the same one as long as somebody holds it. Throws std::runtime_error with a
    /// readable text when the model or an option is unknown.
    virtual std::shared_ptr<Device> device(const BenchEntry& entry) = 0;
};

using InstrumentLibraryEntry = InstrumentLibrary* (*)();

} // namespace platform::visa
