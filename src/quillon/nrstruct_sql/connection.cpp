#include "quillon/nrstruct_sql/connection.h"

#include "console/monitors/database_trace.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "process/arguments/arguments.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

// --- closing

// The server rolls back by itself when the session ends. Nothing is sent before that, because nobody would answer if the
// server's host has failed; PostgreSQL's driver even asks the server when a statement is freed. Some drivers refuse to
// disconnect while a statement or a transaction is open. The session would then keep its locks.
SQLRETURN disconnect(TDBCONNECTION& connection) {
    SQLRETURN result = SQLDisconnect(connection.handle);
    if (!SQL_SUCCEEDED(result)) {
        roll_back_silently(connection);
        while (!connection.statements.empty()) connection.statements.back()->free();
        result = SQLDisconnect(connection.handle);
    }
    while (!connection.statements.empty()) connection.statements.back()->forget();
    return result;
}

void forget_handles(TDBCONNECTION& connection) {
    connection.environment = nullptr;
    connection.handle = nullptr;
    connection.connected = false;
    connection.transaction = {};
    connection.settings_changed = false;
    connection.is_unusable = false;
}

// --- identifiers

std::string doubled(std::string_view text, std::string_view quote) {
    return krvu::sfutf8::Replace(text, quote, std::string(quote) + std::string(quote), true);
}

// Whether the name has the form "a"."b": each part is in quotes, and quotes within a part are doubled.
bool is_quoted(std::string_view name, std::string_view quote) {
    const auto take = [&](std::string_view text) {
        if (!name.starts_with(text)) return false;
        name.remove_prefix(text.size());
        return true;
    };
    do {
        if (!take(quote)) return false;
        do {
            const std::size_t next = name.find(quote);
            if (next == std::string_view::npos) return false;
            name.remove_prefix(next + quote.size());
        } while (take(quote));
    } while (take("."));
    return name.empty();
}

// --- probing

std::string probe_statement(const TDBCONNECTION& connection) {
    switch (connection.kind) {
    case TDATABASEKIND::SYBASE:
        return "SELECT * FROM " + QuoteIdentifier(connection, "SYS") + "." + QuoteIdentifier(connection, "DUMMY");
    case TDATABASEKIND::ORACLE: return "SELECT * FROM " + QuoteIdentifier(connection, "DUAL");
    default: return "SELECT 0";
    }
}

// Whether the server itself has refused the test statement, so the session is sound. PostgreSQL refuses every statement in a
// transaction that an error has aborted. MariaDB refuses it while all clients together have too many prepared statements.
bool has_server_refused(const Statement& refused) {
    constexpr std::int32_t too_many_prepared = 1461;
    const auto error = sql_3x::utils::Get_Error_Text(nullptr, nullptr, refused.handle());
    return error.text.starts_with("(25P02)") || error.code == too_many_prepared;
}

// Returns an empty text for the databases that need no such statement.
std::string_view keep_alive_statement(TDATABASEKIND kind) {
    switch (kind) {
    case TDATABASEKIND::SYBASE:
    case TDATABASEKIND::MSACCESS:
    case TDATABASEKIND::MSSQL:
    case TDATABASEKIND::MYSQL: return "SELECT 1";
    case TDATABASEKIND::ORACLE: return "SELECT 1 FROM DUAL";
    case TDATABASEKIND::FIREBIRD:
    case TDATABASEKIND::FIREBIRDGM: return "SELECT 1 FROM RDB$DATABASE";
    case TDATABASEKIND::INFORMIX: return "SELECT CURRENT FROM systables WHERE tabid=1";
    default: return {};
    }
}

} // namespace

void disconnect_silently(TDBCONNECTION& connection) {
    if (connection.connected) disconnect(connection);
    if (connection.handle) SQLFreeHandle(SQL_HANDLE_DBC, connection.handle);
    if (connection.environment) SQLFreeHandle(SQL_HANDLE_ENV, connection.environment);
    forget_handles(connection);
}

TDBCONNECTION::~TDBCONNECTION() { disconnect_silently(*this); }

