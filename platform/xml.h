// A small read-only view of an XML document for the definition files. Files come from users, so nothing
// outside the file is ever opened, and neither expansion nor depth can run away. Nodes live as long as
// their Document.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

struct _xmlDoc;
struct _xmlNode;

namespace platform::xml {

/// Its text names the file, the line and what is wrong.
class Error : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Tells on the standard error output why a definition file is refused, since a status can't. Document::load does so by
/// itself.
void reportRefusal(const std::filesystem::path& file, std::string_view reason);

/// One element. A default-made one is "no element": false in a condition, without name, children and text.
class Element {
public:
    Element() = default;
    explicit operator bool() const { return node_ != nullptr; }
    bool operator==(const Element&) const = default;

    std::string_view name() const;
    /// The text of the element with that of all elements in it.
    std::string text() const;
    std::optional<std::string> attribute(std::string_view name) const;
    Element parent() const;

    /// The first child element of that name, or no element.
    Element child(std::string_view name) const;
    /// All child elements of that name in order; with an empty name, all child elements.
    std::vector<Element> children(std::string_view name = {}) const;
    /// All elements of that name below this one, in document order.
    std::vector<Element> descendants(std::string_view name) const;

private:
    friend class Document;
    explicit Element(const _xmlNode* node) : node_(node) {}
    const _xmlNode* node_ = nullptr;
};

class Document {
public:
    /// Reads a file. One with a document type of its own must follow it; a type kept outside is not looked at.
    static Document load(const std::filesystem::path& file);

    Element root() const;

private:
    explicit Document(std::shared_ptr<_xmlDoc> document) : document_(std::move(document)) {}
    std::shared_ptr<_xmlDoc> document_;
};

} // namespace platform::xml
