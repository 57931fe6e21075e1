// What tests ask of a simulated instrument and of its driver between two calls: the traffic since the last look, and
// the next recorded error.
#pragma once

#include "rig/instrument.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace test {

/// The commands that begin with `start`; the log then starts anew.
inline std::vector<std::string> takeLog(rig::Instrument& instrument, std::string_view start = "") {
    auto commands = instrument.log(start);
    instrument.startLog();
    return commands;
}

/// Returns when another thread has sent `count` such commands.
inline void awaitLog(const rig::Instrument& instrument, std::string_view start, std::size_t count = 1) {
    while (instrument.log(start).size() < count)
        std::this_thread::yield();
}

struct RecordedError {
    std::uint32_t status;
    std::string text;
};

using ErrorQuery = std::int32_t (*)(std::uint32_t session, std::int32_t* status, char* text);

inline RecordedError nextError(ErrorQuery query, std::uint32_t session) {
    char text[256] = "";
    std::int32_t status = 0;
    query(session, &status, text);
    return {static_cast<std::uint32_t>(status), text};
}

} // namespace test
