#include "platform/library.h"
#include "platform/registry.h"
#include "platform/settings.h"
#include "spinstand/cassette/plugin.h"
#include "tests/spinstand/cassette/fake_driver.h"
#include "tests/support/environment.h"
#include "tests/support/library_directory.h"

#include <gtest/gtest.h>

#include <cmath>

using platform::Library;
using platform::status;

namespace {

constexpr std::uint32_t kDriverSession = 77;

/// The installed libraries with the fake driver among them.
class Cassette : public testing::Test {
protected:
    Cassette() {
        libraries_.install("libtkr7840_32.so", "fake/libtkr7840_32.so");
        driverLibrary_ = Library::load("tkr7840_32.dll");
        driver_ = driverLibrary_->function<decltype(&fakeDriver)>("fakeDriver")();
        *driver_ = {};
    }

    test::Environment environment_;
    test::LibraryDirectory libraries_{environment_.directory()};
    std::shared_ptr<Library> driverLibrary_;
    FakeDriver* driver_;
};

#define HCP(name) library_->function<decltype(&hcp_##name)>("hcp_" #name)
#define PLUGIN(name) library_->function<decltype(&tkr7840_hcp_##name)>("tkr7840_hcp_" #name)

class BaseLibraries : public Cassette {
protected:
    std::int32_t open(const char* library, int baseType, int referencePoint, const char* name = "any",
                      std::vector<const char*> names = {nullptr}) {
        library_ = Library::load(library);
        return HCP(init)(kDriverSession, name, names.data(), baseType, referencePoint, &handle_);
    }
    void shape(std::vector<double> x, std::vector<double> y, double offsetX = 0, double offsetY = 0) {
        ASSERT_EQ(HCP(hgaCassetteForm)(handle_, static_cast<std::int16_t>(x.size()), x.data(), y.data()), 0);
        ASSERT_EQ(HCP(hgaCassetteOffset)(handle_, offsetX, offsetY), 0);
    }
    /// The mode of the stage move that a head move leads to, or the status that refuses it.
    std::int32_t move(double headX, double headY, double targetX, double targetY, std::int16_t faceFlag = 0) {
        driver_->moves.clear();
        std::int32_t result = HCP(moveHead)(handle_, headX, headY, targetX, targetY, faceFlag);
        EXPECT_EQ(driver_->moves.size(), result == 0 ? 1u : 0u);
        if (result != 0) return result;
        EXPECT_EQ(driver_->moves[0].x, targetX);
        EXPECT_EQ(driver_->moves[0].y, targetY);
        return driver_->moves[0].mode;
    }

