#include "platform/library.h"

#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <dlfcn.h>
#include <link.h>

namespace platform {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kLongestName = 255;

bool isBareName(std::string_view name) {
    return !name.empty() && name.size() <= kLongestName && name.find("..") == name.npos &&
           std::none_of(name.begin(), name.end(),
                        [](unsigned char c) { return c < 0x20 || c == 0x7F || c == '/' || c == '\\' || c == ':'; });
}

std::string withoutExtension(std::string_view name) {
    constexpr std::string_view extension = ".dll";
    if (name.size() > extension.size() && equalNoCase(name.substr(name.size() - extension.size()), extension))
        name.remove_suffix(extension.size());
    return std::string(name);
}

LibraryError refused(std::string_view name) {
    return {LibraryError::Reason::refusedName, "no name of a library: " + std::string(name)};
}

/// The link map entry tells which file an address belongs to.
const link_map* ownerOf(const void* address) {
    Dl_info info{};
    link_map* owner = nullptr;
    return dladdr1(address, &info, reinterpret_cast<void**>(&owner), RTLD_DL_LINKMAP) ? owner : nullptr;
}

} // namespace

std::shared_ptr<Library> Library::load(std::string_view name) { return loadFrom(libraryDirectory(), name); }

std::shared_ptr<Library> Library::loadIfInstalled(std::string_view name) {
    try {
        return load(name);
    } catch (const LibraryError&) {
        return nullptr;
    }
}

std::shared_ptr<Library> Library::loadFromSetting(std::string_view file) {
    std::size_t separator = file.find_last_of("/\\");
    if (separator == file.npos) return load(file);
    return loadFrom(localPath(file.substr(0, separator + 1)), file.substr(separator + 1));
}

std::shared_ptr<Library> Library::loadFrom(const fs::path& directory, std::string_view name) {
    if (!isBareName(name)) throw refused(name);
    const std::string wanted = "lib" + withoutExtension(name) + ".so";
    std::error_code failure;
    for (fs::directory_iterator entry(directory, failure), end; !failure && entry != end; entry.increment(failure))
        if (equalNoCase(entry->path().filename().native(), wanted)) return open(entry->path());
    throw LibraryError(LibraryError::Reason::notFound, "library not found: " + std::string(name));
}

std::vector<std::string> Library::namesIn(const fs::path& directory) {
    std::vector<std::string> names;
    std::error_code failure;
    for (fs::directory_iterator entry(directory, failure), end; !failure && entry != end; entry.increment(failure)) {
        std::string stem = entry->path().stem();
        if (entry->path().extension() == ".so" && stem.starts_with("lib")) names.push_back(stem.substr(3) + ".dll");
    }
    std::sort(names.begin(), names.end());
    return names;
}

std::shared_ptr<Library> Library::open(const fs::path& file) {
    void* handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle) throw LibraryError(LibraryError::Reason::notLoadable, dlerror());
    return std::shared_ptr<Library>(new Library(handle, file));
}

Library::~Library() { dlclose(handle_); }

void* Library::find(const char* function) const {
    void* address = dlsym(handle_, function);
    // dlsym also looks into the libraries that this one links; their functions are not its own.
    return address && ownerOf(address) == static_cast<const link_map*>(handle_) ? address : nullptr;
}

void* Library::find(std::uint32_t ordinal) const {
    auto nameOf = function<const char* (*)(std::uint32_t)>("k7300_nameOfOrdinal");
    const char* name = nameOf ? nameOf(ordinal) : nullptr;
    return name ? find(name) : nullptr;
}

} // namespace platform
