// The read channel IC on the board: its registers, the definition file that says how to work with it, and the lists of
// registers that the module writes by itself around operations and sequences.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/common/visa_session.h"
#include "modules/vmxt7167/board/definition.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>

namespace modules::k7167 {

void checkReadChanRegRang(CErrorSys& errors, std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit);

class ReadChannel {
public:
    ReadChannel(CommandPort& port, const CVisa& visa);

    void readChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit, std::int32_t value);
    std::int32_t readChanRegQ(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit);
    void readChanMultReg(std::int32_t count, const std::int32_t* addresses, const std::int32_t* values);
    void readChanMultRegQ(std::int32_t count, const std::int32_t* addresses, std::int32_t* values);
    void readChanIdnQ(char* name, std::int32_t* revision);

    /// When it fails, none is in use.
    void loadReadChanInfoFile(const std::string& name);
    bool readChanInfoFileStatQ() const { return readChanInfo_.has_value(); }
    /// The one in use, or null.
    const ReadChanInfoXmlReader* definition() const { return readChanInfo_ ? &*readChanInfo_ : nullptr; }
    /// Reads the registers on which the answers of the definition in use depend.
    void refreshFieldValues();

    /// Loads the lists of the definition in use into the module; empty ones without it.
    void allocReadChanRegs();
    /// Frees those that no other session has replaced since.
    void freeReadChanRegs();

private:
    /// The session that loaded each list of the module, by the command that frees it and its number. Guarded by the
    /// hold.
    struct ListOwners : std::map<std::pair<const Command*, std::size_t>, std::uint32_t> {};

    std::span<const std::int32_t> checkAddresses(std::int32_t count, const std::int32_t* addresses);
    std::filesystem::path definitionFile(const std::string& name);

    CommandPort& port_;
    const std::uint32_t session_;
    const std::shared_ptr<ListOwners> listOwners_;
    const std::string readChanFileDir_;
    std::optional<ReadChanInfoXmlReader> readChanInfo_;
};

} // namespace modules::k7167
