#include "core/module/segment_id.h"

#include <gtest/gtest.h>

#include <vector>

using namespace core;

TEST(SegmentId, AsksForProgrammingOnlyWhenSomethingChanged) {
    CWritCurrSegId current(0.0, 0.1);
    auto& id = current.writCurr;
    const std::vector<double> values{0.01, 0.02}, changed{0.01, 0.03}, longer{0.01, 0.02, 0.02};

    EXPECT_TRUE(id.update(values)); // no segment yet
    id.driverId = 7;
    id.setValid();
    EXPECT_TRUE(id.update(values)); // the first definition kept no values
    EXPECT_TRUE(id.update(values)); // the driver has not taken them
    id.setValid();
    EXPECT_FALSE(id.update(values));
    id.setInvalid();
    EXPECT_TRUE(id.update(values));
    EXPECT_TRUE(id.update(longer));
    id.setValid();
    EXPECT_TRUE(id.update(changed));
    id.setValid();
    id.driverId = 0; // the segment was deleted
    EXPECT_TRUE(id.update(changed));
}

TEST(SegmentId, ListsOfOneSegmentAreComparedEachByItself) {
    CBncSegId output;
    auto& id = output.bnc;
    const std::vector<double> delays{0.0}, widths{1e-6};
    id.driverId = 1;
    EXPECT_TRUE(id.update(0, delays));
    EXPECT_TRUE(id.update(1, widths));
    id.setValid();
    EXPECT_FALSE(id.update(0, delays));
    EXPECT_TRUE(id.update(1, delays));
}

TEST(SegmentId, RangesClipAndGiveDefaults) {
    CTrigSegId trigger;
    EXPECT_EQ(trigger.trigInt.clipData(129), 128);
    EXPECT_EQ(trigger.trigInt.clipData(-1000000), -1000000);
    EXPECT_EQ(trigger.trigPat.clipData(0x4000), 0x4000); // equal ends restrict nothing
    EXPECT_EQ(trigger.trigInt.clipData(7, 129), 129);    // no such list

    EXPECT_EQ(CWritCurrSegId(0.001, 0.1).writCurr.defData(), 0.001);
    EXPECT_EQ(CWritCurrSegId(-0.1, 0.1).writCurr.defData(), 0.0);
    EXPECT_EQ(CWritCurrSegId(-0.2, -0.1).writCurr.defData(), -0.1);

    CBertSegId readChannel(0, 0x3FFFF, 0, 15, 0, 0xFFFF);
    EXPECT_EQ(readChannel.regs.defData(0), -1); // no register
    EXPECT_EQ(readChannel.regs.clipData(2, 16), 15);
    EXPECT_EQ(CBncSegId().bnc.defData(1), 1e-7);
}
