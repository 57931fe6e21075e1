// A session on a new dual counter, and the module behind it.
#pragma once

#include "rig/modules/k7154.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tests/support/instrument_log.h"
#include "vmxt7154.h"

#include <cstdint>
#include <string>

struct K7154 : testing::Test {
    static constexpr char kResource[] = "VXI0::6::INSTR";

    K7154() {
        environment.bench("VXI0::6::INSTR K7154\nVXI0::5::INSTR K7167\n");
        EXPECT_STATUS(vmxt7154_init(kResource, 1, 1, &session), 0);
    }
    ~K7154() override { EXPECT_STATUS(vmxt7154_close(session), 0); }

    static rig::K7154& module() { return *rig::instrument<rig::K7154>(kResource); }
    /// A register in A24 space.
    std::uint16_t peek(std::uint16_t offset) const {
        std::uint16_t value = 0;
        EXPECT_STATUS(vmxt7154_peek(session, 2, offset, &value), 0);
        return value;
    }
    std::string lastError() const { return test::nextError(vmxt7154_error_query, session).text; }

    test::Environment environment;
    std::uint32_t session = 0;
};
