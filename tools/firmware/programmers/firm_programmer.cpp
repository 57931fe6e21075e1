// The DSP's firmware, which a loader on the DSP itself stores in the flash: word by word through the host interface in
// the 56k and 96k families, block by block in the 21k family.
#include "tools/firmware/bus/block_writer.h"
#include "tools/firmware/bus/flash_rom.h"
#include "tools/firmware/files/dsp_load_file.h"
#include "tools/firmware/programmers/programmer.h"
#include "tools/firmware/statuses.h"

#include <utility>

namespace firmware {

namespace {

[[noreturn]] void reportDifference(const Console& console, std::uint32_t address, std::uint32_t found,
                                   std::uint32_t expected) {
    console.fail("Verification Failed!\n  adrs: 0x%08X,  0x%08X <-> 0x%08X\n", address, found, expected);
}

/// Firmware is written last, and would erase logic data that has been proved already.
void requireEndBeforeLogic(std::size_t lastPage, std::span<const std::int32_t> logicPages) {
    if (!logicPages.empty() && std::cmp_greater_equal(lastPage, logicPages.front()))
        throw Refusal("the firmware would overwrite the logic data");
}

/// One write of a word's transfer: the word, shifted right and masked, then shifted left into its register.
struct Piece {
    std::uint32_t offset;
    int rightShift;
    std::uint16_t mask;
    int leftShift;
    bool awaitsTransmit;
};

struct HostInterface {
    // Registers in A16 space.
    std::uint32_t control;
    std::uint32_t status;
    std::uint32_t echo;
    std::span<const Piece> data; // ends with the low data register
    // Values for the control register.
    std::uint16_t closeValue;
    std::uint16_t handshakeValue;
    // Bits of the status register, and those of the echo register that answer.
    std::uint16_t errorBit;
    std::uint16_t handshakeBit;
    std::uint16_t transmitReadyBit;
    std::uint16_t busyBit;
    std::uint16_t echoMask;
    // The image in the flash. The bytes of a word lie behind each other, or at the same cell of several pages.
    const FlashMap& map;
    std::uint32_t windowBase; // the DSP's address of the first word
    std::uint32_t firstCell;
    std::uint32_t bytesPerWord;
    std::uint32_t addressStep;
    std::uint32_t mostWords; // that leave the boot program alone
};

constexpr Piece kData56k[] = {{0x2A, 16, 0xFF, 8, false}, {0x2C, 8, 0xFF, 8, false}, {0x2E, 0, 0xFF, 8, true}};
constexpr Piece kData96k[] = {{0x34, 0, 0xFFFF, 0, true}, {0x34, 16, 0xFFFF, 0, true}};

// clang-format off
constexpr HostInterface kInterface56k = {
    .control = 0x20, .status = 0x24, .echo = 0x26, .data = kData56k,
    .closeValue = 0x0800, .handshakeValue = 0x1000,
    .errorBit = 0x0800, .handshakeBit = 0x1000, .transmitReadyBit = 0x0200, .busyBit = 0, .echoMask = 0xFF00,
    .map = kFlashRom56k, .windowBase = 0x8000, .firstCell = 0x8000,
    .bytesPerWord = 3, .addressStep = 1, .mostWords = 0x8000};
constexpr HostInterface kInterface96k = {
    .control = 0x30, .status = 0x30, .echo = 0x38, .data = kData96k,
    .closeValue = 0x0100, .handshakeValue = 0x0200,
    .errorBit = 0x0400, .handshakeBit = 0x0800, .transmitReadyBit = 0x0002, .busyBit = 0x2000, .echoMask = 0x00FF,
    .map = kFlashRom96k, .windowBase = 0xFFF80000, .firstCell = 0,
    .bytesPerWord = 4, .addressStep = 4, .mostWords = 0x1C000};
// clang-format on

class CUpFlashLoaderMot : public CUpProgrammer {
public:
    CUpFlashLoaderMot(const Target& target, const HostInterface& host)
        : console_(target.console), host_(host), logicPages_(target.logicPages), session_(target.rsrc) {}

    void close() override {
        out(host_.control, host_.closeValue);
        out(host_.data.back().offset, 0);
    }

    /// Starts the loader and waits until it echoes.
    void prepare() override {
        session_.setMode(kDspInReset);
        session_.setMode(kLoaderRuns);
        awaitModule([this] {
            const bool first = echoes(0x5555);
            return echoes(0xAAAA) && first;
        });
        awaitStatus(host_.busyBit, false);
    }

    void update(const char* file) override {
        const WordStream stream = streamOf(file);
        if (host_.map.cellsPerPage != 0)
            requireEndBeforeLogic((stream.words.size() * host_.addressStep - 1) / host_.map.cellsPerPage, logicPages_);
        prepare();
        awaitStatus(host_.handshakeBit, true);
        out(host_.control, host_.handshakeValue | host_.closeValue);
        awaitStatus(host_.handshakeBit, false);
        forEachWord(stream, [this](std::uint32_t word) { send(word); });
        if (!stream.hasEnd) throw Refusal("the firmware has no end line");
        send(WordStream::kEndCode);
        printBottoms(stream);
    }

    void verify(const char* file) override {
        const WordStream stream = streamOf(file);
        CUpFlashRom flash(session_, host_.map);
        const std::uint32_t wordMask = ~0u >> (32 - 8 * host_.bytesPerWord);
        std::uint32_t offset = 0;
        forEachWord(stream, [&](std::uint32_t word) {
            const std::uint32_t found = readWord(flash, host_.firstCell + offset);
            if (found != (word & wordMask)) reportDifference(console_, host_.windowBase + offset, found, word);
            offset += host_.addressStep;
        });
        if (stream.hasEnd)
            printBottoms(stream);
        else
            session_.setMode(kRegistersShown);
    }

