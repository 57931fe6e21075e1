// The numbers by which other libraries bind functions of tkr7300.h. They never change.
#include "platform/ordinals.h"

K7300_EXPORT_ORDINALS({1, "tkr7300_init"}, {2, "tkr7300_abort"}, {3, "tkr7300_reset"}, {4, "tkr7300_self_test"},
                      {5, "tkr7300_error_query"}, {6, "tkr7300_error_message"}, {7, "tkr7300_set_error_callback"},
                      {8, "tkr7300_revision_query"}, {9, "tkr7300_idn_Q"}, {10, "tkr7300_close"}, {35, "tkr7300_write"},
                      {43, "tkr7300_eraseBand"}, {63, "tkr7300_hgaFace_Q"}, {92, "tkr7300_driveState"},
                      {93, "tkr7300_driveState_Q"}, {104, "tkr7300_autoConfig"},
                      {107, "tkr7300_isolatedPulseReferenceTaaAuto"}, {118, "tkr7300_measure"},
                      {119, "tkr7300_releaseSetup"}, {273, "tkr7300_setupTrackProfile"},
                      {274, "tkr7300_trackProfileData_Q"}, {275, "tkr7300_calculateTrackWidth_Q"},
                      {358, "tkr7300_instrSession_Q"}, {408, "tkr7300_subIdn_Q"},
                      {740, "tkr7300_spinStandInterface_indexTriggerSource"}, {10000, "tkr7300opt_checkId"})
