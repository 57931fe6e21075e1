// The alignment library on the simulated bench.
#include "platform/library.h"
#include "rig/signal/trigger_lines.h"
#include "tests/alignment/spinstands.h"
#include "tests/capi/fixture.h"
#include "tkr7840.h"
#include "vmxt7300align.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <future>
#include <set>

namespace test {
namespace {

using namespace testing;

const std::vector<const char*> kResources = {kHeadInterface, kFilterMatrix,     kSpinstand,
                                             kDataGenerator, kSpectrumAnalyser, kParametric};
constexpr std::int16_t kStep = 0, kSweep = 1;

class AlignmentLibrary : public Test {
protected:
    ~AlignmentLibrary() override { vmxt7300align_close(session); }

    std::int32_t init(const std::vector<const char*>& resources = kResources) {
        prepareInstallation();
        return vmxt7300align_init(static_cast<std::int16_t>(resources.size()), resources.data(), &session);
    }

    /// Up to where preProcess comes next.
    void start(const Spinstand& spinstand = kSpinstands[0]) {
        spinstand.putOnBench(environment);
        ASSERT_STATUS(init(), 0);
        const double* hga = kBenchHga;
        ASSERT_STATUS(vmxt7300align_hgaDimension(session, hga[0], hga[1], hga[2], hga[3], hga[4]), 0);
        ASSERT_STATUS(vmxt7300align_hgaCassette(session, kBenchCassette), 0);
        ASSERT_STATUS(vmxt7300align_spindleRPM(session, 5400), 0);
        ASSERT_STATUS(vmxt7300align_driveState(session, 1), 0);
        ASSERT_STATUS(vmxt7300align_assumRadius(session, spinstand.radius), 0);
        ASSERT_STATUS(vmxt7300align_radiusSkew(session, spinstand.radius, 0), 0);
        testSystem = read(vmxt7300align_instrSession_Q);
        ASSERT_STATUS(tkr7300_writeCurrent(testSystem, 0.02), 0);
        ASSERT_STATUS(tkr7300_eraseCurrent(testSystem, 0.02), 0);
        ASSERT_STATUS(tkr7300_senseCurrent(testSystem, 0.005), 0);
    }

    std::int32_t tune(std::int16_t mode) const {
        EXPECT_STATUS(vmxt7300align_tuneStart(session, mode), 0);
        EXPECT_STATUS(vmxt7300align_wai(session, 0), 0);
        return read(vmxt7300align_sequenceStatus_Q);
    }
    void align() const {
        ASSERT_STATUS(vmxt7300align_preProcess(session), 0);
        ASSERT_STATUS(tune(kStep), 0);
        ASSERT_STATUS(tune(kSweep), 0);
        ASSERT_STATUS(vmxt7300align_storeData(session), 0);
        ASSERT_STATUS(vmxt7300align_postProcess(session), 0);
    }

    /// Lets `begin` start work, whose first measurement then lasts until it is aborted.
    template <typename Begin>
    static void hangIn(Begin begin) {
        std::atomic<bool> hangs = false;
        const rig::TriggerInput slow(kParametric, rig::TriggerInput::Role::reader, [&](const rig::Trigger&) {
            hangs = true;
            hangs.notify_all();
            return std::chrono::hours(100);
        });
        begin();
        hangs.wait(false);
    }
    void hangInSweep() const {
        hangIn([this] { EXPECT_STATUS(vmxt7300align_tuneStart(session, kSweep), 0); });
    }

    template <typename... Values>
    std::conditional_t<sizeof...(Values) == 1, std::tuple_element_t<0, std::tuple<Values...>>, std::tuple<Values...>>
    read(std::int32_t (*query)(std::uint32_t, Values*...)) const {
        std::tuple<Values...> values{};
        EXPECT_STATUS(std::apply([&](Values&... each) { return query(session, &each...); }, values), 0);
        if constexpr (sizeof...(Values) == 1)
            return std::get<0>(values);
        else
            return values;
    }

