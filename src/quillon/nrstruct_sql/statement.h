// Statements, and the one step function that carries nearly every ODBC call.
//
//     const Operation operation{connection, caller};
//     const Outcome outcome = repeat_after_repair([&] {
//         Outcome step = operation.allocate(statement, "Example", D_EXECDIRECT(0));
//         if (step == Outcome::done) {
//             step = operation.step({.position = D_EXECDIRECT(6), .repair = true}, statement,
//                                   [&] { return statement.prepare(sql); },
//                                   [&] { return "[Example] SQLPrepare: " + sql.text(); });
//         }
//         return step;
//     });
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "quillon/nrstruct_sql/connection.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "values/global/value.h"

namespace nrstruct_sql {

// An SQL text that reaches every driver as it is. One that is no UTF-8 is an INVALID_UTFENCODING; one with U+0000, where
// drivers would end it, a range error.
class SqlText {
public:
    explicit SqlText(std::string_view text);
    const std::string& text() const { return text_; }

private:
    friend class Statement;
    std::string text_;
    WideText wide_;
};

// How often a prepared text will be executed.
enum class Executions : bool { any, one };

// The owner of a statement handle. It is empty until `MyAllocStmt` has given it one, and again once its connection is closed,
// whoever closes it: drivers give the address of a freed handle to the next statement, so only the owner may use or free it.
// An empty one is refused like one that was never executed; nobody passes it to ODBC.
class Statement {
public:
    Statement() = default;
    Statement(Statement&& other) noexcept { *this = std::move(other); }
    Statement& operator=(Statement&& other) noexcept;
    ~Statement() { free(); }

    SQLHSTMT handle() const { return handle_; }
    explicit operator bool() const { return handle_ != nullptr; }

    // The opening of the connection under which it got its last handle, 0 for none: tells a statement whose connection broke
    // from one that was never made.
    std::uint64_t opening() const { return opening_; }

    // Gives it a new handle, without the connection's time-out.
    SQLRETURN allocate(TDBCONNECTION& connection);
    void free(); // nothing for an empty one; its cursor goes with it

    // Why its last text has failed, where the driver does not know it.
    const std::optional<sql_3x::utils::Diagnostics>& hidden_error() const { return hidden_error_; }
    void set_hidden_error(sql_3x::utils::Diagnostics error) const { hidden_error_ = std::move(error); }

    // The only ways by which an SQL text gets to a driver.
    SQLRETURN prepare(const SqlText& sql) const { return send(sql, SQLPrepare, SQLPrepareW); }
    // The same. But a text for one execution may be only kept, where that saves round trips: nobody may ask the driver about
    // it before the execution, which must be that of `execute()`.
    SQLRETURN prepare(const SqlText& sql, Executions executions);
    SQLRETURN execute() const; // what is prepared
    SQLRETURN execute(const SqlText& sql) const;
    // Asks the catalogue for the columns of a table. An empty catalogue or schema is none.
    SQLRETURN list_columns(const SqlText& catalogue, const SqlText& schema, const SqlText& table) const;

    // Whether its last text is a call or a compound statement, where the driver hides something of those.
    bool runs_procedure() const { return runs_procedure_; }

    // Of the current result; 0 when it has none. The server is not asked.
    std::size_t columns() const;

    // After a failure: whether it came from outside, as a time-out does, so that a second try would not show it again.
    bool was_interrupted() const;

private:
    SQLRETURN send(const SqlText& sql, decltype(&SQLPrepare) narrow, decltype(&SQLPrepareW) wide) const;
    SQLRETURN note_work(SQLRETURN executed) const;
    bool has_failed_unprepared() const;

    TDBCONNECTION* connection_ = nullptr; // set while there is a handle
    SQLHSTMT handle_ = nullptr;
    std::uint64_t opening_ = 0;
    std::optional<SqlText> kept_; // in place of a preparation
    mutable bool runs_procedure_ = false;
    mutable std::optional<sql_3x::utils::Diagnostics> hidden_error_;
    mutable bool ends_transaction_ = false; // its last text may do that
};

// Gives the statement a new handle with the connection's time-out; the old one is freed. On any result but SQL_SUCCESS it is
// empty, and the connection is marked broken.
SQLRETURN MyAllocStmt(TDBCONNECTION& connection, Statement& statement);

// The results that a step accepts, each with those before it.
enum class Accept : std::uint8_t { success, with_info, no_data };

enum class Outcome : std::uint8_t {
    done,
    no_data, // an accepted SQL_NO_DATA
    failed,
    repaired, // the connection has been reopened, and the operation starts again at its allocation
};

struct Step {
    Position position = Position::D_NONE; // set before the call, and the next one after it; D_NONE: none
    Accept accept = Accept::success;
    // After a failure, once the connection's last error text is set:
    bool repair = false; // asks the worker context to repair the connection
    bool report = false; // reports the diagnostics, unless the connection was repaired
};

// An execution that leaves no result behind.
struct WholeExecution {
    Position position;             // before it; the next one after it
    const SqlText* text = nullptr; // null: the statement is prepared
    // Makes the last error text; the remark is empty, or " (SQLMoreResults)" for a failure behind the first result.
    std::function<std::string(const char* remark)> error_text;
    // Sees each result, from number 1 on, and what the call that has brought it returned. False fails the execution; it has set
    // the last error text then.
    std::function<bool(std::int32_t number, SQLRETURN returned)> look = {};
    // For a statement that asks for data at execution: sends them, and gives what the execution then returns.
    std::function<SQLRETURN()> put_data = {};
    // The text is executed for one row after the other. `before_call` stays, and the caller takes it away.
    bool is_one_of_many = false;
};

// What the steps of one operation have in common.
struct Operation {
    TDBCONNECTION& connection;
    const Caller& caller;

