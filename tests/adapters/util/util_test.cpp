#include "vmxt7300util.h"
#include "vsputil.h"

#include "platform/registry.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <gtest/gtest.h>

namespace registry = platform::registry;

namespace {

constexpr int32_t kFailed = static_cast<int32_t>(0x80000000);
const char kVersion[] = "SOFTWARE\\Corvane\\Corvane K7300/K7301\\C.01.00";
const std::string kVsp = "SOFTWARE\\Corvane\\Corvane K7300/K7301\\vsp";

class Util : public testing::Test {
protected:
    std::vector<std::uint8_t> stored(const std::string& path, const char* name) {
        registry::Value value;
        EXPECT_EQ(registry::query(path, name, value), registry::kSuccess) << name;
        return value.data;
    }

    test::Environment environment_;
    char text_[1024] = "old";
};

using Bytes = std::vector<std::uint8_t>;

TEST_F(Util, DirectoriesAndTheFilesInThem) {
    EXPECT_EQ(vmxt7300util_getInstallDir(text_), kFailed);
    EXPECT_STREQ(text_, "");

    environment_.write("home/plugins/cass/libk7846_88137.so", "");
    environment_.write("home/plugins/cass/libcassette.so", "");
    environment_.write("home/plugins/cass/readme.txt", "");
    environment_.write("home/plugins/lumo/a.LUMO", "");
    const char directory[] = "C:\\Program Files\\Corvane\\K7300\\plugins\\cass";
    ASSERT_EQ(vmxt7300util_setValueStr(kVersion, "CassPluginsDir", directory), 0);
    ASSERT_EQ(vmxt7300util_setValueStr(kVersion, "HampPluginsDir", "C:\\none"), 0);
    ASSERT_EQ(vmxt7300util_setValueStr(kVersion, "LumoPluginsDir", "C:\\Program Files\\Corvane\\K7300\\plugins\\lumo"),
              0);
    EXPECT_EQ(vmxt7300util_getCassFileDir(text_), 0);
    EXPECT_STREQ(text_, directory);

    int32_t count = -1;
    char first[260], second[260] = "";
    char* names[] = {first, second};
    EXPECT_EQ(vmxt7300util_getCassFileListNum(&count), 0);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(vmxt7300util_getCassFileList(names), 0);
    EXPECT_STREQ(first, "cassette.dll");
    EXPECT_STREQ(second, "k7846_88137.dll");
    EXPECT_EQ(vmxt7300util_getHampLumoFileList(names), 0);
    EXPECT_STREQ(first, "a.LUMO");
    EXPECT_EQ(vmxt7300util_getHampFileListNum(&count), 0);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(vmxt7300util_getHampFileList(names), 0);
    EXPECT_STREQ(first, "");
}

TEST_F(Util, ValuesKeepTheFormThatTheOtherLibrariesRead) {
    double number = 1;
    int32_t integer = 1;
    EXPECT_EQ(vmxt7300util_getCableCoef(&number), kFailed);
    EXPECT_EQ(number, 0);
    ASSERT_EQ(vmxt7300util_setCableCoef(1.0), 0);
    EXPECT_EQ(stored("SOFTWARE\\Corvane\\Corvane K7300/K7301\\Calibration", "coef"),
              (Bytes{0x1D, 0xCD, 0x65, 0, 0, 0, 0, 1}));
    EXPECT_EQ(vmxt7300util_getCableCoef(&number), 0);
    EXPECT_EQ(number, 1.0);

    const char key[] = "SOFTWARE\\Bench\\Deep";
    ASSERT_EQ(vmxt7300util_setValueInt(key, "i", 0x12345678), 0);
    EXPECT_EQ(stored(key, "i"), (Bytes{0x12, 0x34, 0x56, 0x78}));
    EXPECT_EQ(vmxt7300util_getValueInt(key, "I", &integer), 0);
    EXPECT_EQ(integer, 0x12345678);
    ASSERT_EQ(vmxt7300util_setValueDbl(key, "d", -2.5), 0);
    EXPECT_EQ(stored(key, "d"), (Bytes{0xA5, 0x40, 0xBE, 0x40, 0, 0, 0, 2}));

    EXPECT_EQ(vmxt7300util_deleteKey("SOFTWARE\\Bench"), kFailed);
    EXPECT_EQ(vmxt7300util_deleteValue(key, "i"), 0);
    EXPECT_EQ(vmxt7300util_deleteValue(key, "i"), kFailed);
    EXPECT_EQ(vmxt7300util_deleteKey(key), 0);
    EXPECT_EQ(vmxt7300util_getValueStr(key, "i", text_), kFailed);
}

TEST_F(Util, InstallsSelectsAndRemovesASpinstandDriver) {
    int32_t type = -1;
    int16_t on = -1;
    EXPECT_EQ(vsputil_type_Q(&type), 0);
    EXPECT_EQ(type, 0);
    ASSERT_EQ(vsputil_installDriver("K7849A", "Vmxt7849.CoDriver"), 0);
    EXPECT_EQ(stored(kVsp, "enable"), (Bytes{0, 0, 0, 1}));
    EXPECT_EQ(vsputil_currentSpinstand_Q(text_), 0);
    EXPECT_STREQ(text_, "K7849A");
    EXPECT_EQ(vsputil_driver_Q("k7849a", text_), 0);
    EXPECT_STREQ(text_, "Vmxt7849.CoDriver");

    EXPECT_EQ(vsputil_type(0x00020001), 0);
    EXPECT_EQ(vsputil_enable_Q(&on), 0);
    EXPECT_EQ(on, 1);
    EXPECT_EQ(vsputil_enable(-1), 0);
    EXPECT_EQ(stored(kVsp, "enable"), (Bytes{0, 0, 0xFF, 0xFF}));

    EXPECT_EQ(vsputil_uninstallDriver("K7849A"), 0);
    EXPECT_EQ(vsputil_uninstallDriver("K7849A"), static_cast<int32_t>(0xBFFC0DC1));
    EXPECT_EQ(vsputil_driver_Q("K7849A", text_), static_cast<int32_t>(0xBFFC0DC1));
    EXPECT_STREQ(text_, "");
}

TEST_F(Util, TheDriverListEndsAtFifty) {
    char buffers[50][256];
    char* names[50];
    for (int i = 0; i < 50; ++i)
        names[i] = buffers[i];
    int32_t count = -1;
    // Directories of the installation are no spinstand drivers, even while the list is missing.
    ASSERT_EQ(vmxt7300util_setValueStr(kVersion, "InstallDir", "C:\\K7300"), 0);
    EXPECT_EQ(vsputil_spinstandList_Q(names, &count), static_cast<int32_t>(0xBFFC0DC1));

    for (int i = 0; i < 50; ++i)
        ASSERT_EQ(vsputil_addDriver(("driver" + std::to_string(i)).c_str(), "file"), 0);
    EXPECT_EQ(vsputil_addDriver("one more", "file"), static_cast<int32_t>(0xBFFC0DC4));
    EXPECT_EQ(vsputil_spinstandList_Q(names, &count), 0);
    EXPECT_EQ(count, 50);
    EXPECT_STREQ(names[49], "driver49");
    ASSERT_EQ(vmxt7300util_setValueStr((kVsp + "\\Drivers").c_str(), "one more", "file"), 0);
    EXPECT_EQ(vsputil_spinstandList_Q(names, &count), static_cast<int32_t>(0xBFFC0DC2));
    EXPECT_EQ(count, 0);
}

TEST_F(Util, NullPointersAreRefusedAndChangeNothing) {
    int32_t number = 0;
    for (int32_t status : {vmxt7300util_getInstallDir(nullptr), vmxt7300util_getCableCoef(nullptr),
                           vmxt7300util_getValueInt(nullptr, "a", &number), vmxt7300util_getCassFileList(nullptr),
                           vmxt7300util_setValueStr("SOFTWARE\\New", "a", nullptr), vmxt7300util_deleteKey(nullptr)})
        EXPECT_EQ(status, kFailed);
    for (int32_t status :
         {vsputil_addDriver(nullptr, "a.dll"), vsputil_installDriver("a", nullptr), vsputil_currentSpinstand(nullptr)})
        EXPECT_STATUS(status, 0xBFFC0DC3);
    for (int32_t status : {vsputil_uninstallDriver(nullptr), vsputil_spinstandList_Q(nullptr, &number),
                           vsputil_driver_Q("a", nullptr), vsputil_type_Q(nullptr), vsputil_enable_Q(nullptr)})
        EXPECT_STATUS(status, 0xBFFC0DC1);
    EXPECT_EQ(registry::open("SOFTWARE\\New"), registry::kNotFound);
    EXPECT_EQ(registry::open(kVsp), registry::kNotFound);
}

TEST_F(Util, AnEntryThatCouldNotBeReadBackIsNotWritten) {
    EXPECT_EQ(vsputil_addDriver("fits", std::string(1023, 'a').c_str()), 0);
    EXPECT_STATUS(vsputil_addDriver("too large", std::string(1024, 'a').c_str()), 0xBFFC0DC3);
    char* names[] = {text_};
    int32_t count = 0;
    EXPECT_EQ(vsputil_spinstandList_Q(names, &count), 0);
    EXPECT_EQ(count, 1);
}

} // namespace
