// DSP firmware (".mod"), and what the loaders make of it. The second character of a section line gives its kind, the
// third the DSP's memory, P, X or Y:
//
//     _B  a block; three lines follow: address, count, and the value to fill it with
//     _D  data; a line with the address follows, then the words
//     _E  the end
//
// Any other section line is a comment. A file that cannot be loaded is thrown as a Refusal.
#pragma once

#include "tools/firmware/files/lines.h"

#include <array>

namespace firmware {

/// What the loaders of the 56k and 96k families are sent, and store: for each section a code, its head, its words and
/// the sum of all these.
struct WordStream {
    static constexpr std::uint32_t kEndCode = 7; // sent behind the words, but not stored

    struct Word {
        std::uint32_t value;
        std::size_t line; // how many lines had been read when it became known
    };
    std::vector<Word> words;
    bool hasEnd = false;
    std::array<std::uint32_t, 3> bottoms{}; // the first free address of P, X and Y
};

class DspLoadFile {
public:
    explicit DspLoadFile(std::vector<std::string> lines);

    WordStream wordStream() const;

    /// The flash image of the 21k family: a length of two words, the file's words behind its kernel, and the negated
    /// sum of all these.
    Words image21k() const;

private:
    std::vector<std::string> lines_; // up to the end line
    Words dataCounts_;               // the words of each data section
};

} // namespace firmware
