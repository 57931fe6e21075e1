#include "tools/firmware/console.h"

#include "tools/firmware/statuses.h"

#include <cstdarg>

namespace firmware {

namespace {

[[gnu::format(printf, 2, 0)]] void show(std::FILE* stream, const char* format, std::va_list arguments) {
    if (!stream) return;
    std::vfprintf(stream, format, arguments);
    std::fflush(stream);
}

} // namespace

void Console::print(const char* format, ...) const {
    std::va_list arguments;
    va_start(arguments, format);
    show(progress_, format, arguments);
    va_end(arguments);
}

void Console::fail(const char* format, ...) const {
    std::va_list arguments;
    va_start(arguments, format);
    show(failures_, format, arguments);
    va_end(arguments);
    throw platform::Failure{kFailed};
}

} // namespace firmware
