#include "quillon/nrstruct_sql/procedures.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include "foundation/text/letters/code_pages.h"
#include "foundation/text/numbers/image.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

constexpr const char* savepoint = "quillon_before_call";

bool belongs_to_word(char each) {
    return each == '_' || (each >= '0' && each <= '9') || ((each | 0x20) >= 'a' && (each | 0x20) <= 'z');
}

// Removes what can come before the first word: white space, comments, and the beginning of an ODBC escape.
std::string_view from_first_word(std::string_view sql) {
    for (;;) {
        sql.remove_prefix(std::min(sql.find_first_not_of(" \t\n\v\f\r{?="), sql.size()));
        const bool is_line = sql.starts_with("--") || sql.starts_with("#");
        if (!is_line && !sql.starts_with("/*")) return sql;
        const std::string_view end = is_line ? "\n" : "*/";
        const std::size_t at = sql.find(end);
        sql.remove_prefix(at == std::string_view::npos ? sql.size() : at + end.size());
    }
}

// Returns the first word in capitals.
std::string first_word(std::string_view sql) {
    std::string word(sql.begin(), std::ranges::find_if_not(sql, belongs_to_word));
    for (char& letter : word) letter = static_cast<char>(letter & ~0x20);
    return word;
}

// --- questions with a small answer

using Row = std::array<std::string, 3>; // no answer here has more columns

// Returns no value if there is no answer.
std::optional<std::vector<Row>> ask(TDBCONNECTION& connection, const std::string& question, std::size_t columns) {
    Statement statement;
    if (MyAllocStmt(connection, statement) != SQL_SUCCESS || !SQL_SUCCEEDED(statement.execute(SqlText(question))))
        return std::nullopt;
    std::vector<Row> rows;
    SQLRETURN result;
    while (SQL_SUCCEEDED(result = SQLFetch(statement.handle()))) {
        Row& row = rows.emplace_back();
        for (std::size_t column = 0; column < columns; ++column) {
            char text[1024] = {}; // twice the longest message of the server
            SQLLEN length = 0;
            if (!SQL_SUCCEEDED(SQLGetData(statement.handle(), static_cast<SQLUSMALLINT>(column + 1), SQL_C_CHAR, text,
                                          sizeof text, &length)))
                return std::nullopt;
            row[column] = krvu::sfutf8::From_UTF8_Or_Default(text);
        }
    }
    if (result != SQL_NO_DATA) return std::nullopt;
    return rows;
}

std::optional<TransactionEnds> count_ends(TDBCONNECTION& connection) {
    const auto rows = ask(connection,
                          "SHOW SESSION STATUS WHERE Variable_name RLIKE "
                          "'^Com_(rollback|commit|begin|truncate|analyze|check|optimize|repair|flush|(grant|revoke|rename).*|"
                          "(create|alter|drop)_(?!temporary).*)$'",
                          2);
    if (!rows || rows->empty()) return std::nullopt;
    TransactionEnds ends;
    for (const Row& row : *rows) {
        std::int64_t& count = row[0] == "Com_rollback" ? ends.rollbacks
                              : row[0] == "Com_commit" ? ends.commits
                                                       : ends.beginnings;
        count += std::atoll(row[1].c_str());
    }
    return ends;
}

} // namespace

bool runs_procedure(std::string_view sql) {
    sql = from_first_word(sql);
    const std::string word = first_word(sql);
    const std::size_t length = word.size();
    if (word == "SET") return first_word(from_first_word(sql.substr(length))) == "STATEMENT"; // it may contain a call
    constexpr std::string_view words[] = {"CALL", "BEGIN", "DECLARE", "IF", "CASE", "LOOP", "REPEAT", "WHILE", "FOR"};
    return std::ranges::find(words, word) != std::end(words) ||
           (length > 0 && from_first_word(sql.substr(length)).starts_with(':'));
}

TransactionEnds mark_transaction(TDBCONNECTION& connection) {
    Exec_Direct_Once(connection, "SAVEPOINT " + std::string(savepoint));
    return count_ends(connection).value_or(TransactionEnds{.rollbacks = -1});
}

// The savepoint disappears when its transaction ends, whether by a commit or by a rollback. If several transactions have ended,
// their order is unknown. Usually, a procedure begins each transaction that it commits. If it has begun more than it has
// committed, it has failed in a transaction of its own, so the earlier work was not lost.
bool has_lost_marked_work(TDBCONNECTION& connection, const TransactionEnds& before) {
    const bool is_deadlock = threadvalue_errormsg::SQLERROR_ATTRIBUTE.starts_with("(40001)");
    const bool has_switched = is_in_autocommit(connection); // this commits without being counted
    if (Exec_Direct_Once(connection, "RELEASE SAVEPOINT " + std::string(savepoint))) return false;
    const std::optional<TransactionEnds> now = count_ends(connection);
    if (!now) return true;
    const std::int64_t commits = now->commits - before.commits, beginnings = now->beginnings - before.beginnings;
    const bool is_rolled_back =
        now->rollbacks > before.rollbacks || is_deadlock || (commits + beginnings == 0 && !has_switched);
    return is_rolled_back && beginnings <= commits;
}

sql_3x::utils::Diagnostics error_of_session(TDBCONNECTION& connection) {
    const auto errors = ask(connection, "SHOW ERRORS", 3);
    if (!errors || errors->empty() || errors->back()[0] != "Error") {
        connection.is_unusable = true;
        return {.code = 0, .text = "(HY000)a procedure has failed, and the session does not tell why ErrorCode= 0"};
    }
    constexpr std::int32_t deadlock = 1213;
    const std::int32_t number = std::atoi(errors->back()[1].c_str());
    return {.code = number,
            .text = (number == deadlock ? "(40001)" : "(HY000)") + errors->back()[2] + " ErrorCode=" + number::image(number)};
}

} // namespace nrstruct_sql
