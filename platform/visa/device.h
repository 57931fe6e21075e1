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
#include <optional>
#include <span>
#include <string>

namespace platform::visa {

/// One line of a bench file: `VXI0::3::INSTR K7167 revision=C serial=JP0001`.
struct BenchEntry {
    std::string resource;
    std::string model;
    std::map<std::string, std::string> options;
    int line = 0;
};

enum class Width { bits16, bits32 };

/// The settings of a serial line that belong to a session; speed and frame belong to the bench.
struct LineSettings {
    std::uint16_t parity = VI_ASRL_PAR_NONE;
    std::uint16_t flowControl = VI_ASRL_FLOW_NONE;
};

class Device {
public:
    virtual ~Device() = default;

    // A session on the device begins, or has ended.
    virtual void sessionOpened() {}
    virtual void sessionClosed() {}

    // VXI modules. Offsets count in bytes and are even; a module without memory in a space answers VI_ERROR_BERR.
    // A 32-bit word is two 16-bit ones, the low half at the lower offset.
    virtual ViStatus in(ViUInt16 /*space*/, ViBusAddress /*offset*/, Width, std::uint32_t& /*value*/) {
        return VI_ERROR_NSUP_OPER;
    }
    virtual ViStatus out(ViUInt16 /*space*/, ViBusAddress /*offset*/, Width, std::uint32_t /*value*/) {
        return VI_ERROR_NSUP_OPER;
    }
    virtual ViStatus moveIn(ViUInt16 space, ViBusAddress offset, std::span<std::uint32_t> values) {
        ViStatus status = VI_SUCCESS;
        for (std::size_t i = 0; i < values.size() && status >= VI_SUCCESS; ++i)
            status = in(space, offset + 4 * i, Width::bits32, values[i]);
        return status;
    }
    virtual ViStatus moveOut(ViUInt16 space, ViBusAddress offset, std::span<const std::uint32_t> values) {
        ViStatus status = VI_SUCCESS;
        for (std::size_t i = 0; i < values.size() && status >= VI_SUCCESS; ++i)
            status = out(space, offset + 4 * i, Width::bits32, values[i]);
        return status;
    }

    // Message devices and serial lines. A read gives what has come by the deadline: VI_SUCCESS at the end of a message
    // (a line feed on a serial line), VI_SUCCESS_MAX_CNT when `data` is full before that, VI_ERROR_TMO with the bytes
    // that came.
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
    virtual ViStatus setLine(const LineSettings&) { return VI_SUCCESS; }

    /// USB devices: as UsbPipes::transfer.
    virtual std::optional<std::size_t> transfer(std::uint16_t /*pipe*/, std::span<std::uint8_t> /*buffer*/) {
        return std::nullopt;
    }

    /// MANF_ID, MODEL_CODE and SLOT of a module; false for what it does not have.
    virtual bool attribute(ViAttr /*attribute*/, std::uint16_t& /*value*/) const { return false; }

    /// Where the module's VXI signals go: called with the status/ID word, from any thread, and returns at once.
    /// One receiver for each resource.
    virtual void onSignal(std::function<void(std::uint16_t statusId)> /*receiver*/) {}
};

/// The one entry of an instrument library, `k7300_instrumentLibrary`.
class InstrumentLibrary {
public:
    virtual ~InstrumentLibrary() = default;
    /// The bench that is there without a bench file, written like one.
    virtual std::string builtInBench() = 0;
    /// Makes the device of an entry. Throws std::runtime_error with a readable text when the model or an option is
    /// unknown.
    virtual std::shared_ptr<Device> device(const BenchEntry& entry) = 0;
};

using InstrumentLibraryEntry = InstrumentLibrary* (*)();

} // namespace platform::visa
