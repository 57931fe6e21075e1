// A directory of libraries for one test: the installed ones, with others in place of some. Until it goes, every library
// that is loaded by name comes from here.
#pragma once

#include "platform/paths.h"

#include <cstdlib>
#include <filesystem>
#include <string>

namespace test {

class LibraryDirectory {
public:
    explicit LibraryDirectory(const std::filesystem::path& parent)
        : installed_(platform::libraryDirectory()), directory_(parent / "lib") {
        std::filesystem::create_directory(directory_);
        for (const auto& entry : std::filesystem::directory_iterator(installed_))
            if (entry.path().extension() == ".so") install(entry.path().filename(), entry.path().filename());
        setenv("K7300_LIBRARIES", directory_.c_str(), 1);
    }
    ~LibraryDirectory() { unsetenv("K7300_LIBRARIES"); }
    LibraryDirectory(const LibraryDirectory&) = delete;
    LibraryDirectory& operator=(const LibraryDirectory&) = delete;

    /// Puts `file`, from below the installed libraries, in the place of `name`: "libtkr7840_32.so".
    void install(const std::filesystem::path& name, const std::filesystem::path& file) {
        remove(name);
        std::filesystem::create_symlink(installed_ / file, directory_ / name);
    }
    void remove(const std::filesystem::path& name) { std::filesystem::remove(directory_ / name); }

private:
    const std::filesystem::path installed_;
    const std::filesystem::path directory_;
};

} // namespace test
