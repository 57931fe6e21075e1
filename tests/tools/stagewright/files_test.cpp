#include "tests/tools/stagewright/stagewright_fixture.h"
#include "tools/stagewright/model/config_file.h"
#include "tools/stagewright/model/fileio.h"
#include "tools/stagewright/model/spinstand_types.h"

#include <limits>

namespace stagewright {
namespace {

using namespace setting;
using std::int16_t;
using std::int32_t;

class StagewrightFiles : public StagewrightWork {
protected:
    fileio::Reader reading(std::string_view text) { return fileio::Reader(environment.write("read.csv", text)); }

    std::string exported(const std::vector<Section>& sections) {
        const auto file = environment.write("exported.csv", "");
        for (const Section& section : sections)
            exportConfigFile(*stand, section, file, report);
        return contentOf(file);
    }
    /// Without the header.
    std::string blocksOf(const Section& section) {
        const std::string text = exported({section});
        return text.substr(text.find("\r\n\r\n") + 4);
    }
    void import(const Section& section, std::string_view text) {
        importConfigFile(*stand, section, environment.write("imported.csv", text), report);
    }
    std::vector<SpinstandTypeRecord> types(std::string_view text) {
        return readSpinstandTypeFile(environment.write("types.ini", text), report);
    }
};

TEST_F(StagewrightFiles, FieldsStandBetweenCommasAndAQuotedOneAlwaysCounts) {
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"3\r\n; note\r\nName,\"a b\",\"c,d\",e,\r\n", {"3", "Name", "a b", "c,d", "e"}},
        {"; a comment, ends here,; but this is one\n  x ,,\ty", {"ends here", "x", "y"}},
        {R"("",";x","say ""no""","""",#TRUE#,"#TRUE#",#FALSE#)",
         {"", ";x", "say \"no\"", "\"", "True", "#TRUE#", "False"}},
        {"\xEF\xBB\xBF; from a spreadsheet\n\"no end", {"no end"}},
    };
    for (const auto& [text, expected] : cases) {
        std::vector<std::string> fields;
        for (fileio::Reader file = reading(text); !file.endOfFile();)
            fields.push_back(file.readStr());
        EXPECT_EQ(fields, expected) << text;
    }
}

TEST_F(StagewrightFiles, AFieldOfTheWrongKindStaysUnread) {
    fileio::Reader file = reading("2.5,3.5,40000,fAlSe,-2,abc");
    EXPECT_EQ(file.readInt(), 2);
    EXPECT_EQ(file.readInt(), 4);
    attempt(report, [&] { file.readInt(); });
    EXPECT_EQ(file.readLng(), 40000);
    EXPECT_FALSE(file.readFlg());
    EXPECT_TRUE(file.readFlg());
    for (const Variant& kind : Values{0.0, int32_t{}, false})
        attempt(report, [&] { file.readLike(kind); });
    EXPECT_EQ(file.readStr(), "abc");
    EXPECT_THAT(takeMessages(), ElementsAre("error: Not Numeric Value(Integer).", "error: Not Numeric Value(Double).",
                                            "error: Not Numeric Value(Long).", "error: Not Boolean Value."));
}

TEST_F(StagewrightFiles, ValuesAreWrittenWithTheirTagAndReadBackExactly) {
    const Values values = {0.5,  int16_t{-3}, int32_t{70000}, true,           -0.25,
                           1e-7, 12096000.0,  0.1 + 0.2,      -1.0 / 3 / 999, std::numeric_limits<double>::lowest()};
    const auto path = environment.write("values.csv", "; before\r\n");
    fileio::Writer writer(path);
    writer.writeVariant(std::string("a text has no tag"));
    for (const Variant& value : values)
        writer.writeVariant(value);
    writer.flush();

    EXPECT_THAT(contentOf(path),
                StartsWith("; before\r\n"
                           R"x("(Double)",.5,"(Integer)",-3,"(Long)",70000,"(Boolean)",#TRUE#,"(Double)",-.25,)x"
                           R"x("(Double)",1E-07,"(Double)",12096000,)x"));
    fileio::Reader reader(path);
    for (const Variant& value : values)
        EXPECT_EQ(reader.readVariant(), value);
}

