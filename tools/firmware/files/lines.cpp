#include "tools/firmware/files/lines.h"

#include "platform/paths.h"
#include "platform/text.h"
#include "tools/firmware/statuses.h"

#include <memory>

namespace firmware {

namespace {

constexpr int kLineBuffer = 200;
constexpr std::size_t kMostLines = 1 << 20; // twice the cells of the largest flash

struct CloseFile {
    void operator()(std::FILE* stream) const { std::fclose(stream); }
};

} // namespace

std::vector<std::string> readLines(const char* file, const Console& console) {
    const std::unique_ptr<std::FILE, CloseFile> stream(std::fopen(platform::localPath(file).c_str(), "re"));
    std::vector<std::string> lines;
    for (char line[kLineBuffer]; stream && std::fgets(line, kLineBuffer, stream.get());) {
        if (lines.size() == kMostLines) throw Refusal("the file is larger than any flash");
        lines.emplace_back(line);
    }
    if (!stream || std::ferror(stream.get())) console.fail("**** File not found\n");
    return lines;
}

std::uint32_t valueOf(std::string_view line) {
    constexpr std::string_view kDigits = "0123456789abcdef";
    const bool isBlank = line.find_first_not_of(" \t\r\n") == line.npos;
    // Only a zero byte at its start leaves a line empty.
    if (line.empty() || (!isBlank && kDigits.find(platform::lowerCase(line.front())) == kDigits.npos))
        throw Refusal("a line of data is no hexadecimal number");
    std::uint32_t value = 0;
    for (char character : line) {
        const std::size_t digit = kDigits.find(platform::lowerCase(character));
        if (digit == kDigits.npos) break;
        value = value << 4 | static_cast<std::uint32_t>(digit);
    }
    return value;
}

std::string textOf(std::span<const std::uint32_t> characters) {
    std::string text;
    for (std::uint32_t word : characters) {
        const auto character = static_cast<std::uint8_t>(word);
        if (character == 0 || character == 0xFF) break;
        text += static_cast<char>(character);
    }
    return text;
}

} // namespace firmware
