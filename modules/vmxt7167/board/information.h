// The two blocks in which the board keeps who it is and which read channel definition it needs. A reset loads them and
// setters change only the copy here. Saving leaves on the board what this session has neither loaded nor set.
#pragma once

#include "modules/vmxt7167/board/rom.h"

#include <array>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <utility>

namespace modules::k7167 {

class BoardInformation {
public:
    BoardInformation(CommandPort& port, Rom& rom) : port_(port), rom_(rom) {}

    // Product information. Texts are cut to their fields, and a caller's buffers hold just those.
    void prodInfo(const char* text1, const char* text2, const char* text3, const char* serial);
    void prodInfoQ(char* text1, char* text2, char* text3, char* serial) const;
    void chipInfo(const char* name, const char* description);
    void chipInfoQ(char* name, char* description) const;
    void cpldRev(const char* revision) { set({{kLogicRevision, revision}}); }
    void cpldRevQ(char* revision) const { copy({{kLogicRevision, revision}}); }
    void subIdnQ(char* name, char* text3, char* text1, char* revision, char* serial) const;
    void saveProdInfo();
    void loadProdInfo();

    // Board information
    void readChanBdInfo(std::int32_t romWords, double referenceClock);
    void readChanBdInfoQ(std::int32_t* romWords, double* referenceClock) const;
    double refClocQ() const { return refClocVal_.value_or(0); }
    void setDefinitionName(const std::string& name);
    std::string readChanInfoFileNameQ() const { return readChanFileName_.value_or(""); }
    void saveReadChanBdInfo();
    void loadReadChanBdInfo();

private:
    using Field = ProductInfo::Text;
    using enum ProductInfo::Text;

    void set(std::initializer_list<std::pair<Field, const char*>> texts);
    void copy(std::initializer_list<std::pair<Field, char*>> buffers) const;

    CommandPort& port_;
    Rom& rom_;

    // Empty until loaded or set.
    std::array<std::optional<std::string>, ProductInfo::kTexts> productTexts_;
    std::optional<double> refClocVal_; // comes together with the size of the ROM
    std::optional<std::string> readChanFileName_;
};

} // namespace modules::k7167
