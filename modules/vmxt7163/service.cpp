// Service of the module: self test, calibration, monitors and memory.
#include "modules/vmxt7163/module.h"
#include "modules/vmxt7163/statuses.h"

#include <cstdio>

namespace modules::k7163 {

namespace {

constexpr std::int32_t kSkewDelays = 2048; // settings of the delay that the skew calibration tries

struct Test {
    const Command& command;
    std::int16_t result;
    const char* text;
};
constexpr Test kSelfTest[] = {
    {diagDcBus, 3442, "DC bus diagnostic failed. Check the fuse in module."},
    {diagFpgaConf, 3443, "FPGA configuration was not completed, or register access failed."},
    {diagWritGate, 3444, "Write gate diagnostic failed. Check the signal from front WG port."},
    {diagChanClock, 3445,
     "Channel clock diagnostic failed. Check the semi rigid cable, check the signal of 1/32 channel clock from "
     "referenc clock output port."},
    {diagPattMem, 3446, "Pattern memory diagnostic failed. Check the connection of main board and daughter board."},
};

} // namespace

CVmxt7163::Diagnosis CVmxt7163::diagnose() {
    for (const Test& test : kSelfTest) {
        try {
            port_.run(test.command);
        } catch (const platform::Failure& error) {
            char code[16];
            std::snprintf(code, sizeof code, "(&%X)", static_cast<unsigned>(error.status));
            return {test.result, test.text + std::string(code)};
        }
    }
    return {0, "No error"};
}

void CVmxt7163::cal_skew_exec(double bitRate, std::int32_t count) {
    errors_.require(bitRate <= maxBitRate_, calSkewExec.failure);
    port_.run(calSkewExec, {bitRate, 1.0 * count});
}

void CVmxt7163::cal_skew_res_Q(std::int16_t* state, std::int32_t* firstResult, std::int32_t* secondResult,
                               std::int32_t* firstIndex, std::int32_t* lastIndex, std::uint32_t* values) {
    CDspExecParam list = port_.run(calSkewRes_Q);
    *state = list.popReturnValue<std::int16_t>();
    *firstResult = list.popReturnValue<std::int32_t>();
    *secondResult = list.popReturnValue<std::int32_t>();
    *firstIndex = list.popReturnValue<std::int32_t>();
    *lastIndex = list.popReturnValue<std::int32_t>();
    if (*firstIndex < 0) return;
    if (*lastIndex >= kSkewDelays) errorReport(kHardwareError, calSkewRes_Q.failure);
    for (std::int32_t i = *firstIndex; i <= *lastIndex; ++i)
        values[i] = list.popReturnValue<std::uint32_t>();
}

void CVmxt7163::cal_skew_list_Q(std::int32_t* state, std::int32_t* count, double* delays, std::int32_t* firstValues,
                                std::int32_t* secondValues) {
    CDspExecParam list = port_.run(calSkewList_Q);
    *state = list.popReturnValue<std::int32_t>();
    *count = takeCount(list, kSkewDelays, calSkewList_Q);
    for (std::int32_t i = 0; i < *count; ++i) {
        delays[i] = list.popReturnValue<double>();
        firstValues[i] = list.popReturnValue<std::int32_t>();
        secondValues[i] = list.popReturnValue<std::int32_t>();
    }
}

void CVmxt7163::caldata_progdel(std::int32_t count, const std::int32_t* settings, const double* delays) {
    port_.checkRange(calDataProgDel, {1.0 * count});
    std::vector<std::uint32_t> words;
    for (std::int32_t setting : std::span(settings, count))
        words.push_back(toDspWord(setting));
    for (double delay : std::span(delays, count))
        words.push_back(toDspWord(delay));
    port_.run(calDataProgDel, {1.0 * count}, words);
}

void CVmxt7163::caldata_progdel_Q(std::int32_t* count, std::int32_t* settings, double* delays) {
    CDspExecParam list = port_.run(calDataProgDel_Q);
    *count = takeCount(list, static_cast<std::int32_t>(calDataProgDel.parameters[0].highest), calDataProgDel_Q);
    for (std::int32_t& setting : std::span(settings, *count))
        setting = list.popReturnValue<std::int32_t>();
    for (double& delay : std::span(delays, *count))
        delay = list.popReturnValue<double>();
}

double CVmxt7163::dc_bus_Q(std::int16_t channel) {
    auto value = port_.run(dcBus_Q, {1.0 * channel}).popReturnValue<double>();
    port_.keep(selDcBus, {1.0 * channel});
    return value;
}

void CVmxt7163::pat_mem(std::int32_t count, std::int32_t address, const std::uint32_t* words) {
    const Values place{1.0 * count, 1.0 * address};
    port_.checkRange(patMem, place);
    port_.run(patMem, place, {words, static_cast<std::size_t>(count)});
}

void CVmxt7163::pat_mem_Q(std::int32_t count, std::int32_t address, std::uint32_t* words) {
    CDspExecParam list = port_.run(patMem_Q, {1.0 * count, 1.0 * address});
    for (std::uint32_t& word : std::span(words, count))
        word = list.popReturnValue<std::uint32_t>();
}

} // namespace modules::k7163
