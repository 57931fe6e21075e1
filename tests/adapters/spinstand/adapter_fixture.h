// The spinstand as the test system reaches it: through the dispatcher and the adapter.
#pragma once

#include "tests/spinstand/driver/driver_fixture.h"

#include "tkr7300ss.h"

namespace test {

class AdapterTest : public DriverTest {
protected:
    ~AdapterTest() override { tkr7300ss_close(adapter); }

    void openAdapter() {
        spinstand();
        ASSERT_EQ(tkr7300ss_init(kLine, 1, 1, &adapter), 0);
        machine->startLog();
    }

    template <typename Value>
    Value answer(std::int32_t (*query)(std::uint32_t, Value*)) const {
        return read(adapter, query);
    }

    std::uint32_t adapter = 0;
};

} // namespace test
