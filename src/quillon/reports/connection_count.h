// The number of a database's connections, as the kernel shows it to operators.
#pragma once

#include "quillon/state/databases.h"

namespace utility {

// Sends it as the value of the database's object. Whichever threads do so at once, the last message is right. The independent
// connections have no object. After every change of the number, with no lock held.
void Send_Connection_Count(TDBDETAIL& database);

} // namespace utility
