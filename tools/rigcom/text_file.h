// The files of backups and programs as lines of text. Paths keep the text that callers gave them and are led to a
// local file here.
#pragma once

#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace rigcom {

/// Each line has its LF, where it had one; one CR before that is dropped. Comments, which begin with ";", are left out.
using Lines = std::vector<std::string>;
Lines linesIn(std::string_view text);
/// Throws kFileNotFound.
Lines readLines(std::string_view path);

std::string_view withoutLineEnd(std::string_view line);
/// For comparing: in small letters, without blanks and line ends.
std::string squeezed(std::string_view text);

/// The local time as the heads of files give it, "Sat Dec 26 11:41:49 2026" and a line end.
std::string timeLine();

/// A file that takes the place of the old one only when it is complete. Until then it lies beside it under a name of
/// its own, and it is removed if that never happens.
class NewFile {
public:
    /// Throws kFileNotFound when it can't be made.
    explicit NewFile(std::string_view path);
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    /// Throws kFileIo.
    void complete(std::string_view text);

private:
    std::filesystem::path target_;
    std::filesystem::path unfinished_; // empty once it is complete
    std::FILE* file_ = nullptr;
};

} // namespace rigcom
