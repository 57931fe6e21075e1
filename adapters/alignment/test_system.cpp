#include "adapters/alignment/test_system.h"

#include "adapters/alignment/statuses.h"
#include "tkr7300.h"
#include "vmxt7161.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

namespace adapters::align {
namespace {

constexpr std::int16_t kExternalIndex = 1;
constexpr Status kHarmlessHeadLoadStatus = platform::status(0xBFFC0D3D); // of the older driver

struct NewerDriver : platform::Imports {
    K7300_IMPORT(vmxt7161_headPosFineStat);
};

} // namespace

CAlignTestSystem::CAlignTestSystem(std::span<const char* const> resources) {
    try {
        std::int32_t statuses[tkr7300_MAX_RESOURCES];
        check(tkr7300_init(static_cast<std::int16_t>(resources.size()), resources.data(), statuses, &session_));
        check(tkr7300_instrSession_Q(session_, tkr7300_MODULE_HEAD_INTERFACE, &headInterfaceSession_));
        tkr7300_spinStandInterface_indexTriggerSource(session_, kExternalIndex);
        checkHeadInterface(resources.size());
        switchFinePositionerOn();
    } catch (...) {
        tkr7300_close(session_, nullptr);
        throw;
    }
}

CAlignTestSystem::~CAlignTestSystem() {
    olderDriver_.reset();
    tkr7300_close(session_, nullptr);
}

void CAlignTestSystem::checkHeadInterface(std::size_t resourceCount) {
    constexpr std::size_t kLists = 3; // models, firmware revisions, serial numbers
    std::vector<std::array<char, tkr7300_LONG_TEXT_SIZE>> buffers(kLists * tkr7300_MAX_RESOURCES);
    std::vector<char*> texts;
    for (auto& buffer : buffers)
        texts.push_back(buffer.data());
    check(tkr7300_subIdn_Q(session_, &texts[0], &texts[tkr7300_MAX_RESOURCES], &texts[2 * tkr7300_MAX_RESOURCES]));
    hasK7161A_ = std::ranges::any_of(std::span(texts).first(resourceCount),
                                     [](std::string_view model) { return model.find("K7161A") != model.npos; });
}

/// A session without a spinstand switches it off, and every profile would be flat. On revision A it is always on.
void CAlignTestSystem::switchFinePositionerOn() const {
    if (headInterfaceSession_ == 0 || hasK7161A_) return;
    const NewerDriver driver{{"vmxt7161_32.dll", tkr7300_ERROR_FUNCTION_NOT_LOADED}};
    check(driver.vmxt7161_headPosFineStat(headInterfaceSession_, 1));
}

std::uint16_t CAlignTestSystem::headLoadQuery() {
    if (!hasK7161A_) throw Failure{tkr7300_ERROR_NSUP_FUNC};
    if (!olderDriver_) olderDriver_.emplace();
    std::uint16_t state = 0;
    const Status status = olderDriver_->tkr7161_headLoad_Q(headInterfaceSession_, &state);
    if (status != 0 && status != kHarmlessHeadLoadStatus) throw Failure{status};
    return state;
}

} // namespace adapters::align
