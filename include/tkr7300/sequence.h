/* Sequences of your own, which the instruments run without the computer.

   A base segment is one step: a move, or an erase, write or read of one revolution. A segment is a row of steps that
   is repeated, a sequence a row of segments. Adding a part gives the id of that entry, by which results are found;
   adding 0 completes the segment or sequence. Then set the sequence up, execute it and read its results. A part may
   be added many times, and can't be deleted while it is in use.

   Only a move moves the head, and measurements leave it at their last offset: begin with a move. Data generator and
   read channel can't share a sequence, so erase in one of its own before the read channel writes. A spectrum is the
   last step of a sequence, in a segment that runs once. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* What a read measures. */
enum {
    tkr7300_OPTION_BER_DUMMY = 0, /* read channel: a read without results */
    tkr7300_OPTION_TAA = 1,       /* parametric module, like the next two: a pair of values for each point */
    tkr7300_OPTION_PW = 2,
    tkr7300_OPTION_BASELINE = 6,
    tkr7300_OPTION_LEVEL = 7, /* analysers: dBm at the centre frequency */
    tkr7300_OPTION_WAVE = 8,  /* oscilloscope */
    tkr7300_OPTION_BER = 11,  /* read channel, like the next */
    tkr7300_OPTION_CHANNEL_QUALITY = 12,
    tkr7300_OPTION_SPECTRUM = 13 /* analysers */
};

/* What may change from point to point. A step that is not given a parameter follows the session's setting. */
enum {
    tkr7300_PARAMETER_BIT_RATE = 0,
    tkr7300_PARAMETER_ERASE_CURRENT = 1,
    tkr7300_PARAMETER_WRITE_CURRENT = 2,
    tkr7300_PARAMETER_SENSE_CURRENT = 3,
    tkr7300_PARAMETER_PRECOMP_DELAY1 = 4,
    tkr7300_PARAMETER_PRECOMP_DELAY2 = 5,
    tkr7300_PARAMETER_PRECOMP_DELAY3 = 6,
    tkr7300_PARAMETER_TRACK_OFFSET = 7, /* of a move; other steps ignore it */
    tkr7300_PARAMETER_PRECOMP_DELAY0 = 8,
    tkr7300_PARAMETER_SENSE_VOLTAGE = 9,
    tkr7300_PARAMETER_SENSE_POWER = 10
};

/* What holds for a whole sequence. */
enum {
    tkr7300_CONFIG_SA_CENTER = 0,
    tkr7300_CONFIG_SA_LEVEL_BAND_WIDTH = 1, /* 3000 to 100000 */
    /* The pattern's bit rate and its bits, at least 2. The oscilloscope takes waveAverage such patterns, with
       waveOverSampleRate samples a bit or more: its clock after the run is that of tkr7300_sampCloc_Q. */
    tkr7300_CONFIG_SAMPLE_RATE = 2,
    tkr7300_CONFIG_SAMPLE_COUNT = 3,
    tkr7300_CONFIG_SENSE_POLARITY = 4, /* 0 to 2 */
    tkr7300_CONFIG_SA_START = 5,
    tkr7300_CONFIG_SA_STOP = 6,
    tkr7300_CONFIG_SA_DETECTOR = 7, /* 1 or 2 */
    tkr7300_CONFIG_SA_RBW = 8,
    tkr7300_CONFIG_SA_VBW = 9,
    tkr7300_CONFIG_SA_SWEEP_TIME = 10,       /* 0: automatic */
    tkr7300_CONFIG_WRITE_POLARITY = 24,      /* 0 or 1 */
    tkr7300_CONFIG_OPTIONAL_SA = 100,        /* added to 0, 1 or 5 to 9: that item of the optional analyser */
    tkr7300_CONFIG_TRIGGER_DELAY_MODE = 200, /* 0 to 2 */
    tkr7300_CONFIG_BER_REPETITIONS = 1000,   /* revolutions of each read, 1 to 1000000; -1: the system's */
    tkr7300_CONFIG_BER_THRESHOLD = 1001      /* 0 to 1 */
};

