#include "platform/settings.h"

#include "platform/registry.h"
#include "tests/support/environment.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <functional>
#include <limits>

using namespace platform;

namespace registry = platform::registry;

namespace {

CErr errorOf(const std::function<void()>& call) {
    try {
        call();
    } catch (const CErr& error) {
        return error;
    }
    throw std::logic_error("no CErr");
}

class Win32Reg : public testing::Test {
protected:
    void create(const char* path) {
        registry::Disposition disposition;
        ASSERT_EQ(registry::create(path, disposition), registry::kSuccess);
    }

    test::Environment environment_;
};

TEST_F(Win32Reg, AFailureNamesItsOperationAndReleasesTheKey) {
    CWin32Reg key;
    CErr missing = errorOf([&] { key.RegOpenKeyExA(RegRoot::localMachine, kVersionKey, RegAccess::queryValue); });
    EXPECT_EQ(missing.code, 2);
    EXPECT_EQ(missing.line, 72);
    EXPECT_STREQ(missing.text, "");
    EXPECT_STREQ(missing.file, "..\\tkr715x\\cwin32.cpp");

    create(kVersionKey);
    key.RegOpenKeyExA(RegRoot::localMachine, kVersionKey, RegAccess::queryValue);
    std::uint8_t data[4];
    std::uint32_t size = sizeof data;
    CErr noValue = errorOf([&] { key.RegQueryValueExA("none", nullptr, data, &size); });
    EXPECT_EQ(noValue.code, 2);
    EXPECT_EQ(noValue.line, 112);
    EXPECT_EQ(errorOf([&] { key.RegQueryValueExA("none", nullptr, data, &size); }).code, registry::kInvalidHandle);
    EXPECT_EQ(std::strlen(CErr(1, "", std::string(300, 'f').c_str(), 0).file), 255u);
}

TEST_F(Win32Reg, AValueIsReadWholeOrNotAtAllAndATextAlwaysEnds) {
    create(kVersionKey);
    CWin32Reg key;
    for (std::uint32_t stored : {3u, 4u, 5u}) {
        key.RegOpenKeyExA(RegRoot::localMachine, kVersionKey, RegAccess::allAccess);
        key.RegSetValueExA("text", registry::kText, reinterpret_cast<const std::uint8_t*>("abcde"), stored);
        std::uint8_t data[5] = {'x', 'x', 'x', 'x', 'x'};
        std::uint32_t size = 4;
        if (stored <= 4) {
            key.RegQueryValueExA("TEXT", nullptr, data, &size);
            EXPECT_STREQ(reinterpret_cast<char*>(data), "abc");
        } else {
            EXPECT_EQ(errorOf([&] { key.RegQueryValueExA("text", nullptr, data, &size); }).code, 234);
        }
        EXPECT_EQ(size, stored);
        EXPECT_EQ(data[4], 'x');
    }
}

TEST_F(Win32Reg, OnlyReadsBelowTheProductFallBackToTheVersionKey) {
    create(kVersionKey);
    writeRegText(kVersionKey, "InstallDir", "C:\\K7300");
    std::string missing = std::string(kProductKey) + "vsp";
    EXPECT_EQ(readRegText(missing, "InstallDir"), "C:\\K7300");
    EXPECT_EQ(errorOf([] { readRegText("SOFTWARE\\other", "InstallDir"); }).code, 2);
    EXPECT_EQ(errorOf([&] { writeRegText(missing, "InstallDir", ""); }).code, 2);
    EXPECT_EQ(errorOf([&] { deleteRegValue(missing, "InstallDir"); }).code, 2);
    EXPECT_EQ(readRegText(kVersionKey, "InstallDir"), "C:\\K7300");
}

TEST_F(Win32Reg, NumbersKeepTheirStoredForm) {
    EXPECT_EQ(encodeRegLong(0x12345678), (std::array<std::uint8_t, 4>{0x12, 0x34, 0x56, 0x78}));
    const struct {
        double value;
        std::array<std::uint8_t, 8> bytes;
    } cases[] = {
        {0.0, {}},
        {1.0, {0x1D, 0xCD, 0x65, 0, 0, 0, 0, 1}},
        {0.75, {0x2C, 0xB4, 0x17, 0x80, 0, 0, 0, 0}},
        {-2.5, {0xA5, 0x40, 0xBE, 0x40, 0, 0, 0, 2}},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(encodeRegDouble(row.value), row.bytes) << row.value;
        EXPECT_EQ(decodeRegDouble(row.bytes), row.value);
    }
    EXPECT_EQ(decodeRegDouble(std::array<std::uint8_t, 8>{0x3B, 0x9A, 0xCA, 0, 0, 0, 0, 1}), 2.0);
    EXPECT_TRUE(std::signbit(decodeRegDouble(std::array<std::uint8_t, 8>{0x80})));
    EXPECT_NEAR(decodeRegDouble(encodeRegDouble(1.234567890123e-20)), 1.234567890123e-20, 1e-35);
    for (double value : {1e300, std::numeric_limits<double>::infinity(), std::nan("")})
        EXPECT_EQ(errorOf([&] { encodeRegDouble(value); }).code, registry::kInvalidData);

    create(kVersionKey);
    writeRegDouble(kVersionKey, "coef", -2.5);
    EXPECT_EQ(readRegDouble(kVersionKey, "coef"), -2.5);
    writeRegLong(kVersionKey, "enable", -2);
    EXPECT_EQ(readRegLong(kVersionKey, "enable"), -2);
    EXPECT_EQ(errorOf([] { readRegDouble(kVersionKey, "enable"); }).code, registry::kInvalidData);
}

} // namespace
