// Composes test sequences the way the sequencer does, and owns all that it made.
#pragma once

#include "core/sequence/sequence.h"
#include "tests/support/expect_status.h"

#include <initializer_list>
#include <map>
#include <vector>

#define EXPECT_RAISES(statement, status) EXPECT_STATUS(test::statusThrownBy([&] { statement; }), status)

namespace test {

using namespace core;
using Values = std::vector<double>;
using Op = TestOperation;
using Option = TestOption;
using Param = TestParameterType;
using Config = TestConfigType;

class Composer {
public:
    ~Composer() {
        using enum CTestObjectHndl::ObjectType;
        for (auto type : {sequence, segment, primitive, module, dataPattern})
            env.deleteAll(type);
    }

    CTestModuleInfo* info(TestModule module) { return env.getTestModuleInfo(module); }

    CTestDataPattern* newPattern(TestModule module = TestModule::dataGenerator) {
        return new CTestDataPattern(&env, module);
    }
    /// What modules get unless a test gives them another: random data, or a transition at every second bit.
    CTestDataPattern* pattern(TestModule module = TestModule::dataGenerator) {
        CTestDataPattern*& made = patterns_[module];
        if (made) return made;
        made = newPattern(module);
        module == TestModule::readChannel ? made->setPatPrbs(137, 1) : made->setPatRep(2);
        return made;
    }

    CTestModule* module(Op operation, TestModule kind, Option option = Option::none) {
        auto* made = new CTestModule(&env, operation);
        made->setModule(info(kind));
        if (operation != Op::move)
            made->setTestProperty(TestProperty::dataPattern,
                                  pattern(kind == TestModule::readChannel ? kind : TestModule::dataGenerator));
        if (option != Option::none) made->setTestProperty(TestProperty::option, option);
        return made;
    }
    CTestPrimitive* primitive(std::initializer_list<CTestModule*> modules, bool sectored = false) {
        auto* made = new CTestPrimitive(&env, sectored);
        for (CTestModule* member : modules)
            made->addTestModule(member);
        made->addTestModule(nullptr);
        return made;
    }
    CTestPrimitive* move() { return primitive({module(Op::move, TestModule::headPosition)}); }
    CTestPrimitive* erase() { return primitive({module(Op::erase, TestModule::dataGenerator)}); }
    CTestPrimitive* write(TestModule kind = TestModule::dataGenerator, bool sectored = false) {
        return primitive({module(Op::write, kind)}, sectored);
    }
    CTestPrimitive* read(TestModule kind = TestModule::parametric, Option option = Option::taa, bool sectored = false) {
        return primitive({module(Op::read, kind, option)}, sectored);
    }

    CTestSegment* segment(int loops, std::initializer_list<CTestPrimitive*> primitives) {
        auto* made = new CTestSegment(&env, loops);
        for (CTestPrimitive* member : primitives)
            primitiveNodes[member] = made->addTestPrimitive(member);
        made->addTestPrimitive(nullptr);
        return made;
    }
    CTestSequence* sequence(std::initializer_list<CTestSegment*> segments, int sectors = 1) {
        auto* made = new CTestSequence(&env, sectors);
        for (CTestSegment* member : segments)
            segmentNodes[member] = made->addTestSegment(member);
        made->addTestSegment(nullptr);
        return made;
    }

    /// Where a primitive was added last.
    struct Place {
        CTestSequence* sequence;
        const CTestSegmentList* segment;
        const CTestPrimitiveList* primitive;
    };
    Place placeOf(const CTestPrimitive* primitive) {
        const CTestPrimitiveList* inSegment = primitiveNodes.at(primitive);
        const CTestSegmentList* inSequence = segmentNodes.at(inSegment->owner());
        return {env.getObject<CTestSequence>(inSequence->owner()->qryObjHndl()), inSequence, inSegment};
    }
    /// Loops, points and values for each point.
    std::vector<int> shapeOf(const CTestPrimitive* primitive, Option option = Option::any) {
        auto [sequence, segment, node] = placeOf(primitive);
        const CTestModule* reader = nullptr;
        std::vector<int> shape(3, -1);
        sequence->qryTestResultListLen(segment, node, nullptr, option, reader, shape[0], shape[1], shape[2]);
        return shape;
    }
    Values resultsOf(const CTestPrimitive* primitive) {
        auto [sequence, segment, node] = placeOf(primitive);
        const std::vector<int> shape = shapeOf(primitive);
        Values values(shape[0] * shape[1] * shape[2]);
        status = sequence->qryTestResultList(segment, node, nullptr, Option::any, values.data());
        return values;
    }
    Values waveOf(const CTestPrimitive* primitive, Option option) {
        auto [sequence, segment, node] = placeOf(primitive);
        int count = 0, length = 0;
        sequence->qryTestResultWaveLen(segment, node, nullptr, option, count, length);
        Values values(count * length);
        status = sequence->qryTestResultWave(segment, node, nullptr, option, values.data());
        return values;
    }

    CTestEnvironment env;
    std::int32_t status = 0; // of the last results
    std::map<const CTestPrimitive*, const CTestPrimitiveList*> primitiveNodes;
    std::map<const CTestSegment*, const CTestSegmentList*> segmentNodes;

private:
    std::map<TestModule, CTestDataPattern*> patterns_;
};

} // namespace test
