// A session on a new data generator of revision D, and the module behind it. One of revision C stands beside it.
#pragma once

#include "rig/modules/k7163.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tests/support/instrument_log.h"
#include "vmxt7163.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct K7163 : testing::Test {
    static constexpr char kResource[] = "VXI0::3::INSTR", kRevisionC[] = "VXI0::8::INSTR";

    K7163() {
        environment.bench("VXI0::3::INSTR K7163\nVXI0::8::INSTR K7163 revision=C\nVXI0::5::INSTR K7167\n");
        EXPECT_STATUS(vmxt7163_init(kResource, 1, 1, &session), 0);
        module = rig::instrument<rig::K7163>(kResource);
        module->startLog();
    }
    ~K7163() override { EXPECT_STATUS(vmxt7163_close(session), 0); }

    /// The next command that begins with `start` gets this return code.
    void refuse(std::int16_t code, const std::string& start = "dsp") const {
        module->refuseWith(code);
        module->fail(rig::Fault::refuse, start);
    }
    /// What the module has got since the last call.
    std::vector<std::string> sent() const { return test::takeLog(*module, "dsp "); }
    /// The text of the latest recorded error.
    std::string error() const { return test::nextError(vmxt7163_error_query, session).text; }

    test::Environment environment;
    std::uint32_t session = 0;
    std::shared_ptr<rig::K7163> module;
};
