// The open handles, listed for operators: "->Db PLANT con 2:table   SAMPLES: Report 3". Any thread may list; no lock is held
// while lines are written.
#pragma once

#include <string_view>

#include "quillon/state/worker_record.h"

namespace utility {

// Lists the handles of a database, a structure or a table, if `wanted` is its id. Otherwise `wanted` is a pattern for the name
// or, with `by_comment`, for the comment of the handles. Returns false for an unknown id, and for a pattern that finds nothing.
bool Show_Handle(std::string_view wanted, bool by_comment);

// Lists only the handles of one connection, without a heading.
void Show_Handles_Of(const TCONDETAIL& con);

} // namespace utility
