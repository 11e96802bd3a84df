// Names under which processes and their objects are known in the system.
#pragma once

#include "foundation/text/bounded_text.h"

namespace uniqclientname {

// The name as a valid object name: a letter A to Z, then letters, digits, "." and "_". What does not fit becomes "C" at the
// start and "_" behind it; no name becomes "NullObjectName".
krvu::sbutf8::BOUNDED_64 Make(const krvu::sbutf8::BOUNDED_64& name);

} // namespace uniqclientname
