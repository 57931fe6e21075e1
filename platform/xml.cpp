#include "platform/xml.h"

#include <cstdio>
#include <cstring>
#include <fstream>
#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/tree.h>
#include <libxml/valid.h>

namespace platform::xml {

namespace {

constexpr std::uintmax_t kLargestFile = 1 << 20;
constexpr std::size_t kLongestEntity = 256; // with all that it refers to
// Every element gets its own copy of the namespaces that its type declares by default.
constexpr std::size_t kMostNamespaceBytes = 256, kBytesOfANamespace = 64;

const xmlChar* chars(const char* text) { return reinterpret_cast<const xmlChar*>(text); }
const char* chars(const xmlChar* text) { return reinterpret_cast<const char*>(text); }

std::string take(xmlChar* text) {
    std::string copy = text ? chars(text) : "";
    xmlFree(text);
    return copy;
}

[[noreturn]] void fail(const std::filesystem::path& file, int line, std::string text) {
    while (!text.empty() && text.back() == '\n')
        text.pop_back();
    std::string place = file.string();
    if (line > 0) place.append(":").append(std::to_string(line));
    reportRefusal(place, text);
    throw Error(place + ": " + text);
}

std::string readFile(const std::filesystem::path& file) {
    std::error_code failure;
    std::uintmax_t size = std::filesystem::file_size(file, failure);
    if (failure) fail(file, 0, failure.message());
    if (size > kLargestFile) fail(file, 0, "the file is too large");
    std::string content(size, '\0');
    std::ifstream stream(file, std::ios::binary);
    stream.read(content.data(), static_cast<std::streamsize>(size));
    if (!stream) fail(file, 0, "the file can't be read");
    return content;
}

/// Its own characters and those of the entities that it refers to. One that is not declared yet may get any length.
std::size_t expandedLength(xmlDoc* document, std::string_view content) {
    std::size_t length = content.size();
    for (auto at = content.find('&'); at != content.npos && length <= kLongestEntity; at = content.find('&', at + 1)) {
        const std::string name(content.substr(at + 1, content.find(';', at) - at - 1));
        if (name.starts_with('#') || xmlGetPredefinedEntity(chars(name.c_str()))) continue;
        const xmlEntity* inner = xmlGetDocEntity(document, chars(name.c_str()));
        length += inner && inner->content ? expandedLength(document, chars(inner->content)) : kLongestEntity;
    }
    return length;
}

/// Keeps entities unknown that live outside the file or could blow it up, so that a reference to one is an error.
void declareInnerEntity(void* context, const xmlChar* name, int type, const xmlChar* publicId, const xmlChar* systemId,
                        xmlChar* content) {
    const bool isInner = type == XML_INTERNAL_GENERAL_ENTITY || type == XML_INTERNAL_PARAMETER_ENTITY;
    xmlDoc* document = static_cast<xmlParserCtxt*>(context)->myDoc;
    if (isInner && content && expandedLength(document, chars(content)) <= kLongestEntity)
        xmlSAX2EntityDecl(context, name, type, publicId, systemId, content);
}

/// Counts the bytes of default namespaces where the parser's `_private` points, and stops at too many.
void declareAttribute(void* context, const xmlChar* element, const xmlChar* name, int type, int presence,
                      const xmlChar* byDefault, xmlEnumeration* choices) {
    auto* parser = static_cast<xmlParserCtxt*>(context);
    std::size_t& bytes = *static_cast<std::size_t*>(parser->_private);
    if (byDefault && std::string_view(chars(name)).starts_with("xmlns"))
        bytes += kBytesOfANamespace + std::strlen(chars(name)) + std::strlen(chars(byDefault));
    xmlSAX2AttributeDecl(context, element, name, type, presence, byDefault, choices);
    if (bytes > kMostNamespaceBytes) xmlStopParser(parser);
}

struct FirstError {
    int line = 0;
    std::string text;
};

void keepFirst(void* user, const char*, ...) {
    auto* first = static_cast<FirstError*>(user);
    const xmlError* error = xmlGetLastError();
    if (first->text.empty() && error && error->message) *first = {error->line, error->message};
}

void ignore(void*, const char*, ...) {}

/// The parser's own validation flag would open a type outside the file and refuse a file without one.
void validate(xmlDoc* document, const std::filesystem::path& file) {
    const xmlDtd* type = document->intSubset;
    if (!type || type->SystemID || type->ExternalID) return;
    FirstError first;
    std::unique_ptr<xmlValidCtxt, void (*)(xmlValidCtxt*)> context(xmlNewValidCtxt(), xmlFreeValidCtxt);
    if (!context) throw std::bad_alloc();
    context->userData = &first;
    context->error = keepFirst;
    context->warning = ignore;
    if (xmlValidateDocument(context.get(), document) != 1)
        fail(file, first.line, first.text.empty() ? "the document does not follow its type" : first.text);
}

bool isElement(const xmlNode* node, std::string_view name) {
    return node->type == XML_ELEMENT_NODE && (name.empty() || name == chars(node->name));
}

/// The node after `node` in document order below `top`.
const xmlNode* following(const xmlNode* node, const xmlNode* top) {
    if (node->type == XML_ELEMENT_NODE && node->children) return node->children;
    while (node != top && !node->next)
        node = node->parent;
    return node == top ? nullptr : node->next;
}

} // namespace

void reportRefusal(const std::filesystem::path& file, std::string_view reason) {
    std::fprintf(stderr, "%s: %.*s\n", file.c_str(), static_cast<int>(reason.size()), reason.data());
}

Document Document::load(const std::filesystem::path& file) {
    [[maybe_unused]] static const bool ready = (xmlInitParser(), true);

    std::string content = readFile(file);
    std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxt*)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
    if (!parser) throw std::bad_alloc();
    std::size_t namespaceBytes = 0;
    parser->_private = &namespaceBytes;
    parser->sax->entityDecl = declareInnerEntity;
    parser->sax->attributeDecl = declareAttribute;
    xmlDoc* read = xmlCtxtReadMemory(parser.get(), content.data(), static_cast<int>(content.size()), nullptr, nullptr,
                                     XML_PARSE_NONET | XML_PARSE_NOENT | XML_PARSE_NOERROR | XML_PARSE_NOWARNING);
    std::shared_ptr<xmlDoc> document(read, [](xmlDoc* document) { xmlFreeDoc(document); });
    if (namespaceBytes > kMostNamespaceBytes) fail(file, 0, "the default namespaces are too long");
    if (!document) {
        const xmlError* error = xmlCtxtGetLastError(parser.get());
        fail(file, error ? error->line : 0, error && error->message ? error->message : "no XML document");
    }
    validate(document.get(), file);
    return Document(std::move(document));
}

