#include "platform/paths.h"

#include "tests/support/environment.h"

#include <gtest/gtest.h>

TEST(Paths, StoredPathsLeadIntoTheInstallation) {
    test::Environment environment;
    auto home = environment.directory() / "home";
    auto file = environment.write("home/config/headamp/Amp.XML", "");
    EXPECT_EQ(platform::localPath("C:\\Program Files\\Corvane\\K7300\\config\\headamp"), home / "config/headamp");
    EXPECT_EQ(platform::localPath("c:/program files/corvane/k7300\\config\\headamp\\amp.xml"), file);
    EXPECT_EQ(platform::localPath("C:\\Program Files\\Corvane\\K7300\\"), home);
    EXPECT_EQ(platform::localPath("C:\\Program Files\\Corvane\\K7300\\\\none"), home / "none");
    EXPECT_EQ(platform::localPath("C:\\Program Files\\Corvane\\K73000\\x"), "C:/Program Files/Corvane/K73000/x");
    EXPECT_EQ(platform::localPath((home / "config/headamp/AMP.xml").string()), file);
    EXPECT_EQ(platform::localPath((home / "none").string()), home / "none");
}
