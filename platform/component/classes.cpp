#include "platform/component/classes.h"

#include "platform/component/error.h"
#include "platform/library.h"
#include "platform/registry.h"
#include "platform/settings.h"
#include "platform/text.h"

#include <dlfcn.h>
#include <filesystem>
#include <memory>
#include <string>

namespace platform::component {

namespace {

constexpr Border kBorder = {.noMemory = E_OUTOFMEMORY, .unexpected = E_FAIL};
constexpr Border kRegistering = {.noMemory = E_OUTOFMEMORY, .unexpected = kRegistryNotWritten};

std::string nameKey(std::string_view name) { return "SOFTWARE\\Classes\\" + std::string(name); }
std::string classKey(Guid classId) { return nameKey("CLSID\\") + std::string(classId); }

// An entry is the text of a key's value without a name.
void writeEntry(const std::string& key, std::string_view text) {
    createRegKey(key);
    writeRegText(key, "", text);
}

std::string readEntry(const std::string& key, HRESULT missing) {
    try {
        return readRegText(key, "");
    } catch (const CErr&) {
        throw Error{{missing}, "No entry " + key};
    }
}

void removeTree(const std::string& key) {
    if (registry::open(key) == registry::kNotFound) return;
    for (std::string below; registry::keyAt(key, 0, below) == registry::kSuccess;)
        removeTree(key + "\\" + below);
    deleteRegKey(key);
}

/// The library that holds an address, the way settings name one: its directory and "vmxt784x.dll".
std::string libraryOf(const void* address) {
    Dl_info info{};
    if (!dladdr(address, &info) || !info.dli_fname) throw Failure{kLibraryNotFound};
    const std::filesystem::path file = std::filesystem::absolute(info.dli_fname).lexically_normal();
    const std::string stem = file.stem();
    if (!stem.starts_with("lib")) throw Failure{kLibraryNotFound};
    return file.parent_path() / (stem.substr(3) + ".dll");
}

/// An exported function of a component's library, which is never unloaded: its objects may be anywhere.
template <typename Function>
Function* exported(std::string_view library, const char* name) {
    try {
        const std::shared_ptr<Library> loaded = Library::loadFromSetting(library);
        auto* function = loaded->function<Function*>(name);
        if (!function) throw Error{{kNoComponentLibrary}, std::string(library) + " lacks " + name};
        dlopen(loaded->file().c_str(), RTLD_NOW | RTLD_NOLOAD | RTLD_NODELETE);
        return function;
    } catch (const LibraryError& error) {
        throw Error{{kLibraryNotFound}, error.what()};
    }
}

} // namespace

HRESULT ComponentClass::enter() const noexcept {
    return kRegistering.statusOf([&] {
        const std::string key = classKey(classId);
        const std::string library = libraryOf(this);
        removeTree(key);
        writeEntry(key, title);
        writeEntry(key + "\\ProgID", versionedName);
        writeEntry(key + "\\VersionIndependentProgID", name);
        createRegKey(key + "\\Programmable");
        writeEntry(key + "\\InprocServer32", library);
        writeRegText(key + "\\InprocServer32", "ThreadingModel", "Apartment");
        if (!typeLibrary.empty()) writeEntry(key + "\\TypeLib", typeLibrary);
        for (const char* each : {versionedName, name}) {
            writeEntry(nameKey(each), title);
            writeEntry(nameKey(each) + "\\CLSID", classId);
        }
        writeEntry(nameKey(name) + "\\CurVer", versionedName);
    });
}

HRESULT ComponentClass::remove() const noexcept {
    return kRegistering.statusOf([&] {
        for (const std::string& key : {nameKey(name), nameKey(versionedName), classKey(classId)})
            removeTree(key);
    });
}

HRESULT ComponentClass::instantiate(const char* wantedClassId, IUnknown** object) const noexcept {
    return kBorder.statusOf([&] {
        requirePointers(E_POINTER, wantedClassId, object);
        *object = nullptr;
        if (!equalNoCase(wantedClassId, classId)) throw Failure{kClassNotInLibrary};
        *object = create();
    });
}

Ref<IUnknown> createInstance(std::string_view name) {
    if (name.empty() || name.find('\\') != name.npos) throw Error{{kUnknownClassName}, "No name of a class"};
    const std::string classId =
        name.starts_with('{') ? std::string(name) : readEntry(nameKey(name) + "\\CLSID", kUnknownClassName);
    const std::string library = readEntry(classKey(classId) + "\\InprocServer32", kClassNotRegistered);
    IUnknown* object = nullptr;
    setErrorInfo(std::nullopt);
    check(exported<HRESULT(const char*, IUnknown**)>(library, "DllGetClassObject")(classId.c_str(), &object));
    return Ref<IUnknown>::adopt(object);
}

HRESULT registerLibrary(std::string_view library) noexcept {
    return kBorder.statusOf([&] { return exported<HRESULT()>(library, "DllRegisterServer")(); });
}

HRESULT unregisterLibrary(std::string_view library) noexcept {
    return kBorder.statusOf([&] { return exported<HRESULT()>(library, "DllUnregisterServer")(); });
}

} // namespace platform::component