Element Document::root() const { return Element(xmlDocGetRootElement(document_.get())); }

std::string_view Element::name() const { return node_ ? chars(node_->name) : std::string_view(); }

std::string Element::text() const { return node_ ? take(xmlNodeGetContent(node_)) : std::string(); }

std::optional<std::string> Element::attribute(std::string_view name) const {
    if (!node_) return std::nullopt;
    xmlChar* value = xmlGetNoNsProp(node_, chars(std::string(name).c_str()));
    return value ? std::optional(take(value)) : std::nullopt;
}

Element Element::parent() const {
    return node_ && node_->parent && node_->parent->type == XML_ELEMENT_NODE ? Element(node_->parent) : Element();
}

Element Element::child(std::string_view name) const {
    for (const xmlNode* child = node_ ? node_->children : nullptr; child; child = child->next)
        if (isElement(child, name)) return Element(child);
    return {};
}

std::vector<Element> Element::children(std::string_view name) const {
    std::vector<Element> found;
    for (const xmlNode* child = node_ ? node_->children : nullptr; child; child = child->next)
        if (isElement(child, name)) found.push_back(Element(child));
    return found;
}

std::vector<Element> Element::descendants(std::string_view name) const {
    std::vector<Element> found;
    for (const xmlNode* node = node_ ? following(node_, node_) : nullptr; node; node = following(node, node_))
        if (isElement(node, name)) found.push_back(Element(node));
    return found;
}

} // namespace platform::xml
