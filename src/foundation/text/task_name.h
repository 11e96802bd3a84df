// The name of the calling thread, for error and trace texts.
#pragma once

#include <string>
#include <string_view>

#include "foundation/text/bounded_text.h"

namespace taskname {

using TASK_NAME_STRING = krvu::sbutf8::Bounded<128>;

// Names the thread for what it does from now on. The name is followed by the thread's identity, " <tdb_task_00A1B2C3>", as far
// as both have room.
void Set(std::string_view name);

// What `Set` has stored, or the identity alone.
std::string Get();

} // namespace taskname