TEST_F(StagewrightFiles, AnExportHasItsHeaderTitleAndBlocks) {
    set(hardwareRevision(), {"B"});
    set(serialNumber(), {"17,%HeadFace"});
    set(dataArea(), {0.02, int32_t{1000}, 2e-7});
    const std::string text = exported({section::kSetting});
    const std::string rule = "; --------------------------------\r\n";

    EXPECT_THAT(text,
                testing::ContainsRegex("^; #{33}\r\n; [0-9/]+ [0-9:]+\r\n; Hardware : B\r\n; Driver   : [^\r]+\r\n"
                                       "; Firmware : K7849 1.00\r\n; Serial   : 17,; %HeadFace\r\n; #{33}\r\n\r\n"
                                       "; ={32}\r\n; Setting\r\n; ={32}\r\n; -{32}\r\n; %SpindleSpeed\r\n"));
    EXPECT_THAT(text, HasSubstr(rule + "; %DataArea\r\n" + rule +
                                "%DataArea\r\n; InnerRadius,; MaxTrack,; Pitch\r\n.02,1000,2E-07,\r\n" + rule));

    const std::pair<Section, const char*> lines[] = {
        {section::kSetting, "\n%HomeState\r\n\"HOMESTATE_STOP\",\r\n"},
        {section::kSetting, "\n%LoadMethod\r\n4098,\r\n"},
        {section::kSetting, "\n%LoadPosition\r\n; n,; Radius,; Skew,; RPM\r\n\"Load\",.03"},
        {section::kSetting, "\n%DiskSizeRestriction\r\n\"True\",\r\n"},
        {section::kCustomerConfig, "\n%StopperPosition\r\n; Outer,; Inner\r\n43.2999"},
        {section::kCustomerConfig, "\n; ,; Radius,; Skew\r\n; Outer,; .04"},
        {section::kCustomerConfig, "\n# %StageConfiguration\r\n; ,; Stage2Spindle,; Stage2Ref,; Offset\r\n; ,; 58.6"},
        {section::kSpinstandData, "\n%SettingUnknown\r\n#FALSE#,\r\n"},
        {section::kSpinstandData, "\n%HeadFace\r\n\"SSHEADFACE_UPFACE\",\r\n"},
        {section::kSpinstandData, "\n%DiskSize\r\n12.5,47.5,\r\n"},
        {section::kSpindleData, "\n\"RefClock\",\"(Integer)\",0,\r\n\"RefFreq\",\"(Double)\",12096000,\r\n"},
        {section::kBacklashData, "\n%BacklashCompensationData\r\n0,0,0,0,0,\r\n"},
        {section::kPiezoData, "\n%PiezoCalCoef\r\n\"Volt\",-1.5,1.5,\r\n\"Position\",-4."},
        {section::kPiezoData, "\n\"Nop\",5,\r\n\"Coef\",0,"},
        {section::kPiezoAdjust, "\n%PiezoAdjust\r\n\"Nop\",6,\r\n\"DAC\","},
        {section::kPiezoInformation, "\n%PiezoCalData\r\n\"Nop\",41,\r\n\"Volt\",-1.5,"},
        {section::kPiezoControl, "\n\"Nop\",2,\r\n; n,; Lth,; Ta,; Ks,; Lstep,; Tstep\r\n\"0\",0,.00499"},
    };
    for (const auto& [section, line] : lines)
        EXPECT_THAT(blocksOf(section), HasSubstr(line));
}

class StagewrightTransfer : public StagewrightFiles, public testing::WithParamInterface<const char*> {};

