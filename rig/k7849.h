// The simulated micro spinstand K7849 on its USB port. It leaves the factory configured for a 95 mm disk, with the
// cover closed and the head at home; its arm and its disk are what its settings memory says. A lowered head is harmed
// when it crosses the outer or inner edge of the disk, and on a disk that stands.
//
// The log has each command packet in hexadecimal, "39 00 4B". Fault::refuse answers with a status, garbage with one
// that means nothing, cut with half of the last transfer, timeOut and lost with a transfer that fails.
#pragma once

#include "rig/instrument.h"
#include "spinstand/micro/blocks.h"
#include "spinstand/micro/commands.h"

#include <array>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <vector>

namespace rig {

inline constexpr char kMicroSpinstand[] = R"(\\.\K7849-0)";

class __attribute__((visibility("default"))) K7849 : public Instrument {
public:
    static constexpr std::string_view kOptions = "serial";
    using Bytes = std::vector<std::uint8_t>;

    struct State {
        std::array<std::uint8_t, spinstand::micro::kMemoryBytes> memory = {};
        std::array<std::uint8_t, 8> registers = {};
        std::array<std::uint8_t, spinstand::micro::kStageBlockBytes> stageBlock = {};
        std::array<std::uint8_t, spinstand::micro::kSpindleBlockBytes> spindleBlock = {};
        std::array<std::uint32_t, 6> dacs = {};

        // As they travel.
        std::uint32_t motor = 0, speedCode = 0, position = spinstand::micro::kHome, loadPulses = 0, stageMotor = 0;
        std::uint32_t loader = spinstand::micro::command::kLoaderUp.no, lockdown = 0, stopperDown = 0, piezoLoop = 0;
        std::uint32_t mode = 0, type = 0, faceDown = 0, driverUp = 0, deviceStatus = 0;

        double degreesFromHome = 0;

        bool is(const spinstand::micro::Bit& bit) const { return bit.isActiveIn(registers[bit.address]); }
        void set(const spinstand::micro::Bit& bit, bool active) {
            registers[bit.address] = bit.put(registers[bit.address], active);
        }
    };

    explicit K7849(const BenchEntry& entry);

    State state() const;
    /// `device.change([](auto& state) { state.set(bit::kCoverIsOpen, true); })`. The sensors of arm, stopper
    /// and lockdown show the truth again after the next command that does not just read a register.
    void change(const std::function<void(State&)>& change);

    /// As fail(Fault::refuse, ...), with another status than "USB Command failed".
    void refuse(std::uint8_t status, std::string start, int times = 1);
    /// After so many more transfers all fail, until plugIn().
    void vanishAfter(int transfers);
    /// Whether the device had vanished under a transfer.
    bool plugIn();

    std::optional<std::size_t> transfer(std::uint16_t pipe, std::span<std::uint8_t> buffer) override;

private:
    void sessionClosed() override;
    void execute(std::span<const std::uint8_t> packet);

    mutable std::mutex mutex_; // guards everything below
    State state_;
    Bytes blockOut_;
    std::optional<Bytes> reply_, blockIn_;
    std::uint8_t refusal_;
    std::optional<int> transfersLeft_; // negative once one has failed
};

} // namespace rig
