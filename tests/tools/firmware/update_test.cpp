// The console program: its arguments, what it prints, and runs that are killed.
#include "fwloader.h"
#include "tests/support/program.h"
#include "tests/tools/firmware/fixture.h"

#include <csignal>
#include <fstream>
#include <sstream>

namespace {

using namespace test;
using testing::EndsWith;
using testing::HasSubstr;

class Update : public FirmwareCrate {
protected:
    /// Gives what follows the banner.
    static Outcome run(const std::vector<std::string>& arguments) {
        Outcome outcome = runProgram(UPDATE, arguments);
        EXPECT_THAT(outcome.output,
                    testing::StartsWith("K7300/K7301 Module Firmware Update Utility\n"
                                        "  product name    : K7300/K7301 Hard Disk Read/Write Test System Driver for "
                                        "Win32\n  product version : C.01.00.01\n"));
        outcome.output.erase(0, outcome.output.find("\n\n") + 2);
        return outcome;
    }

    static std::string contentOf(const std::string& file) {
        std::ostringstream content;
        content << std::ifstream(file).rdbuf();
        return content.str();
    }

    const std::string flashFile_ = environment_.directory() / "flash.bin";
};

TEST_F(Update, WrongArgumentsEndWithTheLengthOfTheirMessage) {
    const std::string longOption = "-" + std::string(300, 'x');
    const struct {
        std::vector<std::string> arguments;
        std::string message;
        int exitCode;
    } cases[] = {
        {{}, "There is no logical address", 28},
        {{"65536", "dir"}, "There is no logical address", 28},
        {{"5", "dir", "0x5"}, "There is no logical address", 28},
        {{"5", "/V"}, "There is no directory or user file definition.", 47},
        {{"5", "-F", "file"}, "Filename is specified, but Operation Type is no defined.", 57},
        {{"5", "dir", "-o"}, "no sub parameter", 17},
        {{"5", "-f"}, "no sub parameter", 17},
        {{"/vv", "/f", "file"}, "File is already defined", 24},
        {{"-f", "file", "dir"}, "File is already defined", 24},
        {{"-o", "boot"}, "Invalid Option: boot", 21},
        {{"-o", std::string(34, 'x')}, "Invalid Option: " + std::string(34, 'x'), 52}, // 51 is success
        {{"/x"}, "Invalid Option: /x", 19},
        {{longOption}, "Invalid Option: " + longOption, 255},
    };
    for (const auto& row : cases) {
        const Outcome outcome = run(row.arguments);
        EXPECT_EQ(outcome.output, row.message + '\n');
        EXPECT_EQ(outcome.exitCode, row.exitCode) << row.message;
    }
    for (const char* option : {"-help", "/?"}) {
        const Outcome outcome = run({"5", option});
        EXPECT_THAT(outcome.output, HasSubstr("-\n  usage:\n"));
        EXPECT_THAT(outcome.output, EndsWith("-----\n\n"));
        EXPECT_EQ(outcome.exitCode, 1);
    }
}

TEST_F(Update, AModuleWithoutFirmwareAndOneThatIsNotSupported) {
    describe("K7162");
    Outcome outcome = run({"dir", "65541"});
    EXPECT_EQ(outcome.output, "Target Resource:  VXI0::5::INSTR\n\n"
                              "---- Boot Program ----\nTarget Module:    K7162A\nNo DSPs\n\n"
                              "---- PLD Configration Data ----\nTarget Module:    K7162A\nNo PLDs\n\n"
                              "---- DSP Firmware ----\nTarget Module:    K7162A\nNo DSPs\n\n"
                              "Now module update operation is success completely.\n");
    EXPECT_EQ(outcome.exitCode, 51);

    describe("K7163 revision=B");
    outcome = run({"5", "dir"});
    EXPECT_THAT(outcome.output, EndsWith("---- Boot Program ----\nThis module is not supported\n  model code  : 28A\n"
                                         "  hardware rev: 1\nError occured: 80000000\n"));
    EXPECT_EQ(outcome.exitCode, 24);
}

TEST_F(Update, TellsEachStepAndWritesEvenWhatIsThere) {
    plugIn("K7167 revision=A flash=" + flashFile_);
    ASSERT_STATUS(uptool_update(kModule, directory().c_str()), 0);
    const std::string path = environment_.directory() / "dsp";
    const Outcome outcome = run({"5", path});
    // clang-format off
    EXPECT_EQ(outcome.output,
              "Target Resource:  VXI0::5::INSTR\n\n"
              "---- Boot Program ----\nTarget Module:    K7167A\n"
              "Filename:         " + path + "\\boot96k.mod\nNow Boot Program Updating.\n"
              "Instrument Revision   = B1.00\nProgram File Revision = B1.00\n....Complete!\n\n"
              "---- PLD Configration Data ----\nTarget Module:    K7167A\n"
              "Filename:         " + path + "\\k7167a01.pld\nNow PLD Configuration Updating.\n"
              "Instrument Revision   = A01\nProgram File Revision = A01\n.Complete!\n\n"
              "---- DSP Firmware ----\nTarget Module:    K7167A\n"
              "Filename:         " + path + "\\dsp7167a.mod\nNow Firmware Updating.\nComplete!\n"
              "P Memory Bottom =      103\nX Memory Bottom =       30\nY Memory Bottom =        0\nComplete!\n\n"
              "Now module update operation is success completely.\n");
    // clang-format on
    EXPECT_EQ(outcome.exitCode, 51);
}

TEST_F(Update, VerificationNamesTheFirstDifferenceAndWritesNothing) {
    plugIn("K7167 revision=A flash=" + flashFile_);
    ASSERT_STATUS(uptool_update(kModule, directory().c_str()), 0);
    EXPECT_EQ(run({"5", "-v", directory()}).exitCode, 51);
    const std::string before = contentOf(flashFile_);
    writeFiles(2);
    const std::pair<const char*, std::string> differences[] = {{"BOOT", "1:00000000,  00000001 <-> 00000002"},
                                                               {"PLD", "4:00000004,  00000006 <-> 00000005"},
                                                               {"FIRM", "0xFFF8000C,  0x80000001 <-> 0x80000002"}};
    for (const auto& [operation, difference] : differences)
        EXPECT_THAT(run({"5", "-v", "-o", operation, directory()}).output,
                    EndsWith("Verification Failed!\n  adrs: " + difference + "\nError occured: 80000000\n"));
    EXPECT_THAT(run({"5", "-v", "-o", "BOOT", "-f", directory()}).output,
                EndsWith("Now Boot Program Verifing.\n**** File not found\nError occured: 80000000\n"));
    EXPECT_TRUE(contentOf(flashFile_) == before);
}

TEST_F(Update, AFlashThatStoresWronglyIsFoundOut) {
    describe("K7164 fail=garbage:flash");
    const Outcome outcome = run({"5", directory()});
    EXPECT_THAT(outcome.output, EndsWith("....Complete!\n\nVerification Failed!\n"
                                         "  adrs: 0:00000000,  10233245 <-> 11223344\nError occured: 80000000\n"));
}

TEST_F(Update, TheDspRunsAgainAfterLogicDataAlone) {
    const std::string logFile = environment_.directory() / "log.txt";
    const std::pair<const char*, int> cases[] = {{"", 51}, {" fail=refuse:loader", 24}};
    for (const auto& [fault, exitCode] : cases) {
        describe("K7166 log=" + logFile + fault);
        EXPECT_EQ(run({"5", "-o", "PLD", directory()}).exitCode, exitCode);
        const std::string log = contentOf(logFile);
        EXPECT_THAT(log.substr(log.rfind("out A16 0x000004")), testing::StartsWith("out A16 0x000004 0xFFFC")) << fault;
    }
}

TEST_F(Update, AUserFileServesBothLogicChips) {
    describe("K7161");
    const std::string file = directory() + "k7161b02.pld";
    const std::string start = "Filename:         " + file + "\nNow PLD Configuration Updating.\n";
    EXPECT_THAT(run({"-o", "PLD", "-f", file, "5"}).output,
                EndsWith(start + "Instrument Revision   = \nProgram File Revision = A01\nComplete!\n\n" + start +
                         "Instrument Revision   = A01\nProgram File Revision = A01\nComplete!\n\n"
                         "Now module update operation is success completely.\n"));
}

TEST_F(Update, AFlashFileOfAnotherSizeIsLeftAlone) {
    const std::string file = write("notes.txt", "not a flash");
    describe("K7164 flash=" + file);
    EXPECT_THAT(run({"5", directory()}).output, EndsWith("Error occured: BFFF003A\n"));
    EXPECT_EQ(contentOf(file), "not a flash");
}

struct KillCase {
    const char* name;
    const char* model;
    std::vector<const char*> steps; // what the steps begin with at which the program is killed
};

void PrintTo(const KillCase& row, std::ostream* stream) { *stream << row.name; }

class UpdateKilled : public Update, public testing::WithParamInterface<KillCase> {
protected:
    /// Where five of the case's steps stand in the log, evenly spread.
    static std::vector<std::size_t> momentsIn(const std::string& log) {
        std::vector<std::size_t> all, five;
        for (const char* step : GetParam().steps)
            for (std::size_t at = log.find(step); at != log.npos; at = log.find(step, at + 1))
                all.push_back(at);
        for (std::size_t i = 0; i < 5; ++i)
            five.push_back(all.at(i * (all.size() - 1) / 4));
        return five;
    }
};

// The module writes down each step before it takes it, so a limit on the size of files kills the program right there.
TEST_P(UpdateKilled, AtAnyMomentIsRepairedByTheNextRun) {
    const std::string logFile = environment_.directory() / "log.txt";
    const std::string model = GetParam().model + (" flash=" + flashFile_);
    plugIn(model); // this process and the program now share the flash
    ASSERT_STATUS(uptool_update(kModule, directory().c_str()), 0);
    const std::string old = contentOf(flashFile_);
    writeFiles(2);
    describe(model + " log=" + logFile);
    ASSERT_EQ(run({"5", directory()}).exitCode, 51);
    const std::string wanted = contentOf(flashFile_);

    const std::string log = contentOf(logFile);
    for (std::size_t moment : momentsIn(log)) {
        SCOPED_TRACE(log.substr(moment, log.find('\n', moment) - moment));
        std::fstream(flashFile_) << old;
        ASSERT_EQ(runProgram(UPDATE, {"5", directory()}, moment).exitCode, -SIGXFSZ);
        EXPECT_STATUS(uptool_update(kModule, directory().c_str()), 0);
        EXPECT_TRUE(contentOf(flashFile_) == wanted);
    }
}

INSTANTIATE_TEST_SUITE_P(Update, UpdateKilled,
                         testing::Values(KillCase{"Cells96k", "K7167 revision=A", {"flash program"}},
                                         KillCase{"Loader96k", "K7167 revision=A", {"flash erase", "loader word"}},
                                         KillCase{"Cells21k", "K7166", {"flash program"}},
                                         KillCase{"Loader21k", "K7166", {"flash erase", "loader"}}));

} // namespace
