#include "tests/tools/rigcom/fixture.h"

#include <algorithm>
#include <filesystem>
#include <regex>

namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using rig::Fault;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

const std::string kPlcsOn = "I3=2|I5=2|I9=0|SAVE|$$$";
const std::string kHead = "CLOSE\nDELETE GATHER\n;\nOPEN PLC 14 CLEAR\n";

class RigcomTransfers : public test::RigcomTest {
protected:
    void SetUp() override { open(); }

    std::int32_t download(const std::string& text, std::int16_t number = 14, std::int16_t isMotion = 0) {
        return rigcomDownloadProgramEx(session, number, write("program.pmc", text).c_str(), isMotion);
    }
    std::int32_t verify(const std::string& text, std::int16_t number = 14, std::int16_t isMotion = 0) {
        return rigcomVerifyProgramEx(session, number, write("program.pmc", text).c_str(), isMotion);
    }
    void store(const std::string& program, const std::vector<std::string>& lines) {
        machine->execute("OPEN " + program + " CLEAR");
        for (const std::string& line : lines)
            machine->execute(line);
        machine->execute("CLOSE");
    }
    std::string withoutTime(const std::string& text) {
        return std::regex_replace(text, std::regex(R"(\w{3} \w{3} [ \d]\d \d\d:\d\d:\d\d \d{4})"), "TIME");
    }
    auto filesIn(const std::string& folder) { return std::distance(fs::directory_iterator(path(folder)), {}); }
};

TEST_F(RigcomTransfers, ABackupListsEveryVariable) {
    machine->execute("Q1023=-0.25 M1023=7.9 M4->Y:$FFC2,4");
    ASSERT_EQ(rigcomBackupData(session, path("all.dat").c_str()), 0);
    EXPECT_THAT(takeTraffic(), testing::AllOf(StartsWith("I5=0|I3|I5|I9|I0|I1|"), EndsWith("M1023|" + kPlcsOn)));

    const std::string text = read("all.dat");
    const std::string ruler = ";-------------------------------------------------\n";
    EXPECT_THAT(withoutTime(text.substr(0, 400)),
                StartsWith(";Pmac Backup Data: TIME\n\n; IO Mode / PLC Status Variables\n; I3=2\n; I5=0\n; I9=0\n\n" +
                           ruler + "; I Variables" + std::string(37, ' ') + '\n' + ruler + "I0=0.000000\n"));
    EXPECT_THAT(text, HasSubstr("Q1023=-0.250000\n\n" + ruler + "; M Variables Definition "));
    EXPECT_THAT(text, HasSubstr("\nM3->*\nM4->Y:$FFC2,4\n"));
    EXPECT_THAT(text, EndsWith("\nM1023=7\n"));
    EXPECT_EQ(std::ranges::count(text, '\n'), 6 + 5 * (4 + 1024));
}

TEST_F(RigcomTransfers, ARestoreGivesAClearedControllerItsDataBack) {
    for (int number = 31; number < 1024; ++number) { // a reset itself changes some below
        const std::string n = std::to_string(number);
        machine->execute('M' + n + "->X:$" + n);
        for (char letter : {'I', 'P', 'Q'})
            if (letter + n != "P900") machine->set(letter + n, number + 0.25); // that one would start homing
    }
    const std::string mValues = "M115 M524 M954 M955 M960 M984 M196";
    const std::string before = machine->execute(mValues);
    ASSERT_EQ(rigcomBackupData(session, path("before.dat").c_str()), 0);

    ASSERT_EQ(rigcomPmacAllReset(session), 0);
    EXPECT_STATUS(rigcomVerifyData(session, path("before.dat").c_str()), 0xBFFC0DF9);
    machine->fail(Fault::refuse, "I0="); // read-only
    ASSERT_EQ(rigcomRestoreData(session, path("before.dat").c_str()), 0);
    EXPECT_EQ(rigcomVerifyData(session, path("before.dat").c_str()), 0);
    EXPECT_EQ(machine->execute(mValues), before);
    EXPECT_EQ(machine->value("I5"), 2);

    ASSERT_EQ(rigcomBackupData(session, path("after.dat").c_str()), 0);
    const auto allButMValues = [this](const std::string& file) {
        const std::string text = read(file);
        return text.substr(text.find('\n'), text.find("\nM0=") - text.find('\n'));
    };
    EXPECT_TRUE(allButMValues("after.dat") == allButMValues("before.dat"));
}

