// Whether the head of the signal model flies is the affair of the spinstand that a session has open, on every route.
#include "rig/k7849.h"
#include "rig/signal/signal_model.h"
#include "tests/capi/fixture.h"

namespace test {
namespace {

class LiftedHead : public SessionTest, public testing::WithParamInterface<std::string> {
protected:
    /// Of a track of 0.4 V, whatever the session has done to currents and gains.
    static double amplitude() {
        rig::SignalModel& model = rig::signalModel();
        model.releaseHead();
        return model.readAmplitudeVolts();
    }
    static void write(std::vector<bool> magnetisation) {
        rig::signalModel().releaseHead();
        rig::signalModel().write({1e8, std::move(magnetisation)});
    }
};

TEST_P(LiftedHead, ReadsAndWritesNothingUntilItsSpinstandIsClosed) {
    const std::string route = GetParam();
    if (route == "PlugIn") usePlugInSpinstand();
    if (route == "PlugInWithSequences") usePlugInSpinstand("vspsimseq_32.dll");
    if (route == "Micro") useComponentSpinstand("vmxt7849_32", "Vmxt7849.CoDriver");
    open({kHeadInterface, kSpinstand});
    if (route == "Adapter") driveOn();
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    write({true, false});
    const double radius = rig::signalModel().headPositionMetres(), flying = amplitude();
    EXPECT_GT(flying, 0.1);

    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    // These two lower their heads again at home.
    if (route == "Micro") {
        std::uint8_t lift[] = {0x4A, 0x10};
        rig::instrument(rig::kMicroSpinstand)->transfer(spinstand::micro::kCommandPipe, lift);
    } else if (route == "Adapter") {
        ASSERT_STATUS(tkr7300_spinStand_sendCommand(session, "M4=0"), 0);
        for (char isUp[tkr7300_TEXT_SIZE] = ""; *isUp != '1';)
            ASSERT_STATUS(tkr7300_spinStand_sendQuery(session, "M55", isUp), 0);
    }
    rig::signalModel().setHeadRadius(radius);
    EXPECT_LT(amplitude(), flying / 50);
    write({true});

    ASSERT_STATUS(tkr7300_close(session, statuses), 0);
    rig::signalModel().setHeadRadius(radius);
    EXPECT_NEAR(amplitude(), flying, flying / 50);
}

INSTANTIATE_TEST_SUITE_P(, LiftedHead, testing::Values("Adapter", "PlugIn", "PlugInWithSequences", "Micro"),
                         [](const auto& info) { return info.param; });

} // namespace
} // namespace test
