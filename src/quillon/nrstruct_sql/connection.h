// The connection record: one ODBC connection to a database, with its settings, and the operations that open, probe, commit,
// roll back and close it.
//
// Only one thread may use a record at a time, and nothing here takes a lock. No operation throws an exception when ODBC fails.
// Each stores the text of the failed step in the record, reports it through diagnostics.h, and returns whether it has
// succeeded.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "console/monitors/text_log.h"
#include "foundation/text/bounded_text.h"
#include "platform/files/file_system.h"
#include "quillon/nrstruct_sql/driver_facts.h"
#include "quillon/nrstruct_sql/odbc.h"
#include "quillon/nrstruct_sql/positions.h"
#include "quillon/nrstruct_sql/procedures.h"
#include "quillon/nrstruct_sql/worker_context.h"

namespace nrstruct_sql {

// What is known about the present transaction. When it ends, a new record replaces this one.
struct Transaction {
    bool has_work = false;         // something has been executed in it
    bool commit_pending = false;   // a change waits for its commit, which would have closed an open cursor
    bool rollback_pending = false; // it holds nothing but what `only_reads` has executed, and is never committed
    bool is_void = false;          // the database has rolled back a part of the client's transaction: it cannot be committed
    bool has_restored_settings = false;         // by `restore_settings`; a rollback takes this back, too
    std::optional<TransactionEnds> before_call; // while a procedure runs in a transaction that had work
};

// The record of a worker is derived from this one. Statements refer to the record by its address, so it can be neither copied
// nor moved. A statement that exists longer than the record is empty then.
struct TDBCONNECTION {
    TDBCONNECTION() = default;
    TDBCONNECTION(const TDBCONNECTION&) = delete;
    TDBCONNECTION& operator=(const TDBCONNECTION&) = delete;
    ~TDBCONNECTION(); // closes without a commit and without a word

    // --- set by opening and closing
    SQLHENV environment = nullptr;
    SQLHDBC handle = nullptr;
    std::uint64_t opening = 0;          // the number of the last opening, unique in the process
    std::vector<Statement*> statements; // those that have a handle; kept by `Statement`
    bool connected = false;
    krvu::sbutf8::BOUNDED_32 data_source; // of the last opening, cut on the right
    krvu::sbutf8::BOUNDED_32 user;        // the same

    // What the driver has reported about itself. This is kept after the connection is closed.
    TDATABASEKIND kind = TDATABASEKIND::UNKNOWN;
    DriverFacts driver{};
    SQLUINTEGER dynamic_cursor_attributes_1 = 0;
    SQLUINTEGER dynamic_cursor_attributes_2 = 0;
    SQLUINTEGER fetch_directions = 0;
    SQLUSMALLINT cursor_commit_behavior = SQL_CB_PRESERVE; // what a commit does to open cursors
    char32_t quote_character = 0;                          // around identifiers; 0 or a blank: none

    // The file of a database whose driver `keeps_replaced_file`, as it was at the login.
    std::string file_path;
    std::optional<platform::FileIdentity> file; // no value if there is none, as for ":memory:"

    // --- the owner's settings
    // True: every operation that changes data commits at its end, and rolls back when it fails. The worker sets this to false
    // while a client's database transaction is open. The driver's own autocommit mode is never used.
    bool auto_commit = true;
    // The request works through a handle that may only read; see `begin_reading`.
    bool only_reads = false;
    bool utc = false;                 // absolute times are stored as UTC shifted by the offset; else as local time
    std::int32_t utc_offset = 1;      // whole hours
    std::int32_t time_out = 0;        // seconds, for the login and for every query; 0: none
    krvu::sbutf8::BOUNDED_80 name;    // stands before every error line, and is Oracle's session identifier; may be empty
    krvu::sbutf8::BOUNDED_64 label;   // the owner's; nobody here reads it
    bool debug = false;               // SQL traces of this connection
    textlog::CTEXTLOG* log = nullptr; // where its traces and error lines go; null: the log of the process

    // --- what happened
    // Set by every failure that may mean a lost connection. The worker checks it after each request, and clears it.
    bool broken = false;
    bool reopened = false; // set by the worker's repair, cleared by the worker after the request
    Transaction transaction;
    // What a text may have done. This is noted before the text is executed, because a text that fails leaves things, too.
    bool settings_changed = false; // those of session_settings.h; `restore_settings` clears this
    // A COMMIT or ROLLBACK in the text has ended the transaction, or has gone back to a savepoint. The worker clears this.
    bool has_own_end = false;
    bool has_locked_tables = false; // in the present request; the worker clears this
    // The session cannot be used any more: a rollback has failed, the driver reports that the connection is dead, the session
    // is out of step, or its server has become a replica. The connection is broken until it is closed, and nothing more is sent
    // on it.
    bool is_unusable = false;
    std::string last_error; // the text of the last failed step; only another failed step replaces it

    // The positions of the current operation and of its worker. The watchdogs read both while the operation runs.
    std::atomic<Position> position = Position::D_NONE;
    std::atomic<std::uint8_t> utility_position = 0;
};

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

// Commits (unless `no_commit` is set) and disconnects. What is not committed is rolled back. The owners of the remaining
// statements find them empty then. With `no_commit`, nothing is asked of the server, and no failure is reported.
void CloseDatabase(TDBCONNECTION& connection, bool no_commit, const Caller& caller = {});

inline bool Is_Not_Open(const TDBCONNECTION& connection) { return !connection.environment || !connection.handle; }

// Whether the path of the database leads to another file now than at the login.
bool has_replaced_file(const TDBCONNECTION& connection);

// Whether the driver knows that the session has ended, or the file of the database was replaced. The server is not asked.
bool is_dead(const TDBCONNECTION& connection);

// Whether the session is lost: the server is asked something. Nothing is reported, and the test does not count as work, but it
// may leave a transaction open. If an error has aborted the transaction, the server refuses every statement until it ends. This
// is an answer, too, so the connection is not broken then.
bool IsConnectionBroken(TDBCONNECTION& connection);

// Executes a statement that keeps an idle connection open, if this kind of database needs one.
void Probe_Connection(TDBCONNECTION& connection, const Caller& caller);

// These return true only if the database has done it without a warning. A failure marks the connection as broken, and writes
// one line to its log. A commit fails, and commits nothing, if the connection is dead or the transaction is void.
bool Commit(TDBCONNECTION& connection);
bool Try_Rollback(TDBCONNECTION& connection);
void Rollback(TDBCONNECTION& connection);

// Whether the database has rolled back the whole transaction when a statement failed, or in a procedure. A client's transaction
// is void from then on. Call this after the failure, when its diagnostics are the thread's last SQL error, and after each
// procedure. The function may send a question to the database, so no other statement may have been executed since then.
bool void_if_lost(TDBCONNECTION& connection);

// Call this after a COMMIT or ROLLBACK in the text of a script. The next statement works in a transaction again.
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

// Returns the name as an SQL text contains it: between quote characters, if the database has them. A name whose parts are all
// quoted already stays as it is. Every name of a table, schema or column must go through this function.
std::string QuoteIdentifier(const TDBCONNECTION& connection, std::string_view name);

// The database interface, as the start-up banner names it.
constexpr std::string_view Driver_Kind_Text() { return "ODBC"; }

} // namespace nrstruct_sql
