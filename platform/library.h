// Driver libraries bound at run time. Tables, registry values and answers name them as they always
// did ("vmxt7161_32.dll"); only this class knows that the file is libvmxt7161_32.so, where such files
// lie, and that their names compare without case.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class LibraryError : public std::runtime_error {
public:
    enum class Reason { notFound, refusedName, notLoadable };
    LibraryError(Reason reason, const std::string& text) : std::runtime_error(text), reason(reason) {}
    const Reason reason;
};

class Library {
public:
    /// Loads a library by its bare name from the installation's library directory. A name that would
    /// lead elsewhere is refused. A second load of the same file gives the same instance of its code.
    static std::shared_ptr<Library> load(std::string_view name);

    /// As load(), but null in place of a LibraryError.
    static std::shared_ptr<Library> loadIfInstalled(std::string_view name);

    /// Loads what a setting names: a bare name as above, or a file with its directory.
    static std::shared_ptr<Library> loadFromSetting(std::string_view file);

    /// Loads a bare name from a directory that a setting names.
    static std::shared_ptr<Library> loadFrom(const std::filesystem::path& directory, std::string_view name);

    /// The libraries of a directory by the names that tables use ("cassette.dll"), sorted; empty without a directory.
    static std::vector<std::string> namesIn(const std::filesystem::path& directory);

    ~Library();
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;

    /// The address of an exported function of this very library (not of those that it links); null if
    /// there is none.
    void* find(const char* function) const;
    /// The same by ordinal, for libraries that publish their export list (see platform/ordinals.h).
    void* find(std::uint32_t ordinal) const;

    /// `library->function<decltype(&tkr7840_init)>("tkr7840_init")`
    template <typename Function>
    Function function(const char* name) const {
        return reinterpret_cast<Function>(find(name));
    }
    template <typename Function>
    Function function(std::uint32_t ordinal) const {
        return reinterpret_cast<Function>(find(ordinal));
    }

    const std::filesystem::path& file() const { return file_; }

private:
    Library(void* handle, std::filesystem::path file) : handle_(handle), file_(std::move(file)) {}
    static std::shared_ptr<Library> open(const std::filesystem::path& file);

    void* handle_;
    std::filesystem::path file_;
};

} // namespace platform
