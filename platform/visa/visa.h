// The standard VISA calls that the system uses, under their standard names, types and codes.
// Session numbers are 32 bits wide and unique in the process.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef uint8_t ViUInt8;
typedef uint16_t ViUInt16;
typedef int16_t ViInt16;
typedef uint32_t ViUInt32;
typedef int32_t ViInt32;
typedef uint64_t ViBusAddress;
typedef char ViChar;
typedef ViUInt8 ViBoolean;
typedef ViInt32 ViStatus;
typedef ViUInt32 ViSession;
typedef ViUInt32 ViObject;
typedef ViUInt32 ViEvent;
typedef ViUInt32 ViFindList;
typedef ViUInt32 ViEventType;
typedef ViUInt32 ViAttr;
typedef uint64_t ViAttrState; /* wide enough for a pointer, which user data is */
typedef void* ViAddr;
typedef ViStatus (*ViHndlr)(ViSession session, ViEventType type, ViEvent context, ViAddr userHandle);

#define VI_NULL 0
#define VI_TRUE 1
#define VI_FALSE 0
#define VI_FIND_BUFLEN 256

/* Statuses */
#define VI_SUCCESS ((ViStatus)0)
#define VI_SUCCESS_MAX_CNT ((ViStatus)0x3FFF0006)
#define VI_WARN_UNKNOWN_STATUS ((ViStatus)0x3FFF0085)
#define VI_ERROR_SYSTEM_ERROR ((ViStatus)0xBFFF0000)
#define VI_ERROR_INV_OBJECT ((ViStatus)0xBFFF000E)
#define VI_ERROR_INV_EXPR ((ViStatus)0xBFFF0010)
#define VI_ERROR_RSRC_NFOUND ((ViStatus)0xBFFF0011)
#define VI_ERROR_INV_RSRC_NAME ((ViStatus)0xBFFF0012)
#define VI_ERROR_INV_ACC_MODE ((ViStatus)0xBFFF0013)
#define VI_ERROR_TMO ((ViStatus)0xBFFF0015)
#define VI_ERROR_NSUP_ATTR ((ViStatus)0xBFFF001D)
#define VI_ERROR_NSUP_ATTR_STATE ((ViStatus)0xBFFF001E)
#define VI_ERROR_ATTR_READONLY ((ViStatus)0xBFFF001F)
#define VI_ERROR_INV_EVENT ((ViStatus)0xBFFF0026)
#define VI_ERROR_INV_MECH ((ViStatus)0xBFFF0027)
#define VI_ERROR_HNDLR_NINSTALLED ((ViStatus)0xBFFF0028)
#define VI_ERROR_INV_HNDLR_REF ((ViStatus)0xBFFF0029)
#define VI_ERROR_BERR ((ViStatus)0xBFFF0038)
#define VI_ERROR_INV_SETUP ((ViStatus)0xBFFF003A)
#define VI_ERROR_ALLOC ((ViStatus)0xBFFF003C)
#define VI_ERROR_INV_MASK ((ViStatus)0xBFFF003D)
#define VI_ERROR_IO ((ViStatus)0xBFFF003E)
#define VI_ERROR_INV_FMT ((ViStatus)0xBFFF003F)
#define VI_ERROR_INV_SPACE ((ViStatus)0xBFFF004E)
#define VI_ERROR_INV_OFFSET ((ViStatus)0xBFFF0051)
#define VI_ERROR_NSUP_OPER ((ViStatus)0xBFFF0067)
#define VI_ERROR_USER_BUF ((ViStatus)0xBFFF0071)
#define VI_ERROR_RSRC_BUSY ((ViStatus)0xBFFF0072)
#define VI_ERROR_INV_PARAMETER ((ViStatus)0xBFFF0078)

