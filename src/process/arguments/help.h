// The help text for the command-line options of a process.
#pragma once

#include <cstdint>
#include <string>

#include "process/identity/process_kind.h"

namespace cmdhelp {

// The lines end with LF and are shorter than `Width`. Throws a range error for an invalid kind.
std::string Show_Help(prockind::TPROCESSKIND Kind, std::int32_t Width);

} // namespace cmdhelp
