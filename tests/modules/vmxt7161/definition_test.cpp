// The definition files of a head amplifier: which ones are read, what the module gets of them, what refuses them.
#include "platform/settings.h"
#include "tests/modules/vmxt7161/fixture.h"
#include "tests/support/amplifier_files.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>

namespace {

using namespace testing;
using Words = std::vector<std::int32_t>;

enum Kind : std::int16_t { kBoard = 1, kIc, kControl, kCalibration, kAll };
const std::map<Kind, std::string> kShipped = {
    {kBoard, "Board.xml"}, {kIc, "Ic.xml"}, {kControl, "Control.xml"}, {kCalibration, "Calibration.xml"}};

std::int32_t real(float value) { return static_cast<std::int32_t>(wordOf(value)); }

std::string repeated(const std::string& text, int times) {
    std::string all;
    while (times-- > 0)
        all += text;
    return all;
}

Words joined(std::initializer_list<Words> parts) {
    Words all;
    for (const Words& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

Words name(std::string_view text) { return joined({Words(text.begin(), text.end()), {0}}); }

/// A step of a control sequence.
Words step(Words codeAndParameters) {
    codeAndParameters.resize(17);
    return codeAndParameters;
}

struct K7161Definition : K7161 {
    using Edits = test::Edits;

    std::filesystem::path directory() const { return test::amplifierDirectory(environment); }
    void copy(Kind kind, const std::string& as, const Edits& edits = {}) const {
        test::copyAmplifierFile(environment, kShipped.at(kind), as, edits);
    }
    std::int32_t loadEdited(Kind kind, const Edits& edits) const {
        copy(kind, "Edited.xml", edits);
        return vmxt7161_haInfo(session, kind, "Edited");
    }
    /// What the module has got of a block, behind type, version and time.
    Words block(std::uint32_t code) const {
        const auto words = module->amplifierBlock(code);
        EXPECT_THAT(Words(words.begin(), words.begin() + 2), ElementsAre(1, 1));
        return {words.begin() + 3, words.end()};
    }
    Words wordsOfEdited(Kind kind, const Edits& edits) const {
        EXPECT_STATUS(loadEdited(kind, edits), 0);
        return block(std::map<Kind, std::uint32_t>{{kBoard, 1}, {kCalibration, 2}, {kIc, 3}, {kControl, 4}}.at(kind));
    }
    Texts icName() const {
        char chip[256] = "old", description[256] = "old";
        EXPECT_STATUS(vmxt7161_headAmpIcName_Q(session, chip, description), 0);
        return {chip, description};
    }
    std::string fileNameInModule(Kind kind) const {
        char text[32] = "old";
        EXPECT_STATUS(vmxt7161_haInfoFileName_Q(session, kind, text), 0);
        return text;
    }
};

MATCHER_P(HoldsRun, run, PrintToString(run)) { return !std::ranges::search(arg, run).empty(); }

TEST_F(K7161Definition, TheChainIsSentInOrderWithTheCurrentsOffAndIsWhatTheBenchHolds) {
    const Words board = block(1), calibration = block(2);
    vmxt7161_currStat(session, 1);
    sent();
    ASSERT_STATUS(vmxt7161_haInfo(session, kAll, "Board.DAT"), 0);
    EXPECT_THAT(outline(), ElementsAre("250 0", "601 1", "601 13", "601 3", "601 14", "601 4", "601 2", "250 1", "259",
                                       "258", "258", "258", "255", "257"));
    EXPECT_EQ(block(1), board);
    EXPECT_EQ(block(2), calibration);
    EXPECT_THAT(module->amplifierBlock(13), ElementsAre('I', 'c', 0, 0));
    double gain = 0;
    vmxt7161_readGain_Q(session, &gain);
    EXPECT_EQ(gain, 100);
}

TEST_F(K7161Definition, ABrokenFileSendsNothingAndARefusalBringsTheCurrentsBack) {
    vmxt7161_currStat(session, 1);
    sent();
    refuse("dsp 601 13");
    EXPECT_STATUS(vmxt7161_haInfo(session, kAll, "Board"), kHardwareError);
    EXPECT_THAT(outline(), ElementsAre("250 0", "601 1", "601 13", "250 1", "259", "258", "258", "258", "255", "257"));
    errors();

    copy(kCalibration, "Calibration.xml", {{"</CalInfo_Top>", ""}});
    EXPECT_STATUS(vmxt7161_haInfo(session, kAll, "Board"), kInvalidData);
    EXPECT_THAT(errors(), ElementsAre(StartsWith("Invalid Data .\\vmxt7161.cpp (")));
    for (std::int16_t wrongKind : {0, 1, 5, 6})
        EXPECT_STATUS(vmxt7161_haInfo(session, wrongKind, "Ic"), kInvalidData);
    EXPECT_THAT(sent(), IsEmpty());
    EXPECT_TRUE(areCurrentsOn());
}

TEST_F(K7161Definition, OnlyTheBaseNameCounts) {
    const std::string longest(31, 'n');
    copy(kIc, "abc.xml");
    copy(kIc, longest + ".xml");
    const std::pair<std::string, std::string> rows[] = {
        {"abc", "abc"},          {"abc.dat", "abc"},       {"C:\\else\\where/ABC.XML", "ABC"},
        {"/etc/..\\abc", "abc"}, {"../../abc.xml", "abc"}, {longest, longest}};
    for (const auto& [given, kept] : rows) {
        EXPECT_STATUS(vmxt7161_haInfo(session, kIc, given.c_str()), 0) << given;
        EXPECT_EQ(fileNameInModule(kIc), kept);
    }
    EXPECT_EQ(module->amplifierBlock(13).size(), 32u);

    for (const std::string& refused : {longest + "n", std::string("abc\\")}) {
        EXPECT_STATUS(vmxt7161_haInfo(session, kIc, refused.c_str()), kOutOfRange);
        EXPECT_THAT(errors(), ElementsAre("haInfo"));
        EXPECT_STATUS(vmxt7161_haInfo(session, kAll, refused.c_str()), kInvalidData);
        errors();
    }
}

TEST_F(K7161Definition, TheDirectoryComesFromTheSettingsAtEachResetOrFromTheCaller) {
    auto inUse = [&] {
        char text[512] = "";
        EXPECT_STATUS(vmxt7161_haInfoFilePath_Q(session, text), 0);
        return std::string(text);
    };
    const std::string standard = "C:\\Program Files\\Corvane\\K7300\\config\\headamp", longest(511, 'd');
    EXPECT_EQ(inUse(), standard);
    copy(kBoard, "other/Mine.xml");
    EXPECT_STATUS(vmxt7161_haInfo(session, kBoard, "other/Mine"), kInvalidData);
    vmxt7161_haInfoFilePath(session, (directory() / "other/").c_str());
    EXPECT_STATUS(vmxt7161_haInfo(session, kBoard, "Mine"), 0);

    EXPECT_STATUS(vmxt7161_haInfoFilePath(session, longest.c_str()), 0);
    EXPECT_STATUS(vmxt7161_haInfoFilePath(session, (longest + "d").c_str()), kOutOfRange);
    EXPECT_EQ(inUse(), longest);
    EXPECT_STATUS(vmxt7161_haInfo(session, kBoard, "Mine"), kInvalidData);

    platform::createRegKey(platform::kVersionKey);
    for (const auto& [stored, used] :
         {std::pair<std::string, std::string>{"D:\\amps", "D:\\amps"}, {longest + "d", standard}}) {
        platform::writeRegText(platform::kVersionKey, "HampConfigDir", stored);
        vmxt7161_reset(session);
        EXPECT_EQ(inUse(), used);
    }
}

TEST_F(K7161Definition, BlocksThatDoNotFitTheAmplifierAreLoadedAgainBeforeTheyAreUsed) {
    const std::function<std::int32_t()> uses[] = {
        [&] { return vmxt7161_updateHaInfo(session); }, [&] { return vmxt7161_haReg(session, 0, 0, 0, 0); },
        [&] { return vmxt7161_reset(session); }, [&] { return vmxt7161_currStat(session, 1); }};
    for (const auto& use : uses) {
        module->invalidateBlock(kIc);
        module->invalidateBlock(kControl);
        EXPECT_STATUS(use(), 0);
        EXPECT_THAT(outline(), HoldsRun(Texts{"600", "604 13", "601 13", "601 3", "604 14", "601 14", "601 4"}));
    }

    // The control block has its turn and the status is read, both after the failure. The currents stay off.
    std::filesystem::remove(directory() / "Ic.xml");
    module->invalidateBlock(kIc);
    module->invalidateBlock(kControl);
    EXPECT_STATUS(vmxt7161_updateHaInfo(session), kInvalidData);
    EXPECT_THAT(outline(), HoldsRun(Texts{"604 13", "604 14", "601 14", "601 4", "259"}));
    EXPECT_FALSE(areCurrentsOn());
    EXPECT_THAT(icName(), ElementsAre("", ""));

    EXPECT_STATUS(vmxt7161_reset(session), 0);
    EXPECT_STATUS(vmxt7161_currStat(session, 1), kInvalidData);
    EXPECT_FALSE(areCurrentsOn());
}

TEST_F(K7161Definition, AQuerySwitchesTheCurrentsOnlyToSendABlock) {
    ASSERT_STATUS(vmxt7161_currStat(session, 1), 0);
    sent();
    std::int32_t value = 0;
    module->invalidateBlock(kCalibration); // which the module names no file for
    EXPECT_STATUS(vmxt7161_haReg_Q(session, 3, 1, 0, &value), 0);
    EXPECT_THAT(sent("dsp 250"), IsEmpty());

    module->invalidateBlock(kIc);
    EXPECT_STATUS(vmxt7161_haReg_Q(session, 3, 1, 0, &value), 0);
    EXPECT_THAT(outline(), HoldsRun(Texts{"604 13", "250 0", "601 13", "601 3", "250 1", "259"}));

    module->invalidateBlock(kIc);
    refuse("dsp 601 3");
    EXPECT_STATUS(vmxt7161_haReg_Q(session, 3, 1, 0, &value), kHardwareError);
    EXPECT_FALSE(areCurrentsOn());

    ASSERT_STATUS(vmxt7161_currStat(session, 1), 0);
    sent();
    module->invalidateBlock(kIc);
    std::filesystem::remove(directory() / "Ic.xml");
    EXPECT_THAT(icName(), ElementsAre("", ""));
    EXPECT_THAT(sent("dsp 250"), IsEmpty());
}

TEST_F(K7161Definition, RealNumbersAreDecimal) {
    for (auto [text, number] : {std::pair{" +25e-3A", 0.025}, {"0xFF", 0.}, {"1x2", 1.}, {"inf", 0.}, {"nan", 0.}}) {
        ASSERT_STATUS(loadEdited(kCalibration, {{"CalMaxVal=\"0.1\"", "CalMaxVal=\"" + std::string(text) + '"'}}), 0);
        double lowest = 0, highest = 0;
        EXPECT_STATUS(vmxt7161_writCurrRange_Q(session, &lowest, &highest), 0);
        EXPECT_EQ(highest, number) << text;
    }
}

TEST_F(K7161Definition, TheTextsOfTheIcComeFromTheFileThatTheModuleNames) {
    EXPECT_THAT(icName(), ElementsAre("HA4020", "Read/write amplifier for four heads"));
    const std::string longText(300, 'x');
    ASSERT_STATUS(loadEdited(kIc, {{"ChipName=\"HA4020", "ChipName=\"" + longText}}), 0);
    std::filesystem::remove(directory() / "Edited.xml");
    EXPECT_EQ(icName()[0], longText.substr(0, 255));
    vmxt7161_reset(session);
    EXPECT_EQ(icName()[0], "HA4020");
}

TEST_F(K7161Definition, NumbersAndKeywordsOfABoard) {
    for (auto [text, number] :
         {std::pair{"0x1F", 31}, {"1F", 1}, {"abc", 0}, {"-5", -5}, {"12 0x", 18}, {"0xFFFFFFFD", -3}})
        EXPECT_EQ(wordsOfEdited(kBoard, {{"ActiveChanNo=\"0", std::string("ActiveChanNo=\"") + text}}).rbegin()[2],
                  number);

    EXPECT_EQ(wordsOfEdited(kBoard, {{"Conventional", "conventional"},
                                     {"\"High", "\"HIGH"},
                                     {"\"Read", "\"Write"},
                                     {"BIAS_ON", "A name of 20 letters"},
                                     {"CurrentBiasDirect", "CurrentBiasBHV"}}),
              joined({{2}, name("CHIP_SELECT"), name("A name of 20 le"), name("FAULT"), {0, 0, 0, 0, 0, 1, 2}}));
    EXPECT_EQ(
        wordsOfEdited(kBoard, {{"<SenseDCRMeasurement", "<Other"}, {"CurrentBiasDirect", "VoltageBiasBHC"}}).back(), 0);
}

TEST_F(K7161Definition, TheIcBlockWordByWord) {
    EXPECT_EQ(wordsOfEdited(kIc, {}),
              joined({{real(5), real(-3), 0, 255, 0, 250, 0, 3},
                      {1, 2, 2, 3, 1, 0, /* enabled */ 0, 3, 0, 2, /* high */ 0, 3, 0, 0, 8, 1, 16, 0, 1, 0, 1, 6, 2},
                      {4, 0, 0, 0x3F, 0x3F, 0, 1, 8, 255, 255, 0, 2, 16, 255, 255, 0, 3, 24, 7, 7, 0},
                      {1, 0, 3, 0, 0, 1, 1, 255, 0, 0, 1, 2, 255, 0, 0}, // head, stimulus, write current
                      {1, 3, 4, 2, 0, 1, 3, 3, 0, 0},                    // impedance, gain
                      {1, 0, 0x0C, 2, 0, 1, 0, 0x30, 4, 0},              // the two modes
                      {0, 1, 2, -1, -1, -1, -1, -1, 0, 1, 2, -1, -1, -1, -1, -1},
                      name("CHIP_SELECT"),
                      name("BIAS_ON"),
                      name("FAULT")}));
}

TEST_F(K7161Definition, ListsOfAnIcEndAtTheirCapacityAndBitItemsCombine) {
    const std::string gain = R"(<Register Number="3" Mask="0x03" ShiftNum="0"/>)";
    const Words words = wordsOfEdited(
        kIc, {{gain, R"(<!-- c -->text<Other/><CtrlLine Number="2" Mask="9" ShiftNum="-3"/>)" + repeated(gain, 7) +
                         "<Register/>"},
              {"</RegMapInfo>",
               repeated(R"(<RegMapElem Number="9" Name="" Addr="9" WriteMask="9" ReadMask="9" PreserveBit="9"/>)", 28) +
                   "<RegMapElem/></RegMapInfo>"},
              {"<SerialProtocol>", "<Deeper><SerialProtocol>"},
              {"</SerialProtocol>", "</SerialProtocol></Deeper>"},
              {"</SerCtrlBits>", R"(<Deeper><SerStartBit ConfigType="Read" Enable="Off"/></Deeper>
                                    <SerStopBit ConfigType="Write" Enable="On" BitStat="High"/>
                                    <SerStopBit ConfigType="Both" Enable="On" BitStat="Low"/></SerCtrlBits>)"},
              {"\"VoltageMode", "\"Voltage"}});
    EXPECT_THAT(Words(words.begin() + 14, words.begin() + 22), ElementsAre(0, 1, 3, 2, 0, 1, 0, 0));
    EXPECT_EQ(words[31], 32);
    EXPECT_THAT(words, HoldsRun(joined({{2, 2, 1, -3}, {1, 3, 3, 0}})));
    EXPECT_THAT(words, HoldsRun(joined({{1, 3, 3, 0}, {1, 3, 3, 0}, {0, 1, 0, 0x0C}})));
    EXPECT_THAT(words, HoldsRun(Words{0, -2, 2, -1}));
    EXPECT_STATUS(vmxt7161_sensStimImm(session, 1, 0), kUnsupported);
}

TEST_F(K7161Definition, TheControlBlockWordByWord) {
    const std::string after = "<SeqSenseDCRMeasurementPost><SeqCmdSerRestore/></SeqSenseDCRMeasurementPost>";
    EXPECT_EQ(wordsOfEdited(kControl, {{"<RelatedInfo>", after + "<RelatedInfo>"}}), joined({{2, 0, 0, 3, 1},
                                                                                             step({6, 0, -1}),
                                                                                             step({6, 3, -1}),
                                                                                             {0},
                                                                                             step({5, -1}),
                                                                                             step({14, 1, 1}),
                                                                                             step({15, 100}),
                                                                                             {0},
                                                                                             step({14, 1, 0}),
                                                                                             step({5, -2}),
                                                                                             {0},
                                                                                             step({1}),
                                                                                             {0},
                                                                                             step({3}),
                                                                                             {0},
                                                                                             step({16, -1}),
                                                                                             {0, 0, 0, 0},
                                                                                             {0},
                                                                                             step({50}),
                                                                                             {0},
                                                                                             {1},
                                                                                             name("CHIP_SELECT"),
                                                                                             name("BIAS_ON"),
                                                                                             name("")}));

    const Words full = wordsOfEdited(
        kControl, {{"</SeqInit>", repeated("<SeqCmdSerRestore/>", 30) + "<NoCommand/></SeqInit>"},
                   {"</RegInitValList>", repeated(R"(<RegInitVal RegNo="1" RegVal="1"/>)", 38) + "</RegInitValList>"}});
    EXPECT_EQ(full[0], 32);
    EXPECT_THAT(Words(full.begin() + 65 + 31 * 17, full.begin() + 65 + 32 * 17 + 2), joined({step({50}), {0, 5}}));
}

TEST_F(K7161Definition, CommandsOfASequenceHaveTheirCodesAndParameters) {
    std::string phases;
    for (const char* phase : {"Clk0", "Clk1", "Post", "Idle"})
        phases += std::string("<SerLinePat") + phase + R"( ClkStat="Low" DenStat="High"/>)";
    const std::pair<std::string, Words> rows[] = {
        {R"(SenseDAC DacVal="0x10"/>)", {2, 16}},
        {R"(WriteDAC DacVal="7"/>)", {4, 7}},
        {R"(HeadSelect><HeadChanNo Number="12 0x"/></SeqCmdHeadSelect>)", {5, 12}},
        {R"(HeadSelect><HeadChanNo Number="3"/><HeadChanSymbol Symbol="?"/></SeqCmdHeadSelect>)", {5, 0}},
        {R"(InitReg RegNo="1" RegVal="2"/>)", {6, 1, 2}},
        {R"(WriteData Data="2" Addr="1"/>)", {7, 1, 2}},
        {R"(WriteReg RegVal="4" RegLsb="3" RegMsb="2" RegNo="1"/>)", {8, 1, 2, 3, 4}},
        {R"(StimulusMode Mode="PowerMode"/>)", {16, 2}},
        {R"(StimulusMode Mode="currentmode"/>)", {16, -2}},
        {R"(SaveReg RegNo="1"/>)", {17, 1}},
        {R"(RestoreReg RegNo="1"/>)", {18, 1}},
        {R"(SerClk Speed="625kHz"/>)", {30, 4}},
        {"SerLinePat>" + phases + R"(<SerLinePatPre ClkStat="High" DenStat="Low"/></SeqCmdSerLinePat>)",
         {31, 1, 2, 2, 2, 2}},
        {R"(SerStartBit Enable="On" BitStat="High" ConfigType="Read"/>)", {32, 1, 1, 2}},
        {R"(SerTranBit Enable="On" BitStat="Low" ConfigType="Both"/>)", {33, 1, 0, 0}},
        {R"(SerStopBit Enable="Off" BitStat="High" ConfigType="Write"/>)", {34, 0, 0, 1}},
        {R"(SerAddrLen BitLength="8"/>)", {35, 8}},
        {R"(SerAddrOrder BitOrder="LSBtoMSB"/>)", {36, 1}},
        {R"(SerDataLen BitLength="9"/>)", {37, 9}},
        {R"(SerDataOrder BitOrder="LSBtoMSB"/>)", {38, 1}},
        {R"(SerWriteReadBitMask BitMask="1"/>)", {39, 1}},
        {R"(SerWriteReadBit_Write WritePat="2"/>)", {40, 2}},
        {R"(SerWriteReadBit_Read ReadPat="3"/>)", {41, 3}},
        {R"(SerCSBitMask BitMask="4"/>)", {42, 4}},
        {R"(SerCSPat Pat="5"/>)", {43, 5}},
        {R"(SerResetBit Enable="Off" ConfigType="Read"/>)", {44, 0, 0, 2}},
    };
    for (const auto& [command, words] : rows) {
        const Words all = wordsOfEdited(kControl, {{"<SeqInit>", "<SeqInit><SeqCmd" + command}});
        EXPECT_EQ(Words(all.begin() + 5, all.begin() + 22), step(words)) << command;
    }
}

TEST_F(K7161Definition, LinesAndTheTableOfACalibration) {
    const std::string segment = R"(<CalLineElem CalGain="0.0004" CalOffs="0"/>)";
    auto line = [&](int crossings, int segments) {
        return Edits{{segment, repeated(R"(<CalCrossPos DACVal="9"/>)", crossings) +
                                   repeated(R"(<CalLineElem CalGain="1.5e0" CalOffs="abc"/>)", segments)}};
    };
    const Words pair{real(1.5), 0}, limits{0, real(0.1f)};
    EXPECT_THAT(wordsOfEdited(kCalibration, line(3, 4)),
                HoldsRun(joined({{real(12), 4, 9, 9, 9}, pair, pair, pair, pair, limits})));
    EXPECT_THAT(wordsOfEdited(kCalibration, line(6, 7)), HoldsRun(joined({{real(12), 5, 9, 9, 9, 9}, pair})));
    EXPECT_THAT(wordsOfEdited(kCalibration, line(2, 0)), HoldsRun(joined({{real(12), 0}, limits})));
    EXPECT_STATUS(loadEdited(kCalibration, line(3, 3)), kInvalidData);

    std::string rows;
    for (int cell = 0; cell < 6; ++cell)
        rows += std::string(cell % 3 == 0 ? "<CalZinGainElemGainRow>" : "") + "<CalZinGainElemZinColumn Zin=\"" +
                std::to_string(cell / 3 * 10 + cell % 3) + R"(" VoltageGain="1" Gain="2"/>)" +
                (cell % 3 == 2 ? "</CalZinGainElemGainRow>" : "");
    const Words words = wordsOfEdited(
        kCalibration, {{"<CalWriteCurrent>", "<CalZinGainList>" + rows + "</CalZinGainList><CalWriteCurrent>"},
                       {"<CalSenseDCR ", "<Other "}});
    EXPECT_THAT(words, HoldsRun(Words{3, 2, 0, real(1), real(2)}));
    EXPECT_THAT(Words(words.end() - 4, words.end()), ElementsAre(0, real(1), 0, 0));
    std::int16_t rowCount = 0, columns = 0;
    double impedances[32], others[32];
    ASSERT_STATUS(vmxt7161_haCalInfoGain_Q(session, &rowCount, &columns, impedances, others, others), 0);
    EXPECT_EQ(impedances[5], 12);
}

TEST_F(K7161Definition, WhatIsMissingOrWrongRefusesTheFile) {
    const std::string row = R"(<CalZinGainElemGainRow>)" +
                            repeated(R"(<CalZinGainElemZinColumn Zin="1" VoltageGain="1" Gain="1"/>)", 2) +
                            "</CalZinGainElemGainRow>";
    const std::tuple<Kind, std::string, std::string> rows[] = {
        {kBoard, "Root_HeadampInfo", "Root"},
        {kBoard, "<BdInfo_Top", "<First/><BdInfo_Top"},
        {kBoard, "DataType=\"Standard1", "DataType=\"standard1"},
        {kBoard, "DataVersion=\"1.0", "DataVersion=\"1.00"},
        {kBoard, "DataVersionInfo=\"1.0", "DataVersionInfo=\"2.0"},
        {kBoard, "<InfoName Name", "<InfoName Title"},
        {kBoard, "RelatedInfo>", "Related>"},
        {kBoard, "Method=", "Way="},
        {kIc, "Description=", "Text="},
        {kIc, "\"5MHz", "\"5 MHz"},
        {kIc, "CtrlLineInfo Number=\"2", "CtrlLineInfo Number=\"3"},
        {kIc, "Name=\"Write current\"", ""},
        {kIc, "Enable=\"On\" BitStat=\"High\"", "Enable=\"On\""},
        {kIc, "<SerLinePatPost", "<Other"},
        {kIc, "SerialProtocol>", "Protocol>"},
        {kIc, "RegZin>", "Other>"},
        {kControl, "CtrlLineInfo Number=\"0", "CtrlLineInfo Number=\"-1"},
        {kControl, "SeqCurrentOff>", "Other>"},
        {kControl, "<SeqCmdWaitTime", "<SeqCmdWait"},
        {kControl, "Time_uSec", "Time"},
        {kControl, "<InfoIcInfo", "<Other"},
        {kCalibration, "CalSensePower>", "Other>"},
        {kCalibration, "CalZinGainElemGainRow>", "Other>"},
        {kCalibration, "</CalZinGainList>", repeated(row, 5) + "</CalZinGainList>"},
        {kCalibration, "<CalZinGainElemZinColumn Zin=\"100\" VoltageGain=\"400", "<Other VoltageGain=\"400"},
        {kCalibration, "CalMaxVal=\"0.1", "CalMaxVal=\"1e39"},
        {kCalibration, " Resistance=\"0\"", ""},
    };
    for (const auto& [kind, from, to] : rows)
        EXPECT_STATUS(loadEdited(kind, {{from, to}}), kInvalidData) << from;
    EXPECT_THAT(sent(), IsEmpty());
    EXPECT_STATUS(loadEdited(kCalibration, {{"</CalZinGainList>", repeated(row, 4) + "</CalZinGainList>"}}), 0);
}

} // namespace