TEST_F(RigcomTransfers, ARestoreChoosesItsLines) {
    const std::string file =
        write("some.dat", "; P9=9\n  P1=1\r\nI5=0\n I3=0\nI9=3\nI50=1\n M4->*\nM4=1\nM954=20\n\n#1K");
    ASSERT_EQ(rigcomRestoreData(session, file.c_str()), 0);
    EXPECT_THAT(takeTraffic(), StartsWith("I5=0|P1=1\n|I50=1\n| M4->*\n|M954=20\n|\n|#1K|I3=2|I5=2|I9=0|&1|"));
    open("type=h");
    ASSERT_EQ(rigcomRestoreData(session, file.c_str()), 0);
    EXPECT_THAT(takeTraffic(), StartsWith("I5=0|P1=1\n|I50=1\n| M4->*\n|\n|#1K|I3=2|I5=3|I9=0|&1|"));

    EXPECT_STATUS(rigcomRestoreData(session, write("other.dat", "P855=18\n").c_str()), 0xBFFC0DFC);
    EXPECT_THAT(takeTraffic(), EndsWith("SAVE|P855"));
}

TEST_F(RigcomTransfers, WhatARestoreBroughtIsNotOverwrittenByWhatWasReadBefore) {
    const std::string file = write("some.dat", "I179=120\nI329=-75\nI569=321\n");
    ASSERT_EQ(rigcomRestoreData(session, file.c_str()), 0);
    ASSERT_EQ(rigcomSpindleStatus(session, 0, 5400, 1), 0);
    ASSERT_EQ(rigcomSpindleStatus(session, 0, 0, 0), 0);
    ASSERT_EQ(rigcomSaveDACBias(session), 0);
    EXPECT_EQ(machine->execute("I179 I329 I569"), "120\r-75\r321\r");

    EXPECT_STATUS(rigcomRestoreData(session, write("other.dat", "I179=7\nI329=8\nM955=13\n").c_str()), 0xBFFC0DFC);
    machine->fail(Fault::timeOut, "I379");
    EXPECT_STATUS(rigcomSaveDACBias(session), 0xBFFC0D30);
    ASSERT_EQ(rigcomSaveDACBias(session), 0);
    EXPECT_EQ(machine->execute("I179 I329"), "7\r8\r");
}

TEST_F(RigcomTransfers, ARefusedLineIsNoSuccess) {
    const std::string data = write("some.dat", "I179=120\nM127=1\nM327=2\nM4->Y:$FFC2,4\n");
    for (const char* line : {"I5=0", "#3->", "M960=", "I5=2", "SAVE"}) {
        open();
        machine->fail(Fault::refuse, line);
        EXPECT_STATUS(rigcomRestoreData(session, data.c_str()), 0xBFFC0D72) << line;
        machine->execute("$$$");
        EXPECT_EQ(machine->execute("I179 M127"), "0\r380000\r") << "nothing is saved without " << line;
    }
    for (const char* line : {"I5=0", "I5=2", "SAVE"}) {
        open();
        machine->fail(Fault::refuse, line);
        EXPECT_STATUS(download(kHead + "P1=1\nCLOSE\n"), 0xBFFC0D72) << line;
        EXPECT_EQ(download(kHead + "P1=1\nCLOSE\n"), 0);
        EXPECT_EQ(machine->execute("LIST PLC14 I5"), "P1=1\r2\r");
    }
}

TEST_F(RigcomTransfers, ARestoreGoesOnBehindAReadOnlyVariableAndTellsAtItsEnd) {
    const std::string data = write("some.dat", "I179=120\nM4->Y:$FFC2,4\nM127=1\nM327=2\n");
    const struct {
        std::string readOnly;
        std::uint32_t status;
        const char* saved;
    } cases[] = {{"nothing", 0, "120\r1\r2\r2\rY:$FFC2,4\r"},
                 {"I179=", 0xBFFC0D72, "0\r1\r2\r2\rY:$FFC2,4\r"},
                 {"M4->Y", 0xBFFC0D72, "120\r1\r2\r2\r*\r"},
                 {"M127=", 0xBFFC0D72, "120\r380000\r2\r2\rY:$FFC2,4\r"}};
    for (const auto& [readOnly, status, saved] : cases) {
        open("fail=refuse:" + readOnly);
        machine->fail(Fault::refuse, "M327="); // once, as a line that was damaged on its way
        EXPECT_STATUS(rigcomRestoreData(session, data.c_str()), status) << readOnly;
        EXPECT_THAT(takeTraffic(), EndsWith(kPlcsOn));
        machine->execute("$$$");
        EXPECT_EQ(machine->execute("I179 M127 M327 I5 M4->"), saved);
    }
}

