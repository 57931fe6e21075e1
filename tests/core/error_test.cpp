#include "core/errors/error_info.h"
#include "core/errors/error_queue.h"
#include "platform/status.h"
#include "platform/text.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

using namespace core;

using platform::status;

namespace {

std::string messageOf(std::uint32_t code) {
    char text[256];
    CTestErrorInfo::qryTestErrorMsg(status(code), text);
    return text;
}

struct Entry {
    std::int32_t code;
    std::string text;
};

Entry describe(const CTestErrorInfo& error) {
    Entry entry;
    char text[256];
    error.qryTestErrorDesc(entry.code, text);
    entry.text = text;
    return entry;
}

Entry takeOldest() {
    Entry entry;
    char text[256];
    CTestErrorQueue::query(entry.code, text);
    entry.text = text;
    return entry;
}

void report(std::uint32_t code) { CTestErrorQueue::reportStatus(status(code), "", "file", "function", 1); }

struct ErrorQueue : testing::Test {
    ErrorQueue() { CTestErrorQueue::deleteAll(); }
    ~ErrorQueue() override { CTestErrorQueue::deleteAll(); }
};

} // namespace

TEST(ErrorInfo, ComposesOneText) {
    CTestErrorInfo error(status(0x80001003), "rpm == 0", "..\\module\\cssifmod", "CSsIfModule::setSsIfRpm ()", 12);
    EXPECT_EQ(describe(error).code, status(0x80001003));
    EXPECT_EQ(describe(error).text, "tkr7300_ERROR_INV_PARAMETER: Invalid Parameter. rpm == 0 @ "
                                    "CSsIfModule::setSsIfRpm () ..\\module\\cssifmod:Line 12");
    EXPECT_EQ(describe(CTestErrorInfo()).text, "VI_SUCCESS: No error.  @  :Line 0");

    CTestErrorInfo again(error, "core", "init", 3);
    EXPECT_EQ(describe(again).text, "tkr7300_ERROR_INV_PARAMETER: Invalid Parameter. rpm == 0 @ init core:Line 3");
}

TEST(ErrorInfo, CutsWhatIsTooLong) {
    CTestErrorInfo error(status(0x80001003), std::string(300, 'd').c_str(), nullptr, std::string(300, 'f').c_str(), 1);
    EXPECT_EQ(error.qryDesc(), std::string(255, 'd'));
    EXPECT_STREQ(error.qryFile(), "");
    std::string start = "tkr7300_ERROR_INV_PARAMETER: Invalid Parameter. ";
    EXPECT_EQ(describe(error).text, start + std::string(255 - start.size(), 'd'));
}

TEST(ErrorInfo, TextsComeFromTheTableThenTheClientThenVisa) {
    EXPECT_EQ(messageOf(0x80001003), "tkr7300_ERROR_INV_PARAMETER: Invalid Parameter. ");
    EXPECT_EQ(messageOf(0x00001003), "tkr7300_WARNING_INV_PARAMETER: Invalid Parameter is ignored.");
    EXPECT_EQ(messageOf(0xBFFC0012), "VI_ERROR_INV_RESPONSE:  ");
    EXPECT_EQ(messageOf(0x81234567), "Unknown error");
    const std::string timeOut = messageOf(0xBFFF0015);
    EXPECT_NE(timeOut, "Unknown error");

    CTestErrorInfo::setExtErrorMsgFunc([](std::int32_t code, char* text) {
        platform::copyText(text, 256, "from the client");
        return code == status(0x81234567) || code == 0 ? 0 : 1;
    });
    EXPECT_EQ(messageOf(0x81234567), "from the client");
    EXPECT_EQ(messageOf(0x81234568), "Unknown error");
    EXPECT_EQ(messageOf(0xBFFF0015), timeOut);
    EXPECT_EQ(messageOf(0), "VI_SUCCESS: No error. ");
    CTestErrorInfo::setExtErrorMsgFunc(nullptr);
    EXPECT_EQ(messageOf(0x81234567), "Unknown error");
}

TEST_F(ErrorQueue, ThrowsErrorsButNotWarningsAndMeasurementConditions) {
    report(0);
    EXPECT_EQ(takeOldest().text, "No Error.");
    for (std::uint32_t code : {0x00001120u, 0x80001107u, 0x80001108u, 0x80001109u, 0x80001113u, 0x80001118u}) {
        EXPECT_NO_THROW(report(code)) << std::hex << code;
        EXPECT_EQ(takeOldest().code, status(code));
    }
    try {
        CTestErrorQueue::reportStatus(status(0x8000110A), "axis 2", "file", "function", 12);
        FAIL() << "an error must be thrown";
    } catch (const CTestErrorInfo& error) {
        EXPECT_EQ(describe(error).text, "tkr7300_ERROR_MOTOR_FAULT: Spinstand Control Error. axis 2 @ function "
                                        "file:Line 12");
        EXPECT_EQ(takeOldest().text, describe(error).text);
    }
}

TEST_F(ErrorQueue, NotesOnceThatItOverflowed) {
    for (int i = 0; i < 2050; ++i)
        report(0x00001120);
    EXPECT_THROW(report(0x80001003), CTestErrorInfo); // also when it is full
    for (int i = 0; i < 2048; ++i)
        ASSERT_EQ(takeOldest().code, 0x00001120);
    EXPECT_EQ(takeOldest().code, status(0x80000007));
    EXPECT_EQ(takeOldest().code, 0);
    EXPECT_EQ(takeOldest().text, "No Error.");
}

TEST_F(ErrorQueue, TakesReportsAgainOnceTwoPlacesAreFree) {
    for (int i = 0; i < 2049; ++i)
        report(0x00001120);
    takeOldest();
    report(0x00001121); // only its loss is noted
    takeOldest();
    takeOldest();
    report(0x00001122);
    Entry last, entry;
    while ((entry = takeOldest()).code != 0)
        last = entry;
    EXPECT_EQ(last.code, 0x00001122);
}

TEST_F(ErrorQueue, IsSharedByThreads) {
    auto reportMany = [] {
        for (int i = 0; i < 500; ++i)
            report(0x00001120);
    };
    { std::jthread one(reportMany), two(reportMany); }
    int count = 0;
    while (takeOldest().code != 0)
        ++count;
    EXPECT_EQ(count, 1000);
}
