#include "tools/firmware/files/dsp_load_file.h"

#include "tools/firmware/statuses.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace firmware {

namespace {

enum Kind : char { kValue = 0, kBlock = 'B', kData = 'D', kEnd = 'E', kComment = '_' };

constexpr std::size_t kMostDataSections = 1000;
constexpr std::string_view kMemories = "PXY";
constexpr std::uint32_t kFirstDataCode = 1;
constexpr std::uint32_t kFirstBlockCode = 4;

// A file of the 21k family begins with a kernel that the boot program has already.
constexpr std::size_t kKernelLines = 768;
constexpr std::uint32_t kKernelWords = 765;

Kind kindOf(const std::string& line) {
    if (!isSectionLine(line)) return kValue;
    return line[1] == kBlock || line[1] == kData || line[1] == kEnd ? static_cast<Kind>(line[1]) : kComment;
}

/// The lines that belong to a section line.
std::size_t headLines(Kind kind) { return kind == kBlock ? 3 : kind == kData ? 1 : 0; }

std::uint32_t memoryOf(const std::string& sectionLine) {
    const std::size_t memory = kMemories.find(sectionLine[2]);
    if (memory == kMemories.npos) throw Refusal("a section names none of the memories P, X and Y");
    return static_cast<std::uint32_t>(memory);
}

} // namespace

DspLoadFile::DspLoadFile(std::vector<std::string> lines) : lines_(std::move(lines)) {
    bool isCounting = false;
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        const Kind kind = kindOf(lines_[i]);
        if (kind == kValue) {
            if (isCounting) ++dataCounts_.back();
            continue;
        }
        isCounting = kind == kData;
        if (kind == kData) dataCounts_.push_back(0);
        if (kind == kEnd) lines_.resize(i + 1);
        for (std::size_t left = headLines(kind); left > 0; --left)
            if (++i == lines_.size() || isSectionLine(lines_[i])) throw Refusal("the head of a section is cut off");
    }
    if (dataCounts_.size() > kMostDataSections) throw Refusal("the file has more than 1000 data sections");
}

WordStream DspLoadFile::wordStream() const {
    WordStream stream;
    Kind section = kValue; // none yet
    std::uint32_t sum = 0;
    std::size_t linesRead = 0;
    auto dataCount = dataCounts_.begin();
    const auto put = [&](std::uint32_t value) {
        stream.words.push_back({value, linesRead});
        sum += value;
        return value;
    };
    const auto putNextLine = [&] { return put(valueOf(lines_[linesRead++])); };

    while (linesRead < lines_.size()) {
        const std::string& line = lines_[linesRead++];
        const Kind kind = kindOf(line);
        if (kind == kValue) {
            if (section == kData) put(valueOf(line));
            continue;
        }
        if (section != kValue) put(sum);
        sum = 0;
        stream.hasEnd = kind == kEnd;
        if (kind != kBlock && kind != kData) continue;

        section = kind;
        const std::uint32_t memory = memoryOf(line);
        put((kind == kBlock ? kFirstBlockCode : kFirstDataCode) + memory);
        const std::uint32_t address = putNextLine();
        const std::uint32_t count = kind == kBlock ? putNextLine() : put(*dataCount++);
        if (kind == kBlock) putNextLine();
        stream.bottoms[memory] = std::max(stream.bottoms[memory], address + count);
    }
    return stream;
}

Words DspLoadFile::image21k() const {
    if (dataCounts_.empty() || dataCounts_.front() < kKernelWords)
        throw Refusal("the first data section has fewer than 765 words");
    const std::uint32_t length = dataCounts_.front() - kKernelWords;
    Words image = {length & 0xFFFF, length >> 16};
    for (std::size_t i = kKernelLines; i < lines_.size(); ++i)
        if (!isSectionLine(lines_[i])) image.push_back(valueOf(lines_[i]));
    image.push_back(0u - std::accumulate(image.begin(), image.end(), 0u));
    return image;
}

} // namespace firmware
