/* A first test program: opens the test system, puts the head on a track, writes it, and reads its amplitude at nine
   offsets with a sequence of its own. It needs nothing but the installed package; see CMakeLists.txt beside it. */
#include <tkr7300.h>
#include <vmxt7300util.h>

#include <stdio.h>
#include <stdlib.h>

enum { kResources = 5, kPoints = 9 };
static const char* const resources[kResources] = {
    "VXI0::1::INSTR", /* head interface */
    "VXI0::2::INSTR", /* filter matrix */
    "VXI0::3::INSTR", /* data generator */
    "VXI0::4::INSTR", /* parametric module */
    "ASRL1::INSTR",   /* spinstand */
};

static uint32_t session;

/* Ends the program at the first error, with the head off the disk. */
static void check(int32_t status) {
    char text[tkr7300_TEXT_SIZE];
    if (status >= 0) return;
    tkr7300_error_message(session, status, text);
    fprintf(stderr, "%s\n", text);
    tkr7300_driveState(session, 0);
    tkr7300_close(session, NULL);
    exit(EXIT_FAILURE);
}

static void goToTrack(int32_t track) {
    double radius, skew;
    check(tkr7300_hgaDimension(session, 0.06, 0.001, 0.002, 0, 0.005));
    check(tkr7300_hgaCassette(session, "K7846_88137"));
    check(tkr7300_driveState(session, 1));
    check(tkr7300_track(session, track));
    check(tkr7300_headPosition_Q(session, &radius, &skew));
    printf("Track %d lies at a radius of %.2f mm and a skew of %.1f degrees.\n", (int)track, radius * 1e3, skew);
}

/* Fills a segment with two steps and gives the id of the second. */
static uint32_t fill(uint32_t segment, uint32_t first, uint32_t second) {
    uint32_t id, unused;
    check(tkr7300_addSeqBaseSeg(session, segment, first, &unused));
    check(tkr7300_addSeqBaseSeg(session, segment, second, &id));
    check(tkr7300_addSeqBaseSeg(session, segment, 0, &unused));
    return id;
}

static void writeAndScan(void) {
    uint32_t toCentre, write, toOffset, read, writing, scanning, sequence, readId, scanningId, unused;
    double offsets[kPoints], peaks[kPoints][2];

    /* Once: go to the centre and write. */
    check(tkr7300_createSeqBaseSegMoveWriteOffset(session, tkr7300_MODULE_HEAD_INTERFACE, &toCentre));
    check(tkr7300_createSeqBaseSegWrite(session, tkr7300_PATTERN_SELECTED, 0, tkr7300_MODULE_DATA_GENERATOR, &write));
    check(tkr7300_createSeqSeg(session, 1, &writing));
    fill(writing, toCentre, write);

    /* Nine times: go to the segment's offset and read. */
    check(tkr7300_createSeqBaseSegMove(session, tkr7300_MODULE_HEAD_INTERFACE, &toOffset));
    check(tkr7300_seqBaseSegParameter(session, toOffset, tkr7300_PARAMETER_TRACK_OFFSET, 0, 0));
    check(tkr7300_createSeqBaseSegRead(session, tkr7300_PATTERN_SELECTED, 0, tkr7300_MODULE_PARAMETRIC,
                                       tkr7300_OPTION_TAA, &read));
    check(tkr7300_createSeqSeg(session, kPoints, &scanning));
    check(tkr7300_seqSegParameterSweep(session, scanning, tkr7300_PARAMETER_TRACK_OFFSET, -0.8e-6, 0.8e-6));
    readId = fill(scanning, toOffset, read);

    check(tkr7300_createSeq(session, 1, &sequence));
    check(tkr7300_addSeqSeg(session, sequence, writing, &unused));
    check(tkr7300_addSeqSeg(session, sequence, scanning, &scanningId));
    check(tkr7300_addSeqSeg(session, sequence, 0, &unused));
    check(tkr7300_setupSeq(session, sequence));
    check(tkr7300_executeSeq(session, sequence));

    check(tkr7300_seqSegParameter_Q(session, scanning, tkr7300_PARAMETER_TRACK_OFFSET, offsets));
    check(tkr7300_result_Q(session, sequence, scanningId, readId, peaks[0]));
    printf("Its amplitude, by a sequence of our own:\n");
    for (int i = 0; i < kPoints; ++i)
        printf("  %+5.0f nm  %6.1f uV\n", offsets[i] * 1e9, (peaks[i][0] + peaks[i][1]) * 1e6);
}

static void printErrors(void) {
    int32_t code;
    char text[tkr7300_TEXT_SIZE];
    printf("What the session has recorded:\n");
    while (tkr7300_error_query(session, &code, text) == 0 && code != 0)
        printf("  %s\n", text);
}

int main(void) {
    int32_t statuses[kResources];
    double cableLoss;

    /* An installation measures the loss of its cable once. The simulated one has none. */
    if (vmxt7300util_getCableCoef(&cableLoss) != 0 && !getenv("K7300_BENCH")) vmxt7300util_setCableCoef(0);

    check(tkr7300_init(kResources, resources, statuses, &session));
    goToTrack(1000);
    check(tkr7300_channelBitRate(session, 200e6));
    check(tkr7300_selectPattern(session, tkr7300_PATTERN_LF));
    check(tkr7300_writeCurrent(session, 0.02));
    check(tkr7300_eraseCurrent(session, 0.02));
    check(tkr7300_senseCurrent(session, 0.005));
    writeAndScan();

    tkr7300_diskSize(session, 0.065); /* refused: not while the disk turns */
    printErrors();

    check(tkr7300_driveState(session, 0));
    check(tkr7300_close(session, statuses));
    return EXIT_SUCCESS;
}
