#include "tests/platform/visa/visa_fixture.h"

#include "platform/clock.h"
#include "platform/visa/maker.h"

#include <gmock/gmock.h>

#include <cstring>
#include <limits>
#include <thread>
#include <vector>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

TEST_F(Visa, EveryInstrumentOfTheBuiltInBenchIsFoundAndIdentified) {
    struct Row {
        std::string resource;
        int modelCode; // of a VXI module
        int variant;
        std::string identification; // of a GPIB instrument, up to its serial number
    };
    const std::vector<Row> expected = {
        {"VXI0::1::INSTR", 0x288, 1, ""},
        {"VXI0::2::INSTR", 0x289, 0, ""},
        {"VXI0::3::INSTR", 0x28A, 3, ""},
        {"VXI0::4::INSTR", 0x28B, 1, ""},
        {"VXI0::5::INSTR", 0x26D, 2, ""},
        {"VXI0::6::INSTR", 0x2B9, 0, ""},
        {"GPIB0::7::INSTR", 0, 0, "DELMORE-STANWAY,611,"},
        {"GPIB0::18::INSTR", 0, 0, "DELMORE-STANWAY,7720A,"},
        {"GPIB0::19::INSTR", 0, 0, "DELMORE-STANWAY,7721,"},
        {"ASRL1::INSTR", 0, 0, ""},
        {"VXI0::0::INSTR", platform::visa::kSlot0BlockController, 0, ""},
        {"VXI0::7::INSTR", 0x2B8, 0, ""},
        {"VXI0::8::INSTR", 0x28A, 2, ""},
        {"VXI0::9::INSTR", 0x26D, 0, ""},
        {"VXI0::10::INSTR", 0x26D, 1, ""},
        {"GPIB0::8::INSTR", 0, 0, "DELMORE-STANWAY,613,"},
    };
    openManager();
    char name[VI_FIND_BUFLEN];
    ViFindList list = VI_NULL;
    ViUInt32 count = 0;
    ASSERT_EQ(viFindRsrc(manager, "?*INSTR", &list, &count, name), VI_SUCCESS);
    ASSERT_EQ(count, expected.size());
    for (const Row& row : expected) {
        EXPECT_EQ(name, row.resource);
        ViSession session = open(row.resource);
        if (row.modelCode != 0) {
            ViUInt16 maker = 0, model = 0, revision = 0, address = 0;
            EXPECT_EQ(viGetAttribute(session, VI_ATTR_MANF_ID, &maker), VI_SUCCESS);
            EXPECT_EQ(viGetAttribute(session, VI_ATTR_MODEL_CODE, &model), VI_SUCCESS);
            EXPECT_EQ(viGetAttribute(session, VI_ATTR_VXI_LA, &address), VI_SUCCESS);
            EXPECT_EQ(viIn16(session, VI_A16_SPACE, 14, &revision), VI_SUCCESS);
            EXPECT_EQ(maker, platform::visa::kMakerId);
            EXPECT_EQ(model, row.modelCode) << name;
            EXPECT_EQ(revision, row.variant << 8) << name;
            EXPECT_EQ("VXI0::" + std::to_string(address) + "::INSTR", row.resource);
        }
        if (!row.identification.empty()) {
            char answer[4096];
            EXPECT_EQ(viClear(session), VI_SUCCESS);
            EXPECT_EQ(viQueryf(session, "*IDN?\n", "%t", answer), VI_SUCCESS);
            EXPECT_THAT(answer, testing::StartsWith(row.identification));
        }
        EXPECT_EQ(viFindNext(list, name), &row == &expected.back() ? VI_ERROR_RSRC_NFOUND : VI_SUCCESS);
    }
}

TEST_F(Visa, ResourcesAreFoundByExpression) {
    openBench("VXI0::1::INSTR K7161\nVXI1::12::INSTR K7162\nGPIB0::1::INSTR 611\nASRL1::INSTR K7840");
    auto findAll = [&](const char* expression) {
        std::vector<std::string> names;
        char name[VI_FIND_BUFLEN];
        ViFindList list = VI_NULL;
        for (ViStatus status = viFindRsrc(manager, expression, &list, nullptr, name); status == VI_SUCCESS;
             status = viFindNext(list, name))
            names.push_back(name);
        return names;
    };
    EXPECT_THAT(findAll("VXI?*INSTR"), ElementsAre("VXI0::1::INSTR", "VXI1::12::INSTR"));
    EXPECT_THAT(findAll("vxi[^0]::?*"), ElementsAre("VXI1::12::INSTR"));
    EXPECT_THAT(findAll("(GPIB|ASRL)[0-9]?*INSTR"), ElementsAre("GPIB0::1::INSTR", "ASRL1::INSTR"));

    char name[VI_FIND_BUFLEN];
    EXPECT_EQ(viFindRsrc(manager, "USB?*INSTR", nullptr, nullptr, name), VI_ERROR_RSRC_NFOUND);
    EXPECT_THAT(findAll("VXI0::1\\:?*"), ElementsAre("VXI0::1::INSTR"));
    EXPECT_EQ(viFindRsrc(manager, std::string(256, '?').c_str(), nullptr, nullptr, name), VI_ERROR_INV_EXPR);
    EXPECT_EQ(viFindRsrc(manager, "VXI[", nullptr, nullptr, name), VI_ERROR_INV_EXPR);
}