/* How the delay and the aperture of a gate are meant. */
enum {
    tkr7300_GATE_OFF = 0,
    tkr7300_GATE_FRACTIONS = 1, /* of a revolution or sector */
    tkr7300_GATE_SECONDS = 2,
    tkr7300_GATE_DELAY_AND_MARGIN = 3, /* the aperture is the time that stays free at the end */
    tkr7300_GATE_DELAY_ONLY = 4
};

/* Sequences, of 1 to 80 sectors a revolution. Setting up loads one into the instruments and freeing takes it out
   again. Executing needs the drive on and follows the execution mode. Printing writes to an open file descriptor.
   Modules may share a trigger line, as the two analysers do at first. Each then takes the triggers of the other, and
   reads too early. The sequence is tkr7300_ERROR_INV_SEQ where that would show: where a step from such a trigger to the
   read moves, erases, writes, or reads with another or a relative stimulus. */
int32_t tkr7300_createSeq(uint32_t session, int16_t sectors, uint32_t* sequence);
int32_t tkr7300_addSeqSeg(uint32_t session, uint32_t sequence, uint32_t segment, uint32_t* segmentId);
int32_t tkr7300_setupSeq(uint32_t session, uint32_t sequence);
int32_t tkr7300_executeSeq(uint32_t session, uint32_t sequence);
int32_t tkr7300_freeSeq(uint32_t session, uint32_t sequence);
int32_t tkr7300_deleteSeq(uint32_t session, uint32_t sequence);
int32_t tkr7300_printSeqHndl(uint32_t session, int32_t fileDescriptor, uint32_t sequence);

/* The items above, and the gate of the analyser. Gate queries give tkr7300_NOT_A_NUMBER for what their mode does not
   use. */
int32_t tkr7300_seqConfiguration(uint32_t session, uint32_t sequence, int16_t item, double value);
int32_t tkr7300_seqConfiguration_Q(uint32_t session, uint32_t sequence, int16_t item, double* value);
int32_t tkr7300_seqSaGateConfig(uint32_t session, uint32_t sequence, int16_t mode, double delay, double aperture);
int32_t tkr7300_seqSaGateConfig_Q(uint32_t session, uint32_t sequence, int16_t* mode, double* delay, double* aperture);

/* Segments. One runs loops times; the Point functions change and give that number. */
int32_t tkr7300_createSeqSeg(uint32_t session, int16_t loops, uint32_t* segment);
int32_t tkr7300_addSeqBaseSeg(uint32_t session, uint32_t segment, uint32_t baseSegment, uint32_t* baseSegmentId);
int32_t tkr7300_deleteSeqSeg(uint32_t session, uint32_t segment);
int32_t tkr7300_seqSegParameterPoint(uint32_t session, uint32_t segment, int16_t loops);
int32_t tkr7300_seqSegParameterPoint_Q(uint32_t session, uint32_t segment, int16_t* loops);

/* A parameter of a segment is one value, an even sweep over its loops, or a list; at first it is 0. It acts only on
   the steps for which that parameter is relative. The query gives a value for each loop. */
int32_t tkr7300_seqSegParameter(uint32_t session, uint32_t segment, int16_t parameter, double value);
int32_t tkr7300_seqSegParameterSweep(uint32_t session, uint32_t segment, int16_t parameter, double start, double stop);
int32_t tkr7300_seqSegParameterList(uint32_t session, uint32_t segment, int16_t parameter, int16_t count,
                                    const double* values);
int32_t tkr7300_seqSegParameter_Q(uint32_t session, uint32_t segment, int16_t parameter, double* values);

/* Base segments, each carried out by a module: moves by the head interface, erases by the data generator, writes by
   that or the read channel. One that is sectored acts in each sector on its own. A write-read writes at the start of
   the revolution or sector and reads in the middle of the rest; its apertures are fractions. */
int32_t tkr7300_createSeqBaseSegMove(uint32_t session, int16_t module, uint32_t* baseSegment);
int32_t tkr7300_createSeqBaseSegMoveReadOffset(uint32_t session, int16_t module, uint32_t* baseSegment);
int32_t tkr7300_createSeqBaseSegMoveWriteOffset(uint32_t session, int16_t module, uint32_t* baseSegment);
int32_t tkr7300_createSeqBaseSegErase(uint32_t session, uint16_t sectored, int16_t module, uint32_t* baseSegment);
int32_t tkr7300_createSeqBaseSegWrite(uint32_t session, int16_t pattern, uint16_t sectored, int16_t module,
                                      uint32_t* baseSegment);
