#include "tests/modules/vmxt7163/fixture.h"

#include <gmock/gmock.h>

#include <tuple>

using Texts = std::vector<std::string>;

TEST_F(K7163, SinglePatternsOfTwoNumbers) {
    std::int16_t start = 0, stop = 0;
    EXPECT_STATUS(vmxt7163_chirPatt(session, 3, 32), 0);
    EXPECT_STATUS(vmxt7163_chirPatt(session, 33, 1), 0xBFFC0D13);
    EXPECT_EQ(error(), "chir_patt();  start_t");
    EXPECT_STATUS(vmxt7163_chirPatt(session, 1, 0), 0xBFFC0D13);
    EXPECT_EQ(error(), "chir_patt();  stop_t");
    vmxt7163_chirPatt_Q(session, &start, &stop);
    EXPECT_EQ(std::tuple(start, stop), std::tuple(3, 32));

    std::int32_t coefficient = 0, initialValue = 0;
    EXPECT_STATUS(vmxt7163_pranPatt(session, 1024, 1), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7163_pranPatt(session, 3, 1023), 0);
    vmxt7163_pranPatt_Q(session, &coefficient, &initialValue);
    EXPECT_EQ(std::tuple(coefficient, initialValue), std::tuple(3, 1023));

    EXPECT_STATUS(vmxt7163_prePatt(session, 1, 0), 0);
    EXPECT_STATUS(vmxt7163_prePatt(session, 128, 256), 0);
    for (std::int16_t wrong : {-1, 1, 257}) {
        EXPECT_STATUS(vmxt7163_prePatt(session, 1, wrong), 0xBFFC0D13);
        EXPECT_EQ(error(), "pre_patt();  word_len");
    }
}

TEST_F(K7163, ARefusedBlockPatternPutsTheLastOneBack) {
    char kept[130496];
    std::int32_t bits = 0;
    EXPECT_STATUS(vmxt7163_blockPatt(session, 33, "100000000000000000000000000000001, and no more"), 0);
    EXPECT_EQ(sent().back(), "dsp 1036 33 1 1");
    for (const auto& [count, pattern] : {std::pair(4, "0120"), std::pair(0, ""), std::pair(130497, "1")})
        EXPECT_STATUS(vmxt7163_blockPatt(session, count, pattern), 0xBFFC0D13);
    EXPECT_EQ(sent(), Texts());

    refuse(-29, "dsp 1036");
    EXPECT_STATUS(vmxt7163_blockPatt(session, 2, "11"), 0xBFFC0D59);
    auto commands = sent();
    ASSERT_EQ(commands.size(), 3u);
    EXPECT_EQ(commands[0].rfind("dsp 1038 ", 0), 0u);
    EXPECT_EQ(commands[1], "dsp 1036 2 3");
    EXPECT_EQ(commands[2], "dsp 1036 33 1 1");
    ASSERT_STATUS(vmxt7163_blockPatt_Q(session, &bits, kept), 0);
    EXPECT_EQ(std::string(kept, bits), "100000000000000000000000000000001");

    module->fail(rig::Fault::lost, "dsp 1038");
    EXPECT_LT(vmxt7163_blockPatt(session, 2, "11"), 0);
    EXPECT_STATUS(vmxt7163_blockPatt(session, 2, "11"), 0) << "the old one can't be freed twice";

    const std::string longest(130496, '1');
    ASSERT_STATUS(vmxt7163_blockPatt(session, 130496, longest.c_str()), 0);
    vmxt7163_blockPatt_Q(session, &bits, kept);
    EXPECT_EQ(std::string(kept, bits), longest);
}

