// Answers the question which columns a table has in its database. The table need not be configured: only the database is asked.
#pragma once

#include "messages/m-db/requests.h"

namespace utility {

// Sends one answer, from the thread "infotask". It lists the columns that a structure could have, each with its kind. It is
// "BAD_TABLE" if the database names no column at all. For other failures see independent_test.h.
void Handle_Table_Def_Request(const m::db::CDB_GETTABLEDEFMSG& request);

} // namespace utility
