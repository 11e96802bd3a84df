// Which columns a table really has. It need not be a configured one: only its database is asked.
#pragma once

#include "messages/m-db/requests.h"

namespace utility {

// Answered once, from the thread "infotask": with the columns that a structure could have, each with its kind; with "BAD_TABLE"
// when the database names none at all; or as independent_test.h says.
void Handle_Table_Def_Request(const m::db::CDB_GETTABLEDEFMSG& request);

} // namespace utility
