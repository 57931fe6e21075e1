#include "rig/bus/vxi_module.h"

#include "modules/common/module_registers.h"
#include "platform/visa/maker.h"
#include "platform/visa/resource_name.h"
#include "rig/models.h"

#include <cstdio>
#include <stdexcept>

namespace rig {

using platform::visa::ResourceName;
using platform::visa::Width;

namespace {

/// How firmware gets into a module.
enum class Loading { none, direct, through96k, through21k };

struct Identity {
    std::string_view model;
    std::uint16_t code;
    char revision; // unless the bench says otherwise
    Loading loading = Loading::none;
    char first21kRevision = 'A'; // those before have a 96k processor
};

constexpr Identity kIdentities[] = {
    {"K7161", 0x288, 'B', Loading::through21k},
    {"K7162", 0x289, 'A'},
    {"K7163", 0x28A, 'D', Loading::through21k},
    {"K7164", 0x28B, 'B', Loading::through96k},
    {"K7167", 0x26D, 'C', Loading::through21k, 'C'},
    {"K7166", 0x2B8, 'A', Loading::through21k},
    {"K7154", 0x2B9, 'A', Loading::direct},
    {"slot0", platform::visa::kSlot0BlockController, 'A'},
    {"slot0-16bit", platform::visa::kSlot0WordController, 'A'},
};

const Identity& identityOf(const std::string& model) {
    for (const Identity& identity : kIdentities)
        if (identity.model == model) return identity;
    throw std::runtime_error("no model code for " + model);
}

// Registers in A16 space that say what the module is; what is written there has other meanings.
constexpr std::uint32_t kA16Size = 64;
constexpr std::uint32_t kIdRegister = 0;
constexpr std::uint32_t kDeviceTypeRegister = 2;
constexpr std::uint16_t kRegisterBased = 3 << 14; // device class, with memory in A24 space
constexpr int kSlots = 13;
constexpr std::uint16_t kUnknownSlot = 0xFFFF;

std::uint16_t slotOf(const std::string& option, std::uint16_t logicalAddress) {
    if (option.empty()) return logicalAddress < kSlots ? logicalAddress : kUnknownSlot;
    for (std::uint16_t slot = 0; slot < kSlots; ++slot)
        if (option == std::to_string(slot)) return slot;
    throw std::runtime_error("a crate has the slots 0 to 12, not " + option);
}

/// The window that `offset` lies in, or null.
template <typename Windows>
auto* windowAt(Windows& windows, std::uint32_t offset) {
    auto next = windows.upper_bound(offset);
    if (next == windows.begin()) return static_cast<decltype(&next->second)>(nullptr);
    auto& [first, window] = *std::prev(next);
    return offset - first < window.size ? &window : nullptr;
}

const Model<VxiModule> kPlainModules[] = {Model<VxiModule>("K7162"), Model<VxiModule>("K7164"),
                                          Model<VxiModule>("K7166"), Model<VxiModule>("slot0"),
                                          Model<VxiModule>("slot0-16bit")};

} // namespace

VxiModule::VxiModule(const BenchEntry& entry) : Instrument(entry) {
    auto name = ResourceName::parse(entry.resource);
    if (!name || name->bus != ResourceName::Bus::vxi) throw std::runtime_error(entry.model + " is a VXI module");
    const Identity& identity = identityOf(entry.model);
    const std::string revision = option("revision", std::string(1, identity.revision));
    if (revision.size() != 1 || revision[0] < 'A' || revision[0] > 'P')
        throw std::runtime_error("a revision is a letter from A to P, not " + revision);
    logicalAddress_ = name->address;
    modelCode_ = identity.code;
    revision_ = revision[0];
    slot_ = slotOf(option("slot", ""), logicalAddress_);

    addMemory(VI_A16_SPACE, kA16Size);
    auto fixed = [this](std::uint32_t offset, std::uint16_t value) {
        onRead(VI_A16_SPACE, offset, 2, [value](std::uint32_t) { return value; });
    };
    fixed(kIdRegister, kRegisterBased | platform::visa::kMakerId);
    fixed(kDeviceTypeRegister, modelCode_);
    fixed(kModeRegister, kReadyAndPassed);
    fixed(modules::module_registers::kRevision, static_cast<std::uint16_t>((revision_ - 'A') << 8));
    onRead(VI_A16_SPACE, modules::module_registers::kSerialText, 2, [this, serial = serialNumber()](std::uint32_t) {
        const std::size_t pair = 2 * std::size_t{word(VI_A16_SPACE, modules::module_registers::kSerialIndex)};
        auto character = [&](std::size_t i) { return i < serial.size() ? static_cast<std::uint8_t>(serial[i]) : 0; };
        return static_cast<std::uint16_t>(character(pair) << 8 | character(pair + 1));
    });

    const Loading loading = revision_ < identity.first21kRevision ? Loading::through96k : identity.loading;
    if (loading == Loading::through96k) {
        addFlash(kChip96k);
        addHostPort(makeHostPort96k(flash(), workStep()));
    } else if (loading == Loading::through21k) {
        addFlash(kChip21k);
        addHostPort(makeHostPort21k(flash(), workStep()));
    } else if (loading == Loading::none && !option("flash", "").empty()) {
        throw std::runtime_error(entry.model + " has no flash");
    }
}

void VxiModule::addFlash(JedecFlash::Chip chip, FlashCells::Factory factory) {
    flash_.emplace(chip, workStep(), option("flash", ""), std::move(factory));
}

void VxiModule::addHostPort(std::unique_ptr<HostPort> port) {
    hostPort_ = std::move(port);
    for (const HostPort::Window& window : hostPort_->windows()) {
        const ViUInt16 number = window.space;
        onRead(number, window.first, window.size,
               [this, number](std::uint32_t offset) { return hostPort_->read(number, offset); });
        onWrite(number, window.first, window.size,
                [this, number](std::uint32_t offset, std::uint16_t value) { hostPort_->write(number, offset, value); });
    }
}

WorkStep VxiModule::workStep() {
    return [this](const char* name, std::uint32_t address) {
        if (!isWatched()) return Fault::none;
        char text[64];
        std::snprintf(text, sizeof text, "%s 0x%06X", name, address);
        return command(text);
    };
}

void VxiModule::addMemory(ViUInt16 number, std::uint32_t size) { space(number).size = size; }

void VxiModule::onRead(ViUInt16 number, std::uint32_t first, std::uint32_t size, Read hook) {
    space(number).reads[first] = {size, std::move(hook)};
}

void VxiModule::onWrite(ViUInt16 number, std::uint32_t first, std::uint32_t size, Write hook) {
    space(number).writes[first] = {size, std::move(hook)};
}

std::uint16_t VxiModule::word(ViUInt16 number, std::uint32_t offset) const {
    const auto& words = space(number).words;
    return offset / 2 < words.size() ? words[offset / 2] : 0;
}

void VxiModule::setWord(ViUInt16 number, std::uint32_t offset, std::uint16_t value) {
    auto& words = space(number).words;
    if (offset / 2 >= words.size()) words.resize(offset / 2 + 1);
    words[offset / 2] = value;
}

Fault VxiModule::access(const char* verb, ViUInt16 number, ViBusAddress offset, std::optional<std::uint32_t> value) {
    if (!isWatched()) return Fault::none;
    constexpr const char* spaces[] = {"A16", "A24", "A32"};
    char text[64];
    int length = std::snprintf(text, sizeof text, "%s %s 0x%06llX", verb, spaces[number - VI_A16_SPACE],
                               static_cast<unsigned long long>(offset));
    if (value) std::snprintf(text + length, sizeof text - static_cast<std::size_t>(length), " 0x%04X", *value);
    return command(text);
}

ViStatus VxiModule::statusOf(Fault fault) {
    switch (fault) {
    case Fault::none:
        return VI_SUCCESS;
    case Fault::timeOut:
        return VI_ERROR_TMO;
    default:
        return VI_ERROR_BERR;
    }
}

bool VxiModule::readWord(ViUInt16 number, ViBusAddress offset, std::uint16_t& value) {
    if (offset > 0xFFFFFFFF) return false;
    const auto at = static_cast<std::uint32_t>(offset);
    if (auto* window = windowAt(space(number).reads, at))
        value = window->hook(at);
    else if (at < space(number).size)
        value = word(number, at);
    else
        return false;
    return true;
}

bool VxiModule::writeWord(ViUInt16 number, ViBusAddress offset, std::uint16_t value) {
    if (offset > 0xFFFFFFFF) return false;
    const auto at = static_cast<std::uint32_t>(offset);
    if (auto* window = windowAt(space(number).writes, at))
        window->hook(at, value);
    else if (at < space(number).size)
        setWord(number, at, value);
    else
        return false;
    return true;
}

bool VxiModule::readWords(ViUInt16 number, ViBusAddress offset, Width width, std::uint32_t& value) {
    std::uint16_t low = 0;
    std::uint16_t high = 0;
    if (!readWord(number, offset, low) || (width == Width::bits32 && !readWord(number, offset + 2, high))) return false;
    value = low | static_cast<std::uint32_t>(high) << 16;
    return true;
}

bool VxiModule::writeWords(ViUInt16 number, ViBusAddress offset, Width width, std::uint32_t value) {
    return writeWord(number, offset, static_cast<std::uint16_t>(value)) &&
           (width == Width::bits16 || writeWord(number, offset + 2, static_cast<std::uint16_t>(value >> 16)));
}

ViStatus VxiModule::in(ViUInt16 number, ViBusAddress offset, Width width, std::uint32_t& value) {
    const Fault fault = access("in", number, offset, {});
    if (fault == Fault::garbage) {
        value = 0xA5A5A5A5;
        return VI_SUCCESS;
    }
    if (fault != Fault::none) return statusOf(fault);
    std::lock_guard lock(mutex_);
    return readWords(number, offset, width, value) ? VI_SUCCESS : VI_ERROR_BERR;
}

ViStatus VxiModule::out(ViUInt16 number, ViBusAddress offset, Width width, std::uint32_t value) {
    const Fault fault = access("out", number, offset, value);
    if (fault != Fault::none && fault != Fault::lost) return statusOf(fault);
    std::lock_guard lock(mutex_);
    return writeWords(number, offset, width, value) ? statusOf(fault) : VI_ERROR_BERR;
}

/// A block is one access, in the log and for faults.
ViStatus VxiModule::moveIn(ViUInt16 number, ViBusAddress offset, std::span<std::uint32_t> values) {
    if (ViStatus status = begin("in", number, offset); status < VI_SUCCESS) return status;
    std::lock_guard lock(mutex_);
    for (std::uint32_t& value : values) {
        if (!readWords(number, offset, Width::bits32, value)) return VI_ERROR_BERR;
        offset += 4;
    }
    return VI_SUCCESS;
}

ViStatus VxiModule::moveOut(ViUInt16 number, ViBusAddress offset, std::span<const std::uint32_t> values) {
    if (ViStatus status = begin("out", number, offset); status < VI_SUCCESS) return status;
    std::lock_guard lock(mutex_);
    for (std::uint32_t value : values) {
        if (!writeWords(number, offset, Width::bits32, value)) return VI_ERROR_BERR;
        offset += 4;
    }
    return VI_SUCCESS;
}

bool VxiModule::attribute(ViAttr attribute, std::uint16_t& value) const {
    switch (attribute) {
    case VI_ATTR_MANF_ID:
        value = platform::visa::kMakerId;
        return true;
    case VI_ATTR_MODEL_CODE:
        value = modelCode_;
        return true;
    case VI_ATTR_SLOT:
        value = slot_;
        return true;
    default:
        return false;
    }
}

void VxiModule::onSignal(std::function<void(std::uint16_t)> receiver) {
    std::lock_guard lock(signalMutex_);
    receiver_ = std::move(receiver);
}

void VxiModule::signal(std::uint8_t event) {
    std::lock_guard lock(signalMutex_);
    if (receiver_) receiver_(static_cast<std::uint16_t>(event << 8 | logicalAddress_));
}

} // namespace rig
