#include "spinstand/cassette/definition.h"

#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "platform/xml.h"
#include "spinstand/cassette/plugin.h"
#include "spinstand/statuses.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace cassette {

namespace fs = std::filesystem;
namespace xml = platform::xml;

namespace {

using enum BaseType;
using enum ReferencePoint;

constexpr Kind kKinds[] = {
    {"K7840_Conventional", "Boss_Center", "cassette.dll", conventional, bossCenter, false},
    {"K7840_Conventional", "HGA_END", "cassette.dll", conventional, hgaEnd, false},
    {"K7840_AOC", "Boss_Center", "holderamp.dll", ampOnCassette, bossCenter, true},
    {"K7840_AOC", "HGA_END", "holderamp.dll", ampOnCassette, hgaEnd, true},
    {"K7846_AOC", "Boss_Center", "cassette.dll", k7846, bossCenter, false},
    {"K7846_AOC", "HGA_END", "cassette.dll", k7846, hgaEnd, false},
};

constexpr char kDefaultDirectory[] = "C:\\Program Files\\Corvane\\K7300\\config\\cassette";
constexpr std::size_t kLongestPath = 259;

/// What is wrong with the definition of the cassette in a file.
struct Unsound {
    const char* reason;
};

std::string primaryFiles() {
    try {
        return platform::readRegText(platform::kVersionKey, "CassConfigPrimaryFiles");
    } catch (const platform::CErr&) {
        return {};
    }
}

fs::path definitionDirectory() {
    const std::string directory = platform::directorySetting("CassConfigDir", kDefaultDirectory, kLongestPath);
    return platform::localPath(directory.empty() ? kDefaultDirectory : directory);
}

/// The names of the files to search, in order: those of the setting, then all others by their names.
std::vector<std::string> definitionFiles(const fs::path& directory) {
    std::vector<std::string> files;
    const std::string primary = primaryFiles();
    for (std::size_t begin = 0; begin < primary.size();) {
        std::size_t end = std::min(primary.find(';', begin), primary.size());
        if (end > begin) files.push_back(primary.substr(begin, end - begin));
        begin = end + 1;
    }
    const std::size_t primaryCount = files.size();
    std::error_code failure;
    for (fs::directory_iterator entry(directory, failure), last; !failure && entry != last; entry.increment(failure)) {
        const std::string name = entry->path().filename();
        bool isPrimary = std::any_of(files.begin(), files.begin() + static_cast<std::ptrdiff_t>(primaryCount),
                                     [&](const std::string& file) { return platform::equalNoCase(file, name); });
        std::error_code ignored;
        if (!isPrimary && platform::equalNoCase(entry->path().extension().native(), ".xml") &&
            !entry->is_directory(ignored))
            files.push_back(name);
    }
    std::sort(files.begin() + static_cast<std::ptrdiff_t>(primaryCount), files.end());
    return files;
}

std::string trimmed(const std::string& text) {
    constexpr char blanks[] = " \t\r\n";
    std::size_t begin = text.find_first_not_of(blanks);
    return begin == text.npos ? "" : text.substr(begin, text.find_last_not_of(blanks) - begin + 1);
}

double coordinate(xml::Element position, std::string_view name) {
    std::string text = trimmed(position.attribute(name).value_or(""));
    const char* begin = text.data() + (text.starts_with('+') ? 1 : 0);
    const char* end = text.data() + text.size();
    double value = 0;
    auto [stop, error] = std::from_chars(begin, end, value);
    if (error != std::errc() || stop != end || !std::isfinite(value)) throw Unsound{"a coordinate is no number"};
    return value;
}

Point point(xml::Element position) { return {coordinate(position, "X"), coordinate(position, "Y")}; }

/// The first element of that name below the definition, or no element.
xml::Element part(xml::Element definition, std::string_view name) {
    auto found = definition.descendants(name);
    return found.empty() ? xml::Element() : found.front();
}

std::vector<Point> outline(xml::Element form) {
    std::vector<Point> points;
    for (xml::Element position : form.children("PosXY"))
        points.push_back(point(position));
    return points;
}

/// The element that defines the cassette, or no element. Files also spell its name with "_" in place of "-".
xml::Element findElement(const xml::Document& document, std::string_view cassetteName) {
    std::string underscored(cassetteName);
    std::replace(underscored.begin(), underscored.end(), '-', '_');
    const auto spells = [](std::string_view wanted) {
        return [wanted](xml::Element name) { return platform::equalNoCase(trimmed(name.text()), wanted); };
    };
    const auto names = document.root().descendants("CassetteName");
    auto found = std::ranges::find_if(names, spells(cassetteName));
    if (found == names.end()) found = std::ranges::find_if(names, spells(underscored));
    if (found == names.end()) return {};

    // The first parts below a definition that encloses another may be those of the inner one.
    const xml::Element definition = found->parent().parent();
    const auto own = part(definition, "CassetteNames").children("CassetteName");
    if (std::ranges::none_of(own, spells(cassetteName)) && std::ranges::none_of(own, spells(underscored)))
        throw Unsound{"the name is not among the first CassetteNames of its definition"};
    return definition;
}

Definition read(xml::Element element) {
    const std::string baseType = element.attribute("BaseType").value_or("");
    const std::string referencePoint = element.attribute("RefPoint").value_or("");
    const Kind* kind = std::find_if(std::begin(kKinds), std::end(kKinds), [&](const Kind& row) {
        return row.baseTypeText == baseType && row.referencePointText == referencePoint;
    });
    const xml::Element offset = part(element, "PosOffset").child("PosXY");
    const xml::Element inner = part(element, "PosInnerForm");
    if (kind == std::end(kKinds)) throw Unsound{"unknown BaseType or RefPoint"};
    if (!offset || !inner) throw Unsound{"PosOffset or PosInnerForm is missing"};

    Definition definition{kind, point(offset), outline(inner)};
    const std::vector<Point> outer = outline(part(element, "PosOuterForm"));
    if (!outer.empty() && !kind->reachesAround) throw Unsound{"this BaseType has no PosOuterForm"};
    if (!outline(part(element, "PosMediaCheckForm")).empty()) throw Unsound{"no BaseType has a PosMediaCheckForm"};
    definition.outline.insert(definition.outline.end(), outer.begin(), outer.end());
    if (definition.outline.size() > kMostOutlinePoints) throw Unsound{"too many points"};
    return definition;
}

} // namespace

Definition findDefinition(std::string_view cassetteName) {
    const fs::path directory = definitionDirectory();
    for (const std::string& file : definitionFiles(directory)) {
        const fs::path path = platform::localPath(directory.native() + '/' + file);
        try {
            const xml::Document document = xml::Document::load(path);
            if (const xml::Element element = findElement(document, cassetteName)) return read(element);
        } catch (const Unsound& unsound) { // a later file may do better
            xml::reportRefusal(path, unsound.reason);
        } catch (const xml::Error&) {
        }
    }
    throw spinstand::Failure{kNotServed};
}

} // namespace cassette
