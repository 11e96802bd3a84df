// The open handles, listed for operators: "->Db PLANT con 2:table   SAMPLES: Report 3". Any thread may list; no lock is held
// while lines are written.
#pragma once

#include <string_view>

#include "quillon/state/worker_record.h"

namespace utility {

// Those of a database, a structure or a table, by its id; else those whose name or, with `by_comment`, whose comment fits a
// pattern. False for an id that nobody has, and for a pattern that finds nothing.
bool Show_Handle(std::string_view wanted, bool by_comment);

// The lines of one connection's handles, and nothing around them.
void Show_Handles_Of(const TCONDETAIL& worker);

} // namespace utility
