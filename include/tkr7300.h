/* The function interface of the K7300 read/write test system, library tkr7300_32. Begin with tkr7300/session.h, which
   says what holds for all functions. Measurements of your own, in C++, are in tkr7300/app.h. */
#pragma once

#include "tkr7300/amplitude.h"
#include "tkr7300/ber.h"
#include "tkr7300/ber_measure.h"
#include "tkr7300/head.h"
#include "tkr7300/measure.h"
#include "tkr7300/noise.h"
#include "tkr7300/pattern.h"
#include "tkr7300/position.h"
#include "tkr7300/sequence.h"
#include "tkr7300/session.h"
#include "tkr7300/spectrum.h"
#include "tkr7300/spinstand.h"
#include "tkr7300/sweep.h"
#include "tkr7300/track.h"
#include "tkr7300/trigger.h"
#include "tkr7300/waveform.h"
#include "tkr7300/write.h"
#include "tkr7300_status.h"
