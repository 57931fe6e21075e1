// Where the update engine's words go. Progress and failures are told apart, because the comparison after an update
// shows only the latter; the library shows neither.
#pragma once

#include <cstdio>

namespace firmware {

class Console {
public:
    /// Silent without a stream.
    explicit Console(std::FILE* stream = nullptr) : progress_(stream), failures_(stream) {}

    Console failuresOnly() const {
        Console quiet = *this;
        quiet.progress_ = nullptr;
        return quiet;
    }

    /// Shows the text at once.
    [[gnu::format(printf, 2, 3)]] void print(const char* format, ...) const;
    /// Shows the text and throws kFailed.
    [[noreturn, gnu::format(printf, 2, 3)]] void fail(const char* format, ...) const;

private:
    std::FILE* progress_;
    std::FILE* failures_;
};

} // namespace firmware
