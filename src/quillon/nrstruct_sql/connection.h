// The connection record: one ODBC connection to a database, with its settings, and the operations that probe and close it. See
// login.h for its opening, and transactions.h for commits and rollbacks.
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
#include "quillon/nrstruct_sql/transactions.h"
#include "quillon/nrstruct_sql/worker_context.h"

namespace nrstruct_sql {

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
    // A COMMIT or ROLLBACK in the text has ended the transaction, or has gone back to a savepoint, or the text has removed
    // tables of the session. The worker clears this.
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

// Commits (unless `no_commit` is set) and disconnects. What is not committed is rolled back. The owners of the remaining
// statements find them empty then. With `no_commit`, nothing is asked of the server, and no failure is reported.
void CloseDatabase(TDBCONNECTION& connection, bool no_commit, const Caller& caller = {});

// Disconnects without a commit and without a word, if the connection is open, and frees its handles.
void disconnect_silently(TDBCONNECTION& connection);

inline bool Is_Not_Open(const TDBCONNECTION& connection) { return !connection.environment || !connection.handle; }

// Returns an attribute that is a number, or `otherwise` if the driver does not tell it.
SQLULEN number_of(const TDBCONNECTION& connection, SQLINTEGER attribute, SQLULEN otherwise);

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

// Returns the name as an SQL text contains it: between quote characters, if the database has them. A name whose parts are all
// quoted already stays as it is. Every name of a table, schema or column must go through this function.
std::string QuoteIdentifier(const TDBCONNECTION& connection, std::string_view name);

// The database interface, as the start-up banner names it.
constexpr std::string_view Driver_Kind_Text() { return "ODBC"; }

} // namespace nrstruct_sql
