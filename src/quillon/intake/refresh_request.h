// Handles the message by which another process says that it has changed the rows of a table.
#pragma once

#include "messages/m-db/requests.h"

namespace utility {

// Refreshes the browsers that show the table. The sender gets its answer when the last browser is refreshed.
void Handle_Refresh_Tab(const m::db::CREFRESHTAB& message);

} // namespace utility
