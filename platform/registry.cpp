#include "platform/registry.h"

#include "platform/registry_file.h"
#include "platform/text.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <functional>
#include <optional>
#include <sys/file.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

namespace platform::registry {

namespace fs = std::filesystem;

namespace {

constexpr off_t kLargestStore = 4 << 20;
constexpr std::size_t kLongestName = 255;
constexpr std::size_t kLargestValue = 1024; // bytes; no reader has room for more

class File {
public:
    File(const fs::path& path, int flags, mode_t mode = 0)
        : descriptor_(::open(path.c_str(), flags | O_CLOEXEC, mode)) {}
    ~File() {
        if (descriptor_ >= 0) ::close(descriptor_);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    explicit operator bool() const { return descriptor_ >= 0; }
    int descriptor() const { return descriptor_; }

private:
    int descriptor_;
};

[[noreturn]] void throwErrno(const fs::path& file) { throw std::system_error(errno, std::generic_category(), file); }

fs::path storePath() {
    fs::path path;
    if (const char* named = std::getenv("K7300_REGISTRY"); named && *named)
        path = named;
    else if (const char* home = std::getenv("HOME"); home && *home)
        path = fs::path(home) / ".config" / "k7300" / "registry.txt";
    else
        path = "/etc/k7300/registry.txt";
    return fs::weakly_canonical(fs::absolute(path)); // a change replaces the file that a link leads to, not the link
}

Key newStore() { return Key{{}, {}, {Key{"SOFTWARE", {}, {}}}}; }

Key readStore(const fs::path& path) {
    File file(path, O_RDONLY);
    if (!file) {
        if (errno == ENOENT) return newStore();
        throwErrno(path);
    }
    struct stat status {};
    if (fstat(file.descriptor(), &status) != 0) throwErrno(path);
    if (!S_ISREG(status.st_mode) || status.st_size > kLargestStore) throw FormatError(1, "no registry file");
    std::string text(static_cast<std::size_t>(status.st_size), '\0');
    std::size_t length = 0;
    while (length < text.size()) {
        ssize_t count = ::read(file.descriptor(), text.data() + length, text.size() - length);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) throwErrno(path);
        if (count == 0) break;
        length += static_cast<std::size_t>(count);
    }
    text.resize(length);
    return parse(text);
}

void writeAll(const File& file, std::string_view text, const fs::path& path) {
    while (!text.empty()) {
        ssize_t count = ::write(file.descriptor(), text.data(), text.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) throwErrno(path);
        text.remove_prefix(static_cast<std::size_t>(count));
    }
}

/// A store that several users share stays theirs. Only root can keep another's ownership; the group is kept even so.
void takeOverRights(const File& fresh, const fs::path& store) {
    struct stat old {};
    if (::stat(store.c_str(), &old) != 0) return;
    for (uid_t owner : {old.st_uid, static_cast<uid_t>(-1)})
        if (fchown(fresh.descriptor(), owner, old.st_gid) == 0) break;
    if (fchmod(fresh.descriptor(), old.st_mode & 0777) != 0) throwErrno(store);
}

/// The new content stands whole beside the store before it takes the store's name.
void writeStore(const fs::path& path, const Key& root) {
    const std::string text = format(root);
    if (text.size() > kLargestStore) throw std::system_error(EFBIG, std::generic_category(), path);
    fs::path fresh = path;
    fresh += ".new";
    ::unlink(fresh.c_str()); // a writer that was killed may have left one, and be somebody else's
    {
        File file(fresh, O_WRONLY | O_CREAT | O_EXCL, 0644);
        if (!file) throwErrno(fresh);
        takeOverRights(file, path);
        writeAll(file, text, fresh);
        if (fsync(file.descriptor()) != 0) throwErrno(fresh);
    }
    if (::rename(fresh.c_str(), path.c_str()) != 0) throwErrno(path);
    if (File directory(path.parent_path(), O_RDONLY | O_DIRECTORY); directory) fsync(directory.descriptor());
}

/// Held by whoever changes the store. Each holder opens the lock file anew, which is what keeps threads and copies of
/// this layer in one process apart as well.
class StoreLock {
public:
    explicit StoreLock(const fs::path& store) : file_(existingLock(store), O_RDONLY) {
        if (!file_) throwErrno(lockPath(store));
        while (flock(file_.descriptor(), LOCK_EX) != 0)
            if (errno != EINTR) throwErrno(lockPath(store));
    }

private:
    static fs::path lockPath(fs::path store) { return store += ".lock"; }
    /// Whoever may read the file can lock it, so it is made readable for all.
    static fs::path existingLock(const fs::path& store) {
        if (File made(lockPath(store), O_RDONLY | O_CREAT | O_EXCL, 0644); made)
            fchmod(made.descriptor(), 0644);
        else if (errno != EEXIST)
            throwErrno(lockPath(store));
        return lockPath(store);
    }

