// A read channel definition: what a definition file says about one read channel IC. It answers which byte length,
// preamble and sync mark belong to the state of the IC's registers, and names the registers that the module works with.
#pragma once

#include "platform/xml.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace modules::k7167 {

/// A field of a register of the IC.
struct RegisterField {
    std::int32_t address;
    std::int32_t upperBit;
    std::int32_t lowerBit;

    std::int32_t width() const { return upperBit - lowerBit + 1; }
};

struct RegisterSetting {
    RegisterField field;
    std::int32_t value;
};

class ReadChanInfoXmlReader {
public:
    /// The most entries of a register list and bytes of a sync mark that the module takes.
    static constexpr std::size_t kLongestList = 16;

    /// A definition that says nothing.
    ReadChanInfoXmlReader() = default;
    /// Throws an xml::Error that says what is wrong with the file. A document of another kind says nothing.
    explicit ReadChanInfoXmlReader(const std::filesystem::path& file);

    const std::string& icName() const { return icName_; }

    // What the IC does in the present state of its registers; nothing when the file doesn't say.
    std::optional<std::int16_t> byteLengthQ() const;
    std::optional<std::uint32_t> preamblePatternQ() const;
    std::optional<std::int16_t> preamblePeriodQ() const;
    std::optional<std::vector<std::uint32_t>> firstSyncMarkQ() const;

    /// The registers on which that depends. Their values, read from the IC, come in the same order.
    const std::vector<std::int32_t>& readBackAddresses() const { return readBackAddresses_; }
    void refreshFieldValues(std::span<const std::int32_t> values);

    /// The fields that make up the revision of the chip, the highest part first.
    const std::vector<RegisterField>& chipRevisionRegisters() const { return chipRevisionRegisters_; }
    const std::vector<RegisterField>& channelQualityRegisters() const { return channelQualityRegisters_; }

    // What the module writes to the IC: when it is idle, reads, writes; before and after a sequence.
    static constexpr std::size_t kOperations = 3;
    static constexpr std::size_t kSequenceEnds = 2;
    const std::vector<RegisterSetting>& operationRegs(std::size_t operation) const { return operations_[operation]; }
    const std::vector<RegisterSetting>& sequenceRegs(std::size_t end) const { return sequenceEnds_[end]; }

private:
    using Element = platform::xml::Element;
    using SettingGroup = std::vector<RegisterSetting>;

    /// A value and when it holds: under the settings of one of the groups, or always without any.
    template <typename Value>
    struct Conditional {
        Value value;
        std::vector<SettingGroup> groups;
    };
    struct Preamble {
        std::uint32_t pattern;
        std::int16_t period;
    };

    void read(Element root);
    void readRegisters(Element addressList);
    void readControl(Element control);
    std::vector<RegisterField> readFields(Element parent) const;
    SettingGroup readSettings(Element parent) const;
    template <typename Value, typename Read>
    void readConditionals(Element list, const char* item, std::vector<Conditional<Value>>& table, Read readValue);
    template <typename Value>
    std::optional<Value> inForce(const std::vector<Conditional<Value>>& table) const;
    bool holds(const RegisterSetting& setting) const;

    std::string icName_;
    std::vector<RegisterField> registers_;
    std::map<std::string, std::size_t> registerIndexById_; // the last one of a name counts
    std::vector<Conditional<std::int16_t>> byteLengths_;
    std::vector<Conditional<Preamble>> preambles_;
    std::vector<Conditional<std::vector<std::uint32_t>>> firstSyncMarks_;
    std::vector<RegisterField> chipRevisionRegisters_;
    std::vector<RegisterField> channelQualityRegisters_;
    SettingGroup operations_[kOperations];
    SettingGroup sequenceEnds_[kSequenceEnds];

    std::vector<std::int32_t> readBackAddresses_;
    std::map<std::int32_t, std::int32_t> registerValues_; // of those addresses, 0 until they were read
};

} // namespace modules::k7167
