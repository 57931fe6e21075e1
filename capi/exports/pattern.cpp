#include "tkr7300/pattern.h"

#include "capi/call.h"

using namespace capi;

int32_t tkr7300_channelBitRate(uint32_t session, double bitRate) {
    return call(session, &Core::channelBitRate, bitRate);
}
int32_t tkr7300_channelBitRate_Q(uint32_t session, double* bitRate) {
    return call(session, &Core::channelBitRateQ, bitRate);
}
int32_t tkr7300_channelBitRateRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::channelBitRateRangeQ, minimum, maximum);
}

int32_t tkr7300_selectPattern(uint32_t session, int16_t pattern) {
    return call({session, plainPattern(pattern)}, &Core::selectPattern, pattern);
}
int32_t tkr7300_selectPattern_Q(uint32_t session, int16_t* pattern) {
    return call(session, &Core::selectPatternQ, pattern);
}

int32_t tkr7300_hfPattern(uint32_t session, int16_t period) { return call(session, &Core::hfPattern, period); }
int32_t tkr7300_hfPattern_Q(uint32_t session, int16_t* period) { return call(session, &Core::hfPatternQ, period); }
int32_t tkr7300_lfPattern(uint32_t session, int16_t period) { return call(session, &Core::lfPattern, period); }
int32_t tkr7300_lfPattern_Q(uint32_t session, int16_t* period) { return call(session, &Core::lfPatternQ, period); }
int32_t tkr7300_isolatedPulsePattern(uint32_t session, int16_t period) {
    return call(session, &Core::isolatedPulsePattern, period);
}
int32_t tkr7300_isolatedPulsePattern_Q(uint32_t session, int16_t* period) {
    return call(session, &Core::isolatedPulsePatternQ, period);
}
int32_t tkr7300_overwriteHfPattern(uint32_t session, int16_t period) {
    return call(session, &Core::overwriteHfPattern, period);
}
int32_t tkr7300_overwriteHfPattern_Q(uint32_t session, int16_t* period) {
    return call(session, &Core::overwriteHfPatternQ, period);
}
int32_t tkr7300_overwriteLfPattern(uint32_t session, int16_t period) {
    return call(session, &Core::overwriteLfPattern, period);
}
int32_t tkr7300_overwriteLfPattern_Q(uint32_t session, int16_t* period) {
    return call(session, &Core::overwriteLfPatternQ, period);
}
int32_t tkr7300_repetitivePattern(uint32_t session, int16_t period) {
    return call(session, &Core::repetitivePattern, period);
}
int32_t tkr7300_repetitivePattern_Q(uint32_t session, int16_t* period) {
    return call(session, &Core::repetitivePatternQ, period);
}
int32_t tkr7300_repetitivePatternEx(uint32_t session, int16_t pattern, int16_t period) {
    return call(session, &Core::repetitivePatternEx, pattern, period);
}
int32_t tkr7300_repetitivePatternEx_Q(uint32_t session, int16_t pattern, int16_t* period) {
    return call(session, &Core::repetitivePatternExQ, pattern, period);
}

int32_t tkr7300_prbsPattern(uint32_t session, int32_t polynomial) {
    return call(session, &Core::prbsPattern, polynomial);
}
int32_t tkr7300_prbsPattern_Q(uint32_t session, int32_t* polynomial) {
    return call(session, &Core::prbsPatternQ, polynomial);
}

int32_t tkr7300_userPattern(uint32_t session, int16_t format, int32_t bits, const char* text) {
    return call(session, &Core::userPattern, format, bits, text);
}
int32_t tkr7300_userPattern_Q(uint32_t session, int16_t format, int32_t* bits, char* text) {
    return call(session, &Core::userPatternQ, format, bits, text);
}
int32_t tkr7300_userPatternEx(uint32_t session, int16_t pattern, int16_t format, int32_t bits, const char* text) {
    return call(session, &Core::userPatternEx, pattern, format, bits, text);
}
int32_t tkr7300_userPatternEx_Q(uint32_t session, int16_t pattern, int16_t format, int32_t* bits, char* text) {
    return call(session, &Core::userPatternExQ, pattern, format, bits, text);
}

int32_t tkr7300_precompDelay(uint32_t session, int16_t delayNumber, double delay) {
    return call(session, &Core::precompDelay, delayNumber, delay);
}
int32_t tkr7300_precompDelay_Q(uint32_t session, int16_t delayNumber, double* delay) {
    return call(session, &Core::precompDelayQ, delayNumber, delay);
}
int32_t tkr7300_precompPattern(uint32_t session, int16_t firstCode, int16_t secondCode, int16_t delayNumber) {
    return call(session, &Core::precompPattern, firstCode, secondCode, delayNumber);
}
int32_t tkr7300_precompPattern_Q(uint32_t session, int16_t firstCode, int16_t secondCode, int16_t* delayNumber) {
    return call(session, &Core::precompPatternQ, firstCode, secondCode, delayNumber);
}
int32_t tkr7300_precompState(uint32_t session, int16_t pattern, int16_t on) {
    return call({session, plainPattern(pattern)}, &Core::precompState, pattern, on);
}
int32_t tkr7300_precompState_Q(uint32_t session, int16_t pattern, int16_t* on) {
    return ask({session, plainPattern(pattern)}, on, flag(&Core::precompStateQ, pattern));
}
int32_t tkr7300_clearPrecomp(uint32_t session) { return call(session, &Core::clearPrecomp); }
