// Finds out how a procedure or compound statement of MariaDB or MySQL has ended, because the driver does not report all of it.
// Only such statements can end the client's transaction and continue, and can have several results.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/odbc2_calls.h"

namespace nrstruct_sql {

struct TDBCONNECTION;

// How many transactions the session has ended and begun so far.
struct TransactionEnds {
    std::int64_t rollbacks = 0;
    std::int64_t commits = 0;
    std::int64_t beginnings = 0; // of transactions and definitions, which commit what was there before
    // How often the storage engines have rolled something back, for whatever reason. Savepoints are counted, too: there is at
    // least the mark, so the number changes when a procedure resets the counters.
    std::int64_t undone = 0;
    bool has_switched = false; // to the autocommit mode, since the mark: this has committed without being counted
};

// Marks the transaction. Call this before a procedure runs in a transaction in which something has been executed.
TransactionEnds mark_transaction(TDBCONNECTION& connection);

// Whether the work that the transaction contained at the mark has been rolled back. Call this after every procedure, also after
// one that has succeeded: it may have caught the error that has ended the transaction. After a failure, its diagnostics must be
// the thread's last SQL error. If the server does not answer, the work counts as lost.
bool has_lost_marked_work(TDBCONNECTION& connection, const TransactionEnds& before);

// Asks the server for the error with which the last statement has ended. If the server does not know it any more, the session
// is out of step and is marked as unusable.
sql_3x::utils::Diagnostics error_of_session(TDBCONNECTION& connection);

} // namespace nrstruct_sql