TEST_F(RigcomTransfers, VerifyingDataComparesIVariablesAndDefinitions) {
    machine->execute("I130=0.1234567 M4->Y:$FFC2,4");
    const std::pair<const char*, std::uint32_t> cases[] = {
        {"I130=0.123457\nI128=160\nM4 -> y:$ffc2,4\r\n", 0},
        {"I3=0\nI5=1\nI9=1\nP104=1\nQ1=1\nM954=1\n", 0},
        {"I130=0.123456\n", 0xBFFC0DF9},
        {"I0=x\n", 0xBFFC0DF9},
        {"M4->Y:$FFC2,5\n", 0xBFFC0DF9},
    };
    for (const auto& [text, status] : cases) {
        EXPECT_STATUS(rigcomVerifyData(session, write("some.dat", text).c_str()), status) << text;
        EXPECT_THAT(takeTraffic(), EndsWith(kPlcsOn));
    }
}

TEST_F(RigcomTransfers, ABadFileLeavesTheControllerAlone) {
    const std::string nowhere = path("no/such.file");
    for (const char* file : {nowhere.c_str(), "", directory().c_str(), "/dev/null"}) {
        for (auto transfer : {rigcomBackupData, rigcomRestoreData, rigcomVerifyData})
            EXPECT_STATUS(transfer(session, file), 0xBFFC0DF6) << file;
        for (auto transfer : {rigcomUploadProgramEx, rigcomDownloadProgramEx, rigcomVerifyProgramEx})
            EXPECT_STATUS(transfer(session, 14, file, 0), 0xBFFC0DF6) << file;
    }
    EXPECT_STATUS(download("; OPEN PLC 14\nopen plc 15 clear\nCLOSE\n"), 0xBFFC0DF7);
    EXPECT_STATUS(download("OPEN PLC 65550 CLEAR\nCLOSE\n"), 0xBFFC0DF7);
    EXPECT_STATUS(download("  OPEN PLC 15 CLEAR\nCLOSE\n"), 0xBFFC0DF7);
    EXPECT_STATUS(download("OPEN PROG 2 CLEAR\nCLOSE\n", 2, 0), 0xBFFC0DF7);
    EXPECT_STATUS(download("open plc 2 clear\nCLOSE\n", 2, 1), 0xBFFC0DF7);
    EXPECT_STATUS(verify("OPEN PLC 15 CLEAR\nCLOSE\n"), 0xBFFC0DF7);
    EXPECT_STATUS(download(kHead + std::string(251, 'X') + "\nCLOSE\n"), 0xBFFC0DF8);
    EXPECT_STATUS(rigcomRestoreData(session, write("wide.dat", "P1=" + std::string(300, '1')).c_str()), 0xBFFC0DF8);
    for (const std::string& cutOff : {""s, "; all gone\n \r\n"s, "CLOSE\nDELETE GA"s, kHead, kHead + "P2=2\n"})
        EXPECT_STATUS(download(cutOff), 0xBFFC0DF8) << cutOff;
    for (const std::string& noBackup : {""s, ";Pmac Backup Data:\n\n"s, "It is a letter.\n"s, kHead + "P1=1\nCLOSE\n"})
        for (auto transfer : {rigcomRestoreData, rigcomVerifyData})
            EXPECT_STATUS(transfer(session, write("no.dat", noBackup).c_str()), 0xBFFC0DF8) << noBackup;
    EXPECT_EQ(takeTraffic(), "");
    EXPECT_EQ(download(kHead + std::string(250, 'X') + "\r\n;" + std::string(300, '-') + "\nCLOSE\n"), 0);
}

TEST_F(RigcomTransfers, AFileThatIsWrittenHasTheNameThatWasGiven) {
    write("kept/back1.dat", "precious");
    ASSERT_EQ(rigcomBackupData(session, path("kept/BACK1.dat").c_str()), 0);
    EXPECT_TRUE(read("kept/back1.dat") == "precious");
    EXPECT_EQ(filesIn("kept"), 2);
}

