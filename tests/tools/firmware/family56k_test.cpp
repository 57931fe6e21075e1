// No module of the table has a 56k processor, so its programmers are opened directly, on bare registers.
#include "rig/models.h"
#include "tests/tools/firmware/fixture.h"
#include "tools/firmware/programmers/programmer.h"

namespace {

using namespace test;
using namespace firmware;
using testing::ElementsAre;

/// A flash of four pages behind a page register, and a host interface that is always ready. Its loader reports an
/// error for a word that begins with EE.
class Bare56k : public rig::VxiModule {
public:
    explicit Bare56k(rig::BenchEntry entry) : VxiModule((entry.model = "K7162", entry)) {
        addFlash({.sectors = 8, .sectorSize = 0x4000});
        onRead(VI_A24_SPACE, kWindow, kWindow, [this](std::uint32_t offset) { return flash().read(cellAt(offset)); });
        onWrite(VI_A24_SPACE, kWindow, kWindow, [this](std::uint32_t offset, std::uint16_t value) {
            if (word(VI_A16_SPACE, 4) == 0xFFEC) flash().write(cellAt(offset), value);
            if (word(VI_A16_SPACE, 4) == 0xFFAC && offset == 0x20006) page_ = value;
        });
        onRead(VI_A16_SPACE, 0x24, 2, [this](std::uint32_t) {
            const int error = word(VI_A16_SPACE, 0x2A) == 0xEE00 ? 0x0800 : 0;
            return word(VI_A16_SPACE, 0x20) & 0x1000 ? 0x0200 | error : 0x1200;
        });
        onRead(VI_A16_SPACE, 0x26, 2, [this](std::uint32_t) { return word(VI_A16_SPACE, 0x26) & 0xFF00; });
    }

private:
    static constexpr std::uint32_t kWindow = 0x20000;
    std::uint32_t cellAt(std::uint32_t offset) const { return page_ * 0x8000 + (offset - kWindow) / 4; }
    std::uint32_t page_ = 0;
};

const rig::Model<Bare56k> kBare56k("bare56k");

class Programmers56k : public FirmwareCrate {
protected:
    Programmers56k() { plugIn("bare56k").startLog(); }
    const Target target_ = {kModule, DspType::dsp56k, Console(), EqualRevisions::write};
};

TEST_F(Programmers56k, TheBootProgramGoesToTheTopOfPageThree) {
    const std::string file = write("boot56k.mod", "112233\n0\n414243\n444546\n_\n445566\n_\n778899\n");
    const auto programmer = openBootProgrammer(target_);
    programmer->update(file.c_str());
    EXPECT_THAT(cells(0x1C000, 3), ElementsAre(0x33, 0x22, 0x11));
    EXPECT_THAT(cells(0x1D000, 3), ElementsAre(0x66, 0x55, 0x44));
    EXPECT_THAT(cells(0x1E000, 4), ElementsAre(0x99, 0x88, 0x77, 0xFF));
    EXPECT_EQ(programmer->instRevQ(0), "ABCDEF");
    EXPECT_EQ(programmer->fileRevQ(file.c_str()), "ABCDE");

    module().startLog();
    programmer->verify(file.c_str());
    EXPECT_EQ(modes(), "") << "the page stays selected";
}

TEST_F(Programmers56k, FirmwareIsSentByteByByteAndReadFromThreePages) {
    const std::string file = write("dsp.mod", "_DX\n10\nFFFFF0\n_END\n");
    const std::uint32_t stored[] = {2, 0x10, 1, 0xFFFFF0, 0x000003}; // the sum has lost its 25th bit
    auto programmer = openFirmProgrammer(target_);
    programmer->update(file.c_str());
    programmer->close();
    std::string sent;
    for (const std::string& line : module().log("out A16 0x00002"))
        sent += line.substr(14, 3) + line.substr(19) + ',';
    EXPECT_EQ(sent, "26 5555,26 AAAA,20 1800,"
                    "2A 0000,2C 0000,2E 0200,2A 0000,2C 0000,2E 1000,2A 0000,2C 0000,2E 0100,"
                    "2A FF00,2C FF00,2E F000,2A 0000,2C 0000,2E 0300,2A 0000,2C 0000,2E 0700,"
                    "20 0800,2E 0000,");

    for (std::uint32_t i = 0; i < std::size(stored); ++i)
        for (std::uint32_t page = 0; page < 3; ++page)
            module().flash().setCell(page * 0x8000 + i, stored[i] >> 8 * page & 0xFF);
    programmer = openFirmProgrammer(target_);
    EXPECT_STATUS(statusThrownBy([&] { programmer->verify(file.c_str()); }), 0);
    module().flash().setCell(2 * 0x8000 + 4, 1);
    EXPECT_STATUS(statusThrownBy([&] { programmer->verify(file.c_str()); }), 0x80000000);
}

TEST_F(Programmers56k, ALoadersErrorEndsTheUpdateAtOnce) {
    const std::string file = write("dsp.mod", "_DX\n10\nEE0042\n1\n_END\n");
    EXPECT_STATUS(statusThrownBy([&] { openFirmProgrammer(target_)->update(file.c_str()); }), 0x80000000);
    EXPECT_EQ(module().log("out").back(), "out A16 0x00002E 0x4200");
}

TEST_F(Programmers56k, LogicDataIsNotSupported) {
    testing::internal::CaptureStdout();
    const Target aloud = {kModule, DspType::dsp56k, Console(stdout), EqualRevisions::write};
    EXPECT_STATUS(statusThrownBy([&] { openPldProgrammer(aloud); }), 0x80000000);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Not support\n");
}

} // namespace
