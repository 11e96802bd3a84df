// Executes statements. `Statement` owns an ODBC statement handle. `Operation::step` makes nearly every ODBC call, and handles
// its failure.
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
#include "quillon/nrstruct_sql/special_statements.h"
#include "values/global/value.h"

namespace nrstruct_sql {

// An SQL text in the forms that the drivers need. Throws an INVALID_UTFENCODING for a text that is no valid UTF-8, and a range
// error for a text with U+0000, at which drivers would cut it.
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

// The owner of a statement handle. It is empty until `MyAllocStmt` has given it a handle, and again after its connection is
// closed. Drivers give the address of a freed handle to the next statement, so only the owner may use or free it. An empty
// statement is refused like one that was never executed, and is never passed to ODBC.
class Statement {
public:
    Statement() = default;
    Statement(Statement&& other) noexcept { *this = std::move(other); }
    Statement& operator=(Statement&& other) noexcept;
    ~Statement() { free(); }

    SQLHSTMT handle() const { return handle_; }
    explicit operator bool() const { return handle_ != nullptr; }

    // The number of the connection's opening under which the statement got its last handle; 0 if it never had one. This
    // distinguishes a statement whose connection broke from one that was never allocated.
    std::uint64_t opening() const { return opening_; }

    // Allocates a new handle, without the connection's timeout.
    SQLRETURN allocate(TDBCONNECTION& connection);
    void free();   // nothing for an empty one; its cursor goes with it
    void forget(); // makes it empty after its connection was closed, which has freed the handle

    // What is known about the last text.
    struct Text {
        std::optional<SqlText> kept = {}; // in place of a preparation
        Effects effects = {};
        bool is_hidden = false; // it was sent in another form, because the driver would have misread it
        std::optional<sql_3x::utils::Diagnostics> hidden_error = {}; // which the driver does not report
    };
    const Text& text() const { return text_; }

    // An SQL text is passed to a driver only by the following functions.
    SQLRETURN prepare(const SqlText& sql) const;
    // Does the same. But the text is only stored here if it will be executed only once and this saves round trips, or if the
    // driver would misunderstand it when it is prepared. So nobody may ask the driver about the statement before `execute()`
    // has been called.
    SQLRETURN prepare(const SqlText& sql, Executions executions);
    SQLRETURN execute() const; // what is prepared
    SQLRETURN execute(const SqlText& sql) const;
    // Asks the server about the present transaction. Unlike an execution, this neither counts as work in it, nor finds out
    // after a failure whether the transaction is lost.
    SQLRETURN ask(const SqlText& question) const;
    // Asks the catalogue for the columns of a table. An empty catalogue or schema means that there is none.
    SQLRETURN list_columns(const SqlText& catalogue, const SqlText& schema, const SqlText& table) const;

    // Call this after the last result of an execution. Restores the settings of the session. Returns SQL_ERROR if the text has
    // chosen another character set.
    SQLRETURN finish() const;

    // Asks the server for the error of the last text, which the driver does not report.
    void find_hidden_error() const;

    // Call this after a failed execution. The database may have kept what the statement had changed before its error, for
    // example in a procedure. Only the client may decide about these changes.
    void note_parts() const;

    // The number of columns of the current result; 0 when there is no result. This sends nothing to the server.
    std::size_t columns() const;

    // After a failure: whether the reason came from outside, such as a timeout, so that a second attempt might not fail in the
    // same way.
    bool was_interrupted() const;

private:
    SQLRETURN send(const SqlText& sql, decltype(&SQLPrepare) narrow, decltype(&SQLPrepareW) wide) const;
    std::optional<std::string> other_form(const std::string& text) const;
    SQLRETURN pass(const SqlText& sql, decltype(&SQLPrepare) narrow, decltype(&SQLPrepareW) wide) const;
    SQLRETURN prepare_and_execute(const SqlText& sql) const;
    void note_effects() const;
    SQLRETURN note_result(SQLRETURN executed) const;
    bool has_failed_unprepared() const;

