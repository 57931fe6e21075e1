#include "modules/vmxt7167/board/definition.h"

#include "modules/common/definition_file.h"

#include <algorithm>

namespace modules::k7167 {

using platform::xml::Document;
using platform::xml::Element;
using platform::xml::Error;

namespace {

constexpr char kRoot[] = "Root_ReadChanIc";
constexpr char kDataVersion[] = "1.0";

template <typename List>
const List& checkLength(const List& list, Element element) {
    if (list.size() > ReadChanInfoXmlReader::kLongestList)
        throw Error(std::string(element.name()) + " has more entries than the module takes");
    return list;
}

/// A field that reaches to bit 31 has a sign.
std::int32_t valueOf(const RegisterField& field, std::int32_t registerValue) {
    std::uint32_t mask = 0xFFFFFFFFu >> (32 - field.width()) << field.lowerBit;
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(registerValue) & mask) >> field.lowerBit;
}

} // namespace

ReadChanInfoXmlReader::ReadChanInfoXmlReader(const std::filesystem::path& file) {
    Document document = Document::load(file);
    Element root = document.root();
    if (root.name() != kRoot) return;

    try {
        read(root);
    } catch (const Error& error) {
        platform::xml::reportRefusal(file, error.what());
        throw;
    }
}

void ReadChanInfoXmlReader::read(Element root) {
    Element info = need(root, "FileInfo");
    textOf(info, "Name");
    if (textOf(info, "DataVersion") != kDataVersion) throw Error("unknown version of the data");
    icName_ = textOf(need(root, "ReadChanIcInfo"), "Name");
    readRegisters(need(need(root, "RegisterInfo"), "AddressList"));
    readControl(need(root, "ControlInfo"));
}

void ReadChanInfoXmlReader::readRegisters(Element addressList) {
    for (Element address : addressList.children("Address")) {
        for (const char* text : {"AddressID", "Description", "DataWidth"})
            textOf(address, text);
        std::int32_t number = numberOf(address, "Number");
        for (Element element : address.children("Register")) {
            std::string id = textOf(element, "RegisterID");
            textOf(element, "Description");
            RegisterField field{number, numberOf(element, "UpperBit"), numberOf(element, "LowerBit")};
            if (field.lowerBit < 0 || field.upperBit < field.lowerBit || field.upperBit > 31)
                throw Error("register " + id + " has no such bits");
            registerIndexById_[id] = registers_.size();
            registers_.push_back(field);
        }
    }
}

void ReadChanInfoXmlReader::readControl(Element control) {
    readConditionals(need(control, "ByteLengthList"), "ByteLength", byteLengths_,
                     [](Element item) { return static_cast<std::int16_t>(numberOf(item, "ByteLength")); });
    readConditionals(need(control, "PreambleList"), "Preamble", preambles_, [](Element item) {
        Element symbol = need(need(item, "PreamblePattern"), "SymbolPattern");
        return Preamble{static_cast<std::uint32_t>(numberOf(symbol, "Symbol")),
                        static_cast<std::int16_t>(numberOf(item, "Period"))};
    });
    readConditionals(need(control, "FirstSyncMarkList"), "FirstSyncMark", firstSyncMarks_, [](Element item) {
        std::vector<std::uint32_t> bytes;
        for (Element symbol : need(item, "FirstSyncPattern").children("SymbolPattern"))
            bytes.push_back(static_cast<std::uint32_t>(numberOf(symbol, "Symbol")));
        return checkLength(bytes, item);
    });
    chipRevisionRegisters_ = readFields(need(control, "ChipRevisionRegister"));
    Element quality = need(control, "ChannelQualityRegister");
    channelQualityRegisters_ = checkLength(readFields(quality), quality);

    auto readList = [&](const char* name) {
        Element list = need(control, name);
        return checkLength(readSettings(list), list);
    };
    const char* const operations[kOperations] = {"OperationIdle", "OperationRead", "OperationWrite"};
    std::transform(std::begin(operations), std::end(operations), operations_, readList);
    const char* const ends[kSequenceEnds] = {"SeqPreprocess", "SeqPostprocess"};
    std::transform(std::begin(ends), std::end(ends), sequenceEnds_, readList);

    for (const RegisterField& field : registers_) {
        auto& addresses = readBackAddresses_;
        if (registerValues_.contains(field.address) &&
            std::find(addresses.begin(), addresses.end(), field.address) == addresses.end())
            addresses.push_back(field.address);
    }
}

/// Names that no register carries are left out.
std::vector<RegisterField> ReadChanInfoXmlReader::readFields(Element parent) const {
    std::vector<RegisterField> fields;
    for (Element element : parent.children("RegisterID"))
        if (auto found = registerIndexById_.find(textOf(element, "RegisterID")); found != registerIndexById_.end())
            fields.push_back(registers_[found->second]);
    return fields;
}

ReadChanInfoXmlReader::SettingGroup ReadChanInfoXmlReader::readSettings(Element parent) const {
    SettingGroup settings;
    for (Element element : parent.children("RegisterSetting")) {
        std::int32_t value = numberOf(element, "Value");
        if (auto found = registerIndexById_.find(textOf(element, "RegisterID")); found != registerIndexById_.end())
            settings.push_back({registers_[found->second], value});
    }
    return settings;
}

template <typename Value, typename Read>
void ReadChanInfoXmlReader::readConditionals(Element list, const char* item, std::vector<Conditional<Value>>& table,
                                             Read readValue) {
    for (Element element : list.children(item)) {
        Conditional<Value> entry{readValue(element), {}};
        for (Element group : element.children("RegisterSettings")) {
            entry.groups.push_back(readSettings(group));
            for (const RegisterSetting& setting : entry.groups.back())
                registerValues_.emplace(setting.field.address, 0);
        }
        table.push_back(std::move(entry));
    }
}

void ReadChanInfoXmlReader::refreshFieldValues(std::span<const std::int32_t> values) {
    for (std::size_t i = 0; i < readBackAddresses_.size(); ++i)
        registerValues_[readBackAddresses_[i]] = values[i];
}

bool ReadChanInfoXmlReader::holds(const RegisterSetting& setting) const {
    return valueOf(setting.field, registerValues_.at(setting.field.address)) == setting.value;
}

/// The value of the first entry that holds.
template <typename Value>
std::optional<Value> ReadChanInfoXmlReader::inForce(const std::vector<Conditional<Value>>& table) const {
    auto groupHolds = [this](const SettingGroup& group) {
        return std::all_of(group.begin(), group.end(), [this](const auto& setting) { return holds(setting); });
    };
    for (const Conditional<Value>& entry : table)
        if (entry.groups.empty() || std::any_of(entry.groups.begin(), entry.groups.end(), groupHolds))
            return entry.value;
    return std::nullopt;
}

std::optional<std::int16_t> ReadChanInfoXmlReader::byteLengthQ() const { return inForce(byteLengths_); }

std::optional<std::uint32_t> ReadChanInfoXmlReader::preamblePatternQ() const {
    const auto preamble = inForce(preambles_);
    return preamble ? std::optional(preamble->pattern) : std::nullopt;
}

std::optional<std::int16_t> ReadChanInfoXmlReader::preamblePeriodQ() const {
    const auto preamble = inForce(preambles_);
    return preamble ? std::optional(preamble->period) : std::nullopt;
}

std::optional<std::vector<std::uint32_t>> ReadChanInfoXmlReader::firstSyncMarkQ() const {
    return inForce(firstSyncMarks_);
}

} // namespace modules::k7167
