// The help text about a process's command-line options.
#pragma once

#include <cstdint>
#include <string>

#include "process/identity/process_kind.h"

namespace cmdhelp {

// Its lines end with LF and are shorter than the width. A range error for a number that is no kind.
std::string Show_Help(prockind::TPROCESSKIND Kind, std::int32_t Width);

} // namespace cmdhelp
