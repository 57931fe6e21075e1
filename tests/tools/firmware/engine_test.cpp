// The single steps of the engine: the images that files become, and the files that are refused.
#include "tests/tools/firmware/fixture.h"
#include "uptool.h"

namespace {

using namespace test;
using firmware::CUpTool;
using firmware::OpeType;
using testing::ElementsAre;
using testing::IsEmpty;

class UpTool : public FirmwareCrate {
protected:
    /// Leaves the programmer open.
    std::int32_t update(OpeType operation, const std::string& content) {
        file_ = write("file", content);
        return statusThrownBy([&] {
            tool_.openDsp(operation, kModule);
            tool_.update(file_.c_str());
        });
    }
    std::int32_t verify() {
        return statusThrownBy([&] { tool_.verify(file_.c_str()); });
    }
    std::string moduleRevision(std::int32_t page = 0) {
        char text[CUpTool::kRevisionSize] = "?";
        tool_.instRevQ(page, text);
        return text;
    }
    std::string fileRevision(const std::string& content) {
        char text[CUpTool::kRevisionSize] = "?";
        tool_.fileRevQ(write("other", content).c_str(), text);
        return text;
    }

    CUpTool tool_;
    std::string file_;
};

TEST_F(UpTool, KnowsTheFilesOfAModule) {
    const auto info = [&](OpeType operation) {
        char name[CUpTool::kNameSize];
        std::int16_t count = -1;
        tool_.getModuleInfo(operation, kModule, name, &count);
        return name + (' ' + std::to_string(count));
    };
    plugIn("K7161");
    EXPECT_EQ(info(OpeType::boot), "boot21k.mod 0");
    EXPECT_EQ(info(OpeType::firmware), "dsp7161b.mod 3");
    EXPECT_EQ(info(OpeType::pld), "k7161b 2");
    EXPECT_STATUS(statusThrownBy([&] { info(OpeType{4}); }), 0x80000000);
    std::int16_t count = 0;
    const std::int32_t* list = nullptr;
    tool_.getPldInfo(kModule, &count, list);
    EXPECT_THAT(std::vector(list, list + count), ElementsAre(15, 16));

    plugIn("K7161 revision=F");
    char revision[] = "xy";
    tool_.getHwRev(kModule, revision);
    EXPECT_STREQ(revision, "Fy");
}

TEST_F(UpTool, CopiesShareTheProgrammer) {
    plugIn("K7154").startLog();
    {
        CUpTool first;
        first.openDsp(OpeType::pld, kModule);
        tool_ = first;
    }
    EXPECT_EQ(moduleRevision(), "A01");
    CUpTool(tool_).closeDsp();
    EXPECT_EQ(moduleRevision(), "");
    EXPECT_EQ(fileRevision("REV:X\n"), "");
    tool_.update("no file");
    tool_.closeDsp();
    EXPECT_EQ(modes(), "FFEC FFAC ");
}

TEST_F(UpTool, BootProgramsStandInTheirSections) {
    plugIn("K7164");
    ASSERT_STATUS(update(OpeType::boot, "11223344\r\n0\r\n41424344\r\n45464748\r\n_\r\naB\r\n_\r\nCd\r\n_\r\n"), 0);
    EXPECT_THAT(cells(0x70000, 5), ElementsAre(0x44, 0x33, 0x22, 0x11, 0));
    EXPECT_THAT(cells(0x72000, 5), ElementsAre(0xAB, 0, 0, 0, 0xFF));
    EXPECT_THAT(cells(0x74000, 5), ElementsAre(0xCD, 0, 0, 0, 0xFF));
    EXPECT_EQ(moduleRevision(), "ABCDEFGH");
    EXPECT_EQ(fileRevision("0\n0\n41424344\n45464748\n"), "ABCDE");
}

TEST_F(UpTool, Firmware21kHasItsLengthAndSum) {
    plugIn("K7166").startLog();
    ASSERT_STATUS(update(OpeType::firmware, "_DP\n0\n" + repeated(1000, "1\n") + "_END\n5\n"), 0);
    Cells expected = {235, 0};
    expected.insert(expected.end(), 234, 1);
    expected.insert(expected.end(), {0xFE2B, 0});
    EXPECT_EQ(cells(0x8000, expected.size()), expected);
    const platform::visa::Owned manager(viOpenDefaultRM), session(manager, kModule);
    ViUInt32 stagedSum = 0;
    viIn32(session.id(), VI_A32_SPACE, 0x400000 + 4 * 236, &stagedSum);
    EXPECT_EQ(stagedSum, 0xFFFFFE2B);

    std::string messages;
    for (const std::string& line : module().log("out A32 0x00003"))
        messages += line.substr(14) + ',';
    EXPECT_EQ(messages, "32 0x8000,32 0x1040,36 0x0002,36 0x0000,3A 0x0000,3A 0xFFFF,3E 0x0000,3E 0xFFFF,"
                        "32 0x8000,32 0x1040,36 0x0003,36 0x0000,3A 0x0000,3A 0xFFFF,3E 0x0000,3E 0xFFFF,");
    tool_.closeDsp();
    EXPECT_EQ(modes(), "FF2C FF3C FFEC FFFC ");
}

TEST_F(UpTool, Firmware21kThatFillsABlockHasItsSumInTheNext) {
    plugIn("K7166");
    ASSERT_STATUS(update(OpeType::firmware, "_DP\n0\n" + repeated(766 + 0x7FFE, "0\n")), 0);
    EXPECT_THAT(cells(0x8000, 2), ElementsAre(0x7FFF, 0));
    EXPECT_THAT(cells(0x10000, 2), ElementsAre(0x8001, 0));
    EXPECT_STATUS(verify(), 0);
}

TEST_F(UpTool, Firmware96kIsStoredAsRecordsWithSums) {
    const auto words = [&](std::size_t count) {
        const Cells bytes = cells(0, 4 * count);
        std::vector<std::uint32_t> joined(count);
        for (std::size_t i = 0; i < bytes.size(); ++i)
            joined[i / 4] |= std::uint32_t{bytes[i]} << 8 * (i % 4);
        return joined;
    };
    plugIn("K7164");
    ASSERT_STATUS(update(OpeType::firmware, "_START\n9\n_DY\n10\nFFFF0001\n2\n_BP\n20\n3\n4\n9\n_END\n9\n"), 0);
    EXPECT_THAT(words(12), ElementsAre(3, 0x10, 2, 0xFFFF0001, 2, 0xFFFF0018, 4, 0x20, 3, 4, 0x2B, 0xFFFFFFFF));

    // A comment does not shift the counts of the sections behind it.
    ASSERT_STATUS(update(OpeType::firmware, "_DP\n0\n5\n_COMMENT\n_DX\n0\n6\n7\n_END\n"), 0);
    EXPECT_THAT(words(12), ElementsAre(1, 0, 1, 5, 7, 0, 2, 0, 2, 6, 7, 17));

    EXPECT_STATUS(update(OpeType::firmware, "_DP\n0\n8\n"), 0x80000000) << "no end line";
    EXPECT_THAT(words(5), ElementsAre(1, 0, 1, 8, 0xFFFFFFFF));
}

// A single step reads nothing back, so only the loader can tell of these.
TEST_F(UpTool, ALoadersErrorEndsTheUpdateAtOnce) {
    const struct {
        const char* model;
        const char* step;
        rig::Fault fault;
    } cases[] = {
        {"K7164", "loader word 0x000010", rig::Fault::refuse},   // 96k: the error bit
        {"K7166", "loader erase 0x008000", rig::Fault::timeOut}, // 21k: it stays busy
        {"K7166", "loader program 0x008000", rig::Fault::timeOut},
    };
    for (const auto& [model, step, fault] : cases) {
        plugIn(model).startLog();
        module().fail(fault, step);
        EXPECT_STATUS(update(OpeType::firmware, "_DP\n0\n" + repeated(900, "1\n") + "_END\n"), 0x80000000) << step;
        EXPECT_EQ(module().log("loader").back(), step);
        tool_.closeDsp();
    }
}

TEST_F(UpTool, Firmware96kWithoutASectionIsNeitherWrittenNorFoundEqual) {
    plugIn("K7164");
    for (const char* content : {"", "This is no firmware.\n", "_START\n_END\n"}) {
        EXPECT_STATUS(update(OpeType::firmware, content), 0x80000000) << content;
        EXPECT_STATUS(verify(), 0x80000000) << content;
    }
}

TEST_F(UpTool, Logic96kHasBlockHeadersAndItsRevision) {
    plugIn("K7167 revision=A");
    ASSERT_STATUS(update(OpeType::pld, logicFile(4, "ABC", valueLines(8, 2, 1) + "_END\n")), 0);
    EXPECT_THAT(cells(0x40000, 17), ElementsAre(2, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8, 'A', 'B', 'C', 0, 0xFF));
    EXPECT_EQ(moduleRevision(4), "ABC");
    EXPECT_EQ(moduleRevision(5), "") << "erased";

    ASSERT_STATUS(update(OpeType::pld, logicFile(4, "R", "")), 0);
    EXPECT_THAT(cells(0x40000, 3), ElementsAre('R', 0, 0xFF));
    EXPECT_STATUS(verify(), 0);
}

TEST_F(UpTool, Logic96kGoesOnInTheNextPage) {
    plugIn("K7167 revision=A").flash().setCell(0x50000, 0);
    ASSERT_STATUS(update(OpeType::pld, logicFile(4, "R", valueLines(0x10000, 2, 0))), 0);
    EXPECT_THAT(cells(0x40000, 5), ElementsAre(0xFF, 0x3F, 0, 0, 0));
    EXPECT_THAT(cells(0x4FFFF, 11), ElementsAre(0xFB, 1, 0, 0, 0, 0xFC, 0xFD, 0xFE, 0xFF, 'R', 0));
    EXPECT_EQ(moduleRevision(4), "R");
}

TEST_F(UpTool, Logic21kHasTitleCountAndSum) {
    plugIn("K7167");
    ASSERT_STATUS(update(OpeType::pld, logicFile(11, "R2", repeated(0x10001, "FFFF\n"))), 0);
    const Cells title = cells(0x40000, 15);
    EXPECT_EQ(std::string(title.begin(), title.end()), "FPGA DATA BLOCK");
    EXPECT_THAT(cells(0x4000F, 7), ElementsAre(0, 'R', '2', 0, 1, 1, 0xFFFF));
    EXPECT_THAT(cells(0x50015, 3), ElementsAre(0xFFFF, 0xFFFF, 0));
    EXPECT_EQ(moduleRevision(11), "R2");
    EXPECT_STATUS(verify(), 0);
}

TEST_F(UpTool, TheRevisionStandsInTheHeaderAndThePageAnywhere) {
    plugIn("K7167 revision=A");
    ASSERT_STATUS(update(OpeType::pld, "- PAGE:1\nPAGE:5\nREV:X\n"), 0);
    EXPECT_THAT(cells(0x50000, 8), ElementsAre(0, 0, 0, 0, 0, 0, 0, 0xFF)) << "two lines of data, and no revision";
    EXPECT_EQ(fileRevision("title REV: A 1\r\nREV:B\n-\n"), " A 1");
    EXPECT_EQ(fileRevision("REV:" + std::string(300, 'r') + "\n-\n"), std::string(195, 'r'));
}

TEST_F(UpTool, AnImageMayFillItsPlaceToTheLastCell) {
    const struct {
        const char* model;
        OpeType operation;
        std::string content;
        std::uint32_t neighbour; // the first cell of what lies behind
    } cases[] = {
        {"K7154", OpeType::pld, logicFile(5, "A", "1\n"), 7 * 0x4000},
        {"K7161", OpeType::pld, logicFile(15, "A", repeated(0x8000 - 21, "1\n")), 13 * 0x8000},
        {"K7167", OpeType::firmware, "_DP\n0\n" + repeated(763 + 7 * 0x8000, "1\n"), 8 * 0x8000},
        {"K7167 revision=A", OpeType::firmware, "_DP\n0\n" + repeated(0xFFFC, "1\n") + "_END\n", 4 * 0x10000},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.model);
        plugIn(row.model).flash().setCell(row.neighbour, 0x5A);
        EXPECT_STATUS(update(row.operation, row.content), 0);
        EXPECT_THAT(cells(row.neighbour - 1, 2), ElementsAre(testing::Not(testing::AnyOf(0xFF, 0xFFFF)), 0x5A));
        tool_.closeDsp();
    }
}

