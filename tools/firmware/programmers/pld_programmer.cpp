// The configuration data of a module's logic chips. Each file names the flash page at which its image begins; the
// image fills as many pages as it needs.
#include "platform/recovery.h"
#include "tools/firmware/bus/block_writer.h"
#include "tools/firmware/bus/flash_rom.h"
#include "tools/firmware/files/pld_file.h"
#include "tools/firmware/programmers/programmer.h"
#include "tools/firmware/statuses.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>

namespace firmware {

namespace {

constexpr std::size_t kSlotsPerDot = 2048;

/// Gives slots of the image that the module holds, as far as the chip has them.
using ReadSlots = std::function<Words(std::uint64_t first, std::size_t count)>;

std::string storedDirectRevision(const ReadSlots& read) {
    return textOf(read(kDirectImageSlots - kDirectRevisionSlots, kDirectRevisionSlots));
}

/// The revision stands behind the first block that is not full. Headers that are erased or half written lead outside
/// the chip, where there is no text.
std::string storedRevision96k(const ReadSlots& read) {
    std::uint64_t length = 0;
    for (std::uint64_t start = 0;; start += kBlockSlots96k) {
        const Words header = read(start, kGroupSlots96k);
        if (header.empty()) break;
        const std::uint64_t groups = header[0] | header[1] << 8 | header[2] << 16 | header[3] << 24;
        const std::uint64_t slots = kGroupSlots96k * (groups + 1);
        length += slots;
        if (slots < kBlockSlots96k) break;
    }
    return textOf(read(length, kLongestRevision - 1));
}

std::string storedRevision21k(const ReadSlots& read) {
    const std::string title = textOf(read(0, kLongestRevision));
    return textOf(read(title.size() + 1, kLongestRevision));
}

struct PldLoader {
    DspType type;
    const FlashMap& map;
    std::uint32_t lowestPage; // the number by which files name the chip's first page
    std::uint32_t highestPage;
    std::uint32_t highestLogicPage; // behind it lies the calibration, or the boot program of the 96k family
    std::uint32_t capacity;         // slots
    Words (*image)(const PldFile&);
    std::string (*instRev)(const ReadSlots&);
};

// clang-format off
constexpr PldLoader kPldLoaders[] = {
    //                                 pages  logic  capacity
    {DspType::none,   kFlashRomDirect, 0, 7,  6,     0x8000,  directImage, storedDirectRevision},
    {DspType::dsp96k, kFlashRom96k,    0, 7,  6,     0x20000, image96k,    storedRevision96k},
    {DspType::dsp21k, kFlashRom21k,    3, 18, 18,    0x40000, image21k,    storedRevision21k},
};
// clang-format on

class CUpPldProgrammer : public CUpProgrammer {
public:
    CUpPldProgrammer(const Target& target, const PldLoader& loader)
        : console_(target.console), rule_(target.rule), loader_(loader), logicPages_(target.logicPages),
          session_(target.rsrc), flash_(session_, loader.map), blocks_(session_, console_) {}

    /// Without a DSP, the flash covers the module's registers while it is shown.
    void close() override {
        if (loader_.type == DspType::none) session_.setMode(kRegistersShown);
    }

    void update(const char* file) override {
        const PldFile data(readLines(file, console_));
        const Words image = imageOf(data);
        requireOwnPages(data.page, image.size());
        const bool isSameRevision = showRevisions(console_, revisionAt(data.page), data.revision);
        if (isSameRevision && rule_ == EqualRevisions::writeIfDifferent && !compare(data.page, image, Console()))
            return;
        if (loader_.type == DspType::dsp21k)
            writeBlocks(data.page, image);
        else
            writeCells(data.page, image);
    }

    void verify(const char* file) override {
        const PldFile data(readLines(file, console_));
        const Words image = imageOf(data);
        showRevisions(console_, revisionAt(data.page), data.revision);
        if (const auto difference = compare(data.page, image, console_)) difference->report(console_);
    }

    /// Opening has taken the flash from the DSP, which the writing of blocks had given back.
    void resume() override {
        if (loader_.type == DspType::dsp21k) blocks_.stopLoader();
    }