TEST_F(RigcomTransfers, AFailedReadKeepsTheOldFileAndSwitchesThePlcsOn) {
    const std::string file = write("kept/old", "precious");
    machine->fail(Fault::timeOut, "Q500");
    EXPECT_STATUS(rigcomBackupData(session, file.c_str()), 0xBFFC0D30);
    EXPECT_THAT(takeTraffic(), EndsWith("Q500|" + kPlcsOn));
    machine->fail(Fault::refuse, "LIST");
    EXPECT_STATUS(rigcomUploadProgramEx(session, 14, file.c_str(), 0), 0xBFFC0D30);
    EXPECT_EQ(takeTraffic(), "I5=0|LIST PLC14|" + kPlcsOn);
    store("PLC 14", std::vector<std::string>(300, std::string(250, 'X')));
    EXPECT_THAT(rigcomUploadProgramEx(session, 14, file.c_str(), 0),
                testing::AnyOf(static_cast<std::int32_t>(0xBFFC0DF3), VI_ERROR_TMO))
        << "too long; on a slow machine the minute ends first";
    EXPECT_EQ(read("kept/old"), "precious");
    EXPECT_EQ(filesIn("kept"), 1);
}

TEST_F(RigcomTransfers, AnUploadIndentsByNesting) {
    store("PLC 14", {"ENDW", "WHILE(P1=1)", "P2=1", "IF(P3=1)", "P4=1", "ELSE", "P4=2", "ENDI", "ENDW"});
    ASSERT_EQ(rigcomUploadProgramEx(session, 14, path("up.pmc").c_str(), 0), 0);
    EXPECT_EQ(withoutTime(read("up.pmc")), "; Upload of PMAC PLC Program #14.\n; Executed - TIME\n;\n" + kHead +
                                               "ENDW\nWHILE(P1=1)\n    P2=1\n    IF(P3=1)\n        P4=1\n    ELSE\n"
                                               "        P4=2\n    ENDI\nENDW\nCLOSE\n; ** End of Upload **");
}

TEST_F(RigcomTransfers, ADownloadErasesAndSendsEveryLineButComments) {
    machine->fail(Fault::refuse, "DELETE GATHER");
    ASSERT_EQ(download(kHead + "; why\r\n  P1=1\r\nCLOSE"), 0);
    EXPECT_EQ(takeTraffic(),
              "I5=0|OPEN PLC 14 CLEAR CLOSE|CLOSE|DELETE GATHER|OPEN PLC 14 CLEAR|  P1=1|CLOSE|" + kPlcsOn);
    EXPECT_EQ(machine->execute("LIST PLC14"), "P1=1\r");

    ASSERT_EQ(download("P7=7\n", 2, 1), 0);
    EXPECT_EQ(takeTraffic(), "I5=0|OPEN PROG 2 CLEAR CLOSE|P7=7|" + kPlcsOn);
    ASSERT_EQ(download(kHead + "P2=2\nclose\t; the end\n"), 0);
    EXPECT_EQ(machine->execute("LIST PLC14 I5"), "P2=2\r2\r");
}

TEST_F(RigcomTransfers, ABrokenDownloadClosesTheProgramAndLeavesThePlcsOff) {
    EXPECT_STATUS(download(kHead + "P1=1\nIF(P1=1\nP2=1\nCLOSE\n"), 0xBFFC0DF8);
    EXPECT_THAT(takeTraffic(), EndsWith("P1=1|IF(P1=1|CLOSE"));
    machine->fail(Fault::timeOut, "P2=1");
    EXPECT_STATUS(download(kHead + "P1=1\nP2=1\nCLOSE\n"), 0xBFFC0D30);
    EXPECT_EQ(machine->execute("LIST PLC14 I5"), "P1=1\r0\r");
    EXPECT_STATUS(download("P1=1\n", 32), 0xBFFC0DF8) << "there is no such PLC program";

    std::string endless = kHead;
    for (int line = 0; line < 7000; ++line)
        endless += "P1=1\n";
    EXPECT_STATUS(download(endless + "CLOSE\n"), 0xBFFF0015);
    EXPECT_THAT(takeTraffic(), EndsWith("P1=1|CLOSE"));
}

TEST_F(RigcomTransfers, WhatIsHalfWrittenIsNeitherSavedNorStarted) {
    const std::string program = kHead + "P1=1\nP2=2\nCLOSE\n";
    const std::string data = write("some.dat", "P1=1\nP2=2\n");
    for (bool isRestore : {false, true}) {
        SCOPED_TRACE(isRestore ? "restore" : "download");
        const auto breakOff = [&] {
            machine->fail(Fault::timeOut, "P2=2");
            EXPECT_STATUS(isRestore ? rigcomRestoreData(session, data.c_str()) : download(program), 0xBFFC0D30);
        };
        open();
        breakOff();
        EXPECT_STATUS(verify(program), 0xBFFC0DF9);
        EXPECT_EQ(rigcomUploadProgramEx(session, 14, path("up.pmc").c_str(), 0), 0);
        EXPECT_STATUS(rigcomSave(session), 0xBFFC0DF8);
        EXPECT_STATUS(rigcomSaveDACBias(session), 0xBFFC0DF8);
        EXPECT_THAT(takeTraffic(), Not(testing::AnyOf(HasSubstr("SAVE"), HasSubstr("I5=2"))));
        EXPECT_EQ(rigcomPmacReset(session), 0);
        EXPECT_EQ(machine->value("I5"), 0);

        breakOff();
        EXPECT_EQ(download("OPEN PLC 15 CLEAR\nP3=3\nCLOSE\n", 15), 0);
        EXPECT_EQ(machine->execute("LIST PLC14 LIST PLC15 P1 I5"), "P3=3\r0\r2\r") << "the half is not saved with it";

        breakOff();
        EXPECT_EQ(rigcomSerialClose(session), 0);
        EXPECT_EQ(machine->value("I5"), 0);
    }
}

