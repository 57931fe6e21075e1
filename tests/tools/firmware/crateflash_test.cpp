#include "crateflash.h"
#include "platform/visa/maker.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <fcntl.h>
#include <fstream>
#include <iterator>
#include <string>
#include <unistd.h>

namespace {

using platform::visa::kMakerId;

class Crateflash : public testing::Test {
protected:
    Crateflash() {
        environment_.bench("VXI0::0::INSTR slot0\nVXI0::5::INSTR K7163\nGPIB0::7::INSTR 611\n"
                           "VXI0::2::INSTR K7162\nVXI0::40::INSTR K7163 revision=C\n");
    }

    std::string script(const std::string& name, const std::string& text) const {
        const auto file = environment_.write(name, "#!/bin/sh\n" + text);
        std::filesystem::permissions(file, std::filesystem::perms::owner_all);
        return file;
    }

    test::Environment environment_;
};

TEST_F(Crateflash, ListsAndFindsTheModules) {
    std::uint32_t session = 0;
    ASSERT_STATUS(crateflash_init(&session), 0);
    const auto found = [&](auto find, std::int32_t index, auto... wanted) {
        EXPECT_STATUS(find(session, wanted..., &index), 0);
        return index;
    };
    EXPECT_EQ(found(crateflash_findManf, 0, kMakerId), -1) << "empty until the first scan";

    std::int32_t count = 0;
    for (int scans = 0; scans < 2; ++scans)
        EXPECT_STATUS(crateflash_checkRsrc(session, &count), 0);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(found(crateflash_findModel, 1, 650), 1);
    EXPECT_EQ(found(crateflash_findModel, 2, 650), 3);
    EXPECT_EQ(found(crateflash_findModel, 4, 650), -1);
    EXPECT_EQ(found(crateflash_findModel, -1, 650), -1);
    EXPECT_EQ(found(crateflash_findManf, 2, kMakerId), 2);
    EXPECT_EQ(found(crateflash_findManfModel, 0, kMakerId, 649), 2);
    EXPECT_EQ(found(crateflash_findManfModel, 0, kMakerId + 1, 649), -1);

    VxiRsrcRecord record{};
    static_assert(sizeof record == 268);
    EXPECT_STATUS(crateflash_getRsrc(session, 3, &record), 0);
    EXPECT_STATUS(crateflash_getRsrc(session, 4, &record), 0);
    EXPECT_EQ(record.manufacturer, kMakerId);
    EXPECT_EQ(record.model, 650);
    EXPECT_EQ(record.slot, -1);
    EXPECT_STREQ(record.resource, "VXI0::40::INSTR");
    char resource[256];
    EXPECT_STATUS(crateflash_getAddr(session, 2, resource), 0);
    EXPECT_STREQ(resource, "VXI0::2::INSTR");
    EXPECT_STATUS(crateflash_getAddr(session, -1, resource), 0);
    EXPECT_STREQ(resource, "");
    EXPECT_STATUS(crateflash_getAddr(session, 2, nullptr), 0xBFFF0078);

    environment_.bench("GPIB0::7::INSTR 611\n"); // takes effect only if no VISA session is left open
    EXPECT_STATUS(crateflash_checkRsrc(session, &count), 0xBFFF0011);
    EXPECT_EQ(found(crateflash_findModel, 0, 650), 1) << "the list stays";
    EXPECT_STATUS(crateflash_close(session), 0);
    EXPECT_STATUS(crateflash_init(&session), 0xBFFF0011);
    EXPECT_EQ(session, 0u);
}

TEST_F(Crateflash, SessionsAreTheNumbersOf256Slots) {
    std::uint32_t session = 0;
    for (std::uint32_t expected = 1; expected <= 256; ++expected) {
        ASSERT_STATUS(crateflash_init(&session), 0);
        ASSERT_EQ(session, expected);
    }
    EXPECT_STATUS(crateflash_init(&session), 0xBFFF003C);
    EXPECT_STATUS(crateflash_close(7), 0);
    for (std::uint32_t unknown : {0, 7, 257})
        EXPECT_STATUS(crateflash_close(unknown), 0xBFFF000E);
    EXPECT_STATUS(crateflash_init(&session), 0);
    EXPECT_EQ(session, 7u);
    for (session = 1; session <= 256; ++session)
        EXPECT_STATUS(crateflash_close(session), 0);
}

TEST_F(Crateflash, RunsAProgramAndGivesItsExitCode) {
    EXPECT_EQ(crateflash_exec(UPDATE, "2 dir"), 51);
    EXPECT_EQ(crateflash_exec(UPDATE, nullptr), 28);
    EXPECT_EQ(crateflash_exec("no such program", ""), 2);
    EXPECT_EQ(crateflash_exec("true; true", ""), 2);
    EXPECT_EQ(crateflash_exec(script("killed", "kill -9 $$").c_str(), ""), 137);

    const int descriptor = open("/dev/null", O_RDONLY);
    const std::string isOpen = "test -c /dev/fd/" + std::to_string(descriptor);
    EXPECT_EQ(crateflash_exec(script("heir", isOpen).c_str(), ""), 1) << "inherits no files";
    close(descriptor);
}

TEST_F(Crateflash, NoShellReadsTheArguments) {
    const std::string program = script("my tools/list them", R"(printf '[%s]' "$@" > "$0.out")");
    EXPECT_EQ(crateflash_exec(program.c_str(), R"( 5  "a b"c "" $HOME;* 'x y' ..\dsp)"), 0);
    std::ifstream written(program + ".out");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(written), {}), R"([5][a bc][][$HOME;*]['x][y'][..\dsp])");
}

} // namespace
