// What a management console asks the connected process, through the kernel.
#pragma once

#include <string>
#include <string_view>

#include "messages/m-vct/management_console.h"
#include "tests/kernel/kernel.h"

namespace stand_in {

// The console's own id in the system: answers come back in envelopes to it.
inline constexpr std::uint32_t console_id = 77;

// The process's run-time-information objects.
rti::executive::TRTIPDESCR_ARR list_objects(Kernel& kernel);

// A std::runtime_error when there is no object of this name.
rti::executive::TRTIPDESCR find_object(Kernel& kernel, std::string_view name);

// The object's answer. Most objects write lines to their console instead.
std::string command(Kernel& kernel, const rti::executive::TRTIPDESCR& object, std::string_view text);

debuginfo::TCATEGORYDESCR_ARR list_debug_categories(Kernel& kernel);
// Patterns with "+" or "-" before them, separated by blanks.
void switch_debug_categories(Kernel& kernel, std::string_view patterns);

// Asks the process to end.
void order_end(Kernel& kernel);

} // namespace stand_in
