#include "tools/stagewright/model/fileio.h"

#include "platform/text.h"
#include "tools/stagewright/model/problems.h"
#include "tools/widgets/number_text.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <iterator>
#include <optional>
#include <system_error>

namespace stagewright::fileio {

namespace {

constexpr char kFieldEnds[] = ",\r\n", kBlanks[] = " \t";
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF"; // spreadsheets put it in front
constexpr char kTrue[] = "#TRUE#", kFalse[] = "#FALSE#";

struct TypeTag {
    std::string_view tag;
    Variant example;
};

const TypeTag kTypeTags[] = {
    {"(Integer)", std::int16_t{}}, {"(Long)", std::int32_t{}}, {"(Double)", 0.0}, {"(Boolean)", false}};

const TypeTag* typeTagged(std::string_view tag) {
    const auto found = std::ranges::find(kTypeTags, tag, &TypeTag::tag);
    return found == std::end(kTypeTags) ? nullptr : found;
}

[[noreturn]] void failOn(const std::filesystem::path& file) {
    throw std::system_error(errno, std::generic_category(), file.string());
}

/// Takes the text before the first of `ends` out of `rest`, and that character.
std::string_view takeUpTo(std::string_view& rest, const char* ends) {
    const std::string_view taken = rest.substr(0, rest.find_first_of(ends));
    rest.remove_prefix(std::min(taken.size() + 1, rest.size()));
    return taken;
}

std::string takeQuoted(std::string_view& rest) {
    std::string text;
    for (bool isFirst = true; rest.starts_with('"'); isFirst = false) {
        if (!isFirst) text += '"'; // two in a row stand for one
        rest.remove_prefix(1);
        text += takeUpTo(rest, "\"");
    }
    return text;
}

std::deque<std::string> fieldsIn(std::string_view rest) {
    std::deque<std::string> fields;
    if (rest.starts_with(kByteOrderMark)) rest.remove_prefix(kByteOrderMark.size());
    while (!rest.empty()) {
        rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size()));
        if (rest.starts_with('"')) {
            fields.push_back(takeQuoted(rest));
            takeUpTo(rest, kFieldEnds);
            continue;
        }
        std::string_view field = takeUpTo(rest, kFieldEnds);
        field = field.substr(0, field.find_last_not_of(kBlanks) + 1);
        if (field.empty() || field.starts_with(';')) continue;
        fields.emplace_back(field == kTrue ? "True" : field == kFalse ? "False" : field);
    }
    return fields;
}

std::optional<bool> truthIn(std::string_view text) {
    if (platform::equalNoCase(text, "True")) return true;
    if (platform::equalNoCase(text, "False")) return false;
    const auto number = widgets::numberIn(text);
    return number ? std::optional(*number != 0) : std::nullopt;
}

std::string quotedText(const std::string& text) {
    std::string field = "\"";
    for (char c : text)
        field.append(c == '"' ? 2 : 1, c);
    return field + '"';
}

} // namespace

std::string textOf(double number) {
    const bool isPlain = number == 0 || (1e-4 <= std::abs(number) && std::abs(number) < 1e15);
    const auto format = isPlain ? std::chars_format::fixed : std::chars_format::scientific;
    char characters[32];
    std::string text(characters, std::to_chars(characters, std::end(characters), number, format).ptr);
    std::ranges::replace(text, 'e', 'E');
    if (text.starts_with("0.") || text.starts_with("-0.")) text.erase(text.find('0'), 1);
    return text;
}

Reader::Reader(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    if (!stream) failOn(file);
    fields_ = fieldsIn(std::string(std::istreambuf_iterator<char>(stream), {}));
}

std::string_view Reader::current() const { return endOfFile() ? std::string_view() : fields_.front(); }

bool Reader::isAtTypeTag() const { return typeTagged(current()) != nullptr; }

template <typename Optional>
auto Reader::take(const Optional& value, const char* complaint) {
    if (!value) throw FieldError(complaint);
    fields_.pop_front();
    return *value;
}

std::string Reader::readStr() {
    return take(endOfFile() ? std::nullopt : std::optional(fields_.front()), "The file ends too early.");
}

double Reader::readDbl() { return take(widgets::numberIn(current()), "Not Numeric Value(Double)."); }

std::int16_t Reader::readInt() {
    return take(widgets::wholeNumberIn<std::int16_t>(current()), "Not Numeric Value(Integer).");
}

std::int32_t Reader::readLng() {
    return take(widgets::wholeNumberIn<std::int32_t>(current()), "Not Numeric Value(Long).");
}

bool Reader::readFlg() { return take(truthIn(current()), "Not Boolean Value."); }

Variant Reader::readLike(const Variant& example) {
    if (std::holds_alternative<std::int16_t>(example)) return readInt();
    if (std::holds_alternative<std::int32_t>(example)) return readLng();
    if (std::holds_alternative<double>(example)) return readDbl();
    if (std::holds_alternative<bool>(example)) return readFlg();
    return readStr();
}

Variant Reader::readVariant() { return readLike(take(typeTagged(current()), "Unknown Value Type.").example); }

Writer::Writer(const std::filesystem::path& file) : file_(file), stream_(file, std::ios::binary | std::ios::app) {
    if (!stream_) failOn(file_);
}

void Writer::write(const Variant& value) {
    struct {
        std::string operator()(std::monostate) const { return quotedText({}); }
        std::string operator()(bool truth) const { return truth ? kTrue : kFalse; }
        std::string operator()(std::int32_t whole) const { return std::to_string(whole); }
        std::string operator()(double real) const { return textOf(real); }
        std::string operator()(const std::string& text) const { return quotedText(text); }
    } const fieldOf;
    pending_ += std::visit(fieldOf, value) + ',';
}

void Writer::writeVariant(const Variant& value) {
    for (const auto& [tag, example] : kTypeTags) {
        if (example.index() != value.index()) continue;
        write(std::string(tag));
        write(value);
    }
}

void Writer::writeCrLf() { pending_ += "\r\n"; }

void Writer::print2Str(std::string_view line) {
    pending_ += line;
    writeCrLf();
}

void Writer::printComment(std::string_view text) {
    std::string line = "; ";
    for (char c : text) {
        line += c == '\r' || c == '\n' ? ' ' : c;
        if (c == ',') line += "; ";
    }
    print2Str(line);
}

void Writer::flush() {
    if (!(stream_ << pending_ << std::flush)) failOn(file_);
    pending_.clear();
}

} // namespace stagewright::fileio
