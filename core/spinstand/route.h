// The route by which one core object reaches its spinstand. It is a value that the test system takes from its
// resource records and gives to both bridges, so that spinstand module and drive always belong together:
//
//     CSsProgId route = CSsProgId::of(records);
//     system.CreateSsModule(route);
//     CreateDrv(route);
#pragma once

#include "core/drivers/resource.h"
#include "core/export.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>

namespace core {

class CSsProgId;
class Ik7300Drv;
class ISsModule;

/// Makes the two halves of a route.
class TKR7300CORE_API CSsDrvFactory {
public:
    virtual ~CSsDrvFactory() = default;
    virtual std::unique_ptr<Ik7300Drv> createDrv() const = 0;
    virtual std::unique_ptr<ISsModule> createSsModule(const CSsProgId& route) const = 0;
};

class TKR7300CORE_API CSsProgId {
public:
    /// No spinstand.
    CSsProgId() = default;
    CSsProgId(SsDriverType kind, std::string progId) : kind_(kind), progId_(std::move(progId)) {}
    /// The route of the spinstand among the records, if there is one.
    static CSsProgId of(std::span<const RsrcType> records);

    const CSsDrvFactory& getFactory() const;

    bool isProgIdKind() const { return kind_ == SsDriverType::com; }
    const std::string& qryProgId() const { return progId_; }
    /// The name of the driver component; throws on the other routes.
    const std::string& qryComProgId() const;

    /// The status that stands for a result of a driver component.
    static std::int32_t convHresult(std::int32_t result);
    /// Whether a component's drive state has all bits of the mask.
    static constexpr bool isStateSet(std::int32_t state, std::int32_t mask) { return (state & mask) == mask; }

private:
    SsDriverType kind_ = SsDriverType::none;
    std::string progId_;
};

} // namespace core
