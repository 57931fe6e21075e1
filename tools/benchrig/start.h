// What the operator sees before the main window: the search for the controller, and the question for the spinstand's
// type when the controller does not know it.
#pragma once

#include "tools/benchrig/session.h"

namespace benchrig {

/// The Report of a session: a box that offers to end the program.
bool askToAbort(std::int32_t status, const std::string& text);

/// False when the operator ended the program. The session may be without a controller all the same.
bool startUp(Session& session);

} // namespace benchrig
