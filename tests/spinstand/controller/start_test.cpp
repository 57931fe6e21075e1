#include "tests/spinstand/controller/spinstand_fixture.h"

#include <gmock/gmock.h>

namespace {

using namespace spinstand;
using test::failure;
using testing::ElementsAre;

class Start : public test::SpinstandTest {};

TEST_F(Start, eachLibraryServesItsOwnTypeOnly) {
    const std::string types[] = {"k", "h", "n", "g"};
    for (const std::string& spinstand : types) {
        bench(spinstand);
        for (const std::string& library : types) {
            SCOPED_TRACE("k7840" + library + " on type " + spinstand);
            EXPECT_EQ(get(library), library == spinstand ? 0 : kLibraryMismatch);
            EXPECT_EQ(control != nullptr, library == spinstand);
        }
    }
}

TEST_F(Start, stopsTheSpindleAndStartsTheControllerAnew) {
    bench("k");
    machine->startLog();
    ASSERT_EQ(get("k"), 0);
    EXPECT_THAT(sent(), ElementsAre("I3=2", "I5=2", "I9=0", "M99=0",                         //
                                    "I3=2", "I5=2", "I9=0", "M99=0", "M4=0", "M2=1", "#5J/", //
                                    "$$$", "I3=2",                                           //
                                    "I3=2", "I5=2", "I9=0", "M99=0", "P104=400.000000", "P105=50.000000", "M957=0"));
}

TEST_F(Start, aHomingResetWorksOnEveryType) {
    for (const char* type : {"k", "h", "n", "g"}) {
        SCOPED_TRACE(type);
        open(type);
        EXPECT_EQ(ask<std::int16_t>(&CControl::headLoad_Q), 1);
        EXPECT_EQ(ask<std::int16_t>(&CControl::diskClamp_Q), 0);
        release();
    }
}

} // namespace
