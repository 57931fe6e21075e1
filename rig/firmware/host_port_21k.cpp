#include "rig/firmware/host_port.h"

#include <array>
#include <utility>
#include <vector>

namespace rig {

namespace {

enum Mode : std::uint16_t { kLoaderInReset = 0xFF2C, kLoaderRuns = 0xFF3C, kHostOwnsFlash = 0xFFDC };
constexpr std::uint16_t kBusy = 0x0100;
constexpr int kReadsOfWork = 3;

// A32 space. Each message register takes 32 bits as two writes, the low half first.
constexpr std::uint32_t kMessages = 0x30;
enum Message { kAddress, kCommand, kParameter, kStart, kMessageCount };
constexpr std::uint32_t kStartValue = 0xFFFF0000;
enum Command : std::uint32_t { kErase = 2, kProgram = 3 };
constexpr std::uint32_t kStaging = 0x400000;
constexpr std::uint32_t kFlashWindow = 0x800000;
constexpr std::uint32_t kFlashForProcessor = 0x10400000;

constexpr HostPort::Window kWindows[] = {
    {VI_A16_SPACE, kModeRegister, 2},
    {VI_A32_SPACE, kMessages, 4 * kMessageCount},
    {VI_A32_SPACE, kStaging, 4 * kChip21k.sectorSize},
    {VI_A32_SPACE, kFlashWindow, 4 * kChip21k.size()},
};

class HostPort21k : public HostPort {
public:
    HostPort21k(JedecFlash& flash, WorkStep step) : flash_(flash), step_(std::move(step)) {}

    std::span<const Window> windows() const override { return kWindows; }

    /// The chip is 16 bits wide and answers in both halves of a bus word.
    std::uint16_t read(ViUInt16 space, std::uint32_t offset) override {
        if (space == VI_A16_SPACE) return status();
        if (offset >= kFlashWindow) return flash_.read((offset - kFlashWindow) / 4);
        return offset >= kStaging ? staging()[(offset - kStaging) / 2] : 0;
    }

    void write(ViUInt16 space, std::uint32_t offset, std::uint16_t value) override {
        if (space == VI_A16_SPACE) {
            switchTo(value);
        } else if (offset >= kFlashWindow) {
            if (mode_ == kHostOwnsFlash && offset % 4 == 2) flash_.write((offset - kFlashWindow) / 4, value);
        } else if (offset >= kStaging) {
            staging()[(offset - kStaging) / 2] = value;
        } else if (offset % 4 == 2) {
            takeMessage((offset - kMessages) / 4, value);
        }
    }

private:
    bool isBusy() const { return isHanging_ || busyReads_ > 0; }

    std::uint16_t status() {
        const std::uint16_t status = kReadyAndPassed | (isBusy() ? kBusy : 0);
        if (busyReads_ > 0) --busyReads_;
        return status;
    }

    void switchTo(std::uint16_t mode) {
        isLoading_ = mode_ == kLoaderInReset && mode == kLoaderRuns;
        mode_ = mode;
        messages_ = {};
        isHanging_ = false;
        busyReads_ = kReadsOfWork;
    }

    void takeMessage(std::uint32_t index, std::uint16_t half) {
        messages_[index] = messages_[index] >> 16 | std::uint32_t{half} << 16;
        if (index == kStart && messages_[kStart] == kStartValue && isLoading_ && !isBusy())
            run(messages_[kCommand], messages_[kAddress] - kFlashForProcessor);
    }

    void run(std::uint32_t command, std::uint32_t address) {
        if (command != kErase && command != kProgram) return;
        const Fault fault = step_(command == kErase ? "loader erase" : "loader program", address);
        busyReads_ = kReadsOfWork;
        isHanging_ = fault == Fault::timeOut;
        if (fault == Fault::refuse || isHanging_) return;
        if (command == kErase) return flash_.eraseSector(address);
        const std::uint32_t count = fault == Fault::none ? kChip21k.sectorSize : kChip21k.sectorSize / 2;
        const std::span halves = staging();
        for (std::uint32_t i = 0; i < count; ++i)
            flash_.program(address + i, halves[2 * i]);
    }

    /// Halves of 32-bit words; made when it is first used, so that a module costs nothing until it is updated.
    std::span<std::uint16_t> staging() {
        if (staging_.empty()) staging_.resize(2 * kChip21k.sectorSize);
        return staging_;
    }

    JedecFlash& flash_;
    const WorkStep step_;
    std::uint16_t mode_ = 0;
    bool isLoading_ = false;
    bool isHanging_ = false;
    int busyReads_ = 0;
    std::array<std::uint32_t, kMessageCount> messages_{};
    std::vector<std::uint16_t> staging_;
};

} // namespace

std::unique_ptr<HostPort> makeHostPort21k(JedecFlash& flash, WorkStep step) {
    return std::make_unique<HostPort21k>(flash, std::move(step));
}

} // namespace rig
