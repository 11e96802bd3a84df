// Keeps the character set in which a session exchanges texts. The driver does not notice when a script chooses another one.
#pragma once

namespace nrstruct_sql {

struct TDBCONNECTION;

// Call this after a statement that may have chosen another character set. Restores the one of the session. Returns false if the
// statement has chosen another one than UTF-8. UTF-8 is allowed for dumps, which begin with it.
bool restore_character_set(TDBCONNECTION& connection);

} // namespace nrstruct_sql