int32_t tkr7300_createSeqBaseSegRead(uint32_t session, int16_t pattern, uint16_t sectored, int16_t module,
                                     int16_t option, uint32_t* baseSegment);
int32_t tkr7300_createSeqBaseSegWriteRead(uint32_t session, uint16_t sectored, int16_t writePattern,
                                          int16_t writeModule, double writeAperture, int16_t readPattern,
                                          int16_t readModule, int16_t readOption, double readAperture,
                                          uint32_t* baseSegment);
int32_t tkr7300_deleteSeqBaseSeg(uint32_t session, uint32_t baseSegment);

/* The gates of a base segment. No module has properties at present. */
int32_t tkr7300_seqBaseSegGateConfig(uint32_t session, uint32_t baseSegment, int16_t mode, double delay,
                                     double aperture);
int32_t tkr7300_seqBaseSegGateConfig_Q(uint32_t session, uint32_t baseSegment, int16_t* mode, double* delay,
                                       double* aperture);
int32_t tkr7300_seqBaseSegWriteReadGateConfig(uint32_t session, uint32_t baseSegment, int16_t writeMode,
                                              double writeDelay, double writeAperture, int16_t readMode,
                                              double readDelay, double readAperture);
int32_t tkr7300_seqBaseSegWriteReadGateConfig_Q(uint32_t session, uint32_t baseSegment, int16_t* writeMode,
                                                double* writeDelay, double* writeAperture, int16_t* readMode,
                                                double* readDelay, double* readAperture);
int32_t tkr7300_seqBaseSegProperty(uint32_t session, uint32_t baseSegment, int16_t property, double value);
int32_t tkr7300_seqBaseSegProperty_Q(uint32_t session, uint32_t baseSegment, int16_t property, double* value);

/* A parameter of a base segment is absolute, or relative: added to the segment's parameter, not to the session's
   setting. A step follows its segment with a relative 0. In a sequence of so many sectors it has points values. A sum
   beyond the range of a current, a stimulus or the track offset is tkr7300_ERROR_INV_PARAMETER when the sequence is set
   up or executed. */
int32_t tkr7300_seqBaseSegParameter(uint32_t session, uint32_t baseSegment, int16_t parameter, double value,
                                    uint16_t absolute);
int32_t tkr7300_seqBaseSegParameterPoint_Q(uint32_t session, uint32_t baseSegment, int16_t sectors, int16_t* points);
int32_t tkr7300_seqBaseSegParameter_Q(uint32_t session, uint32_t baseSegment, int16_t parameter, int16_t sectors,
                                      double* values);

/* The value that a parameter takes at each point of a segment in its sequence. */
int32_t tkr7300_testParameterPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t* points);
int32_t tkr7300_testParameter_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t parameter,
                                double* values);

/* The results of a read: loops * points * valuesPerPoint values, and their statuses. The read channel's five values are
   sectors read, sectors not counted, wrong bytes, quality and bursts. A status such as an overflow is returned and
   recorded after the array has been filled. */
int32_t tkr7300_resultPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                              int16_t* loops, int16_t* points, int16_t* valuesPerPoint);
int32_t tkr7300_result_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                         double* results);
int32_t tkr7300_measStatus_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                             int32_t* statuses);

/* The raw data, trace or waveform of a module's last read in the sequence, in its last loop: points * valuesPerPoint
   values. The oscilloscope takes one waveform in a run, at its first read; of two such reads neither gets it. */
int32_t tkr7300_wavePoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                            int32_t* points, int16_t* valuesPerPoint);
int32_t tkr7300_wave_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId, double* values);

/* With the position-control option: up to 16 lengths that divide a read into sub-segments, and the results of one of
   them. The result query does not report the measurement's status. */
int32_t tkr7300_seqSubsegConfig(uint32_t session, uint32_t sequence, int16_t count, const double* values);
int32_t tkr7300_seqSubsegConfig_Q(uint32_t session, uint32_t sequence, int16_t* count, double* values);
int32_t tkr7300_subsegResult_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                               int16_t subsegment, double* results);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
