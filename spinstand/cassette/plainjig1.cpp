// The plug-in for the jig without a shape of its own: before every call it takes over the outline and the
// offset that the user has given to the spinstand driver.
#include "spinstand/cassette/cassette_plugin.h"
#include "spinstand/cassette/driver_callbacks.h"

namespace cassette {

namespace {

class PlainJig : public Plugin {
public:
    PlainJig(std::uint32_t driverSession, const char* name)
        : Plugin(std::make_unique<BaseLibrary>("cassette.dll", driverSession, name,
                                               std::initializer_list<const char*>{"PLAINJIG1"}, BaseType::conventional,
                                               ReferencePoint::bossCenter)),
          driver_(driverSession) {
        base();
    }

private:
    BaseLibrary& base() override {
        BaseLibrary& base = Plugin::base();
        base.setOffset(driver_.userOffset());
        base.setOutline(driver_.userOutline());
        return base;
    }

    DriverCallbacks driver_;
};

} // namespace

std::shared_ptr<Plugin> openPlugin(std::uint32_t driverSession, const char* cassetteName) {
    return std::make_shared<PlainJig>(driverSession, cassetteName);
}

} // namespace cassette
