#include "tests/core/sequence/fixture.h"

#include <cmath>
#include <sstream>

namespace test {
namespace {

using CoreObjects = Recorded;
using CoreParameter = Recorded;
using Registers = CTestParameter<CBertRegElem>;

TEST_F(CoreObjects, NumberNamesOneObjectOfOneKindInOneEnvironment) {
    CTestSegment* made = segment(1, {move()});
    const std::uint32_t number = made->qryObjHndl(), node = primitiveNodes.begin()->second->qryObjHndl();
    Composer other;
    other.env.init(&system, nullptr);
    const std::uint32_t foreign = other.segment(1, {})->qryObjHndl();

    EXPECT_EQ(env.getObject<CTestSegment>(number), made);
    EXPECT_EQ(env.getObject<CTestPrimitiveList>(node)->owner(), made);
    EXPECT_EQ(env.getObject<CTestSequence>(number), nullptr);
    EXPECT_EQ(env.getObject<CTestSegment>(foreign), nullptr);
    EXPECT_EQ(other.env.getObject<CTestSegment>(number), nullptr);

    delete made;
    EXPECT_NE(segment(1, {})->qryObjHndl(), number);
    EXPECT_EQ(env.getObject<CTestSegment>(number), nullptr);
    EXPECT_EQ(env.getObject<CTestPrimitiveList>(node), nullptr);
}

TEST_F(CoreObjects, MemberIsUsedUntilItsLastOwnerIsGone) {
    CTestPrimitive* shared = move();
    CTestSegment *first = segment(1, {shared, shared}), *second = segment(1, {shared});
    sequence({first})->setup();
    sequence({first});

    env.closeAll(CTestObjectHndl::ObjectType::sequence);
    EXPECT_FALSE(first->isSetup());
    EXPECT_TRUE(first->isUsed());
    env.deleteAll(CTestObjectHndl::ObjectType::sequence);
    EXPECT_FALSE(first->isUsed());
    delete first;
    EXPECT_TRUE(shared->isUsed());
    delete second;
    EXPECT_FALSE(shared->isUsed());
}

TEST_F(CoreParameter, GivesSweepsListsAndOffsets) {
    CTestParameter<double> rate(&env, Param::bitRate);
    rate.setValue(1.0, 2.0);
    EXPECT_EQ(rate.qryValue(3), (Values{1, 1.5, 2}));
    EXPECT_EQ(rate.qryValue(1), Values{2});
    EXPECT_RAISES(rate.qryValue(0), 0x80001003);

    const double list[] = {7, 8};
    rate.setValue(2, list);
    EXPECT_EQ(rate.qryValue(4, 10.0), (Values{7, 8, 8, 8}));
    EXPECT_EQ(rate.qryValue(1), Values{7});

    rate.setMode(false);
    rate.setValue(1.5);
    EXPECT_EQ(rate.qryValue(2, 10.0), (Values{11.5, 11.5}));
}

TEST_F(CoreParameter, KeepsAbsoluteValuesWithinTheLimitsOfItsType) {
    CTestParameter<double> current(&env, Param::writeCurrent);
    current.setValue(1e9); // there are no limits yet
    EXPECT_RAISES(env.getTestParameterInfo(Param::writeCurrent).setMinMax(2, 1), 0x80001003);
    env.getTestParameterInfo(Param::writeCurrent).setMinMax(1, 2);

    current.setValue(1.0, 2.0);
    const double list[] = {1, 2.01};
    EXPECT_RAISES(current.setValue(0.99), 0x80001003);
    EXPECT_RAISES(current.setValue(1.5, 2.01), 0x80001003);
    EXPECT_RAISES(current.setValue(NAN), 0x80001003);
    EXPECT_RAISES(current.setValue(2, list), 0x80001003);
    EXPECT_RAISES(current.setValue(0, list), 0x80001003);
    EXPECT_EQ(current.qryValue(2), (Values{1, 2}));

    current.setMode(false);
    EXPECT_RAISES(current.setValue(-5.0), 0);
}

TEST_F(CoreParameter, FollowsAnotherOfItsTypeButNeverItself) {
    CTestParameter<double> shared(&env, Param::bitRate), first(&env, Param::bitRate), second(&env, Param::bitRate);
    CTestParameter<double> current(&env, Param::writeCurrent);
    first.setValue(&shared);
    second.setValue(&first);
    shared.setValue(3.0);
    EXPECT_EQ(second.qryValue(), 3.0);
    EXPECT_TRUE(second.cmpTestParameter(&shared));

    EXPECT_RAISES(current.setValue(&shared), 0x80001003);
    EXPECT_RAISES(shared.setValue(&shared), 0x80001003);
    EXPECT_RAISES(shared.setValue(&second), 0x80001003);

    std::ostringstream text, expected;
    text << first;
    expected << first.qryObjHndl() << " par=" << shared.qryObjHndl() << " {" << shared.qryObjHndl()
             << " par=0 start=3 end=3 coun=0 fix=1 val={}}";
    EXPECT_EQ(text.str(), expected.str());

    first.setValue(4.0);
    EXPECT_FALSE(shared.isUsed());
    EXPECT_FALSE(second.cmpTestParameter(&shared));
}

TEST_F(CoreParameter, SweepsRegistersFieldByFieldAndFillsShortEnds) {
    Registers registers(&env, Param::registers);
    registers.setElemCoun(2);
    registers.setValue({{0x10, 7, 0, 0}}, {{0x10, 7, 0, 10}});
    const RegisterLists lists(registers.qryValue(4), 2);
    EXPECT_THAT(lists.values, testing::ElementsAre(0, 0, 3, 0, 6, 0, 10, 0));
    EXPECT_THAT(lists.addresses, testing::ElementsAre(16, -1, 16, -1, 16, -1, 16, -1));
    EXPECT_THAT(lists.highBits, testing::ElementsAre(7, 0, 7, 0, 7, 0, 7, 0));
}

TEST_F(CoreParameter, AddsRegisterOffsetsWithoutCountingTheMissingAddress) {
    Registers registers(&env, Param::registers);
    registers.setMode(false);
    registers.setElemCoun(3);
    registers.setValue({{-1, 0, 0, 1}, {2, 1, 1, 2}, {5, 0, 0, 3}});
    const RegisterLists lists(registers.qryValue(1, {{16, 7, 0, 10}, {32, 3, 2, 20}, {-1, 0, 0, 30}}), 3);
    EXPECT_THAT(lists.addresses, testing::ElementsAre(16, 34, 5));
    EXPECT_THAT(lists.lowBits, testing::ElementsAre(0, 3, 0));
    EXPECT_THAT(lists.values, testing::ElementsAre(11, 22, 33));
}

TEST_F(CoreParameter, OneRegisterFieldBeyondItsLimitIsRefused) {
    env.getRegisterInfo().setMinMax({{-1, 0, 0, 0}}, {{255, 15, 15, 1000}});
    Registers registers(&env, Param::registers);
    EXPECT_RAISES(registers.setValue(CBertRegElem{{-1, 0, 0, 0}, {255, 15, 15, 1000}}), 0);
    EXPECT_RAISES(registers.setValue(CBertRegElem{{1, 0, 0, 0}, {1, 16, 0, 0}}), 0x80001003);
    EXPECT_RAISES(registers.setValue(CBertRegElem{{1, 0, 0, -1}}), 0x80001003);
}

} // namespace
} // namespace test
