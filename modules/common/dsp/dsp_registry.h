// The exported lines of a DSP module's driver that are nothing but a row of its commands.h:
//
//     int32_t vmxt7163_gateDel(uint32_t session, double seconds) { return sessions.set(session, gateDel, seconds); }
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/common/object_registry.h"

#include <cstdint>

namespace modules {

template <typename Object>
class DspRegistry : public ObjectRegistry<Object> {
public:
    using ObjectRegistry<Object>::ObjectRegistry;

    template <typename... Numbers>
    platform::Status run(std::uint32_t session, const Command& command, Numbers... numbers) {
        return this->call(session, &runRow, &command, valuesOf(numbers...));
    }
    /// Runs a command that answers with one number.
    template <typename Result, typename... Numbers>
    platform::Status read(std::uint32_t session, const Command& command, Result* result, Numbers... numbers) {
        return this->ask(session, result, &readRow<Result>, &command, valuesOf(numbers...));
    }
    template <typename... Numbers>
    platform::Status set(std::uint32_t session, const Command& command, Numbers... numbers) {
        return this->call(session, &setRow, &command, valuesOf(numbers...));
    }
    template <typename... Numbers>
    platform::Status query(std::uint32_t session, const Command& command, Numbers*... results) {
        return this->call(session, &queryRow<Numbers...>, &command, results...);
    }

private:
    static void runRow(Object& module, const Command* command, Values values) { module.port().run(*command, values); }
    static void setRow(Object& module, const Command* command, Values values) { module.port().set(*command, values); }
    template <typename Result>
    static Result readRow(Object& module, const Command* command, Values values) {
        return module.port().template read<Result>(*command, values);
    }
    template <typename... Numbers>
    static void queryRow(Object& module, const Command* command, Numbers*... results) {
        give(module.port().query(*command), results...);
    }
};

} // namespace modules
