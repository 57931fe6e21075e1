#include "rig/firmware/host_port.h"

#include <optional>
#include <utility>

namespace rig {

namespace {

enum Mode : std::uint16_t { kInReset = 0xFFFC, kLoaderRuns = 0xFF8C, kHostOwnsFlash = 0xFFEC };

// The host interface, in A16 space. A data word comes as two writes, the low half first.
enum Register : std::uint32_t { kControlAndStatus = 0x30, kData = 0x34, kEcho = 0x38 };
enum Status : std::uint16_t { kTransmitReady = 0x0002, kError = 0x0400, kHandshake = 0x0800, kBusy = 0x2000 };
constexpr std::uint16_t kHostHandshake = 0x0200;
constexpr std::uint16_t kEchoBits = 0x00FF;
constexpr int kReadsOfStart = 3;

constexpr HostPort::Window kWindows[] = {
    {VI_A16_SPACE, kModeRegister, 2},
    {VI_A16_SPACE, kControlAndStatus, kEcho + 2 - kControlAndStatus},
    {VI_A24_SPACE, 0, 4 * kChip96k.size()},
};

/// Follows the records of a download: code, address, count, the data words or one fill value, and the sum of all these.
class Records {
public:
    enum class Verdict { sound, end, damaged };

    Verdict take(std::uint32_t word) {
        if (taken_ == 0) {
            if (word == kEnd) return Verdict::end;
            if (word == kPadding || word > kEnd) return word == kPadding ? Verdict::sound : Verdict::damaged;
            isBlock_ = word >= kFirstBlockCode;
        } else if (taken_ == kHeadWords - 1) {
            bodyWords_ = isBlock_ ? 1 : word;
        } else if (taken_ == kHeadWords + bodyWords_) {
            taken_ = 0;
            return std::exchange(sum_, 0) == word ? Verdict::sound : Verdict::damaged;
        }
        ++taken_;
        sum_ += word;
        return Verdict::sound;
    }

private:
    static constexpr std::uint32_t kPadding = 0, kFirstBlockCode = 4, kEnd = 7;
    static constexpr std::uint64_t kHeadWords = 3;

    bool isBlock_ = false;
    std::uint64_t taken_ = 0;
    std::uint32_t bodyWords_ = 0;
    std::uint32_t sum_ = 0;
};

class HostPort96k : public HostPort {
public:
    HostPort96k(JedecFlash& flash, WorkStep step) : flash_(flash), step_(std::move(step)) {}

    std::span<const Window> windows() const override { return kWindows; }

    std::uint16_t read(ViUInt16 space, std::uint32_t offset) override {
        if (space == VI_A24_SPACE) return isFlashCell(offset) ? flash_.read(offset / 4) : 0;
        if (offset == kModeRegister) return kReadyAndPassed;
        if (!loader_) return 0;
        return offset == kControlAndStatus ? status(*loader_) : offset == kEcho ? loader_->echo : 0;
    }

    void write(ViUInt16 space, std::uint32_t offset, std::uint16_t value) override {
        if (space == VI_A24_SPACE) {
            if (isFlashCell(offset)) flash_.write(offset / 4, value);
        } else if (offset == kModeRegister) {
            switchTo(value);
        } else if (loader_) {
            writeInterface(*loader_, offset, value);
        }
    }

private:
    struct Loader {
        enum class Phase { offering, receiving, ended, failed, hanging } phase = Phase::offering;
        int busyReads = kReadsOfStart;
        bool isDataWaiting = false; // until the host has looked at the status once
        std::uint16_t echo = 0;
        std::optional<std::uint16_t> lowHalf;
        std::uint32_t address = 0;
        Records records;
    };
    using Phase = Loader::Phase;

    bool isFlashCell(std::uint32_t offset) const { return mode_ == kHostOwnsFlash && offset % 4 == 2; }

    void switchTo(std::uint16_t mode) {
        loader_.reset();
        if (mode_ == kInReset && mode == kLoaderRuns && step_("loader start", 0) == Fault::none) loader_ = Loader();
        mode_ = mode;
    }

    static std::uint16_t status(Loader& loader) {
        if (loader.busyReads > 0) {
            --loader.busyReads;
            return kBusy;
        }
        if (std::exchange(loader.isDataWaiting, false) || loader.phase == Phase::hanging) return 0;
        if (loader.phase == Phase::offering) return kTransmitReady | kHandshake;
        return loader.phase == Phase::failed ? kTransmitReady | kError : kTransmitReady;
    }

    void writeInterface(Loader& loader, std::uint32_t offset, std::uint16_t value) {
        if (offset == kEcho) loader.echo = value & kEchoBits;
        if (offset == kControlAndStatus)
            loader.phase = value & kHostHandshake && loader.phase == Phase::offering ? Phase::receiving : Phase::ended;
        if (offset != kData || loader.phase != Phase::receiving) return;
        if (std::exchange(loader.isDataWaiting, true))
            loader.phase = Phase::failed; // overrun
        else if (auto low = std::exchange(loader.lowHalf, std::nullopt))
            takeWord(loader, std::uint32_t{value} << 16 | *low);
        else
            loader.lowHalf = value;
    }

    void takeWord(Loader& loader, std::uint32_t word) {
        const Fault fault = step_("loader word", loader.address);
        const Records::Verdict verdict = loader.records.take(word);
        if (fault == Fault::timeOut)
            loader.phase = Phase::hanging;
        else if (fault == Fault::refuse || verdict == Records::Verdict::damaged)
            loader.phase = Phase::failed;
        else if (verdict == Records::Verdict::end)
            loader.phase = Phase::ended;
        else
            store(loader.address, fault == Fault::none ? word : word ^ 1);
    }

    /// A sector is erased when the download reaches it.
    void store(std::uint32_t& address, std::uint32_t word) {
        if (address % kChip96k.sectorSize == 0) flash_.eraseSector(address);
        for (int shift = 0; shift < 32; shift += 8)
            flash_.program(address++, word >> shift & 0xFF);
    }

    JedecFlash& flash_;
    const WorkStep step_;
    std::uint16_t mode_ = 0;
    std::optional<Loader> loader_; // while it runs
};

} // namespace

std::unique_ptr<HostPort> makeHostPort96k(JedecFlash& flash, WorkStep step) {
    return std::make_unique<HostPort96k>(flash, std::move(step));
}

} // namespace rig