TEST_F(Visa, ResourceNamesThatCannotBeOpened) {
    openBench("VXI0::1::INSTR K7161\nASRL2::INSTR tty=/nowhere/tty");
    const std::pair<const char*, ViStatus> cases[] = {
        {"VXI0::2::INSTR", VI_ERROR_RSRC_NFOUND},
        {"VXI0::1", VI_SUCCESS},
        {"vxi::1::instr", VI_SUCCESS},
        {"ASRL2::INSTR", VI_ERROR_RSRC_NFOUND},
        {"", VI_ERROR_INV_RSRC_NAME},
        {"VXI0::256::INSTR", VI_ERROR_INV_RSRC_NAME},
        {"VXI0::1::INSTR,1", VI_ERROR_INV_RSRC_NAME},
        {"VXI0::99999999999999999999", VI_ERROR_INV_RSRC_NAME},
        {"VXI-1::1::INSTR", VI_ERROR_INV_RSRC_NAME},
        {"TCPIP0::host::INSTR", VI_ERROR_INV_RSRC_NAME},
    };
    for (auto [name, status] : cases) {
        ViSession session = 77;
        EXPECT_EQ(viOpen(manager, name, VI_NULL, VI_NULL, &session), status) << name;
        EXPECT_EQ(session != VI_NULL, status == VI_SUCCESS) << name;
    }
}

TEST_F(Visa, SessionsOfOneResourceShareTheInstrumentAndEndWithTheirManager) {
    openManager();
    ViSession first = open("VXI0::2::INSTR");
    ViSession second = open("VXI0::2::INSTR");
    EXPECT_NE(first, second);
    ViUInt16 value = 0;
    EXPECT_EQ(viOut16(first, VI_A16_SPACE, 0x22, 0xBEEF), VI_SUCCESS);
    EXPECT_EQ(viIn16(second, VI_A16_SPACE, 0x22, &value), VI_SUCCESS);
    EXPECT_EQ(value, 0xBEEF);

    EXPECT_EQ(viClose(first), VI_SUCCESS);
    EXPECT_EQ(viClose(first), VI_ERROR_INV_OBJECT);
    EXPECT_EQ(viIn16(second, VI_A16_SPACE, 0x22, &value), VI_SUCCESS);
    EXPECT_EQ(viClose(manager), VI_SUCCESS);
    EXPECT_EQ(viIn16(second, VI_A16_SPACE, 0x22, &value), VI_ERROR_INV_OBJECT);
    EXPECT_EQ(viOpen(manager, "VXI0::2::INSTR", VI_NULL, VI_NULL, &second), VI_ERROR_INV_OBJECT);
}

TEST_F(Visa, AttributesAreWrittenInTheirOwnWidth) {
    openManager();
    struct Case {
        const char* resource;
        ViAttr attribute;
        std::size_t width;
        ViAttrState written; // 0: read-only
        ViStatus status = VI_SUCCESS;
    };
    const Case cases[] = {
        {"VXI0::1::INSTR", VI_ATTR_USER_DATA, 8, 0x123456789ABCDEF0},
        {"VXI0::1::INSTR", VI_ATTR_TMO_VALUE, 4, 5000},
        {"VXI0::1::INSTR", VI_ATTR_TMO_VALUE, 4, 0x100000000, VI_ERROR_NSUP_ATTR_STATE},
        {"VXI0::1::INSTR", VI_ATTR_SLOT, 2, 0},
        {"VXI0::1::INSTR", VI_ATTR_MODEL_CODE, 2, 0},
        {"VXI0::1::INSTR", VI_ATTR_ASRL_PARITY, 0, 1, VI_ERROR_NSUP_ATTR},
        {"ASRL1::INSTR", VI_ATTR_ASRL_PARITY, 2, VI_ASRL_PAR_EVEN},
        {"ASRL1::INSTR", VI_ATTR_ASRL_FLOW_CNTRL, 2, VI_ASRL_FLOW_XON_XOFF},
        {"ASRL1::INSTR", VI_ATTR_ASRL_FLOW_CNTRL, 2, 0x55, VI_ERROR_NSUP_ATTR_STATE},
        {"ASRL1::INSTR", VI_ATTR_VXI_LA, 0, 1, VI_ERROR_NSUP_ATTR},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.resource) + " " + std::to_string(c.attribute));
        ViSession session = open(c.resource);
        EXPECT_EQ(viSetAttribute(session, c.attribute, c.written), c.written ? c.status : VI_ERROR_ATTR_READONLY);
        std::uint8_t bytes[16];
        std::memset(bytes, 0xEE, sizeof bytes);
        EXPECT_EQ(viGetAttribute(session, c.attribute, bytes), c.width ? VI_SUCCESS : VI_ERROR_NSUP_ATTR);
        EXPECT_EQ(std::count(bytes, bytes + sizeof bytes, 0xEE), static_cast<std::ptrdiff_t>(sizeof bytes - c.width));
        const bool isSet = c.written && c.status == VI_SUCCESS;
        EXPECT_TRUE(!isSet || std::memcmp(bytes, &c.written, c.width) == 0);
    }
}

