// Sends the number of a database's connections to the kernel, which shows it to operators.
#pragma once

#include "quillon/state/databases.h"

namespace utility {

// Sends the number as the value of the database's object. Call this after every change of the number, while no lock is held. If
// several threads do so at the same time, the last message has the right number. For the independent connections nothing is
// sent, because they have no object.
void Send_Connection_Count(TDBDETAIL& database);

} // namespace utility