/* Attributes */
#define VI_ATTR_USER_DATA ((ViAttr)0x3FFF0007)       /* 64 bits */
#define VI_ATTR_TMO_VALUE ((ViAttr)0x3FFF001A)       /* 32 bits, milliseconds */
#define VI_ATTR_ASRL_PARITY ((ViAttr)0x3FFF0023)     /* 16 bits */
#define VI_ATTR_ASRL_FLOW_CNTRL ((ViAttr)0x3FFF0025) /* 16 bits */
#define VI_ATTR_VXI_LA ((ViAttr)0x3FFF00D5)          /* 16 bits */
#define VI_ATTR_MANF_ID ((ViAttr)0x3FFF00D9)         /* 16 bits */
#define VI_ATTR_MODEL_CODE ((ViAttr)0x3FFF00DF)      /* 16 bits */
#define VI_ATTR_SLOT ((ViAttr)0x3FFF00E8)            /* 16 bits */
#define VI_ATTR_SIGP_STATUS_ID ((ViAttr)0x3FFF4011)  /* 16 bits, of an event context */

#define VI_TMO_INFINITE ((ViUInt32)0xFFFFFFFF)
#define VI_ASRL_PAR_NONE 0
#define VI_ASRL_PAR_ODD 1
#define VI_ASRL_PAR_EVEN 2
#define VI_ASRL_FLOW_NONE 0
#define VI_ASRL_FLOW_XON_XOFF 1
#define VI_ASRL_FLOW_RTS_CTS 2
#define VI_READ_BUF 1
#define VI_WRITE_BUF 2

/* Address spaces */
#define VI_A16_SPACE 1
#define VI_A24_SPACE 2
#define VI_A32_SPACE 3

/* Events */
#define VI_EVENT_VXI_SIGP ((ViEventType)0x3FFF2020)
#define VI_HNDLR 2

ViStatus viOpenDefaultRM(ViSession* manager);
ViStatus viOpen(ViSession manager, const char* name, ViUInt32 accessMode, ViUInt32 timeout, ViSession* session);
ViStatus viClose(ViObject object);
ViStatus viStatusDesc(ViObject object, ViStatus status, char text[256]);
ViStatus viFindRsrc(ViSession manager, const char* expression, ViFindList* list, ViUInt32* count,
                    char name[VI_FIND_BUFLEN]);
ViStatus viFindNext(ViFindList list, char name[VI_FIND_BUFLEN]);

/* A value is written in the attribute's own width, named at the attribute. */
ViStatus viGetAttribute(ViObject object, ViAttr attribute, void* value);
ViStatus viSetAttribute(ViObject object, ViAttr attribute, ViAttrState value);

ViStatus viClear(ViSession session);
ViStatus viSetBuf(ViSession session, ViUInt16 mask, ViUInt32 size);
ViStatus viWrite(ViSession session, const ViUInt8* data, ViUInt32 count, ViUInt32* written);
ViStatus viRead(ViSession session, ViUInt8* data, ViUInt32 count, ViUInt32* read);
/* Sends a text and reads the answer. The read format is "%t", or "%4095t" with the size of the buffer less one;
   without a size the buffer holds 4096 characters. */
ViStatus viQueryf(ViSession session, const char* writeFormat, const char* readFormat, ...);

/* Registers and memory of a module; offsets count in bytes, words go in the module's own order. */
ViStatus viIn16(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt16* value);
ViStatus viOut16(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt16 value);
ViStatus viIn32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32* value);
ViStatus viOut32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32 value);
ViStatus viMoveIn32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32 count, ViUInt32* values);
ViStatus viMoveOut32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32 count, const ViUInt32* values);

/* The handler runs on a thread of the library; after uninstalling or disabling no call of it is running, unless
   the handler itself makes the call. */
ViStatus viInstallHandler(ViSession session, ViEventType type, ViHndlr handler, ViAddr userHandle);
ViStatus viUninstallHandler(ViSession session, ViEventType type, ViHndlr handler, ViAddr userHandle);
ViStatus viEnableEvent(ViSession session, ViEventType type, ViUInt16 mechanism, ViUInt32 context);
ViStatus viDisableEvent(ViSession session, ViEventType type, ViUInt16 mechanism);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
