#include "platform/settings.h"
#include "tests/modules/vmxt7167/fixture.h"

#include <gmock/gmock.h>

namespace {

/// A definition with two fields in register 5, and one in register 6, whose parts a test replaces.
struct K7167Definition : K7167 {
    std::string byteLengths = R"(<ByteLength ByteLength="8"/>)";
    std::string preambles =
        R"(<Preamble Period="2"><PreamblePattern><SymbolPattern Symbol="0xAA"/></PreamblePattern></Preamble>)";
    std::string syncMarks =
        R"(<FirstSyncMark><FirstSyncPattern><SymbolPattern Symbol="0x47"/></FirstSyncPattern></FirstSyncMark>)";
    std::string version = "1.0";
    std::string upperBit = "3";
    std::string readSettings;

    void write(const std::string& name) const {
        environment.write("home/config/readchan/" + name, R"(<?xml version="1.0"?>
<Root_ReadChanIc><FileInfo Name="t" DataVersion=")" + version +
                                                              R"("/><ReadChanIcInfo Name="TEST IC"/>
<RegisterInfo><AddressList><Address AddressID="A" Description="" Number="5" DataWidth="16">
<Register RegisterID="LOW" Description="" UpperBit=")" + upperBit +
                                                              R"(" LowerBit="0"/>
<Register RegisterID="HIGH" Description="" UpperBit="7" LowerBit="4"/></Address>
<Address AddressID="B" Description="" Number="6" DataWidth="16">
<Register RegisterID="OTHER" Description="" UpperBit="7" LowerBit="0"/></Address></AddressList></RegisterInfo>
<ControlInfo><ByteLengthList>)" + byteLengths + "</ByteLengthList><PreambleList>" +
                                                              preambles + "</PreambleList><FirstSyncMarkList>" +
                                                              syncMarks + R"(</FirstSyncMarkList>
<ChipRevisionRegister><RegisterID RegisterID="HIGH"/><RegisterID RegisterID="LOW"/></ChipRevisionRegister>
<ChannelQualityRegister/><OperationIdle/><OperationRead>)" + readSettings +
                                                              R"(</OperationRead><OperationWrite/>
<SeqPreprocess/><SeqPostprocess/></ControlInfo></Root_ReadChanIc>)");
    }
    std::int32_t select(const char* name) const { return vmxt7167_readChanInfoFileName(session, name); }
    std::int16_t byteLength() const {
        std::int16_t bits = 0;
        vmxt7167_byteLeng_Q(session, &bits);
        return bits;
    }
};

std::string settings(const std::string& list) { return "<RegisterSettings>" + list + "</RegisterSettings>"; }
std::string setting(const std::string& id, int value) {
    return "<RegisterSetting RegisterID=\"" + id + "\" Value=\"" + std::to_string(value) + "\"/>";
}

} // namespace

TEST_F(K7167Definition, TheStateOfTheRegistersDecidesTheFormat) {
    byteLengths = "<ByteLength ByteLength=\"9\">" + settings(setting("LOW", 5) + setting("HIGH", 9)) +
                  settings(setting("HIGH", 10) + setting("OTHER", 3)) + "</ByteLength><ByteLength ByteLength=\"12\">" +
                  settings(setting("HIGH", 0)) + "</ByteLength>";
    write("test.xml");
    ASSERT_STATUS(select("test"), 0);
    EXPECT_EQ(byteLength(), 12);

    vmxt7167_readChanReg(session, 5, 7, 0, 0xA5);
    vmxt7167_readChanReg(session, 6, 7, 0, 3);
    ASSERT_STATUS(vmxt7167_updateState(session), 0);
    EXPECT_EQ(byteLength(), 9);
    char name[256];
    std::int32_t revision = 0;
    ASSERT_STATUS(vmxt7167_readChanIdn_Q(session, name, &revision), 0);
    EXPECT_STREQ(name, "TEST IC");
    EXPECT_EQ(revision, 0xA5);
    std::int16_t period = 0;
    ASSERT_STATUS(vmxt7167_prePattRepPer_Q(session, &period), 0);
    EXPECT_EQ(period, 2);

    // Nothing new, nothing sent.
    module->startLog();
    vmxt7167_updateState(session);
    EXPECT_EQ(module->log("dsp"), std::vector<std::string>{"dsp 809 2"});

    vmxt7167_readChanReg(session, 5, 7, 0, 0x11);
    EXPECT_STATUS(vmxt7167_updateState(session), 0xBFFC0D4C);
    EXPECT_EQ(error(), "byte length setting.");
}

TEST_F(K7167Definition, AnUpdateThatFailedHalfWayCanBeRepeated) {
    byteLengths = "<ByteLength ByteLength=\"9\">" + settings(setting("HIGH", 10)) +
                  "</ByteLength><ByteLength ByteLength=\"12\">" + settings(setting("HIGH", 0)) + "</ByteLength>";
    write("test.xml");
    ASSERT_STATUS(select("test"), 0);
    for (const char* command : {"dsp 620", "dsp 175", "dsp 176"}) {
        for (const auto& [fault, registerThen, bits] :
             {std::tuple(rig::Fault::lost, 0, 12), {rig::Fault::refuse, 0xA0, 9}}) {
            SCOPED_TRACE(command);
            vmxt7167_readChanReg(session, 5, 7, 0, 0xA0);
            module->fail(fault, command);
            EXPECT_LT(vmxt7167_updateState(session), 0);
            vmxt7167_readChanReg(session, 5, 7, 0, registerThen);
            module->startLog();
            ASSERT_STATUS(vmxt7167_updateState(session), 0);
            EXPECT_EQ(byteLength(), bits);
            EXPECT_EQ(module->log("dsp 17").size(), 2u) << "preamble and sync mark, in bytes of this length";
        }
        vmxt7167_readChanReg(session, 5, 7, 0, 0);
        ASSERT_STATUS(vmxt7167_updateState(session), 0);
    }
}

