// An interface for the tests of the component layer; the library `lamp` holds a component that offers it.
#pragma once

#include "platform/component/interface.h"

#include <string>

#define LAMP_METHODS(METHOD) METHOD(Name, (const std::string&, first), (const std::string&, last), (std::string*, name))
K7300_INTERFACE(ILamp, "{11111111-2222-3333-4444-55555555555A}", LAMP_METHODS);