    TDBCONNECTION* connection_ = nullptr; // set while there is a handle
    SQLHSTMT handle_ = nullptr;
    std::uint64_t opening_ = 0;
    mutable bool may_be_on_server_ = false; // as a prepared statement, which the driver then removes
    mutable Text text_;
};

// Gives a new handle the connection's timeout.
void set_time_out(const TDBCONNECTION& connection, SQLHSTMT statement);

// Allocates a new handle with the connection's timeout, and frees the old one. On any result except SQL_SUCCESS the statement
// is empty, and the connection is marked as broken.
SQLRETURN MyAllocStmt(TDBCONNECTION& connection, Statement& statement);

// The results that a step accepts as a success. Each value includes those before it.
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

// An execution whose results are all read, so that none is left.
struct WholeExecution {
    Position position;             // before it; the next one after it
    const SqlText* text = nullptr; // null: the statement is prepared
    // Makes the last error text. The remark is empty, or " (SQLMoreResults)" for a failure after the first result.
    std::function<std::string(const char* remark)> error_text;
    // Called for each result, with its number from 1 on and the return value of the ODBC call that has produced it. If it
    // returns false, the execution fails; it must have set the last error text then.
    std::function<bool(std::int32_t number, SQLRETURN returned)> look = {};
    // For a statement with data at execution: sends the data, and returns the final result of the execution.
    std::function<SQLRETURN()> put_data = {};
    // The text is executed several times, for one row after the other. The caller clears the connection's `before_call` after
    // the last one.
    bool is_one_of_many = false;
};

// The data that all steps of one operation use.
struct Operation {
    TDBCONNECTION& connection;
    const Caller& caller;
    mutable bool is_reported = false; // the failure of the last step

    // Makes one ODBC call. After a failure, the diagnostics are read from `statement` or, if it is empty, from the connection.
    // `error_text` makes the last error text, and is called only after a failure.
    template <class Call, class ErrorText>
    Outcome step(const Step& rules, const Statement& statement, Call&& call, ErrorText&& error_text) const {
        is_reported = false;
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

    // The first step of most operations: allocates the statement, and has the connection repaired if that fails. The error text
    // is "[NAME] SqlAllocStmt".
    Outcome allocate(Statement& statement, std::string_view name, Position position) const;

    // Executes the statement, reads all its results, and closes it. All results must be read for three reasons: the error of a
    // procedure or trigger may come after the first result, output parameters come after the last one, and a result that is
    // left would block the connection. A failure is not reported.
    bool execute_whole(const Statement& statement, const WholeExecution& execution) const;

    // Ends an operation that has succeeded so far: frees the statement, and commits as `auto_commit` says. Each position is the
    // first of two codes.
    bool free_and_commit(Statement& statement, Position freeing, Position committing) const;

    // Whether SQL text of the client may become a part of a statement. With `only_reads`, a text that contains a second
    // statement is refused and reported. Pass only the client's text, without the statement around it: some databases have
    // special quotes for names, and after such a quote every ";" counts as the end of a statement.
    bool admits(std::string_view words) const;

    // Reports the failure of the last step, or another one after it. Each failure is reported only once: a repair has already
    // done so.
    void report(const Statement& statement) const;

    // Ends an operation that has failed: reports the failure and frees the statement. If the connection proves broken, it is
    // closed without a commit; otherwise the changes of the operation are rolled back. `first` is the first of four codes:
    // before and after freeing, before and after closing. `undoing` is the first of two codes around the rollback; with D_NONE
    // there are none.
    void give_up(Statement& statement, Position first, Position undoing = Position::D_NONE) const;

private:
    bool is_remark_an_error(const Statement& statement) const;
    bool has_spoilt_session(const Statement& statement) const;
    Outcome after_failure(const Step& rules, const Statement& statement) const;
};

// Runs an operation, and runs it again from the beginning after every repair. Only the repair itself decides when to give up.
template <class Attempt>
Outcome repeat_after_repair(Attempt&& attempt) {
    Outcome outcome = attempt();
    while (outcome == Outcome::repaired) outcome = attempt();
    return outcome;
}

// Binds the first result column as an integer, and fetches one row. A NULL leaves `value` unchanged. After any result except
// SQL_SUCCESS, only the diagnostics of the statement can be used: free it before anything else is fetched with it.
SQLRETURN Fetch_Integer(const TDBCONNECTION& connection, const Statement& statement, std::int64_t& value);

// --- statements of the table operations

// How the statement of a table operation is prepared.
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

// Allocates and prepares the statement, and has the connection repaired if needed. A failure is reported. The statement belongs
// to the caller in any case.
bool Alloc_And_Prepare(TDBCONNECTION& connection, Statement& statement, const Preparation& preparation, const Caller& caller);

} // namespace nrstruct_sql
