// The instruments of the rig as a program meets them, steered as tests steer them.
#include "rig/bus/vxi_module.h"
#include "rig/instrument.h"
#include "tests/platform/visa/visa_fixture.h"

#include <gmock/gmock.h>

#include <fstream>

using rig::Fault;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::MatchesRegex;

namespace {

class Instruments : public Visa {
protected:
    std::string identify(ViSession session) {
        char answer[4096];
        ViStatus status = viQueryf(session, "*IDN?\n", "%t", answer);
        return status == VI_SUCCESS ? answer : describe(status);
    }

    /// The controller's answer to an empty line.
    std::string greet(ViSession session) {
        ViUInt8 byte = '\r';
        viWrite(session, &byte, 1, nullptr);
        ViStatus status = viRead(session, &byte, 1, nullptr);
        return status >= VI_SUCCESS ? std::string(1, static_cast<char>(byte)) : describe(status);
    }
};

TEST_F(Instruments, FailOnDemandAndRecover) {
    openManager();
    const std::string timeOut = describe(VI_ERROR_TMO);
    ViSession scope = open("GPIB0::7::INSTR");
    const std::string whole = identify(scope);
    auto instrument = rig::instrument("GPIB0::7::INSTR");
    ASSERT_NE(instrument, nullptr);
    instrument->fail(Fault::timeOut, "*IDN?");
    instrument->fail(Fault::cut, "*IDN?");
    instrument->fail(Fault::garbage, "*IDN?");
    instrument->fail(Fault::timeOut, "*RST", rig::Instrument::kAlways);
    EXPECT_EQ(identify(scope), timeOut);
    EXPECT_EQ(identify(scope), whole.substr(0, (whole.size() - 1) / 2) + '\n');
    EXPECT_THAT(identify(scope), MatchesRegex("\xA5+\n"));
    EXPECT_EQ(identify(scope), whole);

    ViSession controller = open("ASRL1::INSTR");
    rig::instrument("asrl1")->fail(Fault::refuse);
    EXPECT_EQ(greet(controller), "\x07");
    EXPECT_EQ(greet(controller), "\x06");

    ViSession module = open("VXI0::2::INSTR");
    ViUInt16 value = 0;
    auto filters = rig::instrument<rig::VxiModule>("VXI0::2::INSTR");
    filters->fail(Fault::refuse, "in A16 0x000020");
    filters->fail(Fault::garbage, "in A16 0x000020");
    EXPECT_EQ(viOut16(module, VI_A16_SPACE, 0x20, 7), VI_SUCCESS);
    EXPECT_EQ(viIn16(module, VI_A16_SPACE, 0x20, &value), VI_ERROR_BERR);
    EXPECT_EQ(viIn16(module, VI_A16_SPACE, 0x20, &value), VI_SUCCESS);
    EXPECT_EQ(value, 0xA5A5);
    EXPECT_EQ(viIn16(module, VI_A16_SPACE, 0x20, &value), VI_SUCCESS);
    EXPECT_EQ(value, 7);
}

TEST_F(Instruments, LogTheirTraffic) {
    openManager();
    ViSession module = open("VXI0::2::INSTR");
    auto filters = rig::instrument("VXI0::2::INSTR");
    ViUInt16 value = 0;
    viIn16(module, VI_A16_SPACE, 0, &value);
    filters->startLog();
    viOut16(module, VI_A16_SPACE, 0x1C, 0xFF80);
    viIn16(module, VI_A16_SPACE, 0x1C, &value);
    EXPECT_THAT(filters->log(), ElementsAre("out A16 0x00001C 0xFF80", "in A16 0x00001C"));
    EXPECT_THAT(filters->log("out"), ElementsAre("out A16 0x00001C 0xFF80"));
    filters->startLog();
    EXPECT_THAT(filters->log(), IsEmpty());
}

TEST_F(Instruments, TakeLogAndFaultsFromTheBench) {
    auto file = environment.directory() / "traffic.txt";
    openBench("GPIB0::7::INSTR 611 fail=timeout:*IDN log=" + file.string());
    ViSession scope = open("GPIB0::7::INSTR");
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(identify(scope), describe(VI_ERROR_TMO));
    std::ifstream log(file);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(log), {}), "*IDN?\n*IDN?\n");
    EXPECT_EQ(rig::instrument("GPIB0::8::INSTR"), nullptr);
}

TEST_F(Instruments, IdentificationRegistersCannotBeOverwritten) {
    openManager();
    ViSession module = open("VXI0::3::INSTR");
    for (ViBusAddress offset : {0, 2, 14}) {
        ViUInt16 before = 0;
        ViUInt16 after = 0;
        EXPECT_EQ(viIn16(module, VI_A16_SPACE, offset, &before), VI_SUCCESS);
        EXPECT_EQ(viOut16(module, VI_A16_SPACE, offset, static_cast<ViUInt16>(~before)), VI_SUCCESS);
        EXPECT_EQ(viIn16(module, VI_A16_SPACE, offset, &after), VI_SUCCESS);
        EXPECT_EQ(before, after) << offset;
    }
}

} // namespace
