#include "tests/platform/visa/visa_fixture.h"

#include <cstdlib>

namespace {

std::string manyResources() {
    std::string text;
    for (int board = 0; board < 5; ++board)
        for (int address = 0; address < 250; ++address)
            text += "VXI" + std::to_string(board) + "::" + std::to_string(address) + " K7162\n";
    return text;
}

TEST_F(Visa, AFaultyBenchIsReportedWithFileAndLine) {
    const std::pair<std::string, std::string> cases[] = {
        // the bench, the error behind the file's name
        {"VXI0::1::INSTR K7161\nVXI0::2::INS", ":2: no name of a resource: VXI0::2::INS"},
        {"\n\nVXI0::1::INSTR # K7161", ":3: no model for VXI0::1::INSTR"},
        {"VXI0::1::INSTR K9999", ":1: no such model: K9999"},
        {"VXI0::1::INSTR K7161 colour=red", ":1: K7161 has no option colour"},
        {"VXI0::1::INSTR K7161 revision=2", ":1: a revision is a letter from A to P, not 2"},
        {"VXI0::1::INSTR K7161 slot=1 slot=2", ":1: an option twice: slot=2"},
        {"VXI0::1::INSTR K7161\nvxi::1 K7161", ":2: a resource twice: VXI0::1::INSTR"},
        {"GPIB0::1::INSTR K7161", ":1: K7161 is a VXI module"},
        {"VXI0::1::INSTR tty=/dev/null", ":1: only a serial resource without a model can be a real line"},
        {"ASRL1::INSTR tty=/dev/ttyS0 baud=12", ":1: no speed of a serial line: 12"},
        {"VXI0::1::INSTR K7161\n\x7F\x02\x01", ":2: not a text"},
        {std::string(5000, 'V'), ":1: a word too long"},
        {manyResources(), ":1001: too many resources"},
        {std::string(3 << 20, '\n'), ": too large for a bench file"},
    };
    for (const auto& [text, error] : cases) {
        environment.bench(text);
        EXPECT_EQ(viOpenDefaultRM(&manager), VI_ERROR_INV_SETUP) << error;
        EXPECT_EQ(manager, 0u);
        EXPECT_EQ(describe(VI_ERROR_INV_SETUP), (environment.directory() / "bench.txt").string() + error);
    }
}

TEST_F(Visa, ABenchThatIsNoFileIsReported) {
    setenv("K7300_BENCH", environment.directory().c_str(), 1);
    EXPECT_EQ(viOpenDefaultRM(&manager), VI_ERROR_INV_SETUP);
    EXPECT_EQ(describe(VI_ERROR_INV_SETUP), environment.directory().string() + ": cannot be read");
}

TEST_F(Visa, InstrumentsKeepTheirStateUntilTheBenchChanges) {
    constexpr ViBusAddress offset = 0x20;
    auto exchange = [&](ViUInt16 value) {
        ViUInt16 before = 0;
        ViSession session = open("VXI0::1::INSTR");
        EXPECT_EQ(viIn16(session, VI_A16_SPACE, offset, &before), VI_SUCCESS);
        EXPECT_EQ(viOut16(session, VI_A16_SPACE, offset, value), VI_SUCCESS);
        return before;
    };
    openBench("VXI0::1::INSTR K7162");
    EXPECT_EQ(exchange(0x1234), 0);
    // While a manager is open the bench stays what it is.
    environment.bench("VXI0::2::INSTR K7162");
    ViSession second = VI_NULL;
    EXPECT_EQ(viOpenDefaultRM(&second), VI_SUCCESS);
    EXPECT_EQ(exchange(0x2345), 0x1234);
    viClose(second);
    viClose(manager);

    openBench("VXI0::1::INSTR K7162");
    EXPECT_EQ(exchange(0x3456), 0x2345);
    viClose(manager);
    openBench("VXI0::1::INSTR K7162 # another one");
    EXPECT_EQ(exchange(0), 0);
}

} // namespace
