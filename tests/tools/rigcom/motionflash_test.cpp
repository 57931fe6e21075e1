// The program itself, in a process of its own. The controller outlives it behind a pseudo-terminal.
#include "rig/bus/pseudo_terminal.h"
#include "tests/tools/spinstand_bench.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <sys/wait.h>

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class Motionflash : public testing::Test, protected test::SpinstandBench {
protected:
    /// Gives the exit status. Bytes on a terminal need time of their own, so time runs less fast there.
    int run(const std::string& arguments, const std::string& timeScale = "0.01") {
        const std::string line = "cd '" + path("") + "' && K7300_TIME_SCALE=" + timeScale + " '" MOTIONFLASH "' ";
        const int result = std::system((line + arguments + " >output").c_str());
        output = read("output");
        return WEXITSTATUS(result);
    }

    std::string output;
};

TEST_F(Motionflash, DownloadsVerifiesAndFindsAChangedLine) {
    machine = std::make_shared<rig::MotionController>(
        platform::visa::BenchEntry{.resource = "ASRL2::INSTR", .model = "K7840", .options = {}});
    const rig::PseudoTerminal terminal(machine);
    bench("ASRL2::INSTR tty=" + terminal.name());
    const std::string head = "CLOSE\r\nDELETE GATHER\r\nOPEN PLC 14 CLEAR\r\n";
    write("plc/homing.pmc", head + "P900=0\r\nCLOSE\r\n");

    EXPECT_EQ(run(R"(-f COM2 PLC 14 'plc\homing.pmc')", "0.1"), 0);
    EXPECT_THAT(output, EndsWith("\n\n Now Updating plc\\homing.pmc\n Spinstand Firmware Update Completed\n"));
    EXPECT_EQ(machine->execute("LIST PLC14"), "P900=0\r");
    EXPECT_EQ(run("-vf COM2 PLC 14 plc/homing.pmc", "0.1"), 0);
    EXPECT_THAT(output, EndsWith(" Now Verify plc/homing.pmc\n Spinstand Firmware Verifiable Completed\n"));

    write("plc/homing.pmc", head + "P900=1\r\nCLOSE\r\n");
    EXPECT_EQ(run("-vf COM2 PLC 14 plc/homing.pmc", "0.1"), 1);
    EXPECT_THAT(output, EndsWith(" Error Occured.\n    err num: BFFC0DF9\n    err msg: Verify error\n\n"));
    EXPECT_EQ(machine->value("I5"), 2);
}

TEST_F(Motionflash, TakesAllProgramsFromADirectory) {
    bench("ASRL1::INSTR K7840 log=" + path("traffic"));
    for (std::string name : {"motion", "homing", "errorchk", "statck", "msghdl", "lcd", "norout", "rpm", "spindle",
                             "lockdown", "shroud", "revision"})
        write("plc/k7840k/" + name + ".pmc", "P1=1\n");
    EXPECT_EQ(run("COM1 plc"), 0);
    EXPECT_THAT(output, EndsWith(" Now Updating Spinstand Firmware\n Spinstand Firmware Update Completed\n"));
    EXPECT_THAT(read("traffic"), HasSubstr("OPEN PLC 25 CLEAR CLOSE"));
    EXPECT_EQ(run("-v COM1 plc"), 1);
    EXPECT_THAT(output, HasSubstr(" Now Verify Spinstand Firmware\n Error Occured.\n    err num: BFFC0DF9"));
    EXPECT_EQ(run("COM2 plc"), 1);
    EXPECT_THAT(output,
                EndsWith("\n\n Error Occured.\n    err num: BFFC0DF0\n    err msg: Can't open serial port\n\n"));

    bench("ASRL1::INSTR K7840 fail=refuse:SAVE");
    EXPECT_EQ(run("COM1 plc"), 1);
    EXPECT_THAT(output, HasSubstr("err num: BFFC0D72"));
}

TEST_F(Motionflash, AWrongCommandLineGetsTheUsage) {
    for (const char* arguments : {"", "-v COM1", "COM1 a b", "-f COM1 plc 1 a", "-f COM1 PLC 65550 a", "com1 a"}) {
        EXPECT_EQ(run(arguments), 2) << arguments;
        EXPECT_THAT(output, StartsWith("Spinstand Firmware Update Utility\n  product name    : K7300/K7301"));
        EXPECT_THAT(output, EndsWith("motionflash -f COM1 PROG 1 ..\\plc\\motion.pmc\n"));
    }
    EXPECT_THAT(output, HasSubstr(" Error: Invalid Parameter(s)\n\n Usages: motionflash [-vf]"));
}

} // namespace
