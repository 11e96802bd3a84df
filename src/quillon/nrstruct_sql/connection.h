// The connection record: one ODBC connection to a database, with its settings, and the operations that open, probe, commit,
// roll back and close it.
//
// A record belongs to one thread at a time, and nothing here takes a lock. No operation raises when ODBC fails: each stores the
// text of the failed step in the record, reports through diagnostics.h and says with its result what became of it.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "console/monitors/text_log.h"
#include "foundation/text/bounded_text.h"
#include "quillon/nrstruct_sql/driver_facts.h"
#include "quillon/nrstruct_sql/odbc.h"
#include "quillon/nrstruct_sql/positions.h"
#include "quillon/nrstruct_sql/procedures.h"
#include "quillon/nrstruct_sql/worker_context.h"

namespace nrstruct_sql {

// A worker's own record derives from it. Its statements know it by its address, so it neither copies nor moves; they may
// outlive it, and are empty then.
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

    // What the driver said; kept after closing.
    TDATABASEKIND kind = TDATABASEKIND::UNKNOWN;
    DriverFacts driver;
    SQLUINTEGER dynamic_cursor_attributes_1 = 0;
    SQLUINTEGER dynamic_cursor_attributes_2 = 0;
    SQLUINTEGER fetch_directions = 0;
    SQLUSMALLINT cursor_commit_behavior = SQL_CB_PRESERVE; // what a commit does to open cursors
    char32_t quote_character = 0;                          // around identifiers; 0 or a blank: none

    // --- the owner's settings
    // True: every operation that changes data commits at its own end, and rolls back when it fails. The worker turns it off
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
    // Set by every failure that may mean a lost connection. The worker looks at it after each request, and clears it.
    bool broken = false;
    bool reopened = false;         // set by the worker's repair, cleared by the worker after the request
    bool commit_pending = false;   // a change waits for its commit, which would have closed an open cursor
    bool rollback_pending = false; // the transaction holds nothing but what `only_reads` has executed, and is never committed
    bool has_work = false;         // something has been executed in the current transaction
    // A script's own statement may have ended the transaction, or gone back in it. The worker clears it.
    bool has_own_end = false;
    std::optional<TransactionEnds> before_call; // while a procedure runs in a transaction that had work
    // The database has rolled back a part of the client's transaction, so it cannot be committed.
    bool is_transaction_void = false;
    // A rollback has failed, the driver calls it dead, or nobody knows what the session sends next: broken until it is closed,
    // and asked nothing more.
    bool is_unusable = false;
    std::string last_error; // the text of the last failed step; only another failed step replaces it

    // Where the current operation stands, and where its worker does: the watchdogs read both while it runs.
    std::atomic<Position> position = Position::D_NONE;
    std::atomic<std::uint8_t> utility_position = 0;
};

// Start of the unit, before other threads run. Sets the process's character encoding, by which the driver manager and the
// drivers convert texts, to UTF-8: also in the environment, from where a driver may set it anew. Names it
// to PostgreSQL's driver, which would else set the locale at each login, and read what another thread's login has freed.
void Initialize();

// Opens the connection; false leaves it closed. One that is open is closed first, without a commit. A failed connect is
// reported with `operation` as its operation line, unless `no_report`, which callers set when they try again.
bool OpenDatabase(std::string_view data_source, TDBCONNECTION& connection, std::string_view user, std::string_view password,
                  std::string_view operation, bool no_report);

// Commits, unless `no_commit`; rolls back what is not committed; frees the statements that are left, whose holders find them
// empty; disconnects. With `no_commit`, as for a broken connection, no failure is reported.
void CloseDatabase(TDBCONNECTION& connection, bool no_commit, const Caller& caller = {});

inline bool Is_Not_Open(const TDBCONNECTION& connection) { return !connection.environment || !connection.handle; }

// Whether the driver knows that the session has ended; the server is not asked.
bool is_dead(const TDBCONNECTION& connection);

// Whether the connection cannot run a statement. Reports nothing, and may leave the transaction open that its trial has begun.
bool IsConnectionBroken(TDBCONNECTION& connection);

// Runs a statement that keeps an idle connection alive, if its kind of database needs one.
void Probe_Connection(TDBCONNECTION& connection, const Caller& caller);

// True only when the database did it without a remark. A failure marks the connection broken, and is one line in its log. A
// commit also fails, and nothing is committed, on a connection that has died unnoticed and for a void transaction.
bool Commit(TDBCONNECTION& connection);
bool Try_Rollback(TDBCONNECTION& connection);
void Rollback(TDBCONNECTION& connection);

// After a statement has failed and its diagnostics are the thread's last SQL error: whether the database has taken back the
// whole transaction with it. A client's transaction is void from then on. The database may be asked, so nothing else must have
// been executed since the failure.
bool has_lost_transaction(TDBCONNECTION& connection);

// After a script's own COMMIT or ROLLBACK. What follows is in a transaction again.
void note_own_end(TDBCONNECTION& connection);

// Whether the end of the current transaction would close the open cursors.
bool ending_closes_cursors(const TDBCONNECTION& connection);

// --- how operations keep to `auto_commit`; without it, the first is true and all do nothing

// After success: commits, and rolls back when that fails, which fails the operation.
bool commit_changes(TDBCONNECTION& connection);
// After a failure. The position is the first of two codes, around the rollback; D_NONE: it has none.
void undo_changes(TDBCONNECTION& connection, Position position = Position::D_NONE);
// Before the operation begins, so that its failure takes back nothing that an earlier one has done.
void commit_pending_changes(TDBCONNECTION& connection);
// Before a text with words of the client is executed for its rows. With `only_reads`, whatever it changes is rolled back.
void begin_reading(TDBCONNECTION& connection);
// After an operation that only reads: ends the transaction that it has begun. Where that would close open cursors, it does so
// only for changes that wait for their commit.
void end_reading(TDBCONNECTION& connection);

// The name as it stands in an SQL text: between quote characters where the database has them. A name whose parts are all quoted
// already stays as it is. Every name of a table, schema or column goes through here.
std::string QuoteIdentifier(const TDBCONNECTION& connection, std::string_view name);

// The database interface, as the start-up banner names it.
constexpr std::string_view Driver_Kind_Text() { return "ODBC"; }

} // namespace nrstruct_sql
