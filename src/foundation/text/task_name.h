// The name of the calling thread in error messages and traces.
#pragma once

#include <string>
#include <string_view>

#include "foundation/text/bounded_text.h"

namespace taskname {

using TASK_NAME_STRING = krvu::sbutf8::Bounded<128>;

// Sets a name that describes the current work of the thread. The identity of the thread is added, for example "
// <tdb_task_00A1B2C3>". The result is cut to the maximum length.
void Set(std::string_view name);

// Returns the name that `Set` has stored. Without one, returns only the identity of the thread.
std::string Get();

} // namespace taskname
