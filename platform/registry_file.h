// The file format of the registry store, reader and writer side by side:
//
//     K7300 registry
//     [SOFTWARE\Corvane\Corvane K7300/K7301\C.01.00]
//     "InstallDir" = "C:\\Program Files\\Corvane\\K7300"
//     "coef" = binary 1D CD 65 00 00 00 00 01
//     "enable" = number 00 00 00 01
//     "raw" = type 7 41 42
//     end
//
// The first and the last line show that the file is whole. Lines that begin with "#" and empty ones are
// skipped; they are gone after the next change.
#pragma once

#include "platform/registry.h"

#include <stdexcept>

namespace platform::registry {

struct Key {
    std::string name;
    std::vector<Value> values;
    std::vector<Key> keys;
};

class FormatError : public std::runtime_error {
public:
    FormatError(int line, const std::string& text) : std::runtime_error(text), line(line) {}
    const int line;
};

/// The keys that a path names. Throws std::invalid_argument for a path that can't be stored.
std::vector<std::string> splitPath(std::string_view path);
Key* findKey(Key& parent, std::string_view name);
/// The key below `root`, made with those between as far as they are missing.
Key& makeKey(Key& root, const std::vector<std::string>& path);

Key parse(std::string_view text);
std::string format(const Key& root);

} // namespace platform::registry
