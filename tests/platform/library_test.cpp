#include "platform/library.h"

#include "platform/paths.h"
#include "tests/support/environment.h"

#include <gtest/gtest.h>

using platform::Library;
using platform::LibraryError;

namespace {

using Next = int (*)();

LibraryError::Reason reasonOf(const std::function<void()>& load) {
    try {
        load();
    } catch (const LibraryError& error) {
        return error.reason;
    }
    throw std::logic_error("loaded");
}

TEST(Library, LoadsByTheNamesOfTablesAndFindsByNameAndOrdinal) {
    auto library = Library::load("SAMPLE_32.DLL");
    auto next = library->function<Next>("sample_next");
    ASSERT_TRUE(next);
    int count = next();
    auto again = Library::load("sample_32");
    EXPECT_EQ(again->function<Next>(7)(), count + 1);
    EXPECT_EQ(library->find("sample_previous"), nullptr);
    EXPECT_EQ(library->find(8), nullptr);
    EXPECT_EQ(library->find(9), nullptr);
    // The functions of a library that this one links are not its own.
    EXPECT_EQ(library->find("strlen"), nullptr);
}

TEST(Library, TellsAMissingFileFromADamagedOneAndFromANameThatLeadsElsewhere) {
    test::Environment environment;
    auto directory = environment.write("plugins/libBroken.so", "no library").parent_path();
    std::filesystem::copy_file(platform::libraryDirectory() / "libsample_32.so", directory / "libmine.so");

    EXPECT_EQ(reasonOf([] { Library::load("none.dll"); }), LibraryError::Reason::notFound);
    EXPECT_EQ(reasonOf([] { Library::loadFromSetting("/none/none.dll"); }), LibraryError::Reason::notFound);
    EXPECT_EQ(reasonOf([&] { Library::loadFrom(directory, "BROKEN.dll"); }), LibraryError::Reason::notLoadable);
    EXPECT_TRUE(Library::loadFromSetting((directory / "Mine.dll").string())->find("sample_next"));
    for (std::string name : {"../lib/sample_32.dll", "..", "", "c:sample_32.dll", "a\\b.dll", "a\nb"})
        EXPECT_EQ(reasonOf([&] { Library::load(name); }), LibraryError::Reason::refusedName) << name;
}

} // namespace
