// The plug-in that the spinstand driver tries first: it serves every cassette that a definition file
// describes, through the base library for its kind.
#include "spinstand/cassette/cassette_plugin.h"
#include "spinstand/cassette/definition.h"

namespace cassette {

namespace {

class DefinedCassette : public Plugin {
public:
    DefinedCassette(std::uint32_t driverSession, const char* name, const Definition& definition)
        // The definition has decided about the name, so the base library serves any.
        : Plugin(std::make_unique<BaseLibrary>(definition.kind->library, driverSession, name,
                                               std::initializer_list<const char*>{}, definition.kind->baseType,
                                               definition.kind->referencePoint)) {
        base().setOutline(definition.outline);
        base().setOffset(definition.offset);
    }
};

} // namespace

std::shared_ptr<Plugin> openPlugin(std::uint32_t driverSession, const char* cassetteName) {
    return std::make_shared<DefinedCassette>(driverSession, cassetteName, findDefinition(cassetteName));
}

} // namespace cassette
