// A session of the spinstand driver on a simulated spinstand with a 95 mm disk, and a cassette that a definition file
// describes.
#pragma once

#include "tests/spinstand/controller/spinstand_fixture.h"

#include "tkr7840.h"

#include <string>

namespace test {

using platform::status;

constexpr char kCassette[] = "Sample-1";

class DriverTest : public SpinstandTest {
protected:
    ~DriverTest() override { tkr7840_close(session); }

    /// The spindle centre of face 1 stands at 400000, 0 and the home position at 100000, 0.
    void spinstand(const std::string& type = "k") {
        bench(type, type == "k" ? "M954=25,M126=400000,M326=0,M127=400000,M327=0,M115=100000,M315=0" : "");
        environment_.write("home/config/cassette/sample.xml", R"(<?xml version="1.0"?>
<Cassettes>
  <Cassette BaseType="K7840_Conventional" RefPoint="HGA_END">
    <CassetteNames><CassetteName>Sample-1</CassetteName></CassetteNames>
    <PosOffset><PosXY X="0.01" Y="-0.005"/></PosOffset>
    <PosInnerForm><PosXY X="0.005" Y="-0.005"/><PosXY X="0.005" Y="-0.035"/></PosInnerForm>
  </Cassette>
</Cassettes>
)");
    }

    /// With the head lifted, so that the stage may go anywhere.
    void openDriver() {
        spinstand();
        ASSERT_EQ(tkr7840_init(kLine, 1, 1, &session), 0);
        ASSERT_EQ(tkr7840_headLoad(session, 0), 0);
    }

    void selectCassette() {
        ASSERT_EQ(tkr7840_hgaCassette(session, kCassette), 0);
        ASSERT_EQ(tkr7840_hgaDimension(session, 0.005, 0.001, 0.002, 0, 0.005), 0);
    }

    /// The oldest unread error: status and message.
    std::pair<std::int32_t, std::string> error() const {
        std::int32_t code = -1;
        char message[256] = "";
        EXPECT_EQ(tkr7840_error_query(session, &code, message), 0);
        return {code, message};
    }

    /// What a query with one output gives.
    template <typename Value>
    static Value read(std::uint32_t session, std::int32_t (*query)(std::uint32_t, Value*)) {
        Value value{};
        EXPECT_EQ(query(session, &value), 0);
        return value;
    }
    template <typename Value>
    Value read(std::int32_t (*query)(std::uint32_t, Value*)) const {
        return read(session, query);
    }

    std::uint32_t session = 0;
};

} // namespace test
