// Whole updates through the library: what the flash then holds, and what happens when a step fails.
#include "fwloader.h"
#include "tests/tools/firmware/fixture.h"
#include "vmxt7154.h"

#include <filesystem>

namespace {

using namespace test;
using rig::Fault;
using testing::ElementsAre;
using testing::IsEmpty;

class Fwloader : public FirmwareCrate {
protected:
    std::int32_t update() const { return uptool_update(kModule, directory().c_str()); }
    std::int32_t verify() const { return uptool_verify(kModule, directory().c_str()); }
};

struct ModuleCase {
    const char* name;
    const char* model;
    std::vector<std::uint32_t> dataCells; // one in each image, where the first edition has the value below
    Cells values;
};

void PrintTo(const ModuleCase& row, std::ostream* stream) { *stream << row.name; }

class FwloaderModules : public Fwloader, public testing::WithParamInterface<ModuleCase> {};

TEST_P(FwloaderModules, AreUpdatedAndEveryImageIsProved) {
    rig::JedecFlash& flash = plugIn(GetParam().model).flash();
    EXPECT_STATUS(verify(), 0x80000000);
    ASSERT_STATUS(update(), 0);
    EXPECT_STATUS(verify(), 0);
    for (std::size_t i = 0; i < GetParam().dataCells.size(); ++i) {
        const std::uint32_t cell = GetParam().dataCells[i];
        const std::uint16_t value = GetParam().values[i];
        EXPECT_EQ(flash.cell(cell), value) << cell;
        flash.setCell(cell, value ^ 2);
        EXPECT_STATUS(verify(), 0x80000000) << cell;
        flash.setCell(cell, value);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Fwloader, FwloaderModules,
    testing::Values(ModuleCase{"K7161B", "K7161", {1566, 0x8002, 0x60016, 0x68016}, {1, 767, 16, 17}},
                    ModuleCase{"K7163C", "K7163 revision=C", {1566, 0x8002, 0x60016}, {1, 767, 16}},
                    ModuleCase{"K7163D", "K7163 revision=D", {1566, 0x8002, 0x60016}, {1, 767, 16}},
                    ModuleCase{"K7164B", "K7164", {0x70000, 0x72000, 0x74003, 15}, {0x44, 1, 0xFF, 0x80}},
                    ModuleCase{"K7167A", "K7167 revision=A", {0x72000, 12, 0x40004}, {1, 1, 5}},
                    ModuleCase{"K7167B", "K7167 revision=B", {0x72000, 12, 0x40004}, {1, 1, 5}},
                    ModuleCase{"K7167C", "K7167 revision=C", {1566, 0x8002, 0x40016}, {1, 767, 12}},
                    ModuleCase{"K7166A", "K7166", {1566, 0x8002, 0x68016}, {1, 767, 17}},
                    ModuleCase{"K7154A", "K7154", {23, 0x7FFC}, {24, 'A'}}));

TEST_F(Fwloader, ItsDriverOpensACounterAfterTheUpdate) {
    plugIn("K7154").flash().eraseSector(0x4000); // with the revision that the driver asks for
    const Cells calibration = cells(7 * 0x4000, 0x4000);
    std::uint32_t session = 0;
    ASSERT_LT(vmxt7154_init(kModule, 1, 1, &session), 0);
    ASSERT_STATUS(update(), 0);
    EXPECT_EQ(cells(7 * 0x4000, 0x4000), calibration);
    ASSERT_STATUS(vmxt7154_init(kModule, 1, 1, &session), 0);
    vmxt7154_close(session);
}

TEST_F(Fwloader, BlocksMoveAsTheCrateControllerCan) {
    plugIn("K7163").startLog();
    ASSERT_STATUS(update(), 0);
    EXPECT_THAT(module().log("out A32 0x4"), ElementsAre("out A32 0x400000", "out A32 0x400000"));
    const Cells written = cells(0, 0x68000);

    plugIn("K7163", "slot0-16bit").startLog();
    ASSERT_STATUS(update(), 0);
    EXPECT_THAT(module().log("out A32 0x400002"), ElementsAre("out A32 0x400002 0x0000", "out A32 0x400002 0x0000"));
    EXPECT_TRUE(cells(0, 0x68000) == written);
}

TEST_F(Fwloader, WritesOnlyDspFirmwareWhenTheRestIsThere) {
    plugIn("K7167 revision=A");
    ASSERT_STATUS(update(), 0);
    module().startLog();
    ASSERT_STATUS(update(), 0);
    EXPECT_THAT(module().log("flash"), IsEmpty());
    EXPECT_EQ(module().log("loader word").size(), 13u);

    writeFiles(2); // the same revisions
    ASSERT_STATUS(update(), 0);
    EXPECT_THAT(module().log("flash erase"), ElementsAre("flash erase 0x070000", "flash erase 0x040000"));
}

TEST_F(Fwloader, EveryFailingStepIsAnErrorAndTheNextRunRepairsIt) {
    const struct {
        const char* model;
        const char* step;
        Fault fault;
        std::uint32_t status;
    } cases[] = {
        {"K7167 revision=A", "flash erase 0x070000", Fault::refuse, 0x80000000},
        {"K7167 revision=A", "flash erase 0x040000", Fault::timeOut, 0xBFFF0015},
        {"K7167 revision=A", "flash program 0x072001", Fault::refuse, 0x80000000},
        {"K7167 revision=A", "flash program 0x072001", Fault::garbage, 0x80000000}, // polling sees only bit 7
        {"K7167 revision=A", "flash program 0x040001", Fault::timeOut, 0xBFFF0015}, // in a block's header
        {"K7167 revision=A", "flash program 0x040008", Fault::garbage, 0x80000000},
        {"K7167 revision=A", "out A24 0x1C8006", Fault::refuse, 0xBFFF0038}, // the chip still waits for the value
        {"K7164", "loader start", Fault::timeOut, 0xBFFF0015},
        {"K7164", "loader word 0x000010", Fault::refuse, 0x80000000},
        {"K7164", "loader word 0x000010", Fault::timeOut, 0xBFFF0015},
        {"K7164", "loader word 0x000010", Fault::garbage, 0x80000000},
        {"K7164", "out A16 0x000030 0x0100", Fault::refuse, 0xBFFF0038}, // closing
        {"K7166", "flash program 0x000100", Fault::garbage, 0x80000000},
        {"K7166", "loader program 0x068000", Fault::refuse, 0x80000000},
        {"K7166", "loader erase 0x008000", Fault::timeOut, 0x80000000},
        {"K7166", "loader program 0x008000", Fault::cut, 0x80000000},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(std::string(row.model) + ", " + row.step);
        plugIn(row.model).fail(row.fault, row.step);
        EXPECT_STATUS(update(), row.status);
        EXPECT_STATUS(update(), 0);
    }
}

TEST_F(Fwloader, TheDspRunsAgainAfterTheProof) {
    plugIn("K7164").startLog();
    ASSERT_STATUS(update(), 0);
    EXPECT_THAT(modes(), testing::EndsWith("FFEC FFFC FF8C "));
    plugIn("K7166").startLog();
    ASSERT_STATUS(update(), 0);
    EXPECT_THAT(modes(), testing::EndsWith("FFEC FFFC "));
}

TEST_F(Fwloader, AFailureLeavesTheModuleInItsNormalMode) {
    plugIn("K7154").startLog();
    module().fail(Fault::refuse, "flash program 0x000005");
    EXPECT_STATUS(update(), 0x80000000);
    EXPECT_EQ(modes(), "FFEC FFAC ");

    plugIn("K7166").startLog();
    module().fail(Fault::timeOut, "out A32 0x400000");
    module().fail(Fault::refuse, "out A16 0x000004 0xFFFC"); // must not hide the first failure
    EXPECT_STATUS(update(), 0xBFFF0015);
    EXPECT_EQ(modes(), "FFDC FFDC FFDC FF2C FF3C FFEC FFFC "); // the boot program and its proof come first
}

TEST_F(Fwloader, StopsAtWhatItCannotFind) {
    plugIn("K7164").startLog();
    EXPECT_STATUS(uptool_update("VXI0::9::INSTR", directory().c_str()), 0xBFFF0011);
    EXPECT_STATUS(uptool_update(kModule, nullptr), 0x80000000);
    std::filesystem::remove(directory() + "boot96k.mod");
    EXPECT_STATUS(update(), 0x80000000);
    EXPECT_THAT(module().log("loader"), IsEmpty());

    plugIn("K7163 revision=B");
    testing::internal::CaptureStdout();
    EXPECT_STATUS(update(), 0x80000000);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
}

TEST_F(Fwloader, ALongPathIsRefusedBeforeAnyStage) {
    plugIn("K7164").startLog();
    const std::string longest = directory() + std::string(255 - 12 - directory().size(), '/');
    EXPECT_STATUS(uptool_update(kModule, (longest + '/').c_str()), 0x80000000);
    EXPECT_THAT(module().log(), IsEmpty());
    EXPECT_STATUS(uptool_update(kModule, longest.c_str()), 0);
}

} // namespace
