// Keeps the settings on which a session's driver relies. The driver does not notice when a script changes them:
//
// - the character set in which the session exchanges texts. With another one, all later texts are damaged
// - PostgreSQL's format of times. From any other than ISO, the driver makes the present date
// - MariaDB's autocommit mode. When it is on, a rollback undoes nothing
#pragma once

namespace nrstruct_sql {

struct TDBCONNECTION;

// Restores the settings if they may have been changed since the last call; otherwise, nothing is sent. Returns false if the
// character set was another one than UTF-8. UTF-8 is allowed for dumps, which begin with it. If the server does not answer, the
// session is marked as unusable.
bool restore_settings(TDBCONNECTION& connection);

} // namespace nrstruct_sql