TEST_F(Visa, RegisterAccessesOutsideTheModuleFail) {
    openManager();
    ViSession module = open("VXI0::2::INSTR");
    ViSession instrument = open("GPIB0::7::INSTR");
    ViUInt16 value = 0;
    EXPECT_EQ(viIn16(module, 9, 0, &value), VI_ERROR_INV_SPACE);
    EXPECT_EQ(viIn16(module, VI_A16_SPACE, 3, &value), VI_ERROR_INV_OFFSET);
    EXPECT_EQ(viIn16(module, VI_A16_SPACE, 64, &value), VI_ERROR_INV_OFFSET);
    EXPECT_EQ(viIn16(module, VI_A32_SPACE, 0xFFFFFFFFFFFFFFFE, &value), VI_ERROR_BERR);
    EXPECT_EQ(viIn16(instrument, VI_A16_SPACE, 0, &value), VI_ERROR_NSUP_OPER);

    // A word of 32 bits is two of 16, the low half first; a block that leaves the memory fails.
    ViUInt32 words[2] = {0x11223344, 0x55667788};
    EXPECT_EQ(viMoveOut32(module, VI_A16_SPACE, 0x18, 2, words), VI_SUCCESS);
    EXPECT_EQ(viIn16(module, VI_A16_SPACE, 0x1C, &value), VI_SUCCESS);
    EXPECT_EQ(value, 0x7788);
    EXPECT_EQ(viMoveIn32(module, VI_A16_SPACE, 0x3C, 2, words), VI_ERROR_BERR);
    EXPECT_EQ(viMoveIn32(module, VI_A16_SPACE, 0x18, 0, nullptr), VI_SUCCESS);
}

TEST_F(Visa, AQueryNeverWritesBehindItsBuffer) {
    openBench("GPIB0::1::INSTR 611 serial=12345");
    ViSession session = open("GPIB0::1::INSTR");
    char answer[32];
    std::memset(answer, '#', sizeof answer);
    EXPECT_EQ(viQueryf(session, "*IDN?\n", "%7t", answer), VI_SUCCESS);
    EXPECT_STREQ(answer, "DELMORE");
    EXPECT_EQ(answer[8], '#');
    EXPECT_EQ(viQueryf(session, "*IDN?\n", "%s", answer), VI_ERROR_INV_FMT);
    EXPECT_EQ(viQueryf(session, "%s\n", "%t", answer), VI_ERROR_INV_FMT);
    // What did not fit is gone, not left for the next answer.
    EXPECT_EQ(viQueryf(session, "*IDN?\n", "%31t", answer), VI_SUCCESS);
    EXPECT_STREQ(answer, "DELMORE-STANWAY,611,12345,A.01.");
}

TEST_F(Visa, AQueryWithoutAnAnswerEndsAtItsTimeOut) {
    openManager();
    ViSession session = open("GPIB0::7::INSTR");
    ASSERT_EQ(viSetAttribute(session, VI_ATTR_TMO_VALUE, 3000), VI_SUCCESS);
    char answer[4096];
    auto start = platform::Clock::now();
    EXPECT_EQ(viQueryf(session, "*RST\n", "%t", answer), VI_ERROR_TMO);
    EXPECT_GE(platform::Clock::now() - start, 2990ms);
    EXPECT_STREQ(answer, "");
}

TEST_F(Visa, ASessionMayCloseUnderARunningCall) {
    openManager();
    ViSession session = open("ASRL1::INSTR");
    ASSERT_EQ(viSetAttribute(session, VI_ATTR_TMO_VALUE, 5000), VI_SUCCESS);
    std::thread reader([&] {
        ViUInt8 byte = 0;
        ViStatus status = viRead(session, &byte, 1, nullptr);
        EXPECT_TRUE(status == VI_ERROR_TMO || status == VI_ERROR_INV_OBJECT) << status;
    });
    EXPECT_EQ(viClose(manager), VI_SUCCESS);
    reader.join();
}

TEST_F(Visa, StatusTextsNeedNoSession) {
    EXPECT_EQ(describe(VI_ERROR_TMO), "Timeout expired before the operation completed.");
    char text[256];
    EXPECT_EQ(viStatusDesc(VI_NULL, 0x3FFF7777, text), VI_WARN_UNKNOWN_STATUS);
}

} // namespace