    /// Else the flash would stay in the DSP's place, and no driver switches that back.
    void resume() override { prepare(); }

private:
    static constexpr std::uint16_t kDspInReset = 0xFFFC;
    static constexpr std::uint16_t kLoaderRuns = 0xFF8C;
    static constexpr std::size_t kLinesPerDot = 512;

    std::uint16_t in(std::uint32_t offset) const { return session_.in16(VI_A16_SPACE, offset); }
    void out(std::uint32_t offset, std::uint16_t value) const { session_.out16(VI_A16_SPACE, offset, value); }

    bool echoes(std::uint16_t pattern) const {
        out(host_.echo, pattern);
        return ((in(host_.echo) ^ pattern) & host_.echoMask) == 0;
    }

    void awaitStatus(std::uint16_t bit, bool isSet) const {
        awaitModule([&] { return ((in(host_.status) & bit) != 0) == isSet; });
    }

    void send(std::uint32_t word) const {
        for (const Piece& piece : host_.data) {
            out(piece.offset, static_cast<std::uint16_t>((word >> piece.rightShift & piece.mask) << piece.leftShift));
            if (piece.awaitsTransmit) awaitStatus(host_.transmitReadyBit, true);
        }
        if (in(host_.status) & host_.errorBit) throw Refusal("the module's loader reports an error");
    }

    std::uint32_t readWord(CUpFlashRom& flash, std::uint32_t cell) const {
        std::uint32_t word = 0;
        for (std::uint32_t byte = 0; byte < host_.bytesPerWord; ++byte)
            word |= std::uint32_t{host_.addressStep == 1 ? flash.read(byte, cell) : flash.read(0, cell + byte)}
                    << 8 * byte;
        return word;
    }

    WordStream streamOf(const char* file) const {
        WordStream stream = DspLoadFile(readLines(file, console_)).wordStream();
        if (stream.words.empty()) throw Refusal("the firmware has no section");
        if (stream.words.size() > host_.mostWords) throw Refusal("the firmware is larger than its place in the flash");
        return stream;
    }

    template <typename Use>
    void forEachWord(const WordStream& stream, Use use) const {
        std::size_t dots = 0;
        for (const WordStream::Word& word : stream.words) {
            use(word.value);
            for (; dots < word.line / kLinesPerDot; ++dots)
                console_.print(".");
        }
    }

    void printBottoms(const WordStream& stream) const {
        console_.print("Complete!\nP Memory Bottom = %8X\nX Memory Bottom = %8X\nY Memory Bottom = %8X\n",
                       stream.bottoms[0], stream.bottoms[1], stream.bottoms[2]);
    }

    const Console console_;
    const HostInterface& host_;
    const std::span<const std::int32_t> logicPages_;
    CUpVxiSession session_;
};

class CUpFlashLoader21k : public CUpProgrammer {
public:
    explicit CUpFlashLoader21k(const Target& target)
        : console_(target.console), logicPages_(target.logicPages), session_(target.rsrc), blocks_(session_, console_) {
    }

    void close() override { blocks_.stopLoader(); }
    void prepare() override { blocks_.startLoader(); }

    void update(const char* file) override {
        const Words image = imageOf(file);
        requireEndBeforeLogic(BlockWriter::kFirstPage + kFirstBlock + (image.size() - 1) / kBlockWords, logicPages_);
        forEachBlock(image, [this](std::uint32_t block, std::span<const std::uint32_t> words) {
            blocks_.write(block, words);
            console_.print("..");
        });
    }

    void verify(const char* file) override {
        forEachBlock(imageOf(file), [this](std::uint32_t block, std::span<const std::uint32_t> words) {
            const Words found = blocks_.read(block, kBlockWords);
            for (std::uint32_t i = 0; i < kBlockWords; ++i) {
                if ((found[i] ^ words[i]) & kFlashRom21k.cellMask)
                    reportDifference(console_, BlockWriter::busOffset(block) + 4 * i, found[i], words[i]);
                if (i % kWordsPerDots == 0) console_.print("..");
            }
        });
    }

private:
    static constexpr std::uint32_t kBlockWords = BlockWriter::kBlockWords;
    static constexpr std::uint32_t kFirstBlock = 1;  // behind the boot program
    static constexpr std::uint32_t kMostBlocks = 11; // ten full ones, and that with the sum
    static constexpr std::uint32_t kWordsPerDots = 4096;

    /// In whole blocks.
    Words imageOf(const char* file) const {
        Words image = DspLoadFile(readLines(file, console_)).image21k();
        const std::size_t count = (image.size() + kBlockWords - 1) / kBlockWords;
        if (count > kMostBlocks) throw Refusal("the firmware is larger than its place in the flash");
        image.resize(count * kBlockWords);
        return image;
    }

    template <typename Use>
    static void forEachBlock(const Words& image, Use use) {
        for (std::uint32_t i = 0; i < image.size() / kBlockWords; ++i)
            use(kFirstBlock + i, std::span(image).subspan(i * kBlockWords, kBlockWords));
    }

    const Console console_;
    const std::span<const std::int32_t> logicPages_;
    CUpVxiSession session_;
    BlockWriter blocks_;
};

} // namespace

std::unique_ptr<CUpProgrammer> openFirmProgrammer(const Target& target) {
    if (target.type == DspType::none) throw Refusal("the module has no DSP");
    if (target.type == DspType::dsp21k) return std::make_unique<CUpFlashLoader21k>(target);
    return std::make_unique<CUpFlashLoaderMot>(target, target.type == DspType::dsp56k ? kInterface56k : kInterface96k);
}

} // namespace firmware
