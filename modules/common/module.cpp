#include "modules/common/module.h"

#include "modules/common/dsp_mailbox.h"
#include "modules/common/module_registers.h"
#include "platform/settings.h"
#include "platform/visa/maker.h"

#include <cstdio>

namespace modules {

using namespace module_registers;

CTkr715x::CTkr715x(std::uint16_t modelCode, const std::string& resource, bool idQuery, ErrorRules errorRules)
    : visa_(resource), errors_(errorRules) {
    if (idQuery && (visa_.viGetAttribute(VI_ATTR_MANF_ID) != platform::visa::kMakerId ||
                    visa_.viGetAttribute(VI_ATTR_MODEL_CODE) != modelCode))
        throw platform::Failure{driver_status::kWrongModule};
}

std::string CTkr715x::driverRevision() const { return platform::kDriverRevision; }

std::string CTkr715x::hardware_rev_Q() const {
    return {static_cast<char>('A' + (visa_.viIn16(VI_A16_SPACE, kRevision) >> 8 & 0x0F))};
}

std::string CTkr715x::board_rev_Q() const {
    char step[8];
    std::snprintf(step, sizeof step, ".%02d", visa_.viIn16(VI_A16_SPACE, kRevision) & 0xFF);
    return hardware_rev_Q() + step;
}

std::string CTkr715x::serial_Q() const {
    std::string text;
    for (std::uint16_t pair = 0; pair < kSerialPairs; ++pair) {
        visa_.viOut16(VI_A16_SPACE, kSerialIndex, pair);
        std::uint16_t characters = visa_.viIn16(VI_A16_SPACE, kSerialText);
        text += static_cast<char>(characters >> 8);
        text += static_cast<char>(characters & 0xFF);
        if (text.back() == '\0') break;
    }
    return text.substr(0, text.find('\0'));
}

CVmxt716x::CVmxt716x(std::uint16_t modelCode, const std::string& resource, bool idQuery, ErrorRules errorRules,
                     ReturnCodes codes)
    : CTkr715x(modelCode, resource, idQuery, errorRules), dsp_(visa_, codes) {
    trigger_.setAbort([this] { dsp_.dspAbort(); });
    trigger_.setMeasuring([this] { return dsp_.dspMeasuring(); });
    event_.emplace(resource, [this](std::uint16_t message) {
        if (message == dsp_mailbox::kMeasurementEnded) trigger_.operationComplete();
    });
}

void CVmxt716x::close() {
    trigger_.close();
    event_.reset();
}

} // namespace modules