TEST_F(K7163, DataSegmentsComeBackAsDefined) {
    std::int16_t erase = 0, repeat = 0, chirp = 0, random = 0, harmonic = 0, number = 0;
    ASSERT_STATUS(vmxt7163_segErase(session, &erase, 1), 0);
    ASSERT_STATUS(vmxt7163_segRep(session, &repeat, 128), 0);
    ASSERT_STATUS(vmxt7163_segChir(session, &chirp, 2, 5), 0);
    ASSERT_STATUS(vmxt7163_segPran(session, &random, 137, 1, 2), 0);
    ASSERT_STATUS(vmxt7163_segHarmElim(session, &harmonic), 0);
    EXPECT_EQ(sent(), Texts({"dsp 601 1 1", "dsp 601 2 128", "dsp 601 3 2 5", "dsp 601 4 137 1 2", "dsp 601 5"}));

    std::int16_t polarity = 0, period = 0, start = 0, stop = 0, modulation = 0, kind = 0;
    std::int32_t coefficient = 0, initialValue = 0;
    EXPECT_STATUS(vmxt7163_segErase_Q(session, erase, &polarity), 0);
    EXPECT_STATUS(vmxt7163_segRep_Q(session, repeat, &period), 0);
    EXPECT_STATUS(vmxt7163_segChir_Q(session, chirp, &start, &stop), 0);
    EXPECT_STATUS(vmxt7163_segPran_Q(session, random, &coefficient, &initialValue, &modulation), 0);
    EXPECT_STATUS(vmxt7163_segType_Q(session, harmonic, &kind), 0);
    EXPECT_EQ(std::tuple(polarity, period, start, stop, coefficient, initialValue, modulation, kind),
              std::tuple(1, 128, 2, 5, 137, 1, 2, 5));

    EXPECT_STATUS(vmxt7163_segRep_Q(session, erase, &period), 0xBFFC0D13) << "another kind";
    EXPECT_EQ(period, 0);
    EXPECT_STATUS(vmxt7163_segCle(session, erase), 0);
    EXPECT_STATUS(vmxt7163_segErase_Q(session, erase, &polarity), 0xBFFC0D54);
    EXPECT_EQ(error(), "seg_erase_Q(); ");
    EXPECT_EQ(polarity, 1);

    const std::uint8_t bits = 0;
    struct {
        std::int32_t status;
        const char* text;
    } const refused[] = {
        {vmxt7163_segErase(session, &number, 2), "pol(2) is illegal in vmxt7163_segErase()"},
        {vmxt7163_segRep(session, &number, 129), "seg_rep(); "},
        {vmxt7163_segChir(session, &number, 1, 33), "seg_chir(); "},
        {vmxt7163_segPran(session, &number, 2, 1, 0), "seg_pran();  rand_coef"},
        {vmxt7163_segPran(session, &number, 3, 0, 0), "seg_pran();  rand_init"},
        {vmxt7163_segPran(session, &number, 3, 1, 3), "seg_pran();  modulation"},
        {vmxt7163_segBloc(session, &number, 130497, &bits), "seg_bloc(); "},
    };
    for (auto row = std::rbegin(refused); row != std::rend(refused); ++row) {
        EXPECT_STATUS(row->status, 0xBFFC0D13) << row->text;
        EXPECT_EQ(error(), row->text);
    }
    EXPECT_EQ(number, 0);
}

TEST_F(K7163, BlocksTravelLowestBitFirst) {
    const std::uint8_t block[] = {0x80, 0x01, 0, 0x02, 0xFF};
    std::uint8_t data[16312] = {};
    std::int16_t segment = 0;
    std::int32_t bits = 0;
    ASSERT_STATUS(vmxt7163_segBloc(session, &segment, 33, block), 0);
    EXPECT_EQ(sent(), Texts({"dsp 601 6 33 1073774593 1"})); // bits 0, 15 and 30, then 32
    ASSERT_STATUS(vmxt7163_segBloc_Q(session, segment, &bits, data), 0);
    EXPECT_EQ(bits, 33);
    EXPECT_EQ(std::vector(data, data + 5), (std::vector<std::uint8_t>{0x80, 0x01, 0, 0x02, 0x80}));
    // On the channel a bit is a change of level.
    ASSERT_STATUS(vmxt7163_segChanBitData_Q(session, segment, &bits, data), 0);
    EXPECT_EQ(bits, 33);
    EXPECT_EQ(std::vector(data, data + 5), (std::vector<std::uint8_t>{0x80, 0x01, 0, 0x02, 0x80}));

    // A count without sense never reaches the caller's memory.
    for (rig::Fault fault : {rig::Fault::garbage, rig::Fault::cut}) {
        module->fail(fault, "dsp 60", 2);
        EXPECT_NE(vmxt7163_segBloc_Q(session, segment, &bits, data), 0);
        EXPECT_EQ(bits, 0);
        EXPECT_NE(vmxt7163_segChanBitData_Q(session, segment, &bits, data), 0);
    }

    const std::vector<std::uint8_t> longest(16312, 0xA5);
    ASSERT_STATUS(vmxt7163_segBloc(session, &segment, 130496, longest.data()), 0);
    ASSERT_STATUS(vmxt7163_segChanBitData_Q(session, segment, &bits, data), 0);
    EXPECT_EQ(std::vector(data, data + 16312), longest);
}
