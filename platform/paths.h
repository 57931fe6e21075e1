// Where the installation lies on this machine. Settings and tables keep the paths of a standard
// installation ("C:\Program Files\Corvane\K7300\config\headamp"); localPath() leads them into the
// directory that K7300_HOME names. Texts that users see stay as they were.
#pragma once

#include <filesystem>
#include <string_view>

namespace platform {

/// K7300_HOME, or the data directory that belongs to the running libraries.
std::filesystem::path homeDirectory();

/// Where driver libraries lie: K7300_LIBRARIES, or the directory of the running libraries.
std::filesystem::path libraryDirectory();

/// The file or directory that a stored path means here. "\" separates like "/", and the last component is
/// found without regard to case. Use it where a file is opened.
std::filesystem::path localPath(std::string_view stored);
/// The same with the name as it is written. Use it where a file of the user's choice is replaced.
std::filesystem::path exactLocalPath(std::string_view stored);

} // namespace platform
