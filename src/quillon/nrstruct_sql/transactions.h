// The transactions of a connection: how they end, how operations follow the connection's `auto_commit`, and whether the
// database has ended one without being asked.
#pragma once

#include <optional>

#include "quillon/nrstruct_sql/positions.h"
#include "quillon/nrstruct_sql/procedures.h"

namespace nrstruct_sql {

struct TDBCONNECTION;

// What is known about the present transaction. When it ends, a new record replaces this one.
struct Transaction {
    bool has_work = false;         // something has been executed in it
    bool has_removals = false;     // the driver may have removed prepared statements from the server
    bool commit_pending = false;   // a change waits for its commit, which would have closed an open cursor
    bool rollback_pending = false; // it holds nothing but what `only_reads` has executed, and is never committed
    bool may_have_parts = false;   // of what a failed statement has changed before its error
    bool is_void = false;          // the database has rolled back a part of the client's transaction: it cannot be committed
    bool has_restored_settings = false;         // by `restore_settings`; a rollback takes this back, too
    std::optional<TransactionEnds> before_call; // while a procedure runs in a transaction that had work

    // Whether it contains nothing of the client's, so that it can be ended at any time. As long as it is open, everything that
    // follows has its time, and perhaps only sees what had been committed when it began.
    bool is_empty() const { return !has_work && !may_have_parts && !is_void; }
};

// These return true only if the database has done it without a warning. A failure marks the connection as broken, and writes
// one line to its log. A commit fails, and commits nothing, if the connection is dead or the transaction is void.
bool Commit(TDBCONNECTION& connection);
bool Try_Rollback(TDBCONNECTION& connection);
void Rollback(TDBCONNECTION& connection);

// Gives back the locks of a client's database transaction that has no work yet. This is a rollback: whatever a failed statement
// may have left, only the client commits.
void end_empty_transaction(TDBCONNECTION& connection);

// Rolls back what the driver takes for an open transaction, before the connection is closed. Nothing is reported.
void roll_back_silently(TDBCONNECTION& connection);

// Whether the database has rolled back the whole transaction when a statement failed, or in a procedure. A client's transaction
// is void from then on, and the answer stays true until it ends. Call this after the failure, when its diagnostics are the
// thread's last SQL error, and after each procedure. The function may send a question to the database, so no other statement
// may have been executed since then.
bool void_if_lost(TDBCONNECTION& connection);

// `Statement` calls this after each failed execution, whether the statement is the client's or Quillon's own, and whether or
// not somebody reports the failure. A driver that `rolls_back_unasked` may have rolled back the client's transaction. This must
// be found out now, because the next statement begins another one.
void note_failed_execution(TDBCONNECTION& connection);

// Call this after a COMMIT or ROLLBACK in the text of a script. The next statement works in a transaction again. If the server
// does not tell whether it is still the same one, the client's transaction is void.
void follow_own_end(TDBCONNECTION& connection);

// Whether the end of the current transaction would close the open cursors.
bool ending_closes_cursors(const TDBCONNECTION& connection);

// --- how operations follow `auto_commit`; when it is off, these functions do nothing, and the first one returns true

// Call this after success. It commits. If that fails, it rolls back, and the operation has failed.
bool commit_changes(TDBCONNECTION& connection);
// Call this after a failure. It rolls back. The position is the first of two codes, around the rollback; with D_NONE there are
// none.
void undo_changes(TDBCONNECTION& connection, Position position = Position::D_NONE);
// Call this before an operation begins, so that a failure does not roll back changes of an earlier operation.
void commit_pending_changes(TDBCONNECTION& connection);
// Call this before a statement is executed that contains SQL of the client and is executed to read rows. With `only_reads`, all
// changes that it makes are rolled back.
void begin_reading(TDBCONNECTION& connection);
// Call this after an operation that only reads. It ends the transaction that the operation has begun. If this would close open
// cursors, it does so only if changes wait for their commit.
void end_reading(TDBCONNECTION& connection);

} // namespace nrstruct_sql
