// Procedures and compound statements of MariaDB and MySQL, and what neither the driver nor an error tells of them. They alone
// can end the client's transaction and go on, and have several results.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/odbc2_calls.h"

namespace nrstruct_sql {

struct TDBCONNECTION;

// Whether the text is a call or a compound statement.
bool runs_procedure(std::string_view sql);

// How the session has ended its transactions so far.
struct TransactionEnds {
    std::int64_t rollbacks = 0;
    std::int64_t commits = 0;
    std::int64_t beginnings = 0; // of transactions and definitions, which commit what was there before
};

// Before a procedure runs in a transaction that has work: marks the transaction.
TransactionEnds mark_transaction(TDBCONNECTION& connection);

// After the procedure has failed with the thread's last SQL error: whether the work that was there at the mark is gone, and not
// committed. Without an answer nobody can vouch for it.
bool has_lost_marked_work(TDBCONNECTION& connection, const TransactionEnds& before);

// The error with which the last statement has ended. A session that does not know it any more is out of step, and unusable.
sql_3x::utils::Diagnostics error_of_session(TDBCONNECTION& connection);

} // namespace nrstruct_sql
