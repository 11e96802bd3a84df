// Debug categories that decide which operator actions traces show.
//
// Each category covers groups of actions. An action is traced when a category that is on covers at least one of its groups. Any
// thread may call any operation.
#pragma once

#include <atomic>

#include "messages/m-x/action_codes.h"

namespace m::x::debug {

// While this is on, traces show every action, and the categories have no effect.
inline constinit std::atomic<bool> Trace_All_Actions = true;

// Returns false for every action before the first update.
bool Action_Traced(TACTIONCODE action);

// Reads which categories are on now. The first call registers the categories.
void Update_Action_Tracing();

} // namespace m::x::debug
