// The text form of the type file and of exported settings: fields between commas and line ends, texts in quotes, and
// comments, which are unquoted fields that begin with ";". Lines mean nothing to the reader.
#pragma once

#include "interfaces/micro_service.h"

#include <cstdint>
#include <deque>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

namespace stagewright::fileio {

using interfaces::Variant;

/// A field that is not of the kind asked for stays unread, and a FieldError is thrown. So it is at the end of the file.
class Reader {
public:
    explicit Reader(const std::filesystem::path& file);

    bool endOfFile() const { return fields_.empty(); }
    /// The field that is read next; empty at the end of the file.
    std::string_view current() const;
    bool isAtTypeTag() const;

    std::string readStr();
    double readDbl();
    std::int16_t readInt();
    std::int32_t readLng();
    bool readFlg();
    /// A value of the same type as `example`.
    Variant readLike(const Variant& example);
    /// A type tag and its value.
    Variant readVariant();

private:
    template <typename Optional>
    auto take(const Optional& value, const char* complaint);

    std::deque<std::string> fields_;
};

/// Adds to the end of a file. Only flush() writes, so a block that fails half-way leaves no half behind.
class Writer {
public:
    explicit Writer(const std::filesystem::path& file);

    /// One field and its comma.
    void write(const Variant& value);
    /// A number or truth value behind its type tag; nothing for other values.
    void writeVariant(const Variant& value);
    void writeCrLf();
    void print2Str(std::string_view line);
    /// Each piece between commas gets its own ";", so that no text can end the comment.
    void printComment(std::string_view text);
    void flush();

private:
    const std::filesystem::path file_;
    std::ofstream stream_;
    std::string pending_;
};

/// The fewest digits that read back as the same number: ".5", "12096000", "1E-07".
std::string textOf(double number);

} // namespace stagewright::fileio