    std::shared_ptr<Library> library_;
    HcpHandle handle_ = 0;
};

TEST_F(BaseLibraries, SessionsOpenOnlyForTheirNamesAndTypes) {
    const struct {
        const char* library;
        int baseType, referencePoint;
        const char* name;
        std::int32_t result;
    } cases[] = {
        {"cassette.dll", 1, 1, "K7846_88137", 0},
        {"cassette.dll", 3, 2, "k7846-88137", 0},
        {"cassette.dll", 0x10001, 2, "K7846-88137", 0}, // the low 16 bits count
        {"cassette.dll", 2, 1, "K7846-88137", status(0xBFFC0DE2)},
        {"holderamp.dll", 2, 1, "K7846-88137", 0},
        {"holderamp.dll", 1, 1, "K7846-88137", status(0xBFFC0DE2)},
        {"holderamp.dll", 2, 3, "K7846-88137", status(0xBFFC0DE2)},
        {"cassette.dll", 1, 1, "K7846-88138", status(0xBFFC0DE2)},
    };
    for (const auto& row : cases) {
        handle_ = 99;
        EXPECT_EQ(open(row.library, row.baseType, row.referencePoint, row.name, {"other", "K7846-88137", nullptr}),
                  row.result)
            << row.library << row.baseType << row.name;
        EXPECT_EQ(handle_ != 0, row.result == 0);
        if (row.result != 0) continue;
        char name[256];
        EXPECT_EQ(HCP(hgaCassette_Q)(handle_, name), 0);
        EXPECT_STREQ(name, row.name);
        EXPECT_EQ(HCP(close)(handle_), 0);
        EXPECT_EQ(HCP(close)(handle_), status(0xBFFC0DE0));
    }
    driver_->failure = status(0xBFFC0D30);
    EXPECT_EQ(open("cassette.dll", 1, 1), status(0xBFFC0D30));
    EXPECT_EQ(handle_, 0u);
}

TEST_F(BaseLibraries, OutlineAndOffsetReadBackAndBadOnesAreRefused) {
    ASSERT_EQ(open("cassette.dll", 1, 2), 0);
    std::vector<double> x(257, 0.5), y(257, 0.25);
    std::int16_t count = -1;
    EXPECT_EQ(HCP(hgaCassetteForm_Q)(handle_, &count, x.data(), y.data()), 0);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(HCP(hgaCassetteForm)(handle_, 257, x.data(), y.data()), status(0xBFFC0DE6));
    EXPECT_EQ(HCP(hgaCassetteForm)(handle_, -1, x.data(), y.data()), status(0xBFFC0DE6));
    y[255] = std::nan("");
    EXPECT_EQ(HCP(hgaCassetteForm)(handle_, 256, x.data(), y.data()), status(0xBFFC0DE6));
    y[255] = 0;
    EXPECT_EQ(HCP(hgaCassetteForm)(handle_, 256, x.data(), y.data()), 0);
    EXPECT_EQ(HCP(hgaCassetteForm_Q)(handle_, &count, x.data(), y.data()), 0);
    EXPECT_EQ(count, 256);

    double offsetX = 1, offsetY = 1;
    EXPECT_EQ(HCP(hgaCassetteOffset_Q)(handle_, &offsetX, &offsetY), 0);
    EXPECT_EQ(offsetX, 0);
    driver_->hgaDim[3] = 0.002;
    ASSERT_EQ(HCP(hgaCassetteOffset)(handle_, 0.0429, -0.04005), 0);
    EXPECT_EQ(HCP(offset_Q)(handle_, &offsetX, &offsetY), 0);
    EXPECT_DOUBLE_EQ(offsetX, 0.0429);
    EXPECT_DOUBLE_EQ(offsetY, -0.04205);
}

TEST_F(BaseLibraries, AmplifierCassettesTakeTheFirstOrderOfAxesThatKeepsThemClear) {
    ASSERT_EQ(open("holderamp.dll", 2, 1), 0);
    constexpr std::int32_t kInhibit = status(0xBFFC0DE4);
    EXPECT_EQ(move(0.03, -0.01, -0.03, -0.03), kInhibit) << "an outline without points";
    shape({0.01, 0.005}, {0, -0.01});
    const struct {
        double headX, headY, targetX, targetY;
        std::int32_t result;
    } cases[] = {
        {0.03, -0.01, -0.03, -0.03, 0},       {0.03, 0.02, -0.03, -0.03, 4},        {-0.04, -0.03, -0.02, -0.01, 3},
        {0.04, -0.03, -0.03, 0.03, kInhibit}, {-0.03, -0.01, 0.03, 0.01, kInhibit}, {0.03, -0.03, 0.03, -0.04, 0},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(move(row.headX, row.headY, row.targetX, row.targetY), row.result) << row.headX << " " << row.targetX;
        EXPECT_EQ(move(-row.headX, row.headY, row.targetX, row.targetY, 1), row.result) << "mirrored";
    }
    EXPECT_EQ(move(0.03, -0.01, std::nan(""), -0.03), status(0xBFFC0DE6));

    driver_->checksShroud = 1;
    EXPECT_EQ(move(0.03, -0.01, -0.03, -0.035), kInhibit) << "beyond 45 mm";
    EXPECT_EQ(move(0.04, -0.05, 0.03, -0.03), 3) << "from below the disk without a look at the paths";

    // An outline that lies behind the spindle as a whole has no near point to test at the end.
    driver_->checksShroud = 0;
    shape({-0.01, -0.02}, {-0.01, -0.02});
    EXPECT_EQ(move(0.05, -0.05, 0.05, -0.04), 0);
}

TEST_F(BaseLibraries, WhatReachesBehindTheSpindleStaysInsideTheShroud) {
    ASSERT_EQ(open("holderamp.dll", 2, 1), 0);
    constexpr std::int32_t kInhibit = status(0xBFFC0DE4);
    shape({0.01, 0.01, -0.02}, {0, -0.03, -0.03}); // its far corner lies 8 mm beyond the head and 5 mm below
    const struct {
        const char* why;
        double headX, headY, targetX, targetY;
        std::int32_t withShroud, without;
    } cases[] = {
        {"the corner would stand outside the shroud", 0.06, -0.01, 0.06, 0.015, kInhibit, 0},
        {"there, but below the shroud's edge", 0.06, -0.01, 0.06, 0.009, 0, 0},
        {"X first takes it through the shroud", 0.04, 0.02, 0.09, 0, 4, 3},
        {"the way back", 0.09, 0, 0.04, 0.02, 3, 3},
        {"no route to that place: X first meets the hub, Y first passes above it", -0.03, -0.005, 0.04, 0.02, kInhibit,
         kInhibit},
    };
    for (const auto& row : cases) {
        for (const bool checksShroud : {true, false}) {
            SCOPED_TRACE(row.why);
            driver_->checksShroud = checksShroud;
            const std::int32_t result = checksShroud ? row.withShroud : row.without;
            EXPECT_EQ(move(row.headX, row.headY, row.targetX, row.targetY), result);
            EXPECT_EQ(move(-row.headX, row.headY, row.targetX, row.targetY, 1), result) << "mirrored";
        }
    }
}

TEST_F(BaseLibraries, PlainCassettesGoAroundTheHub) {
    ASSERT_EQ(open("cassette.dll", 1, 1), 0);
    for (double& dimension : driver_->hgaDim)
        dimension = 0;
    constexpr std::int32_t kInhibit = status(0xBFFC0DE4);
    shape({0.005}, {-0.01});
    EXPECT_EQ(move(0.015, 0.03, 0.015, 0.03), 0);
    EXPECT_EQ(move(0.025, 0.02, 0.025, 0.02), kInhibit) << "the last point beside the hub";

    shape({-0.03}, {-0.03}); // keeps the targets below free, so that only the way counts
    EXPECT_EQ(move(0.02, -0.02, -0.02, -0.02), 0) << "one axis";
    EXPECT_EQ(move(0.02, 0.01, 0.0, -0.03), 4);
    EXPECT_EQ(move(-0.005, -0.05, 0.0, -0.045), 0);

    ASSERT_EQ(open("cassette.dll", 3, 1), 0);
    shape({0.005}, {-0.01});
    EXPECT_EQ(move(0.015, 0.03, 0.015, 0.03), kInhibit) << "the last point above the hub";
    EXPECT_EQ(move(0.025, 0.02, 0.025, 0.02), 0);
}

TEST_F(BaseLibraries, TheDriverMayAskForTheOffsetWhileItMoves) {
    ASSERT_EQ(open("cassette.dll", 3, 1), 0);
    shape({0.005}, {-0.01}, 0.5);
    static HcpHandle handle;
    static double x;
    handle = handle_;
    driver_->duringMove = [] {
        double y;
        Library::load("cassette.dll")->function<decltype(&hcp_offset_Q)>("hcp_offset_Q")(handle, &x, &y);
    };
    EXPECT_EQ(move(0.525, 0.05, 0.525, 0.04), 0);
    EXPECT_EQ(x, 0.5);
}

class Plugins : public Cassette {
protected:
    std::int32_t open(const char* library, const char* name) {
        library_ = Library::load(library);
        return PLUGIN(init)(kDriverSession, name, &handle_);
    }

