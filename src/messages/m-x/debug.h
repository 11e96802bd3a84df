// Debug categories that decide which operator actions traces show.
//
// Each category covers groups of actions, and an action is traced when one of its groups is covered by a category that is on.
// All operations may run on any thread at once.
#pragma once

#include <atomic>

#include "messages/m-x/action_codes.h"

namespace m::x::debug {

// While it is on, traces show every action whatever the categories say.
inline constinit std::atomic<bool> Trace_All_Actions = true;

// No action is traced before the first update.
bool Action_Traced(TACTIONCODE action);

// Takes over which categories are on now; the first call registers them.
void Update_Action_Tracing();

} // namespace m::x::debug
