#include "platform/library.h"
#include "tests/tools/rigcom/fixture.h"

#include <cmath>
#include <functional>
#include <regex>

namespace {

using rig::Fault;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

using RigcomSession = test::RigcomTest;
using RigcomOperations = test::RigcomTest;

const std::string kConnect = "M2|$$$|I3=2|M99=0|I9";
const std::string kDisconnect = "I3=2|I9=0|$$$";

/// A question that is put again and again stands there once.
std::string withoutRepeats(const std::string& traffic) {
    return std::regex_replace(traffic, std::regex(R"((P900|M[35]95)(\|\1(?!=))+)"), "$1");
}

TEST_F(RigcomSession, OpensAndClosesWithAReset) {
    powerOn("type=k set=I9=1");
    ASSERT_EQ(rigcomSerialOpen("ASRL1::INSTR", &session), 0);
    EXPECT_EQ(takeTraffic(), kConnect + "|I9=0|P855|M955|" + kConnect + "|I9=0|I569|I179|I129|I379|I329|I579|I529");
    EXPECT_EQ(rigcomSerialClose(session), 0);
    EXPECT_EQ(takeTraffic(), kDisconnect);
    EXPECT_STATUS(rigcomSerialClose(session), 0xBFFC0DFA);
    EXPECT_STATUS(rigcomSave(session), 0xBFFC0DFA);
    EXPECT_STATUS(rigcomSave(0), 0xBFFC0DFA);
    EXPECT_EQ(takeTraffic(), "");
}

TEST_F(RigcomSession, TheTypeComesFromTheControllerOrFromTheCaller) {
    const struct {
        const char* options;
        std::optional<std::int16_t> given;
        std::uint32_t status;
        std::int16_t type;
    } cases[] = {
        {"set=P855=17,M955=14", {}, 0, 17},
        {"set=P855=14,M955=13", {}, 0, 13},
        {"set=M955=17", {}, 0xBFFC0DFD, 0},
        {"set=M955=2", {}, 0xBFFC0DFB, 0},
        {"set=M955=0", 5, 0, 5},
        {"", 2, 0xBFFC0DFB, 0},
        {"", 9, 0xBFFC0DFD, 0},
        {"fail=timeout", {}, 0xBFFC0D30, 0},
    };
    for (const auto& [options, given, status, type] : cases) {
        SCOPED_TRACE(options);
        powerOn(options);
        session = 77;
        EXPECT_STATUS(given ? rigcomSerialOpenSetType("ASRL1::INSTR", &session, *given)
                            : rigcomSerialOpen("ASRL1::INSTR", &session),
                      status);
        EXPECT_EQ(session == 0, status != 0);
        std::int16_t found = 0;
        rigcomSpinstandType_Q(session, &found);
        EXPECT_EQ(found, type);
        EXPECT_TRUE(!given || status != 0 || machine->value("M955") == type);
        rigcomSerialClose(session);
    }
    EXPECT_STATUS(rigcomSerialOpen("ASRL3::INSTR", &session), 0xBFFC0DF0);
    EXPECT_STATUS(rigcomSerialOpen(nullptr, &session), 0xBFFC0DF5);
}

TEST_F(RigcomSession, ASecondOpenClosesTheFirstAndACloseAlwaysEndsIt) {
    open();
    const std::uint32_t first = session;
    ASSERT_EQ(rigcomSerialOpen("ASRL1::INSTR", &session), 0);
    EXPECT_THAT(takeTraffic(), StartsWith(kDisconnect + "|" + kConnect));
    EXPECT_STATUS(rigcomSave(first), 0xBFFC0DFA);

    machine->pullCableAfter(0);
    EXPECT_STATUS(rigcomSerialClose(session), 0xBFFC0D30);
    EXPECT_STATUS(rigcomSerialClose(session), 0xBFFC0DFA);
}

TEST_F(RigcomSession, AnOpenLiftsTheHeadAndStopsTheDiskThatAKilledProgramHasLeftTurning) {
    const struct {
        Fault fault;
        std::string line;
        std::uint32_t status;
    } troubles[] = {
        {Fault::none, "none", 0},           {Fault::refuse, "M2", 0},          {Fault::lost, "M2", 0},
        {Fault::lost, "P855", 0},           {Fault::lost, "M4=0", 0xBFFC0D30}, {Fault::refuse, "M4=0", 0xBFFC0D72},
        {Fault::refuse, "P2=0", 0xBFFC0D72}};
    for (const auto& [options, start, stop] : {std::tuple("type=k", "M2=1 I522=184.32 #5J+", "M4=0|P2=0|#5J/|M595|$$$"),
                                               {"type=h", "M2=1 I322=368.64 #3J+", "M4=0|P2=0|#3J/|M395|$$$"}})
        for (const auto& [fault, line, status] : troubles) {
            SCOPED_TRACE(std::string(options) + ", " + line);
            powerOn(options);
            machine->execute(start);
            ASSERT_TRUE(platform::pollUntil(std::chrono::minutes(1), [this] { return machine->head().rpm > 5399; }));
            machine->execute("M4=1");
            for (const char* velocity : {"M595", "M395"})
                machine->damageAnswers(velocity, 1); // what is no number is no disk at rest
            machine->fail(fault, line);
            EXPECT_STATUS(rigcomSerialOpen("ASRL1::INSTR", &session), status);
            if (status != 0) {
                EXPECT_THAT(takeTraffic(), Not(HasSubstr("$$$")));
                ASSERT_EQ(rigcomSerialOpen("ASRL1::INSTR", &session), 0);
            }
            EXPECT_THAT(withoutRepeats(takeTraffic()), HasSubstr(stop));
            EXPECT_EQ(machine->restsOnDisk(), 0);
            rigcomSerialClose(session);
        }
}

TEST_F(RigcomSession, OpensAControllerThatCanNotTellWhetherItsDiskTurns) {
    for (const auto& [state, damagedAnswers] :
         {std::pair("M2=1 I3=0", 0), {"M2=1 OPEN PLC 14 CLEAR", 0}, {"M2=1 M955=0", 0}, {"M2=1", 4}}) {
        powerOn();
        machine->set("M595", 5400);
        machine->damageAnswers("P855", damagedAnswers);
        machine->execute(state);
        EXPECT_EQ(rigcomSerialOpenSetType("ASRL1::INSTR", &session, 14), 0) << state;
        rigcomSerialClose(session);
    }
}

TEST(RigcomLibrary, HasTextsAndOrdinals) {
    const std::pair<std::uint32_t, const char*> texts[] = {{0, "No Error"},
                                                           {0xBFFC0D70, "Math error"},
                                                           {0xBFFC0DF5, "Invalid Paramete(s)"},
                                                           {0xBFFC0D30, "Communication error occured"},
                                                           {0xBFFC0DFE, "Unknown error"}};
    char text[256];
    for (const auto& [status, expected] : texts) {
        EXPECT_EQ(rigcomErrorMessage(0, static_cast<std::int32_t>(status), text), 0);
        EXPECT_STREQ(text, expected);
    }
    char visaText[256];
    viStatusDesc(VI_NULL, VI_ERROR_TMO, visaText);
    rigcomErrorMessage(0, VI_ERROR_TMO, text);
    EXPECT_STREQ(text, visaText);

    const auto library = platform::Library::loadIfInstalled("rigcom.dll");
    for (std::uint32_t ordinal = 1; ordinal <= 43; ++ordinal)
        EXPECT_NE(library->find(ordinal), nullptr) << ordinal;
    EXPECT_EQ(library->find(13U), library->find("rigcomDownloadProgramEx"));
    EXPECT_EQ(library->find(43U), library->find("rigcomErrorMessage"));
}

TEST_F(RigcomOperations, EachFamilyGetsItsOwnCommands) {
    std::int16_t flag = 0;
    std::int32_t number = 0;
    const struct {
        std::function<std::int32_t()> call;
        std::string familyA;
        std::string familyF;
    } cases[] = {
#define CALL(function, ...) [&] { return function(session __VA_OPT__(, ) __VA_ARGS__); }
        {CALL(rigcomDACBias, 1, 0, 100), "I379=100.000000", "I179=100.000000"},
        {CALL(rigcomChkDACBias, 1, 0, 1), "I379=-3177.000000", "I179=-3177.000000"},
        {CALL(rigcomChkDACBias, 1, 0, 0), "I379=3377.000000", "I179=3377.000000"},
        {CALL(rigcomDACBias, 0, 1, -1.5), "I129=-1.500000", "I229=-1.500000"},
        {CALL(rigcomStageLockStatus, 0, 3), "P10=1|P30=1", "P10=1"},
        {CALL(rigcomStageLockStatus, 1, 1), "P30=0", "P10=0|#1J/#2J/|P11=0"},
        {CALL(rigcomStageLockStatus, 1, 2), "", ""},
        {CALL(rigcomStageLockStatus_Q, &flag, 1), "P30", "P10"},
        {CALL(rigcomStageLockStatus_Q, &flag, 2), "", ""},
        {CALL(rigcomHeadLoadStatus, 7), "M4=1", "M4=1"},
        {CALL(rigcomClampStatus, 0), "M2=0", "M2=0"},
        {CALL(rigcomHomingStart, 0), "P900=1|P900", "P900=2|P900"},
        {CALL(rigcomHomingStart, 3), "P900=9|P900", "P900=9|P900"},
        {CALL(rigcomHomingStart, 4), "P900", "P900"},
        {CALL(rigcomStageFreefloat, 1), "#3K", "#1K"},
        {CALL(rigcomStageFreefloat, 3), "#1K#3K#5K", "#2K#1K#3K"},
        {CALL(rigcomStageFreefloat, -1), "", ""},
        {CALL(rigcomCounter, 123456, 0), "P11=1|P101=12|&1B2R", "P801=1|P102=12|&1B3R"},
        {CALL(rigcomCounter, -19999, 1), "P11=2|P103=-1|&1B2R", "P801=2|P101=-1|&1B3R"},
        {CALL(rigcomCounter, 5, 2), "", ""},
        {CALL(rigcomCounter_Q, &number, 2), "#5P", "#3P"},
        {CALL(rigcomCounter_Q, &number, 3), "", ""},
        {CALL(rigcomSpindleStatus, 1, 7200, 1), "M12|M2=1|P900=5|P900|I569=28000|I576=4000|I522=245.760000|#5J-",
         "M12|M2=1|P900=3|P900|P950=1|P4=7200|P3=1|P2=1"},
        {CALL(rigcomSpindleStatus, 0, 0, 0), "I576=1000|#5J/|M595|#5K|I569=123", "P2=0|M395|P950=0|#3K"},
        {CALL(rigcomSpindleStatus, 2, 7200, 1), "M12|P900=5|P900|I569=28000|I576=4000|I522=245.760000",
         "M12|P900=3|P900|P950=1|P4=7200|P2=1"},
        {CALL(rigcomPhaseOffsetBalance), "$$$|I3=2|P10=0P30=0#1o0#3o0#5o0", "$$$|I3=2|P10=0#1o0#2o0#3o0"},
        {CALL(rigcomPhaseOffsetBalanceReset), "$$$|I3=2", "$$$|I3=2"},
        {CALL(rigcomSendCommand, "nonsense"), "nonsense", "nonsense"},
        {CALL(rigcomSave), "SAVE", "SAVE"},
        {CALL(rigcomPmacAllReset), "$$$***|I3=2", "$$$***|I3=2"},
#undef CALL
    };
    for (bool isFamilyA : {true, false}) {
        open(isFamilyA ? "type=k set=I569=123 disk=0" : "type=h disk=0"); // no head would survive this
        for (const auto& [call, familyA, familyF] : cases) {
            EXPECT_EQ(call(), 0) << familyA;
            EXPECT_EQ(withoutRepeats(takeTraffic()), isFamilyA ? familyA : familyF);
        }
    }
}

TEST_F(RigcomOperations, ARefusedLineIsAnErrorAndNothingMovesBehindIt) {
    const auto start = [&] { return rigcomSpindleStatus(session, 1, 7200, 1); };
    const auto move = [&] { return rigcomCounter(session, 50000, 0); };
    const struct {
        const char* options;
        std::string line;
        std::function<std::int32_t()> call;
    } cases[] = {
        {"type=k", "SAVE", [&] { return rigcomSave(session); }},
        {"type=k", "SAVE", [&] { return rigcomSaveDACBias(session); }},
        {"type=k", "I179=5.000000", [&] { return rigcomDACBias(session, 0, 0, 5); }},
        {"type=k", "M954=20.000000", [&] { return rigcomClampSize(session, 0.02); }},
        {"type=k", "M4=0", [&] { return rigcomHeadLoadStatus(session, 0); }},
        {"type=k", "P900=9", [&] { return rigcomHomingStart(session, 3); }},
        {"type=k", "#1K", [&] { return rigcomStageFreefloat(session, 0); }},
        {"type=k", "P10=0P30=0#1o0#3o0#5o0", [&] { return rigcomPhaseOffsetBalance(session); }},
        {"type=k", "P101=5", move},
        {"type=k", "&1B2R", move},
        {"type=k", "M2=1", start},
        {"type=k", "I522=245.760000", start},
        {"type=k", "#5J-", start},
        {"type=h", "P3=1", start},
    };
    for (const auto& [options, line, call] : cases) {
        open(options);
        machine->fail(Fault::refuse, line);
        EXPECT_STATUS(call(), 0xBFFC0D72) << line;
        EXPECT_THAT(takeTraffic(), EndsWith(line));
    }
}

TEST_F(RigcomOperations, StoppingAndLockingTryAllTheirSteps) {
    const auto stop = [&] { return rigcomSpindleStatus(session, 0, 0, 0); };
    const auto lock = [&] { return rigcomStageLockStatus(session, 1, 3); };
    const struct {
        const char* options;
        const char* line;
        std::function<std::int32_t()> call;
        const char* traffic;
    } cases[] = {
        {"set=I569=123", "I576=", stop, "I576=1000|#5J/|M595|#5K|I569=123"},
        {"set=I569=123", "#5K", stop, "I576=1000|#5J/|M595|#5K|I569=123"},
        {"type=h", "P950=", stop, "P2=0|M395|P950=0|#3K"},
        {"type=k", "P10=", lock, "P10=0|P30=0"},
        {"type=h", "#1J/", lock, "P10=0|#1J/#2J/|P11=0"},
    };
    for (const auto& [options, line, call, traffic] : cases) {
        open(options);
        machine->fail(Fault::refuse, line);
        EXPECT_STATUS(call(), 0xBFFC0D72) << line;
        EXPECT_EQ(takeTraffic(), traffic);
    }
    machine->fail(Fault::refuse, "I9=");
    EXPECT_EQ(rigcomSerialClose(session), 0);
    EXPECT_EQ(takeTraffic(), kDisconnect);
}

TEST_F(RigcomOperations, WrongArgumentsSendNothing) {
    open();
    double value = 0;
    for (std::int32_t status :
         {rigcomDACBias(session, 3, 0, 1), rigcomDACBias(session, 0, 2, 1), rigcomDACBias(session, 0, 0, NAN),
          rigcomDACBias_Q(session, -1, 0, &value), rigcomChkDACBias(session, 0, 0, 2), rigcomClampSize(session, 0.0009),
          rigcomClampSize(session, 0.041), rigcomClampSize(session, NAN), rigcomClampSize_Q(session, nullptr),
          rigcomProgramFilePath(session, std::string(256, 'x').c_str())})
        EXPECT_STATUS(status, 0xBFFC0DF5);
    for (std::int16_t type : {17, 2, 0})
        EXPECT_STATUS(rigcomSpinstandType(session, type), 0xBFFC0DFB);
    EXPECT_EQ(takeTraffic(), "");
    rigcomDACBias_Q(session, 0, 0, &value);
    EXPECT_EQ(value, 0);
}

TEST_F(RigcomOperations, ClampSizeAndTypeKeepTheChecksumRight) {
    for (const auto& [options, checksum, step] : {std::tuple("type=k", "M960", -1), {"type=h", "P860", 1}}) {
        open(options);
        const double before = machine->value(checksum);
        std::int16_t type = 0;
        double size = 0;
        rigcomSpinstandType_Q(session, &type);
        ASSERT_EQ(rigcomClampSize(session, 0.012), 0);
        EXPECT_EQ(machine->value(checksum), before - 25 + 12);
        ASSERT_EQ(rigcomSpinstandType(session, static_cast<std::int16_t>(type + step)), 0);
        EXPECT_EQ(machine->value(checksum), before - 25 + 12 + step);
        rigcomClampSize_Q(session, &size);
        EXPECT_DOUBLE_EQ(size, 0.012);
    }
}

TEST_F(RigcomOperations, SavingTheBiasesEndsATestOutputAndOutlastsAReset) {
    open("set=I529=-40");
    rigcomDACBias(session, 0, 0, 12);
    rigcomChkDACBias(session, 2, 1, 0);
    ASSERT_EQ(rigcomSaveDACBias(session), 0);
    EXPECT_THAT(takeTraffic(), testing::HasSubstr("I529=-40.000000|I3=2|I5=2|I9=0|&1|#1->10000X|#3->10000Y|#5->|M115"));
    rigcomPmacReset(session);
    EXPECT_EQ(machine->execute("I179 I529 #3->"), "12\r-40\r10000Y\r");
}

TEST_F(RigcomOperations, AnswersCountByTheirLeadingNumber) {
    open();
    std::int16_t direction = 0;
    std::int32_t velocity = 0;
    std::int16_t running = 0;
    for (const auto& [shown, whole, turns] : {std::tuple(12.7, 12, 1), {-3, -3, 0}, {10, 10, 0}, {-5400, -5400, 1}}) {
        machine->set("M595", shown);
        ASSERT_EQ(rigcomSpindleStatus_Q(session, &direction, &velocity, &running), 0);
        EXPECT_EQ(velocity, whole);
        EXPECT_EQ(running, turns);
    }
    machine->damageAnswers("M595", 1);
    EXPECT_EQ(rigcomSpindleAvgVel_Q(session, &velocity), 0);
    EXPECT_EQ(velocity, 0);
}

TEST_F(RigcomOperations, WaitsEndAndLeaveTheSessionUsable) {
    open();
    machine->set("M595", -11);
    EXPECT_STATUS(rigcomSpindleStatus(session, 0, 0, 0), 0xBFFC0DF4);
    EXPECT_THAT(takeTraffic(), EndsWith("M595")) << "a turning spindle keeps its servo";
    machine->set("M11", 1); // the interlock keeps homing from ending
    EXPECT_STATUS(rigcomHomingStart(session, 3), 0xBFFC0DF4);

    char reply[256];
    machine->fail(Fault::timeOut, "P104");
    EXPECT_STATUS(rigcomQueryCommand(session, "P104", reply), 0xBFFC0D30);
    EXPECT_EQ(rigcomQueryCommand(session, "P104", reply), 0);
    EXPECT_STREQ(reply, "400");
}

} // namespace
