#include "tests/platform/visa/visa_fixture.h"

#include "platform/clock.h"
#include "rig/bus/pseudo_terminal.h"

#include <array>

using namespace std::chrono_literals;

namespace {

/// Answers "?" with all 256 byte values, "!" with a line, and "~" in an hour; keeps quiet otherwise.
class Talker : public rig::SerialInstrument {
public:
    Talker() : SerialInstrument(rig::BenchEntry{}) {}

private:
    void receive(std::string_view bytes) override {
        for (char c : bytes) {
            if (c == '!') send("ready\r\nmore");
            if (c == '~') send("late", 1h);
            for (int value = 0; c == '?' && value < 256; ++value)
                send(std::string(1, static_cast<char>(value)));
        }
    }
};

class SerialLine : public Visa {
protected:
    SerialLine() {
        openBench("ASRL3::INSTR tty=" + terminal.name() + " baud=38400");
        session = open("ASRL3::INSTR");
        EXPECT_EQ(viSetAttribute(session, VI_ATTR_TMO_VALUE, 200'000), VI_SUCCESS); // bytes need time of their own
        EXPECT_EQ(viSetBuf(session, VI_READ_BUF, 20480), VI_SUCCESS);
    }

    void write(std::string_view text) {
        ViUInt32 written = 0;
        EXPECT_EQ(viWrite(session, reinterpret_cast<const ViUInt8*>(text.data()), static_cast<ViUInt32>(text.size()),
                          &written),
                  VI_SUCCESS);
        EXPECT_EQ(written, text.size());
    }

    rig::PseudoTerminal terminal{std::make_shared<Talker>()};
    ViSession session = VI_NULL;
};

TEST_F(SerialLine, BytesComeAsTheyWereSentOneByOne) {
    write("?");
    for (int expected = 0; expected < 256; ++expected) {
        ViUInt8 byte = 0;
        ViStatus status = viRead(session, &byte, 1, nullptr);
        ASSERT_TRUE(status == VI_SUCCESS || status == VI_SUCCESS_MAX_CNT) << expected;
        ASSERT_EQ(byte, expected);
    }
}

TEST_F(SerialLine, TheLineKeepsFlowControlCharactersToItself) {
    ASSERT_EQ(viSetAttribute(session, VI_ATTR_ASRL_FLOW_CNTRL, VI_ASRL_FLOW_XON_XOFF), VI_SUCCESS);
    ASSERT_EQ(viSetAttribute(session, VI_ATTR_ASRL_PARITY, VI_ASRL_PAR_NONE), VI_SUCCESS);
    write("?");
    for (int expected = 0; expected < 0x30; ++expected) {
        if (expected == 0x11 || expected == 0x13) continue;
        ViUInt8 byte = 0;
        ASSERT_GE(viRead(session, &byte, 1, nullptr), VI_SUCCESS);
        ASSERT_EQ(byte, expected);
    }
}

TEST_F(SerialLine, ALongReadEndsWithTheLineAndThenAtItsTimeOut) {
    write("!");
    ViUInt8 text[100];
    ViUInt32 count = 0;
    EXPECT_EQ(viRead(session, text, sizeof text, &count), VI_SUCCESS);
    EXPECT_EQ(std::string(text, text + count), "ready\r\n");

    ASSERT_EQ(viSetAttribute(session, VI_ATTR_TMO_VALUE, 5000), VI_SUCCESS);
    auto start = platform::Clock::now();
    EXPECT_EQ(viRead(session, text, sizeof text, &count), VI_ERROR_TMO);
    auto waited = platform::Clock::now() - start;
    EXPECT_EQ(std::string(text, text + count), "more");
    EXPECT_GE(waited, 4990ms);
    EXPECT_LT(waited, 60s);
}

TEST(PseudoTerminal, NobodyWaitsForAnAnswerOnItsWay) {
    const auto start = platform::Clock::now();
    {
        auto talker = std::make_shared<Talker>();
        rig::PseudoTerminal terminal(talker);
        std::size_t written = 0;
        talker->write(std::array<std::uint8_t, 1>{'~'}, start, written);
    }
    EXPECT_LT(platform::Clock::now() - start, 1h);
}

TEST_F(SerialLine, ClearDropsWhatHasCome) {
    write("!");
    ViUInt8 byte = 0;
    EXPECT_EQ(viRead(session, &byte, 1, nullptr), VI_SUCCESS_MAX_CNT);
    EXPECT_EQ(viClear(session), VI_SUCCESS);
    ASSERT_EQ(viSetAttribute(session, VI_ATTR_TMO_VALUE, 0), VI_SUCCESS);
    EXPECT_EQ(viRead(session, &byte, 1, nullptr), VI_ERROR_TMO);
}

} // namespace
