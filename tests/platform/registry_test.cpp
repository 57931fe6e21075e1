#include "platform/registry.h"

#include "tests/support/environment.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <sstream>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace registry = platform::registry;

namespace {

std::vector<std::uint8_t> bytes(std::string_view text) { return {text.begin(), text.end()}; }

class Registry : public testing::Test {
protected:
    std::string content() const {
        std::ostringstream text;
        text << std::ifstream(environment_.directory() / "registry.txt").rdbuf();
        return text.str();
    }

    test::Environment environment_;
    registry::Disposition disposition_{};
    registry::Value value_;
    std::string name_;
};

TEST_F(Registry, KeepsKeysAndRawValuesInAReadableFile) {
    EXPECT_EQ(registry::open("SOFTWARE\\"), registry::kSuccess);
    EXPECT_EQ(registry::open("Software\\Corvane"), registry::kNotFound);
    ASSERT_EQ(registry::create("SOFTWARE\\Corvane\\Corvane K7300/K7301\\", disposition_), registry::kSuccess);
    EXPECT_EQ(disposition_, registry::Disposition::createdNew);
    ASSERT_EQ(registry::create("software\\corvane\\CORVANE K7300/K7301", disposition_), registry::kSuccess);
    EXPECT_EQ(disposition_, registry::Disposition::openedExisting);

    const std::string path = "SOFTWARE\\Corvane\\Corvane K7300/K7301";
    const registry::Value values[] = {
        {"InstallDir", registry::kText, bytes(std::string_view("C:\\a \"b\"\n\xE4\0", 12))},
        {"coef", registry::kBinary, {0x1D, 0xCD, 0x65, 0, 0, 0, 0, 1}},
        {"no terminator", registry::kText, {0x41, 0x42}},
        {"two terminators", registry::kText, {0x41, 0, 0}},
        {"", 7, {}},
    };
    for (const auto& value : values)
        ASSERT_EQ(registry::set(path, value), registry::kSuccess);
    std::uint32_t index = 0;
    for (const auto& value : values) {
        ASSERT_EQ(registry::valueAt(path, index++, value_), registry::kSuccess);
        EXPECT_EQ(value_.name, value.name);
        ASSERT_EQ(registry::query(path, value.name, value_), registry::kSuccess);
        EXPECT_EQ(value_.type, value.type);
        EXPECT_EQ(value_.data, value.data) << value.name;
    }
    EXPECT_EQ(registry::valueAt(path, index, value_), registry::kNoMoreItems);
    EXPECT_NE(content().find("\"coef\" = binary 1D CD 65 00 00 00 00 01\n"), std::string::npos);

    ASSERT_EQ(registry::set(path, {"COEF", registry::kNumber, {1}}), registry::kSuccess);
    ASSERT_EQ(registry::query(path, "coef", value_), registry::kSuccess);
    EXPECT_EQ(value_.data.size(), 1u);
    EXPECT_EQ(registry::deleteValue(path, "Coef"), registry::kSuccess);
    EXPECT_EQ(registry::query(path, "coef", value_), registry::kNotFound);
}

TEST_F(Registry, AKeyIsDeletedOnlyWhenNothingStandsBelowIt) {
    ASSERT_EQ(registry::create("SOFTWARE\\a\\b", disposition_), registry::kSuccess);
    EXPECT_EQ(registry::deleteKey("SOFTWARE\\a"), registry::kAccessDenied);
    EXPECT_EQ(registry::deleteKey(""), registry::kAccessDenied);
    ASSERT_EQ(registry::keyAt("SOFTWARE\\a", 0, name_), registry::kSuccess);
    EXPECT_EQ(name_, "b");
    EXPECT_EQ(registry::deleteKey("SOFTWARE\\A\\B\\"), registry::kSuccess);
    EXPECT_EQ(registry::keyAt("SOFTWARE\\a", 0, name_), registry::kNoMoreItems);
    EXPECT_EQ(registry::deleteKey("SOFTWARE\\a"), registry::kSuccess);
    EXPECT_EQ(registry::create("SOFTWARE\\line\nbreak", disposition_), registry::kInvalidParameter);
}

TEST_F(Registry, WhatCouldNotBeReadAgainIsRefused) {
    EXPECT_EQ(registry::set("", {"a", registry::kText, {0}}), registry::kAccessDenied) << "the root holds keys only";
    registry::Value large{"0", registry::kBinary, std::vector<std::uint8_t>(1025)};
    EXPECT_EQ(registry::set("SOFTWARE", large), registry::kInvalidParameter);

    const std::string nearlyFull((4 << 20) - 1000, 'x');
    environment_.write("registry.txt", "K7300 registry\n[SOFTWARE]\n\"0\" = \"" + nearlyFull + "\"\nend\n");
    large = {"1", registry::kBinary, std::vector<std::uint8_t>(1024)};
    EXPECT_EQ(registry::set("SOFTWARE", large), registry::kWriteFault);
    EXPECT_EQ(registry::query("SOFTWARE", "0", value_), registry::kSuccess);
}

TEST_F(Registry, FilesOfPeopleMayBeIndented) {
    environment_.write("registry.txt", "K7300 registry\r\n  [SOFTWARE\\a]  \r\n\t\"b\" = \"c \" \r\nend\r\n");
    ASSERT_EQ(registry::query("SOFTWARE\\a", "b", value_), registry::kSuccess);
    EXPECT_EQ(value_.data, bytes(std::string_view("c \0", 3)));
}

TEST_F(Registry, ADamagedFileIsReportedAndNeverOverwritten) {
    const struct {
        std::string content;
        int line;
    } cases[] = {
        {"", 0},
        {"K7300 registry\n[SOFTWARE]\n\"a\" = \"b\"\n", 3},    // cut off after a whole line
        {"K7300 registry\n[SOFTWARE]\n\"a\" = \"b\nend\n", 3}, // within a text
        {"K7300 registry\n[SOFTWARE]\n\"a\" = binary 1 2 300\nend\n", 3},
        {"K7300 registry\n\"a\" = \"b\"\nend\n", 2},
        {"K7300 registry\n[SOFTWARE\nend\n", 2},
        {std::string("\x7F"
                     "ELF\0\0\n\n",
                     8),
         1},
        {"K7300 registry\n[" + std::string(100000, '\\') + "a" + "]\n[" + std::string(300, 'a') + "]\nend\n", 3},
    };
    for (const auto& damaged : cases) {
        auto file = environment_.write("registry.txt", damaged.content);
        testing::internal::CaptureStderr();
        EXPECT_EQ(registry::query("SOFTWARE", "a", value_), registry::kDamagedStore);
        std::string report = testing::internal::GetCapturedStderr();
        EXPECT_NE(report.find(file.string() + ":" + std::to_string(damaged.line) + ": "), std::string::npos) << report;
        EXPECT_EQ(registry::set("SOFTWARE", {"a", registry::kText, {0}}), registry::kDamagedStore);
        EXPECT_EQ(registry::create("SOFTWARE\\new", disposition_), registry::kDamagedStore);
        EXPECT_EQ(content(), damaged.content);
    }
}

TEST_F(Registry, ProcessesAndThreadsLoseNoChangeAndAKilledWriterLeavesAWholeFile) {
    ASSERT_EQ(registry::create("SOFTWARE\\a", disposition_), registry::kSuccess);
    auto writer = [](const std::string& prefix, int count) {
        for (int i = 0; i < count; ++i)
            registry::set("SOFTWARE\\a", {prefix + std::to_string(i), registry::kText, {0}});
    };
    pid_t processes[2];
    for (int p = 0; p < 2; ++p)
        if ((processes[p] = fork()) == 0) {
            writer("process" + std::to_string(p) + " ", 60);
            _exit(0);
        }
    pid_t victim = fork();
    if (victim == 0) {
        writer("victim ", 1 << 20);
        _exit(0);
    }
    std::thread threads[] = {std::thread(writer, "thread0 ", 60), std::thread(writer, "thread1 ", 60)};
    for (auto& thread : threads)
        thread.join();
    kill(victim, SIGKILL);
    for (pid_t process : {processes[0], processes[1], victim})
        waitpid(process, nullptr, 0);

    for (std::string name : {"process0 ", "process1 ", "thread0 ", "thread1 "})
        for (int i = 0; i < 60; ++i)
            EXPECT_EQ(registry::query("SOFTWARE\\a", name + std::to_string(i), value_), registry::kSuccess)
                << name << i;
}

TEST_F(Registry, AChangeKeepsTheStoreUsableForTheOtherUsers) {
    const auto store = environment_.directory() / "registry.txt";
    const mode_t mask = umask(077);
    ASSERT_EQ(registry::create("SOFTWARE\\A", disposition_), registry::kSuccess);
    ASSERT_EQ(chmod(store.c_str(), 0664), 0);
    const bool givenAway = chown(store.c_str(), 4711, 4712) == 0; // only root can
    EXPECT_EQ(registry::create("SOFTWARE\\B", disposition_), registry::kSuccess);
    umask(mask);

    struct stat file {
    }, lock{};
    ASSERT_EQ(stat(store.c_str(), &file), 0);
    ASSERT_EQ(stat((store.string() + ".lock").c_str(), &lock), 0);
    EXPECT_EQ(file.st_mode & 0777, 0664u);
    EXPECT_EQ(lock.st_mode & 0444, 0444u);
    if (givenAway) {
        EXPECT_EQ(std::pair(file.st_uid, file.st_gid), std::pair(4711u, 4712u));
    }
}

} // namespace
