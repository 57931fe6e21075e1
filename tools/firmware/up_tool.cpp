#include "uptool.h"

#include "platform/recovery.h"
#include "platform/text.h"
#include "tools/firmware/bus/vxi_session.h"
#include "tools/firmware/module_table.h"
#include "tools/firmware/statuses.h"

#include <algorithm>
#include <utility>

namespace firmware {

using platform::copyText;
using platform::requirePointers;

namespace {

struct Operation {
    OpeType type;
    const char* title;
    std::unique_ptr<CUpProgrammer> (*open)(const Target&);
};

constexpr Operation kOperations[] = {
    {OpeType::boot, "Boot Program", openBootProgrammer},
    {OpeType::firmware, "Firmware", openFirmProgrammer},
    {OpeType::pld, "PLD Configuration", openPldProgrammer},
};

const Operation& operationOf(OpeType type) {
    const auto* found = std::ranges::find(kOperations, type, &Operation::type);
    if (found == std::end(kOperations)) throw Refusal("there is no such operation");
    return *found;
}

struct ModuleAttributes {
    std::uint16_t modelCode;
    std::uint16_t revision; // 0 for A
};

ModuleAttributes getVxiModuleAttr(const char* rsrc) {
    constexpr std::uint16_t kCodeBits = 0x0FFF;
    constexpr std::uint32_t kRevisionRegister = 14;
    const CUpVxiSession session(rsrc);
    return {static_cast<std::uint16_t>(session.getAttribute(VI_ATTR_MODEL_CODE) & kCodeBits),
            static_cast<std::uint16_t>(session.in16(VI_A16_SPACE, kRevisionRegister) >> 8)};
}

std::size_t getModuleInfoIndex(const char* rsrc, const Console& console) {
    const ModuleAttributes module = getVxiModuleAttr(rsrc);
    for (std::size_t index = 0; index < std::size(UpModuleTable); ++index) {
        const ModuleRow& row = UpModuleTable[index];
        if (row.modelCode == module.modelCode && row.revision == 'A' + module.revision) return index;
    }
    console.fail("This module is not supported\n  model code  : %X\n  hardware rev: %X\n", module.modelCode,
                 module.revision);
}

Target targetAt(const char* rsrc, const Console& console, EqualRevisions rule) {
    const ModuleRow& row = UpModuleTable[getModuleInfoIndex(rsrc, console)];
    return {rsrc, row.type, console, rule, std::span(row.pldList, static_cast<std::size_t>(row.pldCount))};
}

} // namespace

struct CUpTool::Opened {
    Opened(OpeType operation, const Target& target) : programmer(operationOf(operation).open(target)) {}
    ~Opened() {
        platform::ignoreErrors([this] { close(); });
    }

    /// The programmer goes, even if the module does not answer.
    void close() {
        if (const auto closing = std::move(programmer)) closing->close();
    }

    std::unique_ptr<CUpProgrammer> programmer;
};

CUpTool::CUpTool(std::FILE* output, EqualRevisions rule) : output_(output), rule_(rule) {}
CUpTool::CUpTool(const CUpTool&) = default;
CUpTool& CUpTool::operator=(const CUpTool&) = default;
CUpTool::~CUpTool() = default;

CUpProgrammer* CUpTool::programmer() const { return opened_ ? opened_->programmer.get() : nullptr; }

void CUpTool::getHwRev(const char* rsrc, char* rev) {
    requirePointers(kFailed, rsrc, rev);
    rev[0] = '\0';
    rev[0] = static_cast<char>('A' + getVxiModuleAttr(rsrc).revision);
}

void CUpTool::getPldInfo(const char* rsrc, std::int16_t* count, const std::int32_t*& list) {
    requirePointers(kFailed, rsrc, count);
    const ModuleRow& row = UpModuleTable[getModuleInfoIndex(rsrc, Console(output_))];
    *count = row.pldCount;
    list = row.pldList;
}

void CUpTool::getModuleInfo(OpeType operation, const char* rsrc, char* name, std::int16_t* count) {
    requirePointers(kFailed, rsrc, name, count);
    const Console console(output_);
    const ModuleRow& row = UpModuleTable[getModuleInfoIndex(rsrc, console)];
    const auto dspType = static_cast<std::int16_t>(row.type);
    switch (operationOf(operation).type) {
    case OpeType::boot:
        copyText(name, kNameSize, UpBootFileTable[dspType]);
        *count = 0;
        break;
    case OpeType::firmware:
        copyText(name, kNameSize, row.firmwareFile);
        *count = dspType;
        break;
    case OpeType::pld:
        copyText(name, kNameSize, std::string("k") + row.digits + platform::lowerCase(row.revision));
        *count = row.pldCount;
        break;
    }
    console.print("Target Module:    K%s%c\n", row.digits, row.revision);
}

void CUpTool::openDsp(OpeType operation, const char* rsrc) {
    requirePointers(kFailed, rsrc);
    const Target target = targetAt(rsrc, Console(output_), rule_);
    operation_ = operationOf(operation).type;
    closeDsp();
    opened_ = std::make_shared<Opened>(operation, target);
}

void CUpTool::closeDsp() {
    if (const auto closing = std::move(opened_)) closing->close();
}

void CUpTool::update(const char* file) {
    requirePointers(kFailed, file);
    Console(output_).print("Now %s Updating.\n", operationOf(operation_).title);
    if (!programmer()) return;
    programmer()->prepare();
    programmer()->update(file);
}

void CUpTool::verify(const char* file) {
    requirePointers(kFailed, file);
    Console(output_).print("Now %s Verifing.\n", operationOf(operation_).title);
    if (!programmer()) return;
    programmer()->prepare();
    programmer()->verify(file);
}

void CUpTool::instRevQ(std::int32_t page, char* rev) {
    requirePointers(kFailed, rev);
    rev[0] = '\0';
    if (programmer()) copyText(rev, kRevisionSize, programmer()->instRevQ(page));
}

void CUpTool::fileRevQ(const char* file, char* rev) {
    requirePointers(kFailed, file, rev);
    rev[0] = '\0';
    if (programmer()) copyText(rev, kRevisionSize, programmer()->fileRevQ(file));
}

void CUpTool::confirm(OpeType operation, const char* rsrc, const std::vector<std::string>& files) {
    requirePointers(kFailed, rsrc);
    closeDsp();
    Opened anew(operation, targetAt(rsrc, Console(output_).failuresOnly(), rule_));
    const auto readBack = [&] {
        for (const std::string& file : files) {
            anew.programmer->prepare();
            anew.programmer->verify(file.c_str());
        }
    };
    platform::followedBy(readBack, [&] { anew.programmer->resume(); });
    anew.close();
}

} // namespace firmware
