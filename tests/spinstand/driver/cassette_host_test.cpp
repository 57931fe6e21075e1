// How the driver finds the plug-in of a cassette, and what it keeps for it.
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/settings.h"
#include "tests/spinstand/driver/driver_fixture.h"

#include <array>
#include <functional>

namespace {

using test::status;

class CassetteInUse : public test::DriverTest {
protected:
    static void setPluginDirectory(const std::string& directory) {
        platform::registry::Disposition unused;
        platform::registry::create(platform::kVersionKey, unused);
        platform::writeRegText(platform::kVersionKey, "CassPluginsDir", directory);
    }

    std::string selected() const {
        char name[256] = "";
        EXPECT_EQ(tkr7840_hgaCassette_Q(session, name), 0);
        return name;
    }
};

TEST_F(CassetteInUse, ComesFromADefinitionFileOrHasAPluginOfItsOwn) {
    openDriver();
    char name[256];
    EXPECT_EQ(tkr7840_hgaCassette_Q(session, name), status(0xBFFC0D36));
    for (const char* cassette : {test::kCassette, "K7846-88137", "K7846-88139", "PLAINJIG1"}) {
        EXPECT_EQ(tkr7840_hgaCassette(session, cassette), 0) << cassette;
        EXPECT_EQ(selected(), cassette);
    }
    EXPECT_EQ(tkr7840_hgaCassette(session, "K9999"), status(0xBFFC0D35));
    EXPECT_EQ(tkr7840_hgaCassette_Q(session, name), status(0xBFFC0D36)); // the one before is gone
}

TEST_F(CassetteInUse, APluginMayLieInADirectoryOfItsOwn) {
    openDriver();
    const std::filesystem::path directory = environment_.directory() / "plugins";
    std::filesystem::create_directory(directory);
    std::filesystem::create_symlink(platform::libraryDirectory() / "libplainjig1.so", directory / "libOwn_Jig.so");
    EXPECT_EQ(tkr7840_hgaCassette(session, "own-jig"), status(0xBFFC0D35));
    for (const std::string end : {"", "/", "\\"}) {
        setPluginDirectory(directory.string() + end);
        EXPECT_EQ(tkr7840_hgaCassette(session, "own-jig"), status(0xBFFC0D35)) << end; // found, but serves PLAINJIG1
        EXPECT_EQ(tkr7840_hgaCassette(session, "PLAINJIG1"), 0) << end;
    }
}

TEST_F(CassetteInUse, ANameNeverLeadsOutOfTheDirectory) {
    openDriver();
    const std::filesystem::path directory = environment_.directory() / "plugins";
    std::filesystem::create_directories(directory / "inner");
    std::filesystem::create_symlink(platform::libraryDirectory() / "libplainjig1.so", directory / "libPLAINJIG1.so");
    setPluginDirectory((directory / "inner").string());
    for (const std::string& name :
         {std::string("../PLAINJIG1"), std::string("..\\PLAINJIG1"), std::string("..PLAINJIG1"),
          std::string("PLAINJIG1\n"), std::string(252, 'x'), std::string()})
        EXPECT_EQ(tkr7840_hgaCassette(session, name.c_str()), status(0xBFFC0D35)) << name;
}

TEST_F(CassetteInUse, SettingsOutOfRangeChangeNothing) {
    openDriver();
    const double falling[] = {0.2, 0.1}, wide[] = {0, 0.5, 1.5}, rising[] = {0, 0.1, 0.2}, down[] = {0.3, 0.2, 0.1};
    ASSERT_EQ(tkr7840_hgaCassetteForm(session, 3, rising, down), 0);
    const std::function<std::int32_t()> refused[] = {
        [&] { return tkr7840_hgaCassetteForm(session, 2, falling, down); },
        [&] { return tkr7840_hgaCassetteForm(session, 3, wide, down); },
        [&] { return tkr7840_hgaCassetteForm(session, 3, rising, rising); },
        [&] { return tkr7840_hgaCassetteForm(session, 1, rising, down); },
        [&] { return tkr7840_hgaCassetteForm(session, 257, rising, down); },
        [&] { return tkr7840_hgaCassetteOffset(session, 0, -1.1); },
        [&] { return tkr7840_shroudForm(session, 0.005, 0.001); },
        [&] { return tkr7840_shroudForm(session, 0.05, 0.06); },
        [&] { return tkr7840_inhibitMargin(session, 0.011); },
    };
    for (std::size_t i = 0; i < std::size(refused); ++i)
        EXPECT_EQ(refused[i](), status(0xBFFC0D70)) << i;
    EXPECT_EQ(error().second, "Invalid parameter(s);tkr7840_cassetteForm()");

    std::int16_t count = 0;
    std::array<double, 256> x{}, y{};
    double first, second;
    ASSERT_EQ(tkr7840_hcm_hgaCassetteForm_Q(session, &count, x.data(), y.data()), 0);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(x[2], 0.2);
    EXPECT_EQ(y[0], 0.3);
    ASSERT_EQ(tkr7840_hcm_hgaCassetteOffset_Q(session, &first, &second), 0);
    EXPECT_EQ(first, 1);
    ASSERT_EQ(tkr7840_hcm_shroudForm_Q(session, &first, &second), 0);
    EXPECT_EQ(first, 0.06833);
    EXPECT_EQ(second, 0.00635);
    ASSERT_EQ(tkr7840_hcm_margin_Q(session, &first), 0);
    EXPECT_EQ(first, 0.001);
}

} // namespace
