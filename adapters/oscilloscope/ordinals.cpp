// The export list of the oscilloscope adapter, for programs that bind it by ordinal.
#include "platform/ordinals.h"

K7300_EXPORT_ORDINALS({1, "tkr7300dso_init"}, {2, "tkr7300dso_close"}, {3, "tkr7300dso_reset"},
                      {4, "tkr7300dso_self_test"}, {5, "tkr7300dso_error_query"}, {6, "tkr7300dso_error_message"},
                      {7, "tkr7300dso_revision_query"}, {8, "tkr7300dso_dcl"}, {9, "tkr7300dso_timeOut"},
                      {10, "tkr7300dso_timeOut_Q"}, {11, "tkr7300dso_opc_Q"}, {12, "tkr7300dso_errorQueryDetect"},
                      {13, "tkr7300dso_errorQueryDetect_Q"}, {14, "tkr7300dso_set_error_callback"},
                      {15, "tkr7300dso_acqSetup"}, {16, "tkr7300dso_acqSetup_Q"}, {17, "tkr7300dso_chanSetup"},
                      {18, "tkr7300dso_chanSetup_Q"}, {19, "tkr7300dso_trigSetup"}, {20, "tkr7300dso_trigSetup_Q"},
                      {21, "tkr7300dso_dig"}, {22, "tkr7300dso_wave_Q"}, {23, "tkr7300dso_acqPoin"},
                      {24, "tkr7300dso_acqPoin_Q"}, {25, "tkr7300dso_sampCloc"}, {26, "tkr7300dso_sampCloc_Q"},
                      {27, "tkr7300dso_delayTime"}, {28, "tkr7300dso_delayTime_Q"}, {29, "tkr7300dso_acqTime"},
                      {30, "tkr7300dso_acqTime_Q"}, {31, "tkr7300dso_acqPoinLimit_Q"},
                      {32, "tkr7300dso_sampClocLimit_Q"}, {33, "tkr7300dso_delayTimeLimit_Q"},
                      {34, "tkr7300dso_chanRangeLimit_Q"}, {35, "tkr7300dso_chanOffsetLimit_Q"},
                      {36, "tkr7300dso_trigLevelLimit_Q"}, {37, "tkr7300dso_timeOutLimit_Q"})