void CloseDatabase(TDBCONNECTION& connection, bool no_commit, const Caller& caller) {
    connection.position = D_CLOSEDATABASE(0);
    trace_sql(connection, [&] { return "Close database DSN: " + std::string(connection.data_source); });
    if (Is_Not_Open(connection)) return;

    const Caller without_context{.debug_message = caller.debug_message, .requester = caller.requester};
    const auto step = [&](int position, std::string_view name, auto&& call) {
        connection.position = D_CLOSEDATABASE(position);
        const SQLRETURN result = call();
        connection.position = D_CLOSEDATABASE(position + 1);
        if (result == SQL_SUCCESS) return true;
        if (!no_commit) {
            connection.last_error = "[CloseDatabase] " + std::string(name) + ", DSN=" + std::string(connection.data_source);
            Handle_Stmt_Error(connection, {}, without_context);
        }
        return false;
    };
    const bool may_commit =
        !no_commit && !connection.transaction.rollback_pending && !connection.transaction.is_void && !connection.is_unusable;
    if (may_commit)
        step(1, "SQLTransact COMMIT",
             [&] { return sql_3x::utils::SQLTransact(connection.environment, connection.handle, SQL_COMMIT); });
    step(2, "SQLDisconnect", [&] { return disconnect(connection); });
    if (step(4, "SQLFreeHandle HDBC", [&] { return SQLFreeHandle(SQL_HANDLE_DBC, connection.handle); }))
        connection.handle = nullptr;
    step(6, "SQLFreeHandle HENV", [&] { return SQLFreeHandle(SQL_HANDLE_ENV, connection.environment); });
    forget_handles(connection);
    trace_sql(connection, "Close database end");
}

SQLULEN number_of(const TDBCONNECTION& connection, SQLINTEGER attribute, SQLULEN otherwise) {
    SQLULEN value = otherwise; // drivers write 32 bits or 64
    return SQL_SUCCEEDED(SQLGetConnectAttr(connection.handle, attribute, &value, 0, nullptr)) ? value : otherwise;
}

bool has_replaced_file(const TDBCONNECTION& connection) {
    if (!connection.file) return false;
    const auto now = platform::file_identity(connection.file_path);
    return now && now != connection.file; // without any file, a new login would create an empty database
}

// Some drivers notice the loss of a session before the commit: PostgreSQL's driver does, when it frees a statement. Such a
// driver may then see no open transaction, and report the commit as a success. So it is asked first whether the connection is
// dead.
bool is_dead(const TDBCONNECTION& connection) {
    if (connection.driver.commit_notices_loss) return false;
    if (has_replaced_file(connection)) return true;
    return number_of(connection, SQL_ATTR_CONNECTION_DEAD, SQL_CD_FALSE) != SQL_CD_FALSE;
}

// Some databases do not know the test statement. They are asked for their tables, but only then: a server can need long for
// the list, and wait for other sessions that have locked a table. This needs another statement: if the first one has lost the
// session while it was executed, MariaDB's driver would use freed memory when the same one is executed again.
bool IsConnectionBroken(TDBCONNECTION& connection) {
    if (!connection.connected || connection.is_unusable) return true;
    const bool had_work = connection.transaction.has_work;
    Statement statement;
    if (MyAllocStmt(connection, statement) != SQL_SUCCESS) {
        connection.last_error = "[IsConnectionBroken] SqlAllocStmt";
        return true;
    }
    const auto lists_tables = [&] {
        return MyAllocStmt(connection, statement) == SQL_SUCCESS &&
               SQL_SUCCEEDED(SQLTablesW(statement.handle(), nullptr, 0, nullptr, 0, nullptr, 0, nullptr, 0));
    };
    const bool has_answered = SQL_SUCCEEDED(statement.execute(SqlText(probe_statement(connection)))) ||
                              has_server_refused(statement) || lists_tables();
    connection.transaction.has_work = had_work;
    if (!has_answered) connection.last_error = "[IsConnectionBroken] SQLTables";
    return !has_answered;
}

void Probe_Connection(TDBCONNECTION& connection, const Caller& caller) {
    const std::string_view statement = keep_alive_statement(connection.kind);
    if (!statement.empty()) ExecuteCommand(statement, connection, caller);
}

std::string QuoteIdentifier(const TDBCONNECTION& connection, std::string_view name) {
    std::string result(name);
    const char32_t character = connection.quote_character;
    if (connection.kind == TDATABASEKIND::DB_PGSQL && !arguments::Quote_Identifiers) return result;
    if (character == 0 || character == U' ') return result;
    std::string quote = krvu::sfutf8::From_UTF32_Char(character);
    if (is_quoted(name, quote)) return result;
    if (connection.driver.takes_names_for_texts) quote = "`";
    if (connection.kind == TDATABASEKIND::ORACLE) result = krvu::sfutf8::utils::To_Upper(name);
    return quote + doubled(result, quote) + quote;
}

} // namespace nrstruct_sql
