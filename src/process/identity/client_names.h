// Makes valid names for processes and their objects in the system.
#pragma once

#include "foundation/text/bounded_text.h"

namespace uniqclientname {

// Converts a name to a valid object name: a letter from A to Z, followed by letters, digits, "." and "_". An invalid first
// character becomes "C", any other invalid character becomes "_". An empty name becomes "NullObjectName".
krvu::sbutf8::BOUNDED_64 Make(const krvu::sbutf8::BOUNDED_64& name);

} // namespace uniqclientname