    File file_;
};

/// Maps every failure of the store to its result, in one place.
Result guarded(const std::function<Result(const fs::path&)>& operation) {
    fs::path path;
    try {
        path = storePath();
        return operation(path);
    } catch (const FormatError& error) {
        std::fprintf(stderr, "%s:%d: damaged registry: %s\n", path.c_str(), error.line, error.what());
        return kDamagedStore;
    } catch (const std::invalid_argument&) {
        return kInvalidParameter;
    } catch (const std::system_error& error) {
        std::fprintf(stderr, "registry: %s\n", error.what());
        return error.code().value() == EACCES || error.code().value() == EROFS ? kAccessDenied : kWriteFault;
    }
}

Key* find(Key& root, std::string_view path) {
    Key* key = &root;
    for (const std::string& name : splitPath(path))
        if (!(key = findKey(*key, name))) return nullptr;
    return key;
}

auto findValue(Key& key, std::string_view name) {
    return std::find_if(key.values.begin(), key.values.end(),
                        [&](const Value& value) { return equalNoCase(value.name, name); });
}

Result read(std::string_view path, const std::function<Result(Key&)>& operation) {
    return guarded([&](const fs::path& store) {
        Key root = readStore(store);
        Key* key = find(root, path);
        return key ? operation(*key) : kNotFound;
    });
}

/// `operation` gets the root; the store is written when it succeeds.
Result change(const std::function<Result(Key&)>& operation) {
    return guarded([&](const fs::path& store) {
        fs::create_directories(store.parent_path());
        StoreLock lock(store);
        Key root = readStore(store);
        Result result = operation(root);
        if (result == kSuccess) writeStore(store, root);
        return result;
    });
}

} // namespace

Result open(std::string_view path) {
    return read(path, [](Key&) { return kSuccess; });
}

Result create(std::string_view path, Disposition& disposition) {
    disposition = Disposition::openedExisting;
    if (Result result = open(path); result != kNotFound) return result;
    return change([&](Key& root) {
        if (find(root, path)) return kSuccess;
        makeKey(root, splitPath(path));
        disposition = Disposition::createdNew;
        return kSuccess;
    });
}

Result deleteKey(std::string_view path) {
    return change([&](Key& root) {
        std::vector<std::string> names = splitPath(path);
        if (names.empty()) return kAccessDenied;
        std::string name = names.back();
        names.pop_back();
        Key* parent = &root;
        for (const std::string& between : names)
            if (!(parent = findKey(*parent, between))) return kNotFound;
        Key* key = findKey(*parent, name);
        if (!key) return kNotFound;
        if (!key->keys.empty()) return kAccessDenied;
        parent->keys.erase(parent->keys.begin() + (key - parent->keys.data()));
        return kSuccess;
    });
}

Result keyAt(std::string_view path, std::uint32_t index, std::string& name) {
    return read(path, [&](Key& key) {
        if (index >= key.keys.size()) return kNoMoreItems;
        name = key.keys[index].name;
        return kSuccess;
    });
}

Result query(std::string_view path, std::string_view name, Value& value) {
    return read(path, [&](Key& key) {
        auto found = findValue(key, name);
        if (found == key.values.end()) return kNotFound;
        value = *found;
        return kSuccess;
    });
}

Result set(std::string_view path, const Value& value) {
    if (value.name.size() > kLongestName || value.data.size() > kLargestValue) return kInvalidParameter;
    return change([&](Key& root) {
        Key* key = find(root, path);
        if (!key) return kNotFound;
        if (key == &root) return kAccessDenied; // holds keys only
        auto found = findValue(*key, value.name);
        if (found == key->values.end()) found = key->values.insert(found, Value{value.name, 0, {}});
        found->type = value.type;
        found->data = value.data;
        return kSuccess;
    });
}

Result deleteValue(std::string_view path, std::string_view name) {
    return change([&](Key& root) {
        Key* key = find(root, path);
        if (!key) return kNotFound;
        auto found = findValue(*key, name);
        if (found == key->values.end()) return kNotFound;
        key->values.erase(found);
        return kSuccess;
    });
}

Result valueAt(std::string_view path, std::uint32_t index, Value& value) {
    return read(path, [&](Key& key) {
        if (index >= key.values.size()) return kNoMoreItems;
        value = key.values[index];
        return kSuccess;
    });
}

} // namespace platform::registry
