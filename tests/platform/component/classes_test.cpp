// Components by name: registering, making, and the error text on its way from the library to the client.
#include "platform/component/apartment.h"
#include "platform/component/classes.h"
#include "platform/registry.h"
#include "platform/settings.h"
#include "tests/platform/component/lamp.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tests/support/program.h"

#include <gtest/gtest.h>

#include <string>

namespace {

using namespace platform;
using namespace platform::component;

const std::string kClasses = "SOFTWARE\\Classes\\";
const std::string kLampKey = kClasses + "CLSID\\{AAAAAAAA-0000-0000-0000-00000000000B}";

HRESULT resultOfMaking(const std::string& name) {
    return Border{1, 1}.statusOf([&] { require<ILamp>(*createInstance(name)); });
}

class ComponentClasses : public testing::Test {
protected:
    void SetUp() override { ASSERT_STATUS(registerLibrary("lamp.dll"), 0); }
    test::Environment environment;
};

TEST_F(ComponentClasses, AreMadeByEitherNameOrTheIdentifier) {
    for (auto name : {"Test.Lamp", "test.lamp.1", "{aaaaaaaa-0000-0000-0000-00000000000b}"})
        EXPECT_STATUS(resultOfMaking(name), 0) << name;
    EXPECT_EQ(readRegText(kClasses + "Test.Lamp\\CurVer", ""), "Test.Lamp.1");
    EXPECT_EQ(readRegText(kLampKey + "\\VersionIndependentProgID", ""), "Test.Lamp");
    EXPECT_EQ(readRegText(kLampKey + "\\InprocServer32", "ThreadingModel"), "Apartment");
}

TEST_F(ComponentClasses, SayWhatIsMissing) {
    EXPECT_STATUS(resultOfMaking(""), 0x800401F3);
    EXPECT_STATUS(resultOfMaking("Test.Candle"), 0x800401F3);
    EXPECT_STATUS(resultOfMaking("{AAAAAAAA-0000-0000-0000-00000000000C}"), 0x80040154);

    const std::string other = kClasses + "CLSID\\{C}\\InprocServer32";
    createRegKey(other);
    for (auto [library, result] :
         {std::pair{"lamp.dll", 0x80040111}, {"gone.dll", 0x800401F8}, {"k7300component.dll", 0x800401F9}}) {
        writeRegText(other, "", library);
        EXPECT_STATUS(resultOfMaking("{C}"), result) << library;
    }
}

TEST_F(ComponentClasses, RegisteringAgainClearsTheClassKeyAndRemovingLeavesOnlyItsParent) {
    createRegKey(kLampKey + "\\Stale\\Below");
    ASSERT_STATUS(registerLibrary("lamp"), 0);
    EXPECT_EQ(registry::open(kLampKey + "\\Stale"), registry::kNotFound);

    ASSERT_STATUS(unregisterLibrary("lamp"), 0);
    for (const std::string& key : {kLampKey, kClasses + "Test.Lamp", kClasses + "Test.Lamp.1"})
        EXPECT_EQ(registry::open(key), registry::kNotFound) << key;
    EXPECT_EQ(registry::open(kClasses + "CLSID"), registry::kSuccess);
    EXPECT_STATUS(unregisterLibrary("lamp"), 0);
}

TEST_F(ComponentClasses, AreRemovedAndRegisteredByTheProgram) {
    const struct {
        std::vector<std::string> arguments;
        int exitCode;
        std::uint32_t resultOfMaking;
    } steps[] = {
        {{"-u", "lamp"}, 0, 0x800401F3},
        {{"candle"}, 1, 0x800401F3},
        {{"lamp"}, 0, 0},
        {{"-u"}, 2, 0},
    };
    for (const auto& step : steps) {
        EXPECT_EQ(test::runProgram(K7300REGISTER, step.arguments).exitCode, step.exitCode) << step.arguments[0];
        EXPECT_STATUS(resultOfMaking("Test.Lamp"), step.resultOfMaking) << step.arguments[0];
    }
}

TEST_F(ComponentClasses, ResultsAndErrorTextsCrossLibraryAndThread) {
    Apartment apartment([] { return createInstance("Test.Lamp"); });
    auto lamp = require<ILamp>(apartment.object());
    std::string name;
    EXPECT_STATUS(lamp->Name("Desk", "Lamp", &name), 0);
    EXPECT_EQ(name, "Desk Lamp");

    EXPECT_STATUS(lamp->Name("", "Lamp", &name), 0x80070057);
    const ErrorInfo info = takeErrorInfo().value();
    EXPECT_EQ(info.description, "no first name");
    EXPECT_EQ(info.source, "Test.Lamp.1");
    EXPECT_EQ(info.guid, ILamp::kGuid);
    EXPECT_FALSE(takeErrorInfo());

    EXPECT_STATUS(lamp->Name("Desk", "Lamp", nullptr), 0x80004003);
    EXPECT_EQ(takeErrorInfo().value().description, "null");
    EXPECT_STATUS(lamp->Name("Desk", "", &name), 0x80004005);
    EXPECT_EQ(takeErrorInfo().value().description, "something else");
}

} // namespace
