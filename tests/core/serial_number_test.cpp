#include "core/drivers/serial_number.h"
#include "platform/settings.h"
#include "tests/support/environment.h"

#include <gtest/gtest.h>

using namespace core;

TEST(SerialNumber, IsKeptWithTheInstalledRevision) {
    test::Environment environment;
    EXPECT_THROW(getRegSerialNumber(), platform::CErr);

    platform::createRegKey(platform::kVersionKey);
    platform::writeRegText(platform::kVersionKey, "SerialNumber", "JP1"); // where there is no key of the full revision
    EXPECT_EQ(getRegSerialNumber(), "JP1");

    const std::string revisionKey = std::string(platform::kProductKey) + platform::kDriverRevision;
    platform::createRegKey(revisionKey);
    platform::writeRegText(revisionKey, "SerialNumber", std::string(49, '7'));
    EXPECT_EQ(getRegSerialNumber(), std::string(49, '7'));
    platform::writeRegText(revisionKey, "SerialNumber", std::string(50, '7'));
    EXPECT_THROW(getRegSerialNumber(), platform::CErr);
}
