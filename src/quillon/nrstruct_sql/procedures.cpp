#include "quillon/nrstruct_sql/procedures.h"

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
                          "'^Handler_(savepoint_)?rollback$|^Com_savepoint$|"
                          "^Com_(rollback|commit|begin|truncate|analyze|check|optimize|repair|flush|(grant|revoke|rename).*|"
                          "(create|alter|drop)_(?!temporary).*)$'",
                          2);
    if (!rows || rows->empty()) return std::nullopt;
    TransactionEnds ends;
    for (const Row& row : *rows) {
        std::int64_t& count = row[0].starts_with("Handler") || row[0] == "Com_savepoint" ? ends.undone
                              : row[0] == "Com_rollback"                                 ? ends.rollbacks
                              : row[0] == "Com_commit"                                   ? ends.commits
                                                                                         : ends.beginnings;
        count += std::atoll(row[1].c_str());
    }
    return ends;
}

} // namespace

TransactionEnds mark_transaction(TDBCONNECTION& connection) {
    Exec_Direct_Once(connection, "SAVEPOINT " + std::string(savepoint));
    return count_ends(connection).value_or(TransactionEnds{.rollbacks = -1, .undone = -1});
}

// The savepoint disappears when its transaction ends, whether by a commit or by a rollback. If several transactions have ended,
// their order is unknown. Usually, a procedure begins each transaction that it commits. If it has begun more than it has
// committed, it has failed in a transaction of its own, so the earlier work was not lost. There is no savepoint if the
// transaction uses an Aria table, and some statements that commit are not counted. But if nothing has been rolled back, nothing
// is lost.
bool has_lost_marked_work(TDBCONNECTION& connection, const TransactionEnds& before) {
    const std::int32_t error = threadvalue::SQLERROR_ATTRIBUTE;
    // These errors have rolled back the whole transaction.
    const bool is_undone = threadvalue_errormsg::SQLERROR_ATTRIBUTE.starts_with("(40001)") || error == 1020 || error == 1206;
    if (Exec_Direct_Once(connection, "RELEASE SAVEPOINT " + std::string(savepoint))) return false;
    const std::optional<TransactionEnds> now = count_ends(connection);
    if (!now) return true;
    if (now->undone == before.undone) return false;
    if (now->undone < before.undone) return true; // the counters have been reset, and tell nothing
    const std::int64_t commits = now->commits - before.commits, beginnings = now->beginnings - before.beginnings;
    const bool is_rolled_back =
        now->rollbacks > before.rollbacks || is_undone || (commits + beginnings == 0 && !before.has_switched);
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
