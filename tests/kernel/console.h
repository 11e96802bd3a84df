// The requests that a management console sends to the connected process through the kernel.
#pragma once

#include <string>
#include <string_view>

#include "messages/m-vct/management_console.h"
#include "tests/kernel/kernel.h"

namespace stand_in {

// The console's client id. The process sends its answers to this id, each packed in an envelope message.
inline constexpr std::uint32_t console_id = 77;

// Lists the run-time-information objects of the process.
rti::executive::TRTIPDESCR_ARR list_objects(Kernel& kernel);

// Throws std::runtime_error when there is no object with this name.
rti::executive::TRTIPDESCR find_object(Kernel& kernel, std::string_view name);

// Sends a command to an object and returns the answer. Most objects answer with nothing, and write lines to the console of
// their process instead.
std::string command(Kernel& kernel, const rti::executive::TRTIPDESCR& object, std::string_view text);

debuginfo::TCATEGORYDESCR_ARR list_debug_categories(Kernel& kernel);
// Takes patterns of category names, separated by blanks. "+" before a pattern switches its categories on, "-" switches them
// off.
void switch_debug_categories(Kernel& kernel, std::string_view patterns);

// Asks the process to end.
void order_end(Kernel& kernel);

} // namespace stand_in
