// A session on the head interface of the built-in bench, and the module behind it.
#pragma once

#include "rig/built_in_bench.h"
#include "rig/modules/k7161/module.h"
#include "rig/signal/signal_model.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tests/support/instrument_log.h"
#include "vmxt7161.h"

#include <gmock/gmock.h>

#include <bit>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

using Handle = std::uint32_t;
using Texts = std::vector<std::string>;

constexpr std::uint32_t kOutOfRange = 0xBFFC0D13, kUnknownHandle = 0xBFFC0D12, kInvalidData = 0xBFFC0D33,
                        kUnsupported = 0xBFFC0D34, kHardwareError = 0xBFFC0D40, kNoAnswer = 0xBFFC0D20;

/// A real number as it travels.
inline std::uint32_t wordOf(float value) { return std::bit_cast<std::uint32_t>(value); }

template <typename List>
std::int16_t countOf(const List& list) {
    return static_cast<std::int16_t>(std::size(list));
}

struct K7161 : testing::Test {
    static constexpr char kResource[] = "VXI0::1::INSTR";

    K7161() {
        environment.bench(rig::kBuiltInBench); // as a file of its own, so that the instruments are new
        rig::signalModel().reset();
        open();
    }
    ~K7161() override { close(); }

    void open() {
        EXPECT_STATUS(vmxt7161_init(kResource, 1, 1, &session), 0);
        module = rig::instrument<rig::K7161>(kResource);
        module->startLog();
    }
    void close() {
        EXPECT_STATUS(vmxt7161_close(session), 0);
        module.reset();
    }
    void reopenWith(const std::string& options) {
        close();
        environment.bench("VXI0::1::INSTR K7161 " + options);
        open();
    }

    /// The next command that begins with `start` gets this return code.
    void refuse(const std::string& start, std::int16_t code = -1) const {
        module->refuseWith(code);
        module->fail(rig::Fault::refuse, start);
    }
    /// What the module has got since the last call.
    Texts sent(const std::string& start = "dsp ") const { return test::takeLog(*module, start); }
    /// The same, each cut to its command and, where that switches the currents or names a block, its first parameter.
    Texts outline() const {
        Texts commands = sent();
        for (std::string& command : commands) {
            command = command.substr(4);
            const bool showsMore = command.starts_with("250") || command.starts_with("60");
            const std::size_t blank = command.find(' ');
            command = command.substr(0, showsMore && blank != command.npos ? command.find(' ', blank + 1) : blank);
        }
        return commands;
    }
    /// The texts of all recorded errors, oldest first.
    Texts errors() const {
        Texts texts;
        char text[256] = "";
        for (std::int32_t code = 0; vmxt7161_error_query(session, &code, text) == 0 && code != 0;)
            texts.push_back(text);
        return texts;
    }
    bool areCurrentsOn() const {
        std::uint16_t on = 2;
        EXPECT_STATUS(vmxt7161_currStat_Q(session, &on), 0);
        return on == 1;
    }

    test::Environment environment;
    std::uint32_t session = 0;
    std::shared_ptr<rig::K7161> module;
};