    std::shared_ptr<Library> library_;
    HcpHandle handle_ = 0;
};

TEST_F(Plugins, K7846KeepsItsBodyOffTheDisk) {
    ASSERT_EQ(open("k7846_88139.dll", "K7846_88139"), 0);
    double x, y;
    EXPECT_EQ(PLUGIN(offset_Q)(handle_, &x, &y), 0);
    EXPECT_DOUBLE_EQ(x, 0.0429);
    EXPECT_DOUBLE_EQ(y, -0.04005 - 0.003);

    driver_->margin = driver_->hgaDim[0] = driver_->hgaDim[1] = 0;
    EXPECT_EQ(PLUGIN(moveHead)(handle_, 0.06, 0, 0.02, 0, 0), status(0xBFFC0D61));
    EXPECT_EQ(PLUGIN(moveHead)(handle_, -0.09, 0.01, 0.06, 0.01, 0), status(0xBFFC0D61)) << "straight across the disk";
    EXPECT_TRUE(driver_->moves.empty());
    EXPECT_EQ(PLUGIN(moveHead)(handle_, 0.07, 0.01, 0.06, 0.01, 0), 0);
    EXPECT_EQ(PLUGIN(moveHead)(handle_, -0.07, 0.01, 0.06, 0.01, 1), 0) << "the same way on the other face";
    EXPECT_EQ(driver_->moves.size(), 2u);
    EXPECT_EQ(PLUGIN(close)(handle_), 0);
    EXPECT_EQ(PLUGIN(close)(handle_), status(0xBFFC0DE0));
    EXPECT_EQ(open("k7846_88137.dll", "K7846-88138"), status(0xBFFC0DE2));
}

TEST_F(Plugins, K7846JudgesTheLegsThatTheStageWillDrive) {
    ASSERT_EQ(open("k7846_88137.dll", "K7846-88137"), 0);
    driver_->margin = driver_->hgaDim[1] = 0;
    driver_->hgaDim[0] = 0.06;
    // The head's straight way passes the hub, so Y goes first, and that takes the body over the rim of the disk.
    EXPECT_EQ(PLUGIN(moveHead)(handle_, -0.015, -0.01, 0.09, 0.015, 0), status(0xBFFC0D61));
    EXPECT_TRUE(driver_->moves.empty());
    EXPECT_EQ(PLUGIN(moveHead)(handle_, -0.015, -0.01, 0.09, -0.005, 0), 0);
    ASSERT_EQ(driver_->moves.size(), 1u);
    EXPECT_EQ(driver_->moves[0].mode, 4);
}

TEST_F(Plugins, TheJigFollowsTheOutlineOfTheUser) {
    driver_->hgaDim[0] = driver_->hgaDim[1] = 0;
    driver_->formX = {0.005};
    driver_->formY = {-0.01};
    ASSERT_EQ(open("plainjig1.dll", "plainjig1"), 0);
    EXPECT_EQ(PLUGIN(moveHead)(handle_, 0.015, 0.04, 0.015, 0.035, 0), 0);
    driver_->formY = {-0.03};
    EXPECT_EQ(PLUGIN(moveHead)(handle_, 0.015, 0.04, 0.015, 0.035, 0), status(0xBFFC0DE4));
    driver_->failure = status(0xBFFC0D30);
    EXPECT_EQ(PLUGIN(moveHead)(handle_, 0.015, 0.04, 0.015, 0.035, 0), status(0xBFFC0D30));
    EXPECT_EQ(driver_->moves.size(), 1u);
}

std::string definition(std::string_view name, std::string_view baseType, std::string_view forms,
                       std::string_view offset = "<PosOffset><PosXY X='0.01' Y=' -5e-3 '/></PosOffset>") {
    std::string text = "<Cassettes><Cassette BaseType='" + std::string(baseType) + "' RefPoint='HGA_END'>";
    text += "<CassetteNames><CassetteName>Other</CassetteName><CassetteName> " + std::string(name) +
            "</CassetteName></CassetteNames>";
    return text + std::string(offset) + std::string(forms) + "</Cassette></Cassettes>";
}

TEST_F(Plugins, DefinitionFilesAreSearchedInTheirOrder) {
    const std::string inner = "<PosInnerForm><PosXY X='0.005' Y='-0.005'/><PosXY X='0.005' Y='-0.035'/></PosInnerForm>";
    const std::string outer = "<PosOuterForm><PosXY X='0' Y='0'/></PosOuterForm>";
    const std::string plain = "K7840_Conventional";
    std::string many = "<PosInnerForm>";
    for (int i = 0; i < 257; ++i)
        many += "<PosXY X='0' Y='0'/>";
    many += "</PosInnerForm>";
    auto offsetAt = [](int thousandths) {
        return "<PosOffset><PosXY X='0.00" + std::to_string(thousandths) + "' Y='0'/></PosOffset>";
    };
    auto write = [&](const std::string& file, const std::string& content) {
        environment_.write("home/config/cassette/" + file, content);
    };
    EXPECT_EQ(open("traysetup.dll", "Std-1"), status(0xBFFC0DE2)) << "no directory";

    // Each of these is passed over, and the sound definition after them counts.
    write("0.xml", "<broken");
    write("1.xml", definition("Std-1", plain, inner + outer));
    write("2.xml", definition("Std-1", "k7840_conventional", inner));
    write("3.xml", definition("Std-1", plain, inner, ""));
    write("4.xml", definition("Std-1", plain, ""));
    write("5.xml", definition("Std-1", plain, many));
    write("6.xml", definition("Std-1", plain, inner, "<PosOffset><PosXY X='1mm' Y='0'/></PosOffset>"));
    write("7.xml", "<Outer BaseType='K7840_Conventional' RefPoint='HGA_END'>" + definition("Inner", plain, inner) +
                       "<CassetteNames><CassetteName>Std-1</CassetteName></CassetteNames></Outer>");
    write("B.xml", definition("STD-1", plain, inner, offsetAt(2)));
    write("a.xml", definition("Std-1", plain, inner, offsetAt(3)));
    write("under.XML", definition("Under_1", "K7840_AOC", inner + outer));

    double x = 0, y = 0;
    char name[256];
    ASSERT_EQ(open("traysetup.dll", "std-1"), 0);
    EXPECT_EQ(PLUGIN(offset_Q)(handle_, &x, &y), 0);
    EXPECT_EQ(x, 0.002);
    EXPECT_EQ(PLUGIN(hgaCassette_Q)(handle_, name), 0);
    EXPECT_STREQ(name, "std-1");

    platform::registry::Disposition disposition;
    platform::registry::create(platform::kVersionKey, disposition);
    platform::writeRegText(platform::kVersionKey, "CassConfigPrimaryFiles", "none.xml;;A.XML;");
    ASSERT_EQ(open("traysetup.dll", "Std-1"), 0);
    EXPECT_EQ(PLUGIN(offset_Q)(handle_, &x, &y), 0);
    EXPECT_EQ(x, 0.003);

    ASSERT_EQ(open("traysetup.dll", "Under-1"), 0) << "a definition may spell the name with _";
    EXPECT_EQ(open("traysetup.dll", "Std_1"), status(0xBFFC0DE2));
}

} // namespace
