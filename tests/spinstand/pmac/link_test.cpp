#include "rig/motion/motion_controller.h"
#include "spinstand/pmac/link.h"
#include "tests/support/environment.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace {

using namespace spinstand;
using namespace std::chrono_literals;
using platform::Clock;
using rig::Fault;
using rig::MotionController;
using testing::ElementsAre;

class Link : public ::testing::Test {
protected:
    void open(const std::string& options = "") {
        environment_.bench("ASRL1::INSTR K7840 " + options);
        link.open("ASRL1::INSTR");
        controller = rig::instrument<MotionController>("ASRL1::INSTR");
        controller->startLog();
    }

    /// Status and time of a call that fails.
    template <typename Call>
    std::pair<Status, Clock::duration> failure(Call call) {
        const auto start = Clock::now();
        try {
            call();
        } catch (const Failure& failure) {
            return {failure.status, Clock::now() - start};
        }
        return {0, Clock::now() - start};
    }

    test::Environment environment_;
    CPmacLink link;
    std::shared_ptr<MotionController> controller;
};

TEST_F(Link, ReadsAndWritesVariables) {
    open("set=P7=12.7");
    EXPECT_EQ(link.getVariable({'P', 7}), 12);
    EXPECT_EQ(link.getVariableReal({'P', 7}), 12.7);
    link.setVariable({'Q', 1023}, -3);
    link.setVariableReal({'P', 0}, -15.2514134);
    EXPECT_THAT(controller->log(), ElementsAre("P7", "P7", "Q1023=-3", "P0=-15.251413"));
    EXPECT_EQ(link.getVariable({'Q', 1023}), -3);
}

TEST_F(Link, RefusesVariablesThatDoNotExistBeforeItSendsAnything) {
    open();
    for (std::int16_t number : {-1, 1024}) {
        const Variable variable{'P', number};
        EXPECT_EQ(failure([&] { link.setVariable(variable, 1); }).first, kInvalidParameter);
        EXPECT_EQ(failure([&] { link.setVariableReal(variable, 1); }).first, kInvalidParameter);
        EXPECT_EQ(failure([&] { link.getVariable(variable); }).first, kInvalidParameter);
        EXPECT_EQ(failure([&] { link.getVariableReal(variable); }).first, kInvalidParameter);
    }
    EXPECT_EQ(failure([&] { link.setVariableReal({'P', 1}, NAN); }).first, kInvalidParameter);
    EXPECT_THAT(controller->log(), ElementsAre());

    const Status ownCode = status(0xBFFC0DF5);
    CPmacLink service(ownCode);
    EXPECT_EQ(failure([&] { service.getVariable({'P', 1024}); }).first, ownCode);
}

TEST_F(Link, JoinsTheLinesOfAReplyAndKeepsItsLength) {
    open(); // I10 reads 3713707
    EXPECT_EQ(link.query("I10I10"), "37137073713707");
    auto ask = [](int times) {
        std::string line;
        for (int i = 0; i < times; ++i)
            line += "I10";
        return line;
    };
    EXPECT_EQ(link.query(ask(36)).size(), 250u);                            // of 252
    EXPECT_EQ(failure([&] { link.query(ask(37)); }).first, kCommunication); // 259 count as nothing
}

TEST_F(Link, CutsALongCommand) {
    open();
    link.command(std::string(249, ' ') + "P1=1"); // leaves a P alone, which asks for a position
    EXPECT_THAT(controller->log(), ElementsAre(std::string(249, ' ') + "P"));
}

TEST_F(Link, RefusedLines) {
    open();
    EXPECT_EQ(failure([&] { link.command("NONSENSE"); }).first, 0);
    EXPECT_THAT(controller->log(), ElementsAre("NONSENSE", "")); // the empty line brings the controller back into step

    controller->startLog();
    const auto [status, time] = failure([&] { link.query("NONSENSE"); });
    EXPECT_EQ(status, kCommunication);
    EXPECT_GE(time, 25s);
    EXPECT_GT(std::ranges::count(controller->log(), "NONSENSE"), 1); // asked again and again

    controller->fail(Fault::refuse, "I10");
    EXPECT_EQ(link.query("I10"), "3713707");
}

TEST_F(Link, FailsInTimeOnALineThatIsDead) {
    open();
    controller->pullCableAfter(0);
    const struct {
        const char* name;
        std::function<void()> call;
        Status status;
        Clock::duration atLeast;
    } cases[] = {
        {"command", [&] { link.command("P1=1"); }, kCommunication, 5500ms},
        {"query", [&] { link.query("P1"); }, kCommunication, 5500ms},
        {"readReply", [&] { link.readReply(); }, kCommunication, 5500ms},
        {"commandTolerant", [&] { link.commandTolerant("SAVE"); }, VI_ERROR_TMO, 25500ms},
        {"write", [&] { link.write("$$$"); }, 0, 0ms},
        {"resync", [&] { link.resync(); }, 0, 500ms},
    };
    for (const auto& [name, call, status, atLeast] : cases) {
        SCOPED_TRACE(name);
        const auto [failed, time] = failure(call);
        EXPECT_EQ(failed, status);
        EXPECT_GE(time, atLeast);
    }
    controller->plugCable();
    EXPECT_EQ(link.query("I10"), "3713707");
}

TEST_F(Link, FailsInTimeOnEndlessCharacters) {
    open();
    controller->fail(Fault::garbage);
    const auto [status, time] = failure([&] { link.query("P1"); });
    EXPECT_EQ(status, VI_ERROR_TMO);
    EXPECT_GE(time, 50s);
}

TEST_F(Link, HasPatienceWhileTheControllerStoresItsVariables) {
    open("delay=6000");
    EXPECT_EQ(failure([&] { link.commandTolerant("SAVE"); }).first, 0);
    EXPECT_EQ(failure([&] { link.command("P1=1"); }).first, kCommunication);
}

TEST_F(Link, WaitsForAReplyAsLongAsItIsTold) {
    open("delay=3000");
    for (const auto& [silenceMs, status] : {std::pair(1000U, kCommunication), {CPmacLink::kReadTimeoutMs, 0}}) {
        link.write("I10");
        EXPECT_EQ(failure([&] { link.readReply(silenceMs); }).first, status);
    }
}

TEST_F(Link, TakesNoLateAnswerForTheNextOne) {
    open("delay=4900 set=P7=7,P8=8,P9=9");
    failure([&] { link.query("SAVE P7"); }); // answered after 6.9 s, given up after 5.5
    for (std::int16_t number : {8, 9}) {
        platform::sleepFor(10s);
        EXPECT_EQ(link.getVariable({'P', number}), number);
    }
}

TEST_F(Link, ALineThatIsNotThere) {
    open();
    for (const char* name : {"ASRL9::INSTR", "nonsense", static_cast<const char*>(nullptr)}) {
        CPmacLink other;
        EXPECT_EQ(failure([&] { other.open(name); }).first, kResourceNotFound);
    }
}

TEST_F(Link, AnAnswerThatIsNoNumberIsAskedForOnceMoreOrCountsAsZero) {
    open("set=P7=12");
    controller->damageAnswers("P7", 1);
    EXPECT_EQ(link.getVariable({'P', 7}), 12);
    controller->damageAnswers("P7", 2);
    EXPECT_EQ(failure([&] { link.getVariableReal({'P', 7}); }).first, kInvalidAnswer);

    CPmacLink service(kInvalidParameter, CPmacLink::NoNumber::isZero);
    service.open("ASRL1::INSTR");
    controller->damageAnswers("P7", 1);
    EXPECT_EQ(service.getVariable({'P', 7}), 0);
}

} // namespace
