// The DSP's boot program, written cell by cell behind its host port. Every value line of the file is a word; each
// section line moves on to the next of three memories.
#include "tools/firmware/bus/flash_rom.h"
#include "tools/firmware/files/lines.h"
#include "tools/firmware/programmers/programmer.h"
#include "tools/firmware/statuses.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>

namespace firmware {

namespace {

struct BootMemory {
    DspType type;
    const FlashMap& map;
    std::uint32_t flashPage;
    std::array<std::uint32_t, 3> memoryBase; // the sector begins at the first
    std::uint32_t sectorEnd;
    std::uint32_t bytesPerWord;
    std::uint32_t busWidth; // bits of a cell
    std::uint32_t revisionWord;

    std::uint32_t cellsPerWord() const { return 8 * bytesPerWord / busWidth; }
};

// clang-format off
constexpr BootMemory kBootMemories[] = {
    //                             page  bases                     end      bytes  bits  revision
    {DspType::dsp56k, kFlashRom56k, 3,   {0xC000, 0xD000, 0xE000}, 0x10000, 3,     8,    2},
    {DspType::dsp96k, kFlashRom96k, 7,   {0x0000, 0x2000, 0x4000}, 0x10000, 4,     8,    2},
    {DspType::dsp21k, kFlashRom21k, 0,   {0, 0, 0},                0x8000,  2,     16,   1563},
};
// clang-format on

constexpr std::size_t kRevisionLength = 5;
constexpr std::uint32_t kCellsPerDot = 64;

/// Words in the boot memory, the least significant cell first. Addresses count in cells from a section's base.
class CUpHostPort {
public:
    CUpHostPort(const char* rsrc, const BootMemory& memory)
        : memory_(memory), session_(rsrc), flash_(session_, memory.map) {}

    std::uint32_t readWord(std::uint32_t section, std::uint32_t address) {
        std::uint32_t word = 0;
        for (std::uint32_t i = 0; i < memory_.cellsPerWord(); ++i)
            word |= std::uint32_t{flash_.read(memory_.flashPage, memory_.memoryBase[section] + address + i)}
                    << i * memory_.busWidth;
        return word;
    }

    void writeWord(std::uint32_t section, std::uint32_t address, std::uint32_t word) {
        for (std::uint32_t i = 0; i < memory_.cellsPerWord(); ++i)
            flash_.program(memory_.flashPage, memory_.memoryBase[section] + address + i,
                           word >> i * memory_.busWidth & memory_.map.cellMask);
    }

    void eraseBoot() { flash_.eraseSector(memory_.flashPage, memory_.memoryBase[0]); }

private:
    const BootMemory& memory_;
    CUpVxiSession session_;
    CUpFlashRom flash_;
};

/// A line of the file and its place; a section line has no word.
struct BootLine {
    std::uint32_t section;
    std::uint32_t address;
    std::optional<std::uint32_t> word;
    bool earnsDot;
};

std::vector<BootLine> placeLines(Lines lines, const BootMemory& memory) {
    std::vector<BootLine> placed;
    std::map<std::uint32_t, std::uint32_t> wordAt;
    std::uint32_t section = 0;
    std::uint32_t address = 0;
    for (const std::string& line : lines) {
        if (isSectionLine(line)) {
            address = 0;
            placed.push_back({++section, address, std::nullopt, true});
            continue;
        }
        if (section >= memory.memoryBase.size()) throw Refusal("the boot program has data in a fourth section");
        const std::uint32_t word = valueOf(line);
        const std::uint32_t next = address + memory.cellsPerWord();
        const std::uint32_t base = memory.memoryBase[section];
        if (base + next > memory.sectorEnd) throw Refusal("the boot program is larger than its sector");
        if (std::uint64_t{word} >> 8 * memory.bytesPerWord) throw Refusal("a value is wider than the DSP's words");
        if (wordAt.emplace(base + address, word).first->second != word) throw Refusal("boot sections overlap");
        placed.push_back({section, address, word, next % kCellsPerDot == 0});
        address = next;
    }
    return placed;
}

class CUpBootProgrammer : public CUpProgrammer {
public:
    CUpBootProgrammer(const Target& target, const BootMemory& memory)
        : console_(target.console), rule_(target.rule), memory_(memory), port_(target.rsrc, memory) {}

    void update(const char* file) override {
        const auto lines = readLines(file, console_);
        const bool isSameRevision = compareRevisions(lines);
        const auto program = placeLines(lines, memory_);
        if (isSameRevision && rule_ == EqualRevisions::writeIfDifferent && !compare(program, Console())) return;
        port_.eraseBoot();
        for (const BootLine& line : program) {
            if (line.word) port_.writeWord(line.section, line.address, *line.word);
            if (line.earnsDot) console_.print(".");
        }
    }

    void verify(const char* file) override {
        const auto lines = readLines(file, console_);
        compareRevisions(lines);
        if (const auto difference = compare(placeLines(lines, memory_), console_)) difference->report(console_);
    }

    std::string instRevQ(std::int32_t) override {
        Words characters;
        for (std::uint32_t index = memory_.revisionWord; characters.size() < kRevisionLength; ++index)
            appendCharacters(characters, port_.readWord(0, index * memory_.cellsPerWord()));
        return textOf(characters);
    }

    std::string fileRevQ(const char* file) override { return revisionIn(readLines(file, console_)); }

private:
    void appendCharacters(Words& characters, std::uint32_t word) const {
        for (std::uint32_t byte = memory_.bytesPerWord; byte-- > 0;)
            characters.push_back(word >> 8 * byte & 0xFF);
    }

    std::string revisionIn(Lines lines) const {
        Words characters;
        for (std::size_t index = memory_.revisionWord; characters.size() < kRevisionLength; ++index) {
            if (index >= lines.size()) throw Refusal("the boot program ends before its revision");
            if (!isSectionLine(lines[index])) appendCharacters(characters, valueOf(lines[index]));
        }
        return textOf(std::span(characters).first(kRevisionLength));
    }

    bool compareRevisions(Lines lines) {
        const std::string ofModule = instRevQ(0);
        return showRevisions(console_, ofModule, revisionIn(lines));
    }

    std::optional<Difference> compare(const std::vector<BootLine>& program, const Console& progress) {
        for (const BootLine& line : program) {
            if (line.word) {
                const std::uint32_t found = port_.readWord(line.section, line.address);
                if (found != *line.word) return Difference{line.section, line.address, found, *line.word};
            }
            if (line.earnsDot) progress.print(".");
        }
        return std::nullopt;
    }

    const Console console_;
    const EqualRevisions rule_;
    const BootMemory& memory_;
    CUpHostPort port_;
};

} // namespace

std::unique_ptr<CUpProgrammer> openBootProgrammer(const Target& target) {
    const auto* memory = std::ranges::find(kBootMemories, target.type, &BootMemory::type);
    if (memory == std::end(kBootMemories)) throw Refusal("the module has no DSP");
    return std::make_unique<CUpBootProgrammer>(target, *memory);
}

} // namespace firmware