    std::string instRevQ(std::int32_t page) override { return revisionAt(static_cast<std::uint32_t>(page)); }
    std::string fileRevQ(const char* file) override { return readFileRevision(readLines(file, console_)); }

private:
    std::uint32_t pageSlots() const { return loader_.map.cellsPerPage; }

    /// The slots from a page to the end of the chip.
    std::uint32_t roomAt(std::uint32_t page) const {
        if (page < loader_.lowestPage || page > loader_.highestPage) throw Refusal("the flash has no such page");
        return (loader_.highestPage + 1 - page) * pageSlots();
    }

    Words imageOf(const PldFile& data) const {
        Words image = loader_.image(data);
        if (image.size() > std::min(loader_.capacity, roomAt(data.page)))
            throw Refusal("the logic data is larger than its place in the flash");
        if (std::ranges::max(image) > loader_.map.cellMask) throw Refusal("a value is wider than the flash");
        return image;
    }

    /// Reading back proves only the image itself, so what it would erase besides must be ruled out before.
    void requireOwnPages(std::uint32_t first, std::size_t slots) const {
        const std::size_t last = first + (slots - 1) / pageSlots();
        const auto isRunInto = [&](std::uint32_t page) { return first < page && page <= last; };
        if (logicPages_.empty() || std::cmp_less(first, logicPages_.front()) || last > loader_.highestLogicPage ||
            std::ranges::any_of(logicPages_, isRunInto))
            throw Refusal("the logic data would overwrite something else in the flash");
    }

    std::string revisionAt(std::uint32_t page) {
        const std::uint32_t room = roomAt(page);
        return loader_.instRev([&](std::uint64_t first, std::size_t count) {
            if (first >= room) return Words();
            return read(page, static_cast<std::uint32_t>(first), std::min<std::size_t>(count, room - first));
        });
    }

    Words read(std::uint32_t page, std::uint32_t first, std::size_t count) {
        Words slots;
        if (loader_.type == DspType::dsp21k) {
            for (std::uint32_t word : blocks_.read(page - loader_.lowestPage, first + count))
                slots.push_back(word & loader_.map.cellMask);
            slots.erase(slots.begin(), slots.begin() + first);
        } else {
            for (std::uint32_t slot = first; slots.size() < count; ++slot)
                slots.push_back(flash_.read(page + slot / pageSlots(), slot % pageSlots()));
        }
        return slots;
    }

    std::optional<Difference> compare(std::uint32_t page, const Words& image, const Console& progress) {
        const Words found = read(page, 0, image.size());
        for (std::uint32_t i = 0; i < image.size(); ++i) {
            if (image[i] != found[i]) return Difference{page, i, image[i], found[i]};
            if (i % kSlotsPerDot == 0) progress.print(".");
        }
        return std::nullopt;
    }

    void writeCells(std::uint32_t firstPage, const Words& image) {
        for (std::uint32_t i = 0; i < image.size(); ++i) {
            const std::uint32_t page = firstPage + i / pageSlots();
            if (i % pageSlots() == 0) flash_.eraseSector(page, 0);
            flash_.program(page, i % pageSlots(), static_cast<std::uint16_t>(image[i]));
            if (i % kSlotsPerDot == 0) console_.print(".");
        }
    }

    void writeBlocks(std::uint32_t firstPage, std::span<const std::uint32_t> image) {
        platform::followedBy(
            [&] {
                blocks_.startLoader();
                for (std::uint32_t i = 0; i * pageSlots() < image.size(); ++i)
                    blocks_.write(firstPage - loader_.lowestPage + i, image.subspan(i * pageSlots()));
            },
            [&] { blocks_.stopLoader(); });
    }

    const Console console_;
    const EqualRevisions rule_;
    const PldLoader& loader_;
    const std::span<const std::int32_t> logicPages_;
    CUpVxiSession session_;
    CUpFlashRom flash_;
    BlockWriter blocks_;
};

} // namespace

std::unique_ptr<CUpProgrammer> openPldProgrammer(const Target& target) {
    const auto* loader = std::ranges::find(kPldLoaders, target.type, &PldLoader::type);
    if (loader == std::end(kPldLoaders)) target.console.fail("Not support\n");
    return std::make_unique<CUpPldProgrammer>(target, *loader);
}

} // namespace firmware
