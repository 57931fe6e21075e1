// The instruments that a bench can name. An instrument's source file adds itself with one line:
//
//     const rig::Model<MotionController> motionController("K7840K");
//
// where the class has a constructor from a BenchEntry and names in `kOptions` all options that it takes, those of its
// base, too. A module that gets a class of its own leaves the list of plain modules in vxi_module.cpp.
#pragma once

#include "rig/instrument.h"

namespace rig {

using MakeInstrument = std::shared_ptr<Instrument> (*)(const BenchEntry&);

[[gnu::visibility("default")]] void addModel(std::string_view name, std::string_view options, MakeInstrument make);

template <typename T>
struct Model {
    explicit Model(std::string_view name) {
        addModel(name, T::kOptions,
                 [](const BenchEntry& entry) -> std::shared_ptr<Instrument> { return std::make_shared<T>(entry); });
    }
};

} // namespace rig
