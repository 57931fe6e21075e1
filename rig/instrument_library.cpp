// The entry of the rig as an instrument library: makes the instruments of a bench and keeps track of them.
#include "platform/visa/resource_name.h"
#include "rig/built_in_bench.h"
#include "rig/models.h"

#include <sstream>
#include <stdexcept>

namespace rig {

namespace {

struct ModelRow {
    std::string options; // names, between blanks
    MakeInstrument make;
};

// Both maps outlive the threads of the instruments.
std::map<std::string, ModelRow, std::less<>>& models() {
    static auto& table = *new std::map<std::string, ModelRow, std::less<>>;
    return table;
}

struct Live {
    std::mutex mutex; // guards the map
    std::map<std::string, std::weak_ptr<Instrument>, std::less<>> instruments;
};
Live& live() {
    static auto& all = *new Live;
    return all;
}

class SimulatedRig : public platform::visa::InstrumentLibrary {
public:
    std::string builtInBench() override { return kBuiltInBench; }

    std::shared_ptr<platform::visa::Device> device(const BenchEntry& entry) override {
        auto row = models().find(entry.model);
        if (row == models().end()) throw std::runtime_error("no such model: " + entry.model);
        for (const auto& [name, value] : entry.options)
            if (row->second.options.find(" " + name + " ") == std::string::npos)
                throw std::runtime_error(entry.model + " has no option " + name);
        auto made = row->second.make(entry);
        std::lock_guard lock(live().mutex);
        live().instruments[entry.resource] = made;
        return made;
    }
};

} // namespace

void addModel(std::string_view name, std::string_view options, MakeInstrument make) {
    std::ostringstream all;
    all << ' ' << options << ' ' << Instrument::kCommonOptions << ' ';
    if (!models().emplace(name, ModelRow{all.str(), make}).second)
        throw std::logic_error("two instruments are called " + std::string(name));
}

std::shared_ptr<Instrument> instrument(std::string_view resource) {
    std::lock_guard lock(live().mutex);
    auto found = live().instruments.find(platform::visa::ResourceName::canonical(resource));
    return found == live().instruments.end() ? nullptr : found->second.lock();
}

} // namespace rig

extern "C" [[gnu::visibility("default")]] platform::visa::InstrumentLibrary* k7300_instrumentLibrary() {
    static rig::SimulatedRig rig;
    return &rig;
}
