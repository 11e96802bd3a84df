// Tests whether the configuration fits the databases: whether a database can be opened, whether it has a table, whether the
// table's columns fit its structure, and whether a row can be read.
#pragma once

#include "messages/m-db/requests.h"

namespace utility {

// Sends one answer, from the thread "testtask".
//
// A table passes when it can be read, also when it is empty; the columns that do not fit are in the report. A database passes
// when it opens. On request all its tables are tested, each on a new connection, and those with an error or with anything in
// their reports are listed. independent_test.h has the results for a database that cannot be reached.
void Handle_Test_Request(const m::db::CDB_TESTMSG& request);

} // namespace utility