TEST_P(StagewrightTransfer, AFreshDeviceExportsLineForLineWhatItImported) {
    using namespace section;
    const std::vector<Section> all = {kSpinstandData, kStageConfig, kCustomerConfig, kSpindleData,  kStageData,
                                      kBacklashData,  kPiezoData,   kPiezoAdjust,    kPiezoControl, kSetting};
    const std::pair<Setting, Values> changes[] = {
        {serialNumber(), {GetParam()}},
        {piezoSerial(), {GetParam()}},
        {settingUnknown(), {true}},
        {spinstandType(), {int16_t{0}}},
        {diskSize(), {11.1, 46.0}},
        {stageConfiguration(STAGECONF_OFFSET), {0.1 + 0.2}},
        {stopperAngle(STOPPERPOS_ID), {69.123456789}},
        {spindleSpeedRange(), {int32_t{3600}, int32_t{12000}}},
        {spindleProperty(1), {int32_t{250}}},
        {stageProperty(0), {int16_t{1}}},
        {stageProperty(11), {int32_t{7}}},
        {backlashCount(4), {int32_t{-12}}},
        {piezoCalibration(), {-1.25, 1.0, -3e-6, 4e-6, 1e-9, 2.9e-6, -1e-8, 1.0 / 3e7, 0.0}},
        {piezoAdjust(*stand).back().setting, {int32_t{201}}},
        {piezoControl(), {1e-9, 0.002, 3.0, 4e-8, 5e-4, 6e-7, 0.007, 800.0, 9e-8, 1e-3}},
        {spindleSpeed(), {int32_t{3700}}},
        {homeState(), {int16_t{SSSPINDLE_STANDBY}}},
        {headFace(), {int16_t{SSHEADFACE_UPFACE}}},
        {dataArea(), {0.021, int32_t{1234}, 3e-7}},
        {diskSizeRestriction(), {false}},
        {loadPosition(SSLOADCONF_LOAD), {0.05, kNoSkew, kAtTargetRpm}}, // beside the disk
        {loadPosition(SSLOADCONF_UNLOAD), {0.025, kNoSkew, kAtTargetRpm}},
    };
    std::vector<std::string> fresh, changed;
    for (const Section& section : all)
        fresh.push_back(blocksOf(section));
    const DeviceState fromTheFactory = device->state();
    for (const auto& [setting, values] : changes)
        set(setting, values);
    for (const Section& section : all)
        changed.push_back(blocksOf(section));
    const std::string information = blocksOf(kPiezoInformation), file = exported(all);

    stand.reset();
    device->change([&](DeviceState& state) { state = fromTheFactory; });
    open();
    for (const Section& section : all)
        import(section, file);
    for (std::size_t i = 0; i < all.size(); ++i) {
        EXPECT_NE(changed[i], fresh[i]) << all[i].title;
        EXPECT_EQ(blocksOf(all[i]), changed[i]);
    }
    EXPECT_EQ(blocksOf(kPiezoInformation), information);
    EXPECT_EQ(value<std::string>(piezoSerial()), GetParam());
}

INSTANTIATE_TEST_SUITE_P(StagewrightTexts, StagewrightTransfer,
                         testing::Values("", "; no comment", " \"a\",\"b", "%PiezoAdjust", "#TRUE#"),
                         [](const auto& text) { return std::to_string(text.index); });

TEST_F(StagewrightFiles, AWindowTakesOnlyItsOwnKeysAndTheLaterOfTwo) {
    set(stageConfiguration(STAGECONF_OFFSET), {1.5});
    const std::string customer = exported({section::kCustomerConfig});
    set(stageConfiguration(STAGECONF_OFFSET), {0.0});
    import(section::kStageConfig, customer);
    EXPECT_EQ(value<double>(stageConfiguration(STAGECONF_OFFSET)), 0);

    import(section::kSpinstandData, "%SpindleSpeedRange,1,2\n%disksize,1,2\n \" %HeadFace \",SSHEADFACE_DOWNFACE\n"
                                    "%SpinstandType,1\n%SpinstandType,0\n%DiskSize");
    EXPECT_EQ(get(spindleSpeedRange()), (Values{4000, 15000}));
    EXPECT_EQ(get(diskSize()), (Values{12.5, 47.5}));
    EXPECT_EQ(value<int16_t>(headFace()), SSHEADFACE_DOWNFACE);
    EXPECT_EQ(value<int16_t>(spinstandType()), 0);

    import(section::kSpinstandData, "%HeadFace,ssheadface_downface");
    EXPECT_EQ(value<int16_t>(headFace()), SSHEADFACE_UPFACE);
    import(section::kSetting, "%DiskSizeRestriction,true");
    EXPECT_FALSE(value<bool>(diskSizeRestriction()));
}

