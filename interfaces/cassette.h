// The plug-in interfaces for the shapes of head, cassette and shroud, against which a spinstand checks its moves.
#pragma once

#include "interfaces/types.h"

#include <string>
#include <vector>

namespace interfaces {

// clang-format off

/// The cassette by the name of its type.
#define K7300_CASSETTE_TYPE_METHODS(METHOD) \
    METHOD(GetCassetteType, (std::string*, type)) \
    METHOD(SetCassetteType, (const std::string&, type))
K7300_INTERFACE(ICassetteType, "{1C3BC4FF-E9F8-4143-BE3E-EB1B5CAED478}", K7300_CASSETTE_TYPE_METHODS);

/// A cassette of the user's own: its offset, and its outline as two arrays of equal length.
#define K7300_CASSETTE_DIMENSION_METHODS(METHOD) \
    METHOD(GetCassetteDimension, (double*, offsetX), (double*, offsetY), (std::vector<double>*, formX), \
           (std::vector<double>*, formY)) \
    METHOD(SetCassetteDimension, (double, offsetX), (double, offsetY), (const std::vector<double>&, formX), \
           (const std::vector<double>&, formY))
K7300_INTERFACE(ICassetteDimension, "{D58E3094-0CD3-4DDE-B525-EF2B1018AED7}", K7300_CASSETTE_DIMENSION_METHODS);

/// The head with its suspension.
#define K7300_HGA_DIMENSION_METHODS(METHOD) \
    METHOD(GetHgaDimension, (SsHgaDimension*, dimension)) \
    METHOD(SetHgaDimension, (const SsHgaDimension*, dimension))
K7300_INTERFACE(IHgaDimension, "{35D01F00-0FCF-4E82-A079-8E18D67DB18D}", K7300_HGA_DIMENSION_METHODS);

/// The distance that the cassette keeps from where it must not be.
#define K7300_CASSETTE_INHIBIT_MARGIN_METHODS(METHOD) \
    METHOD(GetInhibitMargin, (double*, margin)) \
    METHOD(SetInhibitMargin, (double, margin))
K7300_INTERFACE(ICassetteInhibitMargin, "{0059A388-7D94-46C2-9EF3-55A012A83FD5}", K7300_CASSETTE_INHIBIT_MARGIN_METHODS);

/// The form of the shroud, and whether moves are checked against it.
#define K7300_SHROUD_AVOIDANCE_CHECK_METHODS(METHOD) \
    METHOD(GetShroudForm, (double*, first), (double*, second)) \
    METHOD(SetShroudForm, (double, first), (double, second)) \
    METHOD(GetCheckShroudForm, (bool*, on)) \
    METHOD(SetCheckShroudForm, (bool, on))
K7300_INTERFACE(IShroudAvoidanceCheck, "{F77EA011-D9A7-4F03-8462-DCE002F35991}", K7300_SHROUD_AVOIDANCE_CHECK_METHODS);

// clang-format on

} // namespace interfaces
