// The exported functions that only hand their arguments to an operation of the core. Each is called with 1, 2, 3 … and
// with pointers that are known by their place; the operation of the same name must get them in the same order.
#include "tests/capi/fixture.h"
#include "tests/core/recording_core.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <string_view>

namespace test {
namespace {

/// Answers only what the guards ask, so that they let every call through.
class WillingCore : public RecordingCore {
public:
    void subIdnQ(char** models, char**, char**) override {
        for (const char* model : {"K7161B", "K7163D", "K7164B"})
            std::strcpy(*models++, model);
    }
    void instrSessionQ(int16_t module, uint32_t* visa) override {
        RecordingCore::instrSessionQ(module, visa), *visa = 1;
    }
    void driveState_Q(uint16_t* on) override { RecordingCore::driveState_Q(on), *on = isDriveOn; }
    void errorThresholdSupportQ(uint16_t* is) override { RecordingCore::errorThresholdSupportQ(is), *is = 1; }
    void bertOptimizeSupportQ(uint16_t* is) override { RecordingCore::bertOptimizeSupportQ(is), *is = 1; }

    bool isDriveOn = true;
};

WillingCore* willing = nullptr;

/// What the pointers point to, by their place among the arguments.
alignas(8) char buffers[20][tkr7300_LONG_TEXT_SIZE];

template <typename Parameter>
Parameter argument(std::size_t place) {
    if constexpr (std::is_pointer_v<Parameter>)
        return reinterpret_cast<Parameter>(std::strcpy(buffers[place], std::to_string(place).c_str()));
    else
        return static_cast<Parameter>(place);
}

struct Function {
    std::string_view name;
    std::size_t arguments; // behind the session
    std::int32_t (*call)(std::uint32_t session);
};

template <auto function, typename... Parameters>
constexpr Function describe(std::string_view name, std::int32_t (*)(std::uint32_t, Parameters...)) {
    return {name, sizeof...(Parameters), [](std::uint32_t session) {
                return [=]<std::size_t... index>(std::index_sequence<index...>) {
                    return function(session, argument<Parameters>(index + 1)...);
                }
                (std::index_sequence_for<Parameters...>());
            }};
}

constexpr Function kFunctions[] = {
#define FUNCTION(name) describe<tkr7300_##name>(#name, tkr7300_##name),
#include "functions.inc"
};

const std::set<std::string> kOperations = {
#define OPERATION(Result, name, ...) #name,
#include "core/interface/operations.def"
};

/// Where the core has another name. A row holds for the query, too.
const std::map<std::string, std::string> kOtherNames = {
    {"senseStimulusPolarity", "senseCurrentPolarityMode"},
    {"senseCurrentPolarity", "senseCurrentPolarityMode"},
    {"hampGain", "headAmpGain"},
    {"baselineSamplingPhase", "baselineSamplePhase"},
    {"narrowBandTaaFrequencyRange", "spectrumFrequencyRange"},
    {"sampCloc", "waveSampCloc"},
    {"outpFlipflop", "outpFlipFlop"},
    {"indexTriggerSource", "spinStandInterface_indexTriggerSource"},
    {"trigDelayTime", "triggerDelayTime"},
    {"dat_indexTriggerDelayMode", "dat_indexDelayMode"},

    {"trackToRadiusSkew", "track2RadiusSkew"},
    {"homePos", "homePosition"},
    {"headPositionSpeed", "headPositionVelocity"},
    {"headPositionSpeedRange", "headPositionVelocityRange"},
    {"spinStand_property", "spinStandProperty"},
    {"spinStand_ttlOutput", "spinStandTtlOutput"},
    {"spinStand_ttlInput", "spinStandTtlInput"},
    {"spinStand_sendCommand", "spinStandSendCommand"},
    {"spinStand_sendQuery", "spinStandSendQuery"},
    {"spinStand_object", "spinStandObject"},

    {"createSeq", "createSequence"},
    {"addSeqSeg", "addSegment"},
    {"setupSeq", "setupSequence"},
    {"freeSeq", "freeSequence"},
    {"deleteSeq", "deleteSequence"},
    {"printSeqHndl", "printSequence"},
    {"seqConfiguration", "seqConfig"},
    {"createSeqSeg", "createSegment"},
    {"addSeqBaseSeg", "addPrimitive"},
    {"deleteSeqSeg", "deleteSegment"},
    {"seqSegParameterPoint", "segParamPoin"},
    {"seqSegParameter", "segParam"},
    {"seqSegParameterSweep", "segSweepParam"},
    {"seqSegParameterList", "segListParam"},
    {"createSeqBaseSegMove", "createPrimitiveMove"},
    {"createSeqBaseSegMoveReadOffset", "createPrimitiveMoveReadOffset"},
    {"createSeqBaseSegMoveWriteOffset", "createPrimitiveMoveWriteOffset"},
    {"createSeqBaseSegErase", "createPrimitiveErase"},
    {"createSeqBaseSegWrite", "createPrimitiveWrite"},
    {"createSeqBaseSegRead", "createPrimitiveRead"},
    {"createSeqBaseSegWriteRead", "createPrimitiveWriteRead"},
    {"deleteSeqBaseSeg", "deletePrimitive"},
    {"seqBaseSegGateConfig", "prmGateConfig"},
    {"seqBaseSegWriteReadGateConfig", "prmWriteReadGateConfig"},
    {"seqBaseSegProperty", "prmProperty"},
    {"seqBaseSegParameter", "prmParam"},
    {"seqBaseSegParameterPoint", "prmParamPoin"},
    {"testParameterPoint", "testParamPoin"},
    {"testParameter", "testParam"},
    {"resultPoint", "prmResultPoin"},
    {"result", "prmResult"},
    {"subsegResult", "prmSubsegResult"},
    {"measStatus", "prmMeasStat"},
    {"wavePoint", "wavePoin"},

    {"BER_selectPattern", "selectBertPattern"},
    {"BER_patternType", "bertDataPatternType"},
    {"BER_triggerDelayTime", "bertTrigDelayTime"},
    {"BER_seqSegRegister", "segRegParam"},
    {"BER_seqSegRegisterSweep", "segSweepRegParam"},
    {"BER_seqSegRegisterList", "segListRegParam"},
    {"BER_seqSegRegisterPoint", "segRegParamPoin"},
    {"BER_seqBaseSegRegister", "prmRegParam"},
    {"BER_seqBaseSegRegisterPoint", "prmRegParamPoin"},
    {"BER_testRegisterPoint", "testRegParamPoin"},
    {"BER_testRegister", "testRegParam"},
    {"BER_errorPoint", "rawErrPoin"},
    {"BER_error", "rawErr"},
    {"BER_sectorErrorPoint", "rawErrSectPoin"},
    {"BER_sectorError", "rawErrSect"},
    {"BER_sectorDataPoint", "rawBertSectUserDataPoin"},
    {"BER_sectorData", "rawBertSectUserData"},
    {"BER_errorHistogram", "errLengHist"},
};

/// Where the core gets other arguments. "*" is a pointer of the interface's own.
const std::map<std::string_view, std::string> kOtherArguments = {
    {"driveConfigRadiusSkew", "1, 3, 2, 4"},
    {"driveConfigRadiusSkew_Q", "1, 3, 2, 4"},
    {"seqConfiguration", "1, 2, 3, " + std::to_string(tkr7300_ERROR_INV_PARAMETER)},
    {"precompState_Q", "1, *"},
    {"trackOffsetCompPatternState_Q", "*"},
    {"spectrumDisplayState_Q", "*"},
    {"spectrumOptSaDisplayState_Q", "*"},
    {"spinStand_object_Q", "*"},
};

/// The core has an operation of their name, but the session does more, or all of it.
const std::set<std::string_view> kSessionsOwn = {
    "close", "reset",    "self_test", "error_query",    "set_error_callback",
    "wai",   "subIdn_Q", "abort",     "execHistSample", "dataArea"};

/// Empty for a function that has none. Those of the error rate lose their "BER_" or have "bert" for it.
std::string operationOf(std::string_view function) {
    const bool isQuery = function.ends_with("_Q");
    const std::string stem(function.substr(0, function.size() - (isQuery ? 2 : 0)));
    std::vector<std::string> stems = {stem};
    if (const auto other = kOtherNames.find(stem); other != kOtherNames.end())
        stems = {other->second};
    else if (stem.starts_with("BER_"))
        stems = {"bert" + (static_cast<char>(std::toupper(stem[4])) + stem.substr(5)), stem.substr(4)};
    for (const std::string& each : stems)
        for (const std::string& name : isQuery ? std::vector{each + "Q", each + "_Q"} : std::vector{each})
            if (kOperations.contains(name)) return name;
    EXPECT_FALSE(kOtherNames.contains(stem)) << function;
    return "";
}

std::string argumentsOf(const Function& function) {
    if (const auto other = kOtherArguments.find(function.name); other != kOtherArguments.end()) return other->second;
    std::string list;
    for (std::size_t place = 1; place <= function.arguments; ++place)
        list += (place > 1 ? ", " : "") + std::to_string(place);
    return list;
}

using CapiForwarding = SessionTest;

TEST_F(CapiForwarding, ArgumentsReachTheOperationOfTheSameNameInTheSameOrder) {
    ASSERT_NO_FATAL_FAILURE(open({"a", "b", "c"}));
    willing->textOfPointer = [](const void* pointer) -> std::string {
        const auto* found = std::ranges::find_if(buffers, [&](const char* buffer) { return buffer == pointer; });
        return found == std::end(buffers) ? "*" : std::to_string(found - buffers);
    };
    for (const Function& function : kFunctions) {
        const std::string operation = operationOf(function.name);
        if (operation.empty() || kSessionsOwn.contains(function.name)) continue;
        willing->isDriveOn = function.name != "headAmpInfoFile";
        EXPECT_STATUS(function.call(session), 0) << function.name;
        const std::vector<std::string> calls = willing->takeCalls(); // the guards' questions come first
        EXPECT_EQ(calls.empty() ? "" : calls.back(), operation + "(" + argumentsOf(function) + ")") << function.name;
    }
}

} // namespace
} // namespace test

// A program's own definition comes before that of a library.
int32_t tkr7300core_init(int16_t, const char* const*, int32_t*, core::ITkr7300Core** system) {
    *system = test::willing = new test::WillingCore;
    return 0;
}