TEST_F(UpTool, UnsoundFilesAreRefusedBeforeTheFirstWrite) {
    const std::string boot96k = "0\n0\n41424344\n45000000\n";
    const struct {
        const char* why;
        const char* model;
        OpeType operation;
        std::string content;
    } cases[] = {
        {"no revision", "K7164", OpeType::boot, "0\n0\n41424344\n"},
        {"a fourth section", "K7164", OpeType::boot, boot96k + "_\n_\n_\n1\n"},
        {"beyond the sector", "K7164", OpeType::boot, boot96k + "_\n_\n" + repeated(0x3001, "1\n")},
        {"sections overlap", "K7164", OpeType::boot, boot96k + repeated(0x800, "1\n") + "_\n2\n"},
        {"too wide", "K7166", OpeType::boot, repeated(1566, "10000\n")},
        {"prose", "K7164", OpeType::boot, repeated(5, "This is no boot program.\n")},
        {"zero bytes", "K7164", OpeType::boot, std::string(2000, '\0')},
        {"an indented word", "K7164", OpeType::firmware, "_DP\n0\n 1\n_END\n"},
        {"a damaged word", "K7166", OpeType::firmware, "_DP\n0\n" + repeated(900, "1\n") + "?1\n"},
        {"prose", "K7154", OpeType::pld, logicFile(0, "A", "1\nnothing more\n")},
        {"block head cut", "K7164", OpeType::firmware, "_DP\n0\n1\n_BX\n0\n1\n"},
        {"data head cut", "K7164", OpeType::firmware, "_DP\n0\n1\n_DX\n_END\n"},
        {"no such memory", "K7164", OpeType::firmware, "_DP\n0\n1\n_DQ\n0\n_END\n"},
        {"1001 sections", "K7164", OpeType::firmware, repeated(1001, "_DP\n0\n1\n") + "_END\n"},
        {"into the boot program", "K7164", OpeType::firmware, "_DP\n0\n" + repeated(0x1C000, "1\n") + "_END\n"},
        {"no kernel", "K7166", OpeType::firmware, "_DP\n0\n" + repeated(764, "1\n") + "_DX\n0\n1\n1\n"},
        {"eleven full blocks", "K7166", OpeType::firmware, "_DP\n0\n" + repeated(764 + 11 * 0x8000, "1\n")},
        {"into logic data", "K7167 revision=A", OpeType::firmware, "_DP\n0\n" + repeated(0xFFFD, "1\n") + "_END\n"},
        {"into logic data", "K7167", OpeType::firmware, "_DP\n0\n" + repeated(764 + 7 * 0x8000, "1\n")},
        {"no page", "K7166", OpeType::pld, "REV:A\n-\n1\n"},
        {"no separator", "K7166", OpeType::pld, "REV:A\nPAGE:16\n"},
        {"negative page", "K7154", OpeType::pld, logicFile(-1, "A", "1\n")},
        {"page before the chip", "K7166", OpeType::pld, logicFile(2, "A", "1\n")},
        {"page behind the chip", "K7167 revision=A", OpeType::pld, logicFile(8, "A", "1\n")},
        {"ends behind the chip", "K7166", OpeType::pld, logicFile(18, "A", repeated(0x8000, "1\n"))},
        {"second page missing", "K7154", OpeType::pld, logicFile(7, "A", "1\n")},
        {"into the calibration", "K7154", OpeType::pld, logicFile(6, "A", "1\n")},
        {"on the boot program", "K7166", OpeType::pld, logicFile(3, "A", "1\n")},
        {"into the boot program", "K7167 revision=A", OpeType::pld, logicFile(6, "", repeated(0xFFFC, "1\n"))},
        {"on the firmware", "K7167 revision=A", OpeType::pld, logicFile(3, "A", "1\n")},
        {"into the other chip's data", "K7161", OpeType::pld, logicFile(15, "A", repeated(0x8000 - 20, "1\n"))},
        {"over capacity", "K7154", OpeType::pld, logicFile(0, "A", repeated(0x8001, "1\n"))},
        {"too wide", "K7154", OpeType::pld, logicFile(0, "A", "100\n")},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(std::string(row.model) + ", " + row.why);
        plugIn(row.model).startLog();
        EXPECT_STATUS(update(row.operation, row.content), 0x80000000);
        for (const char* step : {"flash", "loader word", "loader erase"})
            EXPECT_THAT(module().log(step), IsEmpty());
        tool_.closeDsp();
    }
    plugIn("K7164");
    EXPECT_STATUS(update(OpeType::firmware, repeated(1000, "_DP\n0\n1\n") + "_END\n"), 0);
    EXPECT_STATUS(update(OpeType::firmware, "_START\nno data\n_DP\n0\n1\n \r\n_END\n"), 0);
}

} // namespace
