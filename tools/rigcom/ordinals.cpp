#include "platform/ordinals.h"

K7300_EXPORT_ORDINALS({1, "rigcomSerialOpen"}, {2, "rigcomSerialOpenSetType"}, {3, "rigcomSerialClose"},
                      {4, "rigcomProgramFilePath"}, {5, "rigcomProgramFilePath_Q"}, {6, "rigcomBackupData"},
                      {7, "rigcomRestoreData"}, {8, "rigcomVerifyData"}, {9, "rigcomUploadPrograms"},
                      {10, "rigcomDownloadPrograms"}, {11, "rigcomVerifyPrograms"}, {12, "rigcomUploadProgramEx"},
                      {13, "rigcomDownloadProgramEx"}, {14, "rigcomVerifyProgramEx"}, {15, "rigcomDACBias"},
                      {16, "rigcomDACBias_Q"}, {17, "rigcomChkDACBias"}, {18, "rigcomSaveDACBias"},
                      {19, "rigcomPhaseOffsetBalance"}, {20, "rigcomPhaseOffsetBalanceReset"}, {21, "rigcomClampSize"},
                      {22, "rigcomClampSize_Q"}, {23, "rigcomSpinstandType"}, {24, "rigcomSpinstandType_Q"},
                      {25, "rigcomStageLockStatus"}, {26, "rigcomStageLockStatus_Q"}, {27, "rigcomHeadLoadStatus"},
                      {28, "rigcomHeadLoadStatus_Q"}, {29, "rigcomClampStatus"}, {30, "rigcomClampStatus_Q"},
                      {31, "rigcomSpindleStatus"}, {32, "rigcomSpindleStatus_Q"}, {33, "rigcomHomingStart"},
                      {34, "rigcomStageFreefloat"}, {35, "rigcomPmacAllReset"}, {36, "rigcomPmacReset"},
                      {37, "rigcomCounter"}, {38, "rigcomCounter_Q"}, {39, "rigcomSpindleAvgVel_Q"}, {40, "rigcomSave"},
                      {41, "rigcomSendCommand"}, {42, "rigcomQueryCommand"}, {43, "rigcomErrorMessage"})