TEST_F(RigcomTransfers, AProgramIsVerifiedLineByLine) {
    store("PLC 14", {"IF(P1=1)", "P2=1", "ENDI"});
    const std::pair<const char*, std::uint32_t> cases[] = {
        {"if(p1=1)\r\n; why\n    P2=1\r\nENDI\nCLOSE\r\n", 0},   {"IF(P1=1)\n    P2=2\nENDI\nCLOSE\n", 0xBFFC0DF9},
        {"IF(P1=1)\nP2=1\nENDI\nCLOSE\n", 0xBFFC0DF9},           {"IF(P1=1)\n    P2=1\n", 0xBFFC0DF9},
        {"IF(P1=1)\n    P2=1\nENDI\nCLOSE\nP1=1\n", 0xBFFC0DF9},
    };
    for (const auto& [body, status] : cases) {
        EXPECT_STATUS(verify(kHead + body), status) << body;
        EXPECT_EQ(takeTraffic(), "I5=0|LIST PLC14|" + kPlcsOn);
    }
    const std::string motion = "CLOSE\nDELETE GATHER\nOPEN PROG 2 CLEAR\nX(P101)\nCLOSE\n";
    ASSERT_EQ(download(motion, 2, 1), 0);
    EXPECT_EQ(machine->execute("LIST PROG2"), "X(P101)\rRET\r");
    EXPECT_EQ(verify(motion, 2, 1), 0);
    store("PROG 2", {"X(P101)", "RET", "N10 Y5"});
    EXPECT_STATUS(verify(motion, 2, 1), 0xBFFC0DF9) << "the controller has a subroutine that the file lacks";
    store("PROG 2", {});
    EXPECT_STATUS(verify("CLOSE\nDELETE GATHER\nOPEN PROG 2 CLEAR\nM2=1 ; CLOSE the clamp\nCLOSE\n", 2, 1), 0xBFFC0DF9);
}

TEST_F(RigcomTransfers, AllProgramsOfAFamilyTravelThroughTheFolderOfItsType) {
    for (const auto& [type, count, last, file] :
         {std::tuple("k", 12, "PLC 1", "revision.pmc"), {"n", 17, "PLC 25", "lockdown.pmc"}}) {
        open(std::string("type=") + type);
        const std::string folder = std::string("home/plc/k7840") + type;
        fs::create_directories(path(folder));
        store("PROG 2", {"X1"});
        store(last, {"P1=1"});
        ASSERT_EQ(rigcomUploadPrograms(session), 0);
        EXPECT_EQ(filesIn(folder), count);
        EXPECT_THAT(read(folder + '/' + file), HasSubstr("P1=1"));

        store(last, {"P1=2"});
        EXPECT_STATUS(rigcomVerifyPrograms(session), 0xBFFC0DF9);
        ASSERT_EQ(rigcomDownloadPrograms(session), 0);
        EXPECT_EQ(machine->execute(std::string("LIST PROG 2 LIST ") + last), "X1\rRET\rP1=1\r");

        fs::remove(path(folder + '/' + file));
        takeTraffic();
        EXPECT_STATUS(rigcomDownloadPrograms(session), 0xBFFC0DF6);
        EXPECT_EQ(takeTraffic(), "") << "not the first program when the last is missing";
    }
}

TEST_F(RigcomTransfers, TheProgramDirectoryKeepsItsText) {
    char text[256];
    rigcomProgramFilePath_Q(session, text);
    EXPECT_STREQ(text, R"(C:\Program Files\Corvane\K7300\plc)");
    rigcomProgramFilePath(session, R"(..\plc\)");
    rigcomProgramFilePath_Q(session, text);
    EXPECT_STREQ(text, R"(..\plc)");
}

} // namespace
