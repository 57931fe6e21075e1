/* What is written: the bit rate, the data patterns and their precompensation.

   A pattern is a row of bit cells in which a one is a transition. Patterns have numbers; most of them repeat one
   transition every period cells, 1 to 50, and so have the frequency bit rate / (2 * period). */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

enum {
    tkr7300_PATTERN_HF = 0,
    tkr7300_PATTERN_LF = 1,
    tkr7300_PATTERN_ISOLATED_PULSE = 2,
    tkr7300_PATTERN_PRBS = 3,
    tkr7300_PATTERN_REPETITIVE = 4, /* more of them are 8 to 10 */
    tkr7300_PATTERN_NLTS_5TH = 5,
    tkr7300_PATTERN_OVERWRITE_HF = 6,
    tkr7300_PATTERN_OVERWRITE_LF = 7,
    tkr7300_PATTERN_USER = 20, /* more of them are 21 to 23 */
    /* Sequences and measurements also take these. */
    tkr7300_PATTERN_SELECTED = -1,
    tkr7300_PATTERN_ERASE = 101 /* that of the erase type in force; 102 to 104 are those of the types 0 to 2 */
};

/* A pattern as text: four bits or one bit to a character, the first bit first. */
enum { tkr7300_FORMAT_HEX = 0, tkr7300_FORMAT_BINARY = 1 };

/* Bit cells a second. The range depends on the data generator and never begins below 5e7. */
int32_t tkr7300_channelBitRate(uint32_t session, double bitRate);
int32_t tkr7300_channelBitRate_Q(uint32_t session, double* bitRate);
int32_t tkr7300_channelBitRateRange_Q(uint32_t session, double* minimum, double* maximum);

/* The pattern that writes and measurements use unless they have their own; at first the isolated pulse. */
int32_t tkr7300_selectPattern(uint32_t session, int16_t pattern);
int32_t tkr7300_selectPattern_Q(uint32_t session, int16_t* pattern);

/* The periods of the repetitive patterns. The Ex forms reach the patterns 4 and 8 to 10. */
int32_t tkr7300_hfPattern(uint32_t session, int16_t period);
int32_t tkr7300_hfPattern_Q(uint32_t session, int16_t* period);
int32_t tkr7300_lfPattern(uint32_t session, int16_t period);
int32_t tkr7300_lfPattern_Q(uint32_t session, int16_t* period);
int32_t tkr7300_isolatedPulsePattern(uint32_t session, int16_t period);
int32_t tkr7300_isolatedPulsePattern_Q(uint32_t session, int16_t* period);
int32_t tkr7300_overwriteHfPattern(uint32_t session, int16_t period);
int32_t tkr7300_overwriteHfPattern_Q(uint32_t session, int16_t* period);
int32_t tkr7300_overwriteLfPattern(uint32_t session, int16_t period);
int32_t tkr7300_overwriteLfPattern_Q(uint32_t session, int16_t* period);
int32_t tkr7300_repetitivePattern(uint32_t session, int16_t period);
int32_t tkr7300_repetitivePattern_Q(uint32_t session, int16_t* period);
int32_t tkr7300_repetitivePatternEx(uint32_t session, int16_t pattern, int16_t period);
int32_t tkr7300_repetitivePatternEx_Q(uint32_t session, int16_t pattern, int16_t* period);

/* The pseudo-random pattern, by the coefficients of its generator polynomial: 3 to 1023. */
int32_t tkr7300_prbsPattern(uint32_t session, int32_t polynomial);
int32_t tkr7300_prbsPattern_Q(uint32_t session, int32_t* polynomial);

/* User patterns of 1 to 130048 bits; the Ex forms reach the patterns 20 to 23. A query writes the whole pattern: its
   buffer holds a character for each bit (binary) or for each four bits (hexadecimal), and the closing zero. */
int32_t tkr7300_userPattern(uint32_t session, int16_t format, int32_t bits, const char* text);
int32_t tkr7300_userPattern_Q(uint32_t session, int16_t format, int32_t* bits, char* text);
int32_t tkr7300_userPatternEx(uint32_t session, int16_t pattern, int16_t format, int32_t bits, const char* text);
int32_t tkr7300_userPatternEx_Q(uint32_t session, int16_t pattern, int16_t format, int32_t* bits, char* text);

/* Precompensation shifts transitions by one of the delays 1 to 3 (-1.9e-9 to 1.9e-9 s). A table gives the delay, or
   0 for none, for each pair of codes (0 to 14) of a transition's neighbourhood; each pattern has its own switch.
   Clearing empties the table and switches all patterns off. Data generators without it answer
   tkr7300_ERROR_NSUP_PREC. */
int32_t tkr7300_precompDelay(uint32_t session, int16_t delayNumber, double delay);
int32_t tkr7300_precompDelay_Q(uint32_t session, int16_t delayNumber, double* delay);
int32_t tkr7300_precompPattern(uint32_t session, int16_t firstCode, int16_t secondCode, int16_t delayNumber);
int32_t tkr7300_precompPattern_Q(uint32_t session, int16_t firstCode, int16_t secondCode, int16_t* delayNumber);
int32_t tkr7300_precompState(uint32_t session, int16_t pattern, int16_t on);
int32_t tkr7300_precompState_Q(uint32_t session, int16_t pattern, int16_t* on);
int32_t tkr7300_clearPrecomp(uint32_t session);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
