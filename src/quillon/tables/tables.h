// The tables that the kernel defines.
#pragma once

#include <cstddef>

#include "messages/m-d/database.h"
#include "quillon/state/definitions.h"

namespace utility {

// A new table, or a new definition of a known one. One with a time depth is registered for the periodic delete of its old rows.
// A definition is never refused: what is wrong in it is logged and left out. On the message-processing thread.
void Handle_Table_Msg(const m::d::CDB_TABLEMSG& message);

// Derives the positions of the key, optional and not-null columns, for a structure with so many columns. Lists that have
// changed are logged on request.
enum class ReportChanges : bool { no, yes };
void Set_Table_Indexes(TTABLEDEFINITION& definition, std::size_t column_count, ReportChanges report);

} // namespace utility
