#include "tools/firmware/files/pld_file.h"

#include "tools/firmware/statuses.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace firmware {

namespace {

bool isSeparator(std::string_view line) { return line.starts_with('-'); }

/// What stands behind the label, or null.
const char* behind(const std::string& line, std::string_view label) {
    const std::size_t found = line.find(label);
    return found == line.npos ? nullptr : line.c_str() + found + label.size();
}

/// With its terminator.
void appendText(Words& image, std::string_view text) {
    image.insert(image.end(), text.begin(), text.end());
    image.push_back(0);
}

} // namespace

std::string readFileRevision(Lines lines) {
    for (const std::string& line : lines) {
        if (isSeparator(line)) break;
        if (const char* text = behind(line, "REV:")) {
            const char* end = text;
            while (*end >= ' ' && *end <= '~')
                ++end;
            return {text, end};
        }
    }
    return "";
}

std::uint32_t readFilePage(Lines lines) {
    for (const std::string& line : lines) {
        const char* text = isSeparator(line) ? nullptr : behind(line, "PAGE:");
        if (!text) continue;
        char* end = nullptr;
        const std::int64_t page = std::strtoll(text, &end, 10);
        if (end == text || page < 0 || page > INT32_MAX) break;
        return static_cast<std::uint32_t>(page);
    }
    throw Refusal("the file names no flash page");
}

PldFile::PldFile(Lines lines) : page(readFilePage(lines)), revision(readFileRevision(lines)) {
    const auto separator = std::ranges::find_if(lines, isSeparator);
    if (separator == lines.end()) throw Refusal("the file ends inside its header");
    for (const std::string& line : Lines(separator + 1, lines.end())) {
        const bool isLabel = line.starts_with("PAGE:") || line.starts_with("REV:"); // here it takes a slot, too
        if (!isSectionLine(line)) values.push_back(isLabel ? 0 : valueOf(line));
    }
}

Words directImage(const PldFile& file) {
    Words image = file.values;
    image.resize(std::max(image.size(), kDirectImageSlots));
    std::string revision = file.revision;
    revision.resize(kDirectRevisionSlots);
    std::ranges::copy(revision, image.end() - kDirectRevisionSlots);
    return image;
}

Words image96k(const PldFile& file) {
    Words image;
    for (std::span<const std::uint32_t> rest = file.values; !rest.empty();) {
        const auto block = rest.first(std::min<std::size_t>(rest.size(), kBlockSlots96k - kGroupSlots96k));
        const auto groups = static_cast<std::uint32_t>(block.size() / kGroupSlots96k);
        for (std::uint32_t i = 0; i < kGroupSlots96k; ++i)
            image.push_back(groups >> 8 * i & 0xFF);
        image.insert(image.end(), block.begin(), block.end());
        rest = rest.subspan(block.size());
    }
    appendText(image, file.revision);
    return image;
}

Words image21k(const PldFile& file) {
    Words image;
    appendText(image, "FPGA DATA BLOCK");
    appendText(image, file.revision);
    const auto count = static_cast<std::uint32_t>(file.values.size());
    image.push_back(count & 0xFFFF);
    image.push_back(count >> 16);
    image.insert(image.end(), file.values.begin(), file.values.end());
    image.push_back(std::accumulate(file.values.begin(), file.values.end(), 0u) & 0xFFFF);
    return image;
}

} // namespace firmware
