#include "tools/rigcom/text_file.h"

#include "platform/paths.h"
#include "platform/text.h"
#include "tools/rigcom/statuses.h"

#include <algorithm>
#include <ctime>
#include <fstream>
#include <random>
#include <unistd.h>

namespace rigcom {

namespace fs = std::filesystem;

Lines linesIn(std::string_view text) {
    Lines lines;
    while (!text.empty()) {
        std::string line(text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1));
        text.remove_prefix(line.size());
        if (line.ends_with("\r\n")) line.erase(line.size() - 2, 1);
        if (!line.starts_with(';')) lines.push_back(std::move(line));
    }
    return lines;
}

Lines readLines(std::string_view path) {
    const fs::path local = platform::localPath(path);
    std::error_code failure;
    const auto size = fs::file_size(local, failure); // fails for what is no regular file
    if (failure) throw Failure{kFileNotFound};
    std::ifstream file(local, std::ios::binary);
    if (!file) throw Failure{kFileNotFound};
    std::string text(size, '\0');
    if (!file.read(text.data(), static_cast<std::streamsize>(size))) throw Failure{kFileIo};
    return linesIn(text);
}

std::string_view withoutLineEnd(std::string_view line) { return line.substr(0, line.find('\n')); }

std::string squeezed(std::string_view text) {
    std::string rest = platform::lowerCase(text);
    std::erase_if(rest, [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; });
    return rest;
}

std::string timeLine() {
    const std::time_t now = std::time(nullptr);
    char text[26];
    return ctime_r(&now, text);
}

NewFile::NewFile(std::string_view path) {
    std::error_code ignored;
    target_ = fs::weakly_canonical(platform::exactLocalPath(path), ignored); // a link stays a link
    const fs::file_status old = fs::status(target_, ignored);
    const bool isReplaceable = !fs::exists(old) || (fs::is_regular_file(old) && access(target_.c_str(), W_OK) == 0);
    if (!target_.has_filename() || !isReplaceable) throw Failure{kFileNotFound};

    unfinished_ = target_.parent_path() / ("_rigcom_" + std::to_string(std::random_device()()) + ".tmp");
    file_ = std::fopen(unfinished_.c_str(), "wxe");
    if (!file_) throw Failure{kFileNotFound};
    if (fs::exists(old)) fs::permissions(unfinished_, old.permissions(), ignored);
}

NewFile::~NewFile() {
    std::fclose(file_);
    if (!unfinished_.empty()) std::remove(unfinished_.c_str());
}

void NewFile::complete(std::string_view text) {
    const bool isWritten = std::fwrite(text.data(), 1, text.size(), file_) == text.size() && std::fflush(file_) == 0 &&
                           fsync(fileno(file_)) == 0;
    if (!isWritten || std::rename(unfinished_.c_str(), target_.c_str()) != 0) throw Failure{kFileIo};
    unfinished_.clear();
}

} // namespace rigcom
