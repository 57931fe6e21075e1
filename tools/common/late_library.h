// A library that a program loads at its first call, so that the program starts without it and can say what is wrong.
// `Functions` is a struct of K7300_IMPORT lines (platform/imports.h).
#pragma once

#include "platform/imports.h"

#include <optional>
#include <string>

namespace tools {

inline constexpr platform::Status kLibraryNotFound = platform::status(0xBFFF009E); // as VISA calls it

template <typename Functions>
class LateLibrary {
public:
    explicit LateLibrary(const char* name) : name_(name) {}

    /// The function's status, or kLibraryNotFound.
    template <typename Function, typename... Arguments>
    platform::Status call(Function Functions::*function, Arguments... arguments) {
        constexpr platform::Border border = {.noMemory = kLibraryNotFound, .unexpected = kLibraryNotFound};
        return border.statusOf([&] {
            if (!functions_) functions_ = Functions{{name_, kLibraryNotFound}};
            return (*functions_.*function)(arguments...);
        });
    }

    /// What the library's function `errorMessage` says of a status.
    template <typename Function>
    std::string textOf(Function Functions::*errorMessage, std::uint32_t session, platform::Status status) {
        char text[256] = "";
        return call(errorMessage, session, status, text) == 0 ? text : "Unknown Error!!\nCan't convert status.";
    }

private:
    const char* name_;
    std::optional<Functions> functions_;
};

} // namespace tools