    Environment environment;
    std::uint32_t session = 0, testSystem = 0;
};

class AlignmentLibraryOnEachSpinstand : public AlignmentLibrary, public WithParamInterface<Spinstand> {};

TEST_P(AlignmentLibraryOnEachSpinstand, FindsTheTrueCentreAndTheGap) {
    start(GetParam());
    EXPECT_EQ(read(vmxt7300align_hgaFace_Q), GetParam().face);
    align();
    GetParam().expectStoredCentreIsTrue();
    EXPECT_THAT(read(vmxt7300align_readWriteGap_Q),
                FieldsAre(DoubleNear(GetParam().gapX * 1e-6, 0.1e-6), DoubleNear(GetParam().gapY * 1e-6, 0.35e-6)));
    EXPECT_THAT(read(vmxt7300align_radiusSkew_Q), FieldsAre(GetParam().radius, 0));
}
INSTANTIATE_TEST_SUITE_P(, AlignmentLibraryOnEachSpinstand, ValuesIn(kSpinstands), PrintToStringParamName());

class AlignmentLibraryOnEachFace : public AlignmentLibraryOnEachSpinstand {};

TEST_P(AlignmentLibraryOnEachFace, WorksFourTimesOnOneDisk) {
    start(GetParam());
    for (int run = 0; run < 4; ++run) {
        align();
        GetParam().expectStoredCentreIsTrue(run == 0 ? 2 : 5);
    }
}
INSTANTIATE_TEST_SUITE_P(, AlignmentLibraryOnEachFace, Values(kSpinstands[0], kSpinstands[1]),
                         PrintToStringParamName());

TEST_F(AlignmentLibrary, ShowsHowTheStepsGetOn) {
    start();
    std::int16_t valid = 1;
    std::vector<double> profile(vmxt7300align_PROFILE_POINTS, -1);
    ASSERT_STATUS(vmxt7300align_preProcess(session), 0);
    EXPECT_STATUS(vmxt7300align_trackProfileData_Q(session, &valid, profile.data()), 0);
    EXPECT_EQ(valid, 0);
    EXPECT_THAT(profile, Each(-1));

    const auto [startX, startY] = read(vmxt7300align_stageCounter_Q);
    ASSERT_STATUS(tune(kStep), 0);
    EXPECT_THAT(read(vmxt7300align_estimatePos_Q), FieldsAre(DoubleNear(startX, 100), DoubleNear(startY + 4000, 2001)));
    EXPECT_EQ(read(vmxt7300align_estimatePos_Q), read(vmxt7300align_stageCounter_Q));
    EXPECT_THAT(read(vmxt7300align_calData_Q), FieldsAre(380000, 0));

    EXPECT_STATUS(vmxt7300align_trackProfileData_Q(session, &valid, profile.data()), 0);
    EXPECT_EQ(valid, 1);
    const auto top = std::ranges::max_element(profile);
    EXPECT_THAT(read(vmxt7300align_peakDetect_Q),
                FieldsAre(1, DoubleNear((top - profile.begin()) * 1.2e-7 - 6e-6, 1e-15), *top));
    EXPECT_STATUS(vmxt7300align_trackProfileData_Q(session, &valid, profile.data()), 0);
    EXPECT_EQ(valid, 0);

    // Without its set-up there is no profile, and the old one does not count.
    ASSERT_STATUS(vmxt7300align_postProcess(session), 0);
    EXPECT_STATUS(tune(kStep), 0x80001003);
    EXPECT_THAT(read(vmxt7300align_peakDetect_Q), FieldsAre(0, 0, 0));
}

TEST_F(AlignmentLibrary, AHeadThatStandsAtSkewZeroAlreadyGetsItsEstimateToo) {
    start();
    align();
    ASSERT_STATUS(vmxt7300align_radiusSkew(session, 0.03, 0), 0);
    ASSERT_STATUS(vmxt7300align_preProcess(session), 0);
    const double startY = std::get<1>(read(vmxt7300align_stageCounter_Q));
    ASSERT_STATUS(tune(kStep), 0);
    EXPECT_THAT(read(vmxt7300align_stageCounter_Q), FieldsAre(_, DoubleNear(startY + 1000, 1))) << "only the probe";
    EXPECT_EQ(read(vmxt7300align_estimatePos_Q), read(vmxt7300align_stageCounter_Q));
}

TEST_F(AlignmentLibrary, TellsWhenItFindsNoTrack) {
    start();
    ASSERT_STATUS(vmxt7300align_preProcess(session), 0);
    ASSERT_STATUS(vmxt7300align_radiusSkew(session, 0.035, 0), 0);
    const auto [x, y] = read(vmxt7300align_stageCounter_Q);
    EXPECT_STATUS(tune(kSweep), 0x80001006);
    EXPECT_THAT(read(vmxt7300align_stageCounter_Q), FieldsAre(DoubleNear(x + 640, 0.1), y));
    EXPECT_THAT(read(vmxt7300align_peakDetect_Q), FieldsAre(0, 0, 0));
}

TEST_F(AlignmentLibrary, StartsOneWorkerAndOnlyWithTheDriveOn) {
    start();
    EXPECT_STATUS(vmxt7300align_wai(session, 0), 0);
    EXPECT_STATUS(vmxt7300align_wai(session, 10), 0xBFFF0015);
    EXPECT_STATUS(vmxt7300align_abort(session), 0xBFFF0030);
    EXPECT_STATUS(vmxt7300align_tuneStart(session, 2), 0x80001003);
    ASSERT_STATUS(vmxt7300align_preProcess(session), 0);

    hangInSweep();
    EXPECT_STATUS(vmxt7300align_tuneStart(session, kStep), 0x80001009);
    EXPECT_STATUS(vmxt7300align_preProcess(session), 0x80001009);
    EXPECT_STATUS(vmxt7300align_wai(session, 10), 0xBFFF0015);
    EXPECT_STATUS(read(vmxt7300align_sequenceStatus_Q), 0);
    EXPECT_STATUS(vmxt7300align_abort(session), 0);
    EXPECT_STATUS(read(vmxt7300align_sequenceStatus_Q), 0xBFFF0030);
    EXPECT_STATUS(vmxt7300align_wai(session, 10), 0);

    EXPECT_STATUS(tune(kStep), 0);
    ASSERT_STATUS(vmxt7300align_driveState(session, 0), 0);
    EXPECT_STATUS(vmxt7300align_tuneStart(session, kStep), 0x80001009);
}

TEST_F(AlignmentLibrary, CloseEndsTheWorkerAndPutsTheSpinstandBack) {
    start();
    const auto controller = Spinstand::controller();
    EXPECT_EQ(controller->value("I128"), 30 * 16);
    EXPECT_EQ(controller->value("I328"), 30 * 16);
    ASSERT_STATUS(vmxt7300align_preProcess(session), 0);
    hangInSweep();

    EXPECT_STATUS(vmxt7300align_close(session), 0);
    EXPECT_STATUS(tkr7300opt_checkId(testSystem), 0x80000001);
    EXPECT_EQ(controller->value("I128"), 160);
    EXPECT_EQ(controller->value("I328"), 160);
    EXPECT_EQ(controller->value("P2"), 0);
    EXPECT_STATUS(vmxt7300align_wai(session, 0), 0x80000001);
    EXPECT_STATUS(vmxt7300align_close(session), 0);
}

TEST_F(AlignmentLibrary, AnotherThreadCanAbortThePreprocessing) {
    start();
    std::future<std::int32_t> preprocessing;
    hangIn([&] { preprocessing = std::async(std::launch::async, vmxt7300align_preProcess, session); });
    EXPECT_STATUS(vmxt7300align_abort(session), 0);
    EXPECT_STATUS(preprocessing.get(), 0xBFFF0030);
    EXPECT_STATUS(vmxt7300align_preProcess(session), 0);
}

TEST_F(AlignmentLibrary, TheDiskTurnsOnUnderAHeadThatDoesNotUnload) {
    start(kSpinstands[1]);
    const auto controller = Spinstand::controller();
    EXPECT_THAT(controller->value("M595"), Lt(0)); // the other way round for face 1
    controller->set("M54", 1);
    controller->set("M55", 0);
    EXPECT_THAT(vmxt7300align_driveState(session, 0), Lt(0));
    EXPECT_EQ(controller->value("P2"), 1);
    EXPECT_EQ(read(vmxt7300align_driveState_Q), 1);
    EXPECT_STATUS(vmxt7300align_tuneStart(session, kStep), 0x80001009);

    controller->release("M54");
    controller->release("M55");
    EXPECT_STATUS(vmxt7300align_driveState(session, 0), 0);
    EXPECT_EQ(read(vmxt7300align_driveState_Q), 0);
}

TEST_F(AlignmentLibrary, JogsAsTheSpinstandCountsWithTheHeadUnloaded) {
    start(kSpinstands[1]); // both of its axes run against the alignment's
    const std::pair<double, double> moves[] = {{-100, 0}, {100, 0}, {0, -100}, {0, 100}, {0, 0}};
    for (std::int16_t direction : {4, 0, 2, 1, 3}) {
        const auto [x, y] = read(vmxt7300align_stageCounter_Q);
        EXPECT_STATUS(vmxt7300align_stageJog(session, 1e-5, direction), 0);
        EXPECT_EQ(Spinstand::controller()->value("M4"), 0);
        EXPECT_THAT(read(vmxt7300align_stageCounter_Q), FieldsAre(DoubleNear(x + moves[direction].first, 0.1),
                                                                  DoubleNear(y + moves[direction].second, 0.1)));
    }
    EXPECT_STATUS(vmxt7300align_stageCounter(session, 270000, -190000), 0);
    EXPECT_THAT(read(vmxt7300align_stageCounter_Q), FieldsAre(270000, -190000));
    EXPECT_EQ(Spinstand::controller()->value("P101"), -27);
}

TEST_F(AlignmentLibrary, AlignsNothingWithTheHeadUnloaded) {
    start();
    ASSERT_STATUS(vmxt7300align_stageJog(session, 1e-5, 0), 0);
    EXPECT_THAT(vmxt7300align_preProcess(session), Lt(0));
    EXPECT_STATUS(vmxt7300align_tuneStart(session, kStep), 0x80001009);
    ASSERT_STATUS(vmxt7300align_driveState(session, 1), 0);
    align();
    kSpinstands[0].expectStoredCentreIsTrue();
}

TEST_F(AlignmentLibrary, TheHeadFliesOverTheDiskOnlyAndWhileTheDriveIsOn) {
    start();
    const auto controller = Spinstand::controller();
    const auto [x, y] = read(vmxt7300align_stageCounter_Q);
    ASSERT_STATUS(vmxt7300align_homePosition(session), 0);
    controller->fail(rig::Fault::lost, "P10=");
    EXPECT_THAT(vmxt7300align_stageCounter(session, x, y), Lt(0));
    ASSERT_STATUS(vmxt7300align_stageCounter(session, x, y), 0);
    EXPECT_TRUE(controller->head().isLowered && controller->head().isOverDisk);

    controller->fail(rig::Fault::refuse, "P2=0");
    EXPECT_THAT(vmxt7300align_driveState(session, 0), Lt(0)) << "the disk turns on";
    ASSERT_STATUS(vmxt7300align_driveState(session, 0), 0);
    ASSERT_STATUS(vmxt7300align_homePosition(session), 0);
    ASSERT_STATUS(vmxt7300align_radiusSkew(session, 0.03, 0), 0);
    EXPECT_EQ(controller->restsOnDisk(), 0);
}

TEST_F(AlignmentLibrary, ASpindleThatTheShroudHasStoppedLosesItsHead) {
    start();
    const auto controller = Spinstand::controller();
    for (bool changesSpeed : {false, true}) {
        SCOPED_TRACE(changesSpeed);
        controller->set("M13", 0);
        EXPECT_STATUS(changesSpeed ? vmxt7300align_spindleRPM(session, 7200) : vmxt7300align_driveState(session, 1),
                      0xBFFC0D33);
        EXPECT_FALSE(controller->head().isLowered);
        controller->set("M13", 1);
        EXPECT_THAT(vmxt7300align_preProcess(session), Lt(0));
        EXPECT_STATUS(vmxt7300align_radiusSkew(session, 0.03, 0), 0);
        EXPECT_FALSE(controller->head().isLowered);

        ASSERT_STATUS(vmxt7300align_driveState(session, 1), 0);
        EXPECT_TRUE(controller->head().isLowered);
    }
}

TEST_F(AlignmentLibrary, WhatItRefusesChangesNothing) {
    start();
    EXPECT_STATUS(vmxt7300align_stageJog(session, std::nan(""), 0), 0xBFFC0D70);
    EXPECT_TRUE(Spinstand::controller()->head().isLowered);

    const double formX[] = {0.005, 0.005}, falling[] = {-0.005, -0.035}, rising[] = {-0.035, -0.005};
    ASSERT_STATUS(vmxt7300align_hgaCassetteDimension(session, 0.01, -0.005, 2, formX, falling), 0);
    EXPECT_STATUS(vmxt7300align_hgaCassetteDimension(session, 0.015, 0, 2, formX, rising), 0xBFFC0D70);
    EXPECT_STATUS(vmxt7300align_hgaCassetteDimension(session, 0.015, 0, 2, formX, nullptr), 0x80001003);
    double x = 0, y = 0, readX[256], readY[256];
    std::int16_t count = 0;
    ASSERT_STATUS(vmxt7300align_hgaCassetteDimension_Q(session, &x, &y, &count, readX, readY), 0);
    EXPECT_THAT(std::tuple(x, y, readY[0]), FieldsAre(0.01, -0.005, -0.005));
}

TEST_F(AlignmentLibrary, KeepsItsSettings) {
    ASSERT_STATUS(init(), 0);
    EXPECT_EQ(read(vmxt7300align_spinstandType_Q), 14);
    for (double radius : {0.0124, 0.0476, std::nan("")})
        EXPECT_STATUS(vmxt7300align_assumRadius(session, radius), 0xBFFC0D70);
    for (double radius : {0.0125, 0.0475}) {
        EXPECT_STATUS(vmxt7300align_assumRadius(session, radius), 0);
        EXPECT_EQ(read(vmxt7300align_assumRadius_Q), radius);
    }
    EXPECT_STATUS(vmxt7300align_reset(session), 0);
    EXPECT_DOUBLE_EQ(read(vmxt7300align_assumRadius_Q), 0.036);

    EXPECT_STATUS(vmxt7300align_spindleRPM(session, 7200), 0);
    EXPECT_EQ(read(vmxt7300align_spindleRPM_Q), 7200);
    EXPECT_STATUS(vmxt7300align_spindleRPM(session, std::get<1>(read(vmxt7300align_spindleRPMRange_Q)) + 1),
                  0xBFFC0D70);
    EXPECT_STATUS(vmxt7300align_calData(session, 400100, -7), 0);
    EXPECT_THAT(read(vmxt7300align_calData_Q), FieldsAre(400100, -7));
    EXPECT_STATUS(vmxt7300align_calData_Q(session, nullptr, nullptr), 0x80001003);
    EXPECT_STATUS(vmxt7300align_hgaDimension(session, 0.05, 0.001, 0.002, 0.003, 0.004), 0);
    EXPECT_THAT(read(vmxt7300align_hgaDimension_Q), FieldsAre(0.05, 0.001, 0.002, 0.003, 0.004));
}

TEST_F(AlignmentLibrary, OnlyTheLastSessionIsValid) {
    ASSERT_STATUS(init({kSpinstand}), 0);
    const std::uint32_t first = session;
    EXPECT_STATUS(init(std::vector<const char*>(11, kHeadInterface)), 0x80001003);
    EXPECT_EQ(session, 0u);
    EXPECT_STATUS(vmxt7300align_reset(first), 0);

    // Without a serial resource the first one has to be the spinstand, and the test system is given back.
    EXPECT_THAT(init({kHeadInterface}), Lt(0));
    EXPECT_STATUS(vmxt7300align_reset(first), 0x80000001);
    EXPECT_STATUS(vmxt7300align_reset(0), 0x80000001);
    EXPECT_STATUS(init({kSpinstand}), 0);
}

TEST_F(AlignmentLibrary, ALaterInitEndsTheFormerSessionWithItsWorker) {
    start();
    ASSERT_STATUS(vmxt7300align_preProcess(session), 0);
    const std::uint32_t former = session;
    hangInSweep();
    const auto waiting = std::async(std::launch::async, vmxt7300align_wai, former, 600'000);

    ASSERT_STATUS(init(), 0);
    EXPECT_STATUS(tkr7300opt_checkId(testSystem), 0x80000001);
    EXPECT_STATUS(vmxt7300align_reset(former), 0x80000001);
    EXPECT_STATUS(vmxt7300align_close(former), 0);
    EXPECT_EQ(Spinstand::controller()->value("P2"), 0);
    EXPECT_STATUS(vmxt7300align_reset(session), 0);
}

TEST_F(AlignmentLibrary, ALaterInitEndsAWaitForATuningThatNeverBegan) {
    ASSERT_STATUS(init(), 0);
    auto waiting = std::async(std::launch::async, vmxt7300align_wai, session, 600'000);
    EXPECT_STATUS(vmxt7300align_abort(session), 0xBFFF0030) << "after 5 s: the other thread waits by now";
    EXPECT_STATUS(init(), 0);
    EXPECT_STATUS(waiting.get(), 0);
}

TEST_F(AlignmentLibrary, OfTwoInitsAtOnceOneSessionStays) {
    prepareInstallation();
    std::uint32_t sessions[2] = {};
    const auto open = [&](std::uint32_t* opened) {
        return vmxt7300align_init(static_cast<std::int16_t>(kResources.size()), kResources.data(), opened);
    };
    auto other = std::async(std::launch::async, open, &sessions[1]);
    EXPECT_STATUS(open(&sessions[0]), 0);
    EXPECT_STATUS(other.get(), 0);
    const bool firstStays = vmxt7300align_reset(sessions[0]) == 0;
    EXPECT_NE(firstStays, vmxt7300align_reset(sessions[1]) == 0);
    session = sessions[firstStays ? 0 : 1];
}

TEST_F(AlignmentLibrary, TellsAStatusInTheWordsOfItsSource) {
    for (const auto& [code, isSpinstands] : {std::pair{0xBFFC0D30, false},
                                             {0xBFFC0D31, true},
                                             {0xBFFC0DB5, true},
                                             {0xBFFC0DB6, false},
                                             {0x80001006, false}}) {
        char text[tkr7300_TEXT_SIZE] = "", spinstands[tkr7300_TEXT_SIZE] = "";
        vmxt7300align_error_message(0, platform::status(code), text);
        tkr7840_error_message(0, platform::status(code), spinstands);
        EXPECT_EQ(text, isSpinstands ? spinstands : messageOf(code)) << std::hex << code;
    }
}

TEST_F(AlignmentLibrary, HasAFunctionForEachOfItsOrdinals) {
    const auto library = platform::Library::load("alignment.dll");
    std::set<void*> functions;
    for (std::uint32_t ordinal = 1; ordinal <= 39; ++ordinal)
        functions.insert(library->find(ordinal));
    EXPECT_THAT(functions, AllOf(SizeIs(39), Each(NotNull())));
    EXPECT_EQ(library->find(25u), library->find("vmxt7300align_tuneStart"));
}

} // namespace
} // namespace test
