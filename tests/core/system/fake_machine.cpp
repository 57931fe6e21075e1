#include "tests/core/system/fake_machine.h"

#include "core/spinstand/route.h"
#include "platform/settings.h"

#include <algorithm>
#include <sstream>

namespace test {

using namespace core;

namespace {

std::string functionOf(const std::string& call) { return call.substr(0, call.find(' ')); }

} // namespace

CTestErrorInfo errorOf(const std::function<void()>& call) {
    try {
        call();
        return {};
    } catch (const CTestErrorInfo& error) {
        return error;
    }
}

FakeMachine::FakeMachine()
    : driver(ssifK7161BFunctionSlots, ssifFunctionSlots, fMatFunctionSlots, dgenK7163CFunctionSlots, dgenFunctionSlots,
             paramFunctionSlots, bertK7167CFunctionSlots, bertFunctionSlots, dsoFunctionSlots, saFunctionSlots,
             optSaFunctionSlots, dualCounFunctionSlots, ssFunctionSlots, vspFunctionSlots) {
    setCableCoefficient(0);
    driver.texts["revision_query"] = {"C.01.00.07", "A.01.00"};
    driver.answers = {
        {"readGain_Q", {100}},
        {"headAmpInfo_Q", {0, 0, 1, 100, 50}},
        {"calDataOnsGain_Q", {1, 5e7, 1}},
        {"trackTime_Q", {0.01}},
        {"sectCoun_Q", {1}},
        {"spinstandType_Q", {5}},
        {"headFaceDir_Q", {1}},
        {"diskSize_Q", {0.095, 0.0125, 0.0475}},
        {"rpmRange_Q", {2400, 15000}},
        {"spindleAccel_Q", {3000}},
        {"stageVelocity_Q", {0.3}},
        {"stageVelocityRange_Q", {0.001, 0.4}},
    };
    driver.during = [this](const std::string& function) { follow(function); };
}

void FakeMachine::follow(const std::string& function) {
    static const std::map<std::string, std::string> queries = {
        {"gain", "outpGainVal_Q"},    {"motor", "motor_Q"},       {"spindleMotor", "spindleMotor_Q"},
        {"headLoad", "headLoad_Q"},   {"pos", "pos_Q"},           {"headPosition", "headPosition_Q"},
        {"driveFace", "driveFace_Q"}, {"dataArea", "dataArea_Q"}, {"stageVelocity", "stageVelocity_Q"},
    };
    const std::string call = driver.lastCall();
    during(call);
    if (driver.statuses[function] != 0) return;

    std::vector<double> arguments;
    std::istringstream words(call.substr(function.size()));
    for (double number = 0; words >> number;)
        arguments.push_back(number);
    if (!arguments.empty()) sent_[function] = arguments[0];
    if (queries.contains(function)) driver.answers[queries.at(function)] = arguments;

    auto moveTo = [&](double radius) { driver.answers["pos_Q"] = driver.answers["headPosition_Q"] = {radius, 0}; };
    if (function == "track") moveTo(0.045 - 3e-6 * arguments[0]);
    if (function == "moveHeadToRampLoadPosition") moveTo(0.05);
    if (function == "moveHeadToMediaLoadPosition" || function == "headLoadSequence") moveTo(0.046);
}

void FakeMachine::open(const std::vector<Instrument>& instruments) {
    records.assign(instruments.size(), {});
    for (std::size_t i = 0; i < instruments.size(); ++i) {
        records[i].moduleType = instruments[i].type;
        records[i].revision = instruments[i].revision;
    }
    system.CreateSsModule(CSsProgId::of(records));
    system.init(count(), records.data());
    driver.takeCalls();
}

void FakeMachine::setCableCoefficient(double coefficient) {
    const std::string key = std::string(platform::kProductKey) + "Calibration";
    platform::createRegKey(key);
    platform::writeRegDouble(key, "coef", coefficient);
}

Calls FakeMachine::commands() {
    Calls all = driver.takeCalls();
    std::erase_if(all, [](const std::string& call) { return functionOf(call).ends_with("_Q"); });
    return all;
}

Calls FakeMachine::calls(const std::vector<std::string>& functions) {
    Calls all = driver.takeCalls();
    std::erase_if(all, [&](const std::string& call) { return std::ranges::count(functions, functionOf(call)) == 0; });
    return all;
}

} // namespace test
