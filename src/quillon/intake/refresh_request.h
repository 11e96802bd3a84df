// Another process has changed the rows of a table.
#pragma once

#include "messages/m-db/requests.h"

namespace utility {

// Refreshes the browsers that show the table. The sender is answered when the last of them is done.
void Handle_Refresh_Tab(const m::db::CREFRESHTAB& message);

} // namespace utility
