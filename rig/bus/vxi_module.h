// A VXI module: identification registers, memory in the three address spaces, and signals. Modules without a
// class of their own are identified and keep what is written to them; others derive from this one.
//
// Memory consists of 16-bit words at even offsets; a 32-bit access is two 16-bit ones, the low half first. A
// hook stands in place of the memory at its offsets. All hooks run with `mutex_` held, so a module needs no
// other lock for its state.
#pragma once

#include "rig/firmware/host_port.h"
#include "rig/instrument.h"

#include <cstdint>
#include <map>
#include <optional>

namespace rig {

class __attribute__((visibility("default"))) VxiModule : public Instrument {
public:
    /// `flash` names a file that keeps the module's flash from one process to the next.
    static constexpr std::string_view kOptions = "revision serial slot flash";

    explicit VxiModule(const BenchEntry& entry);

    ViStatus in(ViUInt16 space, ViBusAddress offset, platform::visa::Width width, std::uint32_t& value) override;
    ViStatus out(ViUInt16 space, ViBusAddress offset, platform::visa::Width width, std::uint32_t value) override;
    ViStatus moveIn(ViUInt16 space, ViBusAddress offset, std::span<std::uint32_t> values) override;
    ViStatus moveOut(ViUInt16 space, ViBusAddress offset, std::span<const std::uint32_t> values) override;
    bool attribute(ViAttr attribute, std::uint16_t& value) const override;
    void onSignal(std::function<void(std::uint16_t statusId)> receiver) override;

    /// Raises a VXI signal: the event in the high byte of its status/ID word, the logical address in the low one.
    void signal(std::uint8_t event);

    char revision() const { return revision_; }
    std::string serialNumber() const { return option("serial", "JP00000001"); }

    /// The flash of a module that has one, for a look or for damage; nobody else may use the module meanwhile.
    JedecFlash& flash() { return flash_.value(); }

protected:
    using Read = std::function<std::uint16_t(std::uint32_t offset)>;
    using Write = std::function<void(std::uint32_t offset, std::uint16_t value)>;

    // For constructors. Sizes and offsets count in bytes.
    void addMemory(ViUInt16 space, std::uint32_t size);
    void onRead(ViUInt16 space, std::uint32_t first, std::uint32_t size, Read hook);
    void onWrite(ViUInt16 space, std::uint32_t first, std::uint32_t size, Write hook);
    void addFlash(JedecFlash::Chip chip, FlashCells::Factory factory = {});

    // The memory itself, past the hooks; with `mutex_` held.
    std::uint16_t word(ViUInt16 space, std::uint32_t offset) const;
    void setWord(ViUInt16 space, std::uint32_t offset, std::uint16_t value);

    /// Logs an access, "in A24 0x000006" or "out A24 0x000006 0x0008", and says whether it is to fail.
    ViStatus begin(const char* verb, ViUInt16 space, ViBusAddress offset, std::optional<std::uint32_t> value = {}) {
        return statusOf(access(verb, space, offset, value));
    }

    std::mutex mutex_; // guards the memory and the state of derived modules

private:
    template <typename Hook>
    struct Window {
        std::uint32_t size;
        Hook hook;
    };
    struct Space {
        std::uint32_t size = 0;
        std::vector<std::uint16_t> words; // as far as it was written; the rest reads 0
        std::map<std::uint32_t, Window<Read>> reads;
        std::map<std::uint32_t, Window<Write>> writes;
    };

    void addHostPort(std::unique_ptr<HostPort> port);
    WorkStep workStep();
    Fault access(const char* verb, ViUInt16 space, ViBusAddress offset, std::optional<std::uint32_t> value);
    static ViStatus statusOf(Fault fault);
    Space& space(ViUInt16 number) { return spaces_[number - VI_A16_SPACE]; }
    const Space& space(ViUInt16 number) const { return spaces_[number - VI_A16_SPACE]; }
    bool readWord(ViUInt16 space, ViBusAddress offset, std::uint16_t& value);
    bool writeWord(ViUInt16 space, ViBusAddress offset, std::uint16_t value);
    bool readWords(ViUInt16 space, ViBusAddress offset, platform::visa::Width width, std::uint32_t& value);
    bool writeWords(ViUInt16 space, ViBusAddress offset, platform::visa::Width width, std::uint32_t value);

    std::uint16_t logicalAddress_;
    std::uint16_t modelCode_;
    char revision_;
    std::uint16_t slot_;
    Space spaces_[3];
    std::optional<JedecFlash> flash_;
    std::unique_ptr<HostPort> hostPort_;
    std::mutex signalMutex_; // guards receiver_
    std::function<void(std::uint16_t)> receiver_;
};

} // namespace rig
