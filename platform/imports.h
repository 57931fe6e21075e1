// The functions of a library that is loaded by name, as a struct whose members bind themselves. Their types come from
// the library's own header, so a wrong call does not compile:
//
//     struct Driver : platform::Imports {
//         K7300_IMPORT(tkr7840_init);
//         K7300_IMPORT_ORDINAL(2, tkr7840_close);
//         K7300_IMPORT_OPTIONAL(tkr7840_wai); // null when the library lacks it
//     };
//     Driver driver{{"tkr7840_32.dll", kLibraryMissing}};
//     driver.tkr7840_init(...);
//
// A missing library or function throws the given status as a Failure. The library stays as long as the struct.
#pragma once

#include "platform/failure.h"
#include "platform/library.h"

#include <memory>
#include <string_view>
#include <utility>

namespace platform {

class Imports {
public:
    Imports(std::shared_ptr<Library> library, Status missing) : library_(std::move(library)), missing_(missing) {
        if (!library_) throw Failure{missing_};
    }
    Imports(std::string_view name, Status missing) : Imports(Library::loadIfInstalled(name), missing) {}

    const std::shared_ptr<Library>& library() const { return library_; }

protected:
    template <typename Function, typename NameOrOrdinal>
    Function required(NameOrOrdinal which) const {
        if (auto function = library_->function<Function>(which)) return function;
        throw Failure{missing_};
    }

private:
    std::shared_ptr<Library> library_;
    Status missing_;
};

} // namespace platform

#define K7300_IMPORT(name) decltype(&::name) name = required<decltype(&::name)>(#name)
#define K7300_IMPORT_ORDINAL(ordinal, name) decltype(&::name) name = required<decltype(&::name)>(std::uint32_t{ordinal})
#define K7300_IMPORT_OPTIONAL(name) decltype(&::name) name = library()->function<decltype(&::name)>(#name)