TEST_F(K7167Definition, AByteLengthWithoutPatternsIsTakenBack) {
    preambles = "";
    write("test.xml");
    EXPECT_STATUS(select("test"), 0xBFFC0D4C);
    ASSERT_EQ(byteLength(), 8);
    EXPECT_STATUS(vmxt7167_byteLeng(session, 11), 0xBFFC0D4C);
    EXPECT_EQ(byteLength(), 8);
}

TEST_F(K7167Definition, DamagedFilesAreRefusedAndLeaveNoneInUse) {
    auto refused = [&](auto change) {
        K7167Definition* const test = this;
        const auto kept = std::tuple(version, upperBit, syncMarks, readSettings, byteLengths);
        change();
        write("bad.xml");
        std::tie(test->version, test->upperBit, test->syncMarks, test->readSettings, test->byteLengths) = kept;
        ASSERT_STATUS(select("rc8011"), 0);
        EXPECT_STATUS(select("bad.xml"), 0xBFFC0D4F);
        std::uint16_t loaded = 1;
        vmxt7167_readChanInfoFileStat_Q(session, &loaded);
        EXPECT_EQ(loaded, 0);
    };
    refused([&] { version = "1.00"; });
    refused([&] { upperBit = "32"; });
    refused([&] { upperBit = "-1"; });
    refused([&] { byteLengths = "<ByteLength/>"; });
    refused([&] { byteLengths = "<ByteLength"; });
    refused([&] {
        for (int i = 0; i < 17; ++i)
            readSettings += setting("LOW", i);
    });
    std::int16_t period = 0;
    std::int32_t revision = 0;
    char name[256];
    EXPECT_STATUS(vmxt7167_prePattRepPer_Q(session, &period), 0xBFFC0D4E);
    EXPECT_STATUS(vmxt7167_readChanIdn_Q(session, name, &revision), 0xBFFC0D4E);

    // A document of another kind is a definition that says nothing.
    environment.write("home/config/readchan/other.xml", "<Other/>");
    EXPECT_STATUS(select("other"), 0xBFFC0D4C);
}

TEST_F(K7167Definition, NamesLeadToFilesInTheDirectoryOfTheSettings) {
    write("chan1.xml");
    write("ab");
    for (const char* name : {"chan1", "chan1.XML", "C:\\other\\chan1.DAT", "/elsewhere/chan1.xml", "x\\y/chan1", "ab"})
        EXPECT_STATUS(select(name), 0) << name;
    EXPECT_STATUS(select("chan2"), 0xBFFC0D4F);
    EXPECT_STATUS(select("chan1.txt"), 0xBFFC0D4F);

    const auto file = environment.write("defs/only_here.xml", "<Other/>");
    platform::createRegKey(platform::kVersionKey);
    platform::writeRegText(platform::kVersionKey, "ReadChanBdConfigDir", file.parent_path().string());
    open(0);
    EXPECT_STATUS(select("only_here"), 0xBFFC0D4C);
    EXPECT_STATUS(select("chan1"), 0xBFFC0D4F);
}

TEST_F(K7167, RegistersMoveInBlocks) {
    std::vector<std::int32_t> addresses(1025), values(1025), read(1025);
    for (std::int32_t i = 0; i < 1025; ++i) {
        addresses[i] = 100 + i;
        values[i] = i * 3;
    }
    addresses[7] = -1;
    module->startLog();
    ASSERT_STATUS(vmxt7167_readChanMultReg(session, 1025, addresses.data(), values.data()), 0);
    ASSERT_STATUS(vmxt7167_readChanMultReg_Q(session, 1025, addresses.data(), read.data()), 0);
    EXPECT_EQ(module->log("dsp"), (std::vector<std::string>{"dsp 808 1024", "dsp 808 1", "dsp 809 1024", "dsp 809 1"}));
    values[7] = 0;
    EXPECT_EQ(read, values);

    std::int32_t field = 0;
    EXPECT_STATUS(vmxt7167_readChanReg(session, 0x3FFFF, 7, 4, 0xA), 0);
    EXPECT_STATUS(vmxt7167_readChanReg_Q(session, 0x3FFFF, 15, 0, &field), 0);
    EXPECT_EQ(field, 0xA0);
    EXPECT_STATUS(vmxt7167_readChanReg(session, -1, 99, 99, 0), 0);
    for (auto [address, upper, lower] : {std::tuple(0x40000, 0, 0), {0, 16, 0}, {0, 3, 4}, {0, 3, -1}, {-2, 0, 0}})
        EXPECT_STATUS(vmxt7167_readChanReg(session, address, upper, lower, 0), 0xBFFC0D13);
    addresses[1024] = -2;
    EXPECT_STATUS(vmxt7167_readChanMultReg(session, 1025, addresses.data(), values.data()), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_readChanMultReg(session, 0, addresses.data(), values.data()), 0xBFFC0D13);
}
