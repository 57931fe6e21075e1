// The functions of the instrument drivers. The core links no driver: it binds each function by its exported name
// into the table of the driver's family, and the rest of the core calls through these tables only:
//
//     paramFunctionSlots.taaRef(session, volts)
//
// The names of a family stand in core/slots in the order in which they are bound; the types come from its public
// header. All core objects of a process share the tables (core/drivers/driver_binding.h fills them).
#pragma once

#include "core/export.h"
#include "tkr7161.h"
#include "tkr7162.h"
#include "tkr7163.h"
#include "tkr7164.h"
#include "tkr7167.h"
#include "tkr7300dso.h"
#include "tkr7300sa.h"
#include "tkr7300ss.h"
#include "vmx7721.h"
#include "vmxt7154.h"
#include "vmxt7161.h"
#include "vmxt7163.h"
#include "vmxt7167.h"
#include "vsp.h"

namespace core {

/// An entry of a table, by the exported name of its function.
struct DriverSlot {
    const char* function;
    bool required; // only spinstand plug-ins may lack some; their entries are null then
};

#define FAMILY tkr7300ss
#define TABLE ssFunctionSlots
#include "core/slots/table.inc"

#define FAMILY vsp
#define TABLE vspFunctionSlots
#include "core/slots/table.inc"

#define FAMILY vmxt7161
#define TABLE ssifK7161BFunctionSlots
#include "core/slots/table.inc"

#define FAMILY tkr7161
#define TABLE ssifFunctionSlots
#include "core/slots/table.inc"

#define FAMILY vmxt7163
#define TABLE dgenK7163CFunctionSlots
#include "core/slots/table.inc"

#define FAMILY tkr7163
#define TABLE dgenFunctionSlots
#include "core/slots/table.inc"

#define FAMILY vmxt7167
#define TABLE bertK7167CFunctionSlots
#include "core/slots/table.inc"

#define FAMILY tkr7167
#define TABLE bertFunctionSlots
#include "core/slots/table.inc"

#define FAMILY vmxt7154
#define TABLE dualCounFunctionSlots
#include "core/slots/table.inc"

#define FAMILY tkr7164
#define TABLE paramFunctionSlots
#include "core/slots/table.inc"

#define FAMILY tkr7162
#define TABLE fMatFunctionSlots
#include "core/slots/table.inc"

#define FAMILY tkr7300dso
#define TABLE dsoFunctionSlots
#include "core/slots/table.inc"

#define FAMILY tkr7300sa
#define TABLE saFunctionSlots
#include "core/slots/table.inc"

#define FAMILY vmx7721
#define TABLE optSaFunctionSlots
#include "core/slots/table.inc"

} // namespace core
