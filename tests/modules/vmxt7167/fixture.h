// A session on a new read channel module, and the module behind it.
#pragma once

#include "rig/modules/k7167.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tests/support/instrument_log.h"
#include "vmxt7167.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct K7167 : testing::Test {
    static constexpr char kResource[] = "VXI0::5::INSTR";

    K7167() {
        environment.bench("VXI0::5::INSTR K7167\n");
        open(1);
    }
    ~K7167() override { vmxt7167_close(session); }

    void open(std::uint16_t reset) {
        vmxt7167_close(session);
        ASSERT_STATUS(vmxt7167_init(kResource, 1, reset, &session), 0);
        module = rig::instrument<rig::K7167>(kResource);
        ASSERT_TRUE(module);
    }

    /// The text of the oldest recorded error, and its status.
    std::string error(std::uint32_t* status = nullptr) const {
        const test::RecordedError error = test::nextError(vmxt7167_error_query, session);
        if (status) *status = error.status;
        return error.text;
    }

    test::Environment environment;
    std::uint32_t session = 0;
    std::shared_ptr<rig::K7167> module;
};