    // Makes one ODBC call. `statement` is the one whose diagnostics tell why it failed, an empty one stands for the
    // connection's. `error_text` makes the last error text; it is asked only after a failure.
    template <class Call, class ErrorText>
    Outcome step(const Step& rules, const Statement& statement, Call&& call, ErrorText&& error_text) const {
        if (rules.position != Position::D_NONE) connection.position = rules.position;
        const SQLRETURN result = call();
        if (rules.position != Position::D_NONE) connection.position = rules.position + 1;
        if (result == SQL_SUCCESS) return Outcome::done;
        if (result == SQL_SUCCESS_WITH_INFO && rules.accept >= Accept::with_info && !is_remark_an_error(statement))
            return Outcome::done;
        if (result == SQL_NO_DATA && rules.accept == Accept::no_data) return Outcome::no_data;
        connection.last_error = error_text();
        return after_failure(rules, statement);
    }

    // The step that begins most operations: allocates, and asks for a repair. The error text is "[NAME] SqlAllocStmt".
    Outcome allocate(Statement& statement, std::string_view name, Position position) const;

    // Executes, takes all results and closes the statement: the failure of a procedure or a trigger may stand behind the first
    // result, outputs come behind the last one, and one that is left would stop the connection. A failure is not reported.
    bool execute_whole(const Statement& statement, const WholeExecution& execution) const;

    // The end of an operation that has succeeded so far: frees the statement, and commits as `auto_commit` says. The codes are
    // the first of two each.
    bool free_and_commit(Statement& statement, Position freeing, Position committing) const;

    // Whether the client's words may become a part of a statement. With `only_reads`, those with a second statement are refused
    // and reported. The text around them does not belong here: behind the quotes that some databases have for names, every ";"
    // counts.
    bool admits(std::string_view words) const;

    // The end of an operation that has failed: reports, frees the statement, closes the connection without a commit when it
    // proves broken, and otherwise takes back what the operation has changed. `first` is the first of four codes: before and
    // after freeing, before and after closing. `undoing` is the first of two around taking back; D_NONE: it has none.
    void give_up(Statement& statement, Position first, Position undoing = Position::D_NONE) const;

private:
    bool is_remark_an_error(const Statement& statement) const;
    Outcome after_failure(const Step& rules, const Statement& statement) const;
};

// Runs an operation from its allocation on, again after every repair. Only the repair itself says when to give up.
template <class Attempt>
Outcome repeat_after_repair(Attempt&& attempt) {
    Outcome outcome = attempt();
    while (outcome == Outcome::repaired) outcome = attempt();
    return outcome;
}

// Binds the first result column as an integer and fetches one row. A NULL leaves the value as it was. After any result but
// SQL_SUCCESS only the statement's diagnostics are of use: free it before anything else is fetched with it.
SQLRETURN Fetch_Integer(const TDBCONNECTION& connection, const Statement& statement, std::int64_t& value);

// --- statements of the table operations

// What the statement of a table operation is made from.
struct Preparation {
    std::string_view operation; // its name, for error texts
    std::string_view text;
    bool key_mode = false;         // the conditions come from key values, not from a text with markers
    std::int32_t rowset_size = 1;  // above 1: a forward-only, read-only cursor that fetches as many rows at once
    const global::TUNIVAL& values; // a record here, without the key mode, says that the text has "#PAR#" markers
    Position position;             // the first of four codes
    std::int32_t max_rows = 0;     // above 0: the driver is asked to get no more from the database
    Executions executions = Executions::any;
};

// Allocates and prepares the statement, with repair. A failure is reported; the statement is the caller's in any case.
bool Alloc_And_Prepare(TDBCONNECTION& connection, Statement& statement, const Preparation& preparation, const Caller& caller);

} // namespace nrstruct_sql
