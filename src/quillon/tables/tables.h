// Handles the messages by which the kernel defines tables.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "messages/m-d/database.h"
#include "quillon/state/definitions.h"

namespace utility {

// The message defines a new table, or changes a known one. If the table has a time depth, the periodic delete removes its old
// rows from now on. A definition is never refused: a part that is wrong is logged and left out. Only the message-processing
// thread calls this.
void Handle_Table_Msg(const m::d::CDB_TABLEMSG& message);

// Returns the tables that have this structure. Only the message-processing thread calls this.
std::vector<std::shared_ptr<TTABLEDETAIL>> Tables_With_Structure(std::uint32_t structure_id);

// Determines the positions of the key, optional and not-null columns, for a structure with `column_count` columns. Lists that
// have changed are logged on request.
enum class ReportChanges : bool { no, yes };
void Set_Table_Indexes(TTABLEDEFINITION& definition, std::size_t column_count, ReportChanges report);

} // namespace utility
