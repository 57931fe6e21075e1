#include "platform/registry_file.h"

#include "platform/text.h"

#include <algorithm>
#include <charconv>

namespace platform::registry {

namespace {

constexpr std::string_view kFirstLine = "K7300 registry";
constexpr std::string_view kLastLine = "end";
constexpr std::size_t kDeepestKey = 64;
constexpr std::size_t kMostSubkeys = 1024; // keeps the search in a hostile file short
constexpr char kHexDigits[] = "0123456789ABCDEF";

struct TypeWord {
    std::string_view word;
    std::uint32_t type;
};
constexpr TypeWord kTypeWords[] = {{"binary", kBinary}, {"number", kNumber}};

bool isControl(unsigned char c) { return c < 0x20 || c == 0x7F; }

std::string quote(std::string_view text) {
    std::string quoted = "\"";
    for (unsigned char c : text) {
        if (isControl(c)) {
            quoted += {'\\', 'x', kHexDigits[c >> 4], kHexDigits[c & 15]};
            continue;
        }
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += static_cast<char>(c);
    }
    return quoted + '"';
}

/// Takes one line apart from left to right.
class LineReader {
public:
    LineReader(std::string_view line, int number) : rest_(line), number_(number) {}

    [[noreturn]] void fail(const std::string& text) const { throw FormatError(number_, text); }

    void skipSpaces() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t"), rest_.size())); }
    bool atEnd() {
        skipSpaces();
        return rest_.empty();
    }
    bool startsWith(char c) const { return rest_.starts_with(c); }

    void expect(char c) {
        skipSpaces();
        if (!startsWith(c)) fail(std::string("\"") + c + "\" expected");
        rest_.remove_prefix(1);
    }

    std::string_view word() {
        skipSpaces();
        std::string_view word = rest_.substr(0, rest_.find_first_of(" \t"));
        rest_.remove_prefix(word.size());
        return word;
    }

    template <typename Number>
    Number number(std::string_view digits, int base) const {
        Number value{};
        auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, base);
        if (error != std::errc() || end != digits.data() + digits.size() || digits.empty())
            fail("no number: " + std::string(digits.substr(0, 20)));
        return value;
    }

    std::string quoted() {
        expect('"');
        std::string text;
        while (true) {
            char c = take();
            if (c == '"') return text;
            if (c == '\\') c = escaped();
            text += c;
        }
    }

private:
    char take() {
        if (rest_.empty()) fail("the text has no closing quote");
        char c = rest_.front();
        rest_.remove_prefix(1);
        return c;
    }

    char escaped() {
        char c = take();
        if (c != 'x') return c;
        char digits[2] = {take(), take()};
        return static_cast<char>(number<std::uint8_t>({digits, 2}, 16));
    }

    std::string_view rest_;
    int number_;
};

Value parseValue(LineReader& line) {
    Value value;
    value.name = line.quoted();
    line.expect('=');
    line.skipSpaces();
    if (line.startsWith('"')) {
        std::string text = line.quoted();
        value.data.assign(text.begin(), text.end());
        value.data.push_back(0);
        if (!line.atEnd()) line.fail("unexpected text after the value");
        return value;
    }
    std::string_view word = line.word();
    auto known =
        std::find_if(std::begin(kTypeWords), std::end(kTypeWords), [&](auto& row) { return row.word == word; });
    if (known != std::end(kTypeWords))
        value.type = known->type;
    else if (word == "type")
        value.type = line.number<std::uint32_t>(line.word(), 10);
    else
        line.fail("no type of a value: " + std::string(word.substr(0, 20)));
    while (!line.atEnd())
        value.data.push_back(line.number<std::uint8_t>(line.word(), 16));
    return value;
}

std::string formatValue(const Value& value) {
    std::string line = quote(value.name) + " = ";
    std::string_view text(reinterpret_cast<const char*>(value.data.data()), value.data.size());
    if (value.type == kText && !text.empty() && text.find('\0') == text.size() - 1)
        return line + quote(text.substr(0, text.size() - 1));

    auto known =
        std::find_if(std::begin(kTypeWords), std::end(kTypeWords), [&](auto& row) { return row.type == value.type; });
    line += known != std::end(kTypeWords) ? std::string(known->word) : "type " + std::to_string(value.type);
    for (std::uint8_t byte : value.data)
        line += {' ', kHexDigits[byte >> 4], kHexDigits[byte & 15]};
    return line;
}

void formatKeys(const Key& parent, const std::string& path, std::string& text) {
    for (const Key& key : parent.keys) {
        std::string keyPath = path + key.name;
        text += "[" + keyPath + "]\n";
        for (const Value& value : key.values)
            text += formatValue(value) + "\n";
        formatKeys(key, keyPath + "\\", text);
    }
}

} // namespace

std::vector<std::string> splitPath(std::string_view path) {
    std::vector<std::string> names;
    while (!path.empty()) {
        std::string_view name = path.substr(0, path.find('\\'));
        path.remove_prefix(std::min(name.size() + 1, path.size()));
        if (name.empty()) continue;
        if (name.size() > 255 || std::any_of(name.begin(), name.end(), isControl) || names.size() == kDeepestKey)
            throw std::invalid_argument("no path of a key");
        names.emplace_back(name);
    }
    return names;
}

Key* findKey(Key& parent, std::string_view name) {
    auto found = std::find_if(parent.keys.begin(), parent.keys.end(),
                              [&](const Key& key) { return equalNoCase(key.name, name); });
    return found == parent.keys.end() ? nullptr : &*found;
}

Key& makeKey(Key& root, const std::vector<std::string>& path) {
    Key* key = &root;
    for (const std::string& name : path) {
        Key* next = findKey(*key, name);
        if (!next && key->keys.size() == kMostSubkeys) throw std::invalid_argument("too many keys in one");
        key = next ? next : &key->keys.emplace_back(Key{name, {}, {}});
    }
    return *key;
}

Key parse(std::string_view text) {
    Key root;
    Key* key = nullptr;
    bool ended = false;
    int number = 0;
    while (!text.empty()) {
        std::string_view content = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(content.size() + 1, text.size()));
        content = content.substr(0, content.find_last_not_of(" \t\r") + 1);
        content.remove_prefix(std::min(content.find_first_not_of(" \t"), content.size()));
        LineReader line(content, ++number);
        if (number == 1) {
            if (content != kFirstLine) line.fail("the first line is not \"" + std::string(kFirstLine) + "\"");
        } else if (line.atEnd() || line.startsWith('#')) {
            continue;
        } else if (ended) {
            line.fail("text after the last line");
        } else if (content == kLastLine) {
            ended = true;
        } else if (line.startsWith('[')) {
            if (!content.ends_with(']')) line.fail("\"]\" expected");
            try {
                key = &makeKey(root, splitPath(content.substr(1, content.size() - 2)));
            } catch (const std::invalid_argument& error) {
                line.fail(error.what());
            }
        } else if (key) {
            key->values.push_back(parseValue(line));
        } else {
            line.fail("a value before the first key");
        }
    }
    if (!ended)
        throw FormatError(number, "the file is cut off: its last line is not \"" + std::string(kLastLine) + "\"");
    return root;
}

std::string format(const Key& root) {
    std::string text = std::string(kFirstLine) + "\n";
    formatKeys(root, "", text);
    return text + std::string(kLastLine) + "\n";
}

} // namespace platform::registry
