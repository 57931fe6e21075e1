// The driver libraries of one test: a directory with a stub of each, in which a test replaces or removes some.
// The simulated instruments are there, too.
#pragma once

#include "tests/support/environment.h"

#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <string>

namespace test {

class Drivers {
public:
    explicit Drivers(const Environment& environment) : directory_(environment.directory() / "lib") {
        std::filesystem::create_directory(directory_);
        for (const auto& stub : std::filesystem::directory_iterator(K7300_STUBS "/complete"))
            std::filesystem::create_symlink(stub, directory_ / stub.path().filename());
        std::filesystem::create_symlink(K7300_RIG, directory_ / "libk7300rig.so");
        setenv("K7300_LIBRARIES", directory_.c_str(), 1);
    }

    void remove(const std::string& library) const { std::filesystem::remove(file(library)); }

    /// Takes the stub of another set.
    void replace(const std::string& library, const std::string& set) const {
        remove(library);
        std::filesystem::create_symlink(K7300_STUBS "/" + set + "/lib" + library + ".so", file(library));
    }

    bool isLoaded(const std::string& library) const {
        void* handle = dlopen(file(library).c_str(), RTLD_NOW | RTLD_NOLOAD);
        if (handle) dlclose(handle);
        return handle != nullptr;
    }

private:
    std::filesystem::path file(const std::string& library) const { return directory_ / ("lib" + library + ".so"); }

    std::filesystem::path directory_;
};

} // namespace test
