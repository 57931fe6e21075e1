#include "tools/firmware/bus/vxi_session.h"

#include "platform/visa/maker.h"

namespace firmware {

using namespace platform::visa;

namespace {

struct Slot0Controller {
    std::uint16_t manufacturer;
    std::uint16_t model;
    CUpVxiSession::Transfers transfers;
};

constexpr Slot0Controller UpSlot0Table[] = {
    {kMakerId, kSlot0BlockController, {.words32 = true, .blocks = true}},
    {kMakerId, kSlot0WordController, {.words32 = false, .blocks = false}},
};

CUpVxiSession::Transfers transfersOfCrate() {
    const Owned manager(viOpenDefaultRM);
    const Owned controller(manager, "VXI0::0::INSTR");
    const std::uint16_t manufacturer = controller.attribute16(VI_ATTR_MANF_ID);
    const std::uint16_t model = controller.attribute16(VI_ATTR_MODEL_CODE);
    for (const Slot0Controller& row : UpSlot0Table)
        if (row.manufacturer == manufacturer && row.model == model) return row.transfers;
    return {};
}

} // namespace

CUpVxiSession::CUpVxiSession(const char* rsrc)
    : transfers_(transfersOfCrate()), manager_(viOpenDefaultRM), instrument_(manager_, rsrc) {}

std::uint16_t CUpVxiSession::in16(ViUInt16 space, std::uint32_t offset) const {
    std::uint16_t value = 0;
    check(viIn16(instrument_.id(), space, offset, &value));
    return value;
}

void CUpVxiSession::out16(ViUInt16 space, std::uint32_t offset, std::uint16_t value) const {
    check(viOut16(instrument_.id(), space, offset, value));
}

void CUpVxiSession::moveIn32(ViUInt16 space, std::uint32_t offset, std::span<std::uint32_t> words) const {
    if (transfers_.blocks)
        return check(viMoveIn32(instrument_.id(), space, offset, static_cast<ViUInt32>(words.size()), words.data()));
    for (std::uint32_t& word : words) {
        if (transfers_.words32) {
            check(viIn32(instrument_.id(), space, offset, &word));
        } else {
            word = in16(space, offset);
            word |= std::uint32_t{in16(space, offset + 2)} << 16;
        }
        offset += 4;
    }
}

void CUpVxiSession::moveOut32(ViUInt16 space, std::uint32_t offset, std::span<const std::uint32_t> words) const {
    if (transfers_.blocks)
        return check(viMoveOut32(instrument_.id(), space, offset, static_cast<ViUInt32>(words.size()), words.data()));
    for (std::uint32_t word : words) {
        if (transfers_.words32) {
            check(viOut32(instrument_.id(), space, offset, word));
        } else {
            out16(space, offset, static_cast<std::uint16_t>(word));
            out16(space, offset + 2, static_cast<std::uint16_t>(word >> 16));
        }
        offset += 4;
    }
}

} // namespace firmware
