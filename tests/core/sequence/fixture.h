// Test sequences on the recording aggregate.
#pragma once

#include "core/errors/error_info.h"
#include "tests/core/sequence/composer.h"
#include "tests/core/sequence/recording_system.h"

#include <gmock/gmock.h>

#include <string>

namespace test {

using Calls = RecordingSystem::Calls;

struct HasSystem {
    RecordingSystem system; // outlives what the composer made
};

class Recorded : public testing::Test, public HasSystem, public Composer {
public:
    Recorded() { env.init(&system, &system); }

    /// The numbers in the calls of that name since the last time: the kinds of "setSeg", "delSeq" and their like.
    std::vector<int> kinds(const std::string& name) {
        std::vector<int> numbers;
        for (const std::string& call : system.take(name))
            numbers.push_back(std::stoi(call.substr(name.size())));
        return numbers;
    }
    /// The kinds of segments that are programmed for what has changed.
    std::vector<int> reprogrammed(CTestSegment* segment) {
        system.take();
        segment->execUpdate();
        return kinds("setSeg");
    }
    CTestSegment* setUp(CTestSegment* segment, int sectors = 1) {
        segment->setup(sectors);
        return segment;
    }
    CTestSequence* run(CTestSequence* sequence) {
        sequence->setup();
        sequence->exec();
        return sequence;
    }

    /// Source and description.
    template <typename Call>
    static std::string errorOf(Call call) {
        try {
            call();
        } catch (const CTestErrorInfo& error) {
            return std::string(error.qryFile()) + ": " + error.qryDesc();
        }
        return "none";
    }
};

inline auto near(const Values& values) { return testing::Pointwise(testing::DoubleNear(1e-4), values); }

} // namespace test
