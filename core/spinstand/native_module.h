// The spinstand module over flat driver functions: those of the adapter library or those of a plug-in library, as the
// resource record says. Without a spinstand it takes every setting and answers like one with a disk of 95 mm.
#pragma once

#include "core/module/module_driver.h"
#include "core/spinstand/ss_module.h"

#include <cstdint>

namespace core {

class TKR7300CORE_API CSsModule final : public ISsModule {
public:
    CSsModule();

#define OPERATIONS "core/spinstand/ss_module.def"
#include "core/spinstand/operations.inc"

private:
    bool onPlugIn() const { return driver_.isOlder(); }

    // The function for driver_.call() or query(). It is null, which they take as "keep the answer as it is", without a
    // session, on the route that is not named, and where a plug-in leaves it out.
    template <typename Function>
    Function either(const Function& adapter, const Function& plugIn) const {
        return !driver_.present() ? nullptr : onPlugIn() ? plugIn : adapter;
    }
    template <typename Function>
    Function adapterOnly(const Function& function) const {
        return either<Function>(function, nullptr);
    }
    template <typename Function>
    Function plugInOnly(const Function& function) const {
        return either<Function>(nullptr, function);
    }
    /// The same, but a spinstand that lacks the function refuses.
    template <typename Function>
    Function needed(Function function, ModuleDriver::Where where = {}) const {
        if (driver_.present() && !function) driver_.raise(tkr7300_ERROR_NSUP_FUNC, where);
        return function;
    }

    /// Checks the status of a question about the head; false when a plug-in says that the head is nowhere.
    bool hasPosition(std::int32_t status, ModuleDriver::Where where = {}) const;
    SsType type() const;
    void chkSsHeadFaceSenseSupport();

    ModuleDriver driver_;
    std::uint16_t motorState_ = 0; // only without a spinstand
    bool faceSenseSupport_ = false;
    bool plugInFaceUp_ = true; // plug-ins have no function for the drive's face
};

} // namespace core
