// For the source files of the module classes that have two driver families. They name their function tables `older`
// and `newer`, and a call is one line:
//
//     driver_.call(BOTH(wai))();
//
// The other family refuses an ..._ONLY function, and has nothing to do for an IF_... one.
#pragma once

#include "core/drivers/function_tables.h"
#include "core/module/module_driver.h"

#define BOTH(function) driver_.choose(older.function, newer.function)
#define OLDER_ONLY(function) driver_.choose(older.function, ModuleDriver::Lacks::unsupported)
#define NEWER_ONLY(function) driver_.choose(ModuleDriver::Lacks::unsupported, newer.function)
#define IF_OLDER(function) driver_.choose(older.function, ModuleDriver::Lacks::nothing)
#define IF_NEWER(function) driver_.choose(ModuleDriver::Lacks::nothing, newer.function)

/// What a Segment needs, by the names of the two functions that define one.
#define BOTH_SEGMENTS(olderName, newerName)                                                                            \
    (driver_.isOlder() ? SEGMENT_FUNCTIONS(older, olderName) : SEGMENT_FUNCTIONS(newer, newerName))