TEST_F(StagewrightFiles, ASettingThatIsNoNumberOrIsRefusedStaysAndTheRestIsApplied) {
    import(section::kSpinstandData, "%DiskSize,11\n%SpinstandType,0\n%SettingUnknown,perhaps");
    EXPECT_THAT(takeMessages(), ElementsAre("error: Not Numeric Value(Double).", "error: Not Boolean Value."));
    EXPECT_EQ(get(diskSize()), (Values{12.5, 47.5}));
    EXPECT_EQ(value<int16_t>(spinstandType()), 0);

    const Values control = get(piezoControl());
    import(section::kPiezoControl, "%PiezoControlData,Nop,0\n%PiezoControlData,Nop,2,0,1,2,3,4,5,1,6,7");
    EXPECT_THAT(takeMessages(), ElementsAre("error: Nop must be at least 1.", "error: Not Numeric Value(Double)."));
    EXPECT_EQ(get(piezoControl()), control);

    import(section::kSetting, "%SpindleSpeed,99999\n%HomeState,HOMESTATE_SOMETIMES\n%SpindleSpeed,7200");
    EXPECT_THAT(takeMessages(),
                ElementsAre(testing::AllOf(HasSubstr("%HomeState - K7849A: "), Not(HasSubstr("Speed")))));
    EXPECT_EQ(value<int32_t>(spindleSpeed()), 7200);
    EXPECT_EQ(value<int16_t>(homeState()), SSSPINDLE_STOP);
}

TEST_F(StagewrightFiles, PropertiesAreSetByName) {
    const Values before = get(stageProperty(2));
    import(section::kStageData, R"x(%StageProperty
        "tMove","(Long)",90,
        "tFuture","(Long)",1,
        "tStprDn","(Long)",soon,
        "tCover","(Long)",
        "GearInvert","(Integer)",1,
        %SpindleProperty
        "tBrake","(Long)",4711,)x");
    EXPECT_THAT(takeMessages(), ElementsAre("error: Property Name does not match", "error: Not Numeric Value(Long).",
                                            "error: Not Numeric Value(Long)."));
    EXPECT_EQ(value<int32_t>(stageProperty(9)), 90);
    EXPECT_EQ(value<int16_t>(stageProperty(0)), 1);
    EXPECT_EQ(get(stageProperty(2)), before);
    EXPECT_NE(value<int32_t>(stageProperty(4)), 4711);
}

TEST_F(StagewrightFiles, AMisspeltPropertyIsReportedAndADisabledBlockIsPassedOver) {
    import(section::kStageData, R"x(%StageProperty
        "tMov",80,
        "tMove","(Long)",90,
        # %StageProperty
        "tMove","(Long)",100,
        "Rotation","(Integer)",1,)x");
    EXPECT_THAT(takeMessages(), ElementsAre("error: Property Name does not match"));
    EXPECT_EQ(value<int32_t>(stageProperty(9)), 90);
}

TEST_F(StagewrightFiles, AnExportThatFailsSaysSoAndLeavesWholeBlocks) {
    const auto missing = environment.directory() / "nowhere" / "x.csv";
    exportConfigFile(*stand, section::kSetting, missing, report);
    importConfigFile(*stand, section::kSetting, missing, report);
    importConfigFile(*stand, section::kSetting, environment.directory(), report);
    exportConfigFile(*stand, section::kSetting, "/dev/full", report);
    EXPECT_THAT(takeMessages(),
                ElementsAre(HasSubstr("x.csv: No such file"), HasSubstr("x.csv: No such file"),
                            HasSubstr("Is a directory"), HasSubstr("incomplete.\n/dev/full: No space")));

    device->fail(Fault::refuse, "08"); // the query of the spindle's speed
    const std::string text = exported({{"Both", {"%LoadMethod", "%SpindleSpeed", "%HomeState"}}});
    EXPECT_THAT(takeMessages(), ElementsAre(StartsWith("Stagewright: The export is incomplete.\nK7849A: ")));
    EXPECT_THAT(text, testing::EndsWith("%LoadMethod\r\n4098,\r\n"));
}

