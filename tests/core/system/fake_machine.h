// A module aggregate over drivers that only remember, for tests of what it sends to whom and in which order. The
// drivers keep just enough state to answer what was set: the filter's gain, the spindle, the head and its position.
#pragma once

#include "core/system/system_module.h"
#include "tests/core/module/fake_driver.h"
#include "tests/support/environment.h"

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

namespace test {

using Calls = std::vector<std::string>;

/// The error that a call throws; one with code 0 when it succeeds.
core::CTestErrorInfo errorOf(const std::function<void()>& call);

#define EXPECT_ERROR(call, code, description)                                                                          \
    do {                                                                                                               \
        const core::CTestErrorInfo error_ = test::errorOf([&] { call; });                                              \
        EXPECT_EQ(static_cast<std::uint32_t>(error_.qryCode()), code##u) << #call;                                     \
        EXPECT_STREQ(error_.qryDesc(), description) << #call;                                                          \
    } while (false)

class FakeMachine : public testing::Test {
protected:
    struct Instrument {
        core::InstrType type;
        char revision;
    };
    static constexpr char kNone = core::RsrcType::kNoRevision;
    static constexpr Instrument kHeadInterface{core::InstrType::headInterface, 'B'},
        kOldHeadInterface{core::InstrType::headInterface, 'A'}, kFilter{core::InstrType::filterMatrix, 'A'},
        kGenerator{core::InstrType::dataGenerator, 'C'}, kOldGenerator{core::InstrType::dataGenerator, 'B'},
        kParametric{core::InstrType::parametric, 'A'}, kReadChannel{core::InstrType::readChannel, 'C'},
        kOldReadChannel{core::InstrType::readChannel, 'B'}, kScope{core::InstrType::oscilloscope, kNone},
        kAnalyser{core::InstrType::spectrumAnalyser, kNone}, kOptAnalyser{core::InstrType::optSpectrumAnalyser, kNone},
        kCounter{core::InstrType::dualCounter, 'A'}, kAdapter{core::InstrType::spinstand, kNone},
        kPlugIn{core::InstrType::spinstand, 'S'};

    /// The head amplifier has 40 dB, the cable no loss, the spinstand a disk of 95 mm and a head load sensor.
    FakeMachine();

    /// Opens these and forgets the calls that it took, unless it fails. Each has its place in the list, from 1 on, as
    /// its session.
    void open(const std::vector<Instrument>& instruments);
    void reset() { system.reset(count(), records.data()); }
    int count() const { return static_cast<int>(records.size()); }
    static void setCableCoefficient(double coefficient);

    /// The calls since the last look: all but the queries, or those of the named functions.
    Calls commands();
    Calls calls(const std::vector<std::string>& functions);
    /// The first argument of a function's last call.
    double sent(const std::string& function) const { return sent_.at(function); }

    Environment environment;
    FakeDriver driver;
    std::vector<core::RsrcType> records;
    core::CSysModule system;
    /// Runs in the middle of each call.
    std::function<void(const std::string& call)> during = [](const std::string&) {};

private:
    void follow(const std::string& function);

    std::map<std::string, double> sent_;
};

} // namespace test
