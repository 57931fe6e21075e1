#include "core/serial_number.h"
#include "modules/common/win32_reg.h"
#include "tests/support/environment.h"

#include <gtest/gtest.h>

TEST(SerialNumber, IsKeptWithTheInstalledRevision) {
    test::Environment environment;
    EXPECT_THROW(getRegSerialNumber(), CErr);

    createRegKey(kVersionKey);
    writeRegText(kVersionKey, "SerialNumber", "JP1"); // where there is no key of the full revision
    EXPECT_EQ(getRegSerialNumber(), "JP1");

    const std::string revisionKey = std::string(kProductKey) + kDriverRevision;
    createRegKey(revisionKey);
    writeRegText(revisionKey, "SerialNumber", std::string(49, '7'));
    EXPECT_EQ(getRegSerialNumber(), std::string(49, '7'));
    writeRegText(revisionKey, "SerialNumber", std::string(50, '7'));
    EXPECT_THROW(getRegSerialNumber(), CErr);
}