TEST_F(StagewrightFiles, BothShippedTypesGiveASpinstandThatLoadsItsHead) {
    const auto shipped = readSpinstandTypeFile(std::filesystem::path(K7300_PROGRAMS) / kSpinstandTypeFile, report);
    ASSERT_EQ(shipped.size(), 2u);
    for (const auto& [index, diskRadius] : {std::pair(0, 32.5), std::pair(1, 47.5)}) {
        device->change([&](DeviceState& state) { state.registers[3] = (state.registers[3] & ~7) | (index ? 0 : 4); });
        applySpinstandType(*stand, shipped[index], report);
        for (const auto save : {&Svc::SaveSpinstandConfig, &Svc::SaveCustomerConfig, &Svc::SaveSpindleProperty})
            stand->call(save);
        open();
        stand->call(&ISpinstand::LoadHead);
        EXPECT_EQ(value<int16_t>(spinstandType()), index);
        EXPECT_EQ(value<double>(diskSize(), 1), diskRadius);
    }
}

TEST_F(StagewrightFiles, ATypeSendsEveryPresetAndZeroForWhatTheFileLacks) {
    set(stageProperty(11), {int32_t{7}});
    const auto table = types("2\nName,a,b\nHeadFace,ssheadface_downface,SSHEADFACE_DOWNFACE\nColour,red,blue\n"
                             "tMove,1,2\ntMove,3,4\nRefFreq,1e6,2e6\nSpeedMax,9000,8000\nStopperInner,70,71\n"
                             "StageOffset,1,2\nDriverRot,1,1\nDriverType,0,1\nHardwareRevision,\"\",C");
    EXPECT_EQ(takeMessages(), std::vector<std::string>(2, "Stagewright: Unknown Parameter : Colour"));
    EXPECT_EQ(getSpinstandTypeName(table, 1), "b");
    EXPECT_EQ(getSpinstandTypeName(table, -1) + getSpinstandTypeName(table, 2), "");

    applySpinstandType(*stand, table.at(1), report);
    EXPECT_THAT(takeMessages(), ElementsAre("Stagewright: Warning : Invalid Spindle Driver."));
    const std::pair<Setting, Values> expected[] = {{hardwareRevision(), {"C"}},
                                                   {headFace(), {int16_t{1}}},
                                                   {diskSize(), {0.0, 0.0}},
                                                   {stageProperty(9), {4}},
                                                   {stageProperty(11), {7}},
                                                   {spindleProperty(3), {2e6}},
                                                   {spindleSpeedRange(), {0, 8000}},
                                                   {stopperAngle(STOPPERPOS_ID), {71.0}},
                                                   {stageConfiguration(STAGECONF_OFFSET), {2.0}}};
    for (const auto& [setting, values] : expected)
        EXPECT_EQ(get(setting), values);

    applySpinstandType(*stand, table.at(0), report);
    EXPECT_EQ(value<int16_t>(headFace()), SSHEADFACE_UPFACE);
}

TEST_F(StagewrightFiles, ADamagedTypeFileGivesNoTypesAndAMessage) {
    for (const char* text :
         {"", "two", "0", "2\nName,a", "2\nName,a,b\ntMove,1\ntBrake,1,2", "1\nName,a\nDriver,1e9"}) {
        EXPECT_THAT(types(text), IsEmpty()) << text;
        EXPECT_THAT(takeMessages(), ElementsAre(HasSubstr("The spinstand types can't be read."))) << text;
    }
}

} // namespace
} // namespace stagewright
