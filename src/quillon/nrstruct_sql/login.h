// Opens connections, and finds out what their driver and database can do.
#pragma once

#include <string_view>

#include "quillon/nrstruct_sql/connection.h"

namespace nrstruct_sql {

// Starts the unit, before there are other threads. Sets the character encoding of the process to UTF-8, because the driver
// manager and the drivers convert texts by it. This is also set in the environment, from where a driver may read it again.
// PostgreSQL's driver gets the encoding by a variable of its own: without it, the driver would change the process's locale at
// each login, and use memory that the login of another thread has freed.
void Initialize();

// Opens the connection. After a failure it is closed, and the result is false. A connection that is open is closed first,
// without a commit. A failed login is reported with the text `operation`, unless `no_report` is set. Callers set it when they
// will try again.
bool OpenDatabase(std::string_view data_source, TDBCONNECTION& connection, std::string_view user, std::string_view password,
                  std::string_view operation, bool no_report);

} // namespace nrstruct_sql
