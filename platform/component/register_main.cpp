// k7300register: makes the component of a library known by its name, or takes it out of the registry store again.
#include "platform/component/classes.h"

#include <cstdio>
#include <string_view>

int main(int count, char** arguments) {
    using namespace platform::component;
    const bool remove = count > 1 && std::string_view(arguments[1]) == "-u";
    if (count != (remove ? 3 : 2)) {
        std::fputs("usage: k7300register [-u] [DIRECTORY/]NAME\n"
                   "Registers the component in the library libNAME.so; -u removes it.\n",
                   stderr);
        return 2;
    }
    const char* library = arguments[count - 1];
    const HRESULT result = remove ? unregisterLibrary(library) : registerLibrary(library);
    if (!failed(result)) return 0;
    const char* reason = result == kLibraryNotFound      ? "no such library, or it can't be loaded"
                         : result == kNoComponentLibrary ? "it holds no component"
                                                         : "the registry store was not written";
    std::fprintf(stderr, "k7300register: %s: %s (0x%08X)\n", library, reason, static_cast<unsigned>(result));
    return 1;
}
