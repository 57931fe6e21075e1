#include "platform/paths.h"

#include "platform/text.h"

#include <algorithm>
#include <cstdlib>
#include <dlfcn.h>
#include <link.h>
#include <string>
#include <system_error>

namespace platform {

namespace fs = std::filesystem;

namespace {

// Where a standard installation lies according to settings and tables.
constexpr std::string_view kStandardHome = "c:/program files/corvane/k7300";

/// The lib directory of the tree that this very code runs from.
fs::path ownLibraryDirectory() {
    Dl_info info{};
    void* entry = nullptr;
    if (!dladdr1(reinterpret_cast<const void*>(&homeDirectory), &info, &entry, RTLD_DL_LINKMAP))
        return fs::current_path();
    // The loader knows a program only by the word that started it, which may have been looked up in PATH.
    const std::string_view library = static_cast<const link_map*>(entry)->l_name;
    std::error_code ignored;
    fs::path directory = fs::weakly_canonical(library.empty() ? "/proc/self/exe" : library, ignored).parent_path();
    if (directory.filename() != "bin") return directory;
    const fs::path installed = directory.parent_path() / K7300_LIBRARY_FOLDER;
    return fs::is_directory(installed, ignored) ? installed : directory.parent_path() / "lib"; // as in the build tree
}

/// The entry of a directory whose name is equal without regard to case; `path` itself if there is none.
fs::path existingEntry(const fs::path& path) {
    std::error_code failure;
    if (fs::exists(path, failure)) return path;
    for (fs::directory_iterator entry(path.parent_path(), failure), end; !failure && entry != end;
         entry.increment(failure))
        if (equalNoCase(entry->path().filename().native(), path.filename().native())) return entry->path();
    return path;
}

} // namespace

fs::path homeDirectory() {
    if (const char* home = std::getenv("K7300_HOME"); home && *home) return home;
    // "lib", "lib64", or a folder for one kind of processor below them.
    const fs::path libraries = ownLibraryDirectory();
    const bool isTop = libraries.filename().native().starts_with("lib");
    const fs::path root = isTop ? libraries.parent_path() : libraries.parent_path().parent_path();
    return root / "share" / "k7300";
}

fs::path libraryDirectory() {
    if (const char* directory = std::getenv("K7300_LIBRARIES"); directory && *directory) return directory;
    return ownLibraryDirectory();
}

fs::path localPath(std::string_view stored) { return existingEntry(exactLocalPath(stored)); }

fs::path exactLocalPath(std::string_view stored) {
    std::string path(stored);
    for (char& c : path)
        if (c == '\\') c = '/';
    // Settings that were put together from parts have separators twice.
    path.erase(std::unique(path.begin(), path.end(), [](char a, char b) { return a == '/' && b == '/'; }), path.end());
    while (path.size() > 1 && path.back() == '/')
        path.pop_back();

    bool underHome = equalNoCase(std::string_view(path).substr(0, kStandardHome.size()), kStandardHome) &&
                     (path.size() == kStandardHome.size() || path[kStandardHome.size()] == '/');
    if (!underHome) return path;
    fs::path local = homeDirectory();
    if (path.size() > kStandardHome.size()) local /= path.substr(kStandardHome.size() + 1);
    return local;
}

} // namespace platform
