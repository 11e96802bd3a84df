#include "quillon/nrstruct_sql/special_statements.h"

#include <algorithm>
#include <cstddef>

namespace nrstruct_sql {

using sql_text::is;
using sql_text::is_one_of;
using sql_text::may_hold;
using sql_text::Tokens;

namespace {

constexpr std::size_t none = std::string_view::npos;

// Goes to the next statement. Returns false if there is none.
bool skip_statement(Tokens& tokens) {
    if (tokens.rest().find(';') == none) return false;
    std::string_view token;
    while (!(token = tokens.next()).empty() && token != ";") {
    }
    return !token.empty();
}

bool has_client_copy(Tokens tokens) {
    std::string_view first, previous; // of the statement
    std::ptrdiff_t depth = 0;
    for (std::string_view token; !(token = tokens.next()).empty();) {
        if (token == "{") tokens.next(); // the driver removes an ODBC escape with its keyword
        if (token == "{" || token == "}") continue;
        if (first.empty()) first = token;
        if (token == "(") ++depth;
        if (token == ")") --depth;
        if (token == ";") first = {}, depth = 0;
        if (is(first, "COPY") && depth == 0 && is_one_of(previous, {"FROM", "TO"}) && is_one_of(token, {"STDIN", "STDOUT"}))
            return true;
        previous = token;
    }
    return false;
}

} // namespace

bool has_statement(std::string_view sql, Dialect dialect, Words words) {
    return may_hold(sql, dialect, [&](Tokens tokens) {
        do {
            if (is_one_of(tokens.next_word(), words)) return true;
        } while (skip_statement(tokens));
        return false;
    });
}

bool has_word(std::string_view sql, Dialect dialect, Words words) {
    return may_hold(sql, dialect, [&](Tokens tokens) {
        for (std::string_view token; !(token = tokens.next()).empty();) {
            if (is_one_of(token, words)) return true;
        }
        return false;
    });
}

bool ends_transaction(std::string_view sql, Dialect dialect) {
    return has_statement(sql, dialect, {"COMMIT", "END", "ROLLBACK", "ABORT"});
}

bool copies_through_client(std::string_view sql) {
    if (sql.find('{') == none && !has_statement(sql, Dialect::postgresql, {"COPY"})) return false;
    return may_hold(sql, Dialect::postgresql, has_client_copy);
}

bool sets_variables_for_result(std::string_view sql) {
    Tokens tokens(sql, Dialect::mariadb);
    if (!is(tokens.next(), "SET") || !is(tokens.next(), "STATEMENT")) return false;
    std::string_view token;
    while (!(token = tokens.next()).empty() && !is(token, "FOR")) {
    }
    return !is_one_of(tokens.next(), {"INSERT", "REPLACE", "UPDATE", "DELETE", "LOAD", "SET", "DO", "CALL", "CREATE", "ALTER",
                                      "DROP", "RENAME", "GRANT", "REVOKE", "TRUNCATE"}) ||
           has_word(tokens.rest(), Dialect::mariadb, {"RETURNING"});
}

} // namespace nrstruct_sql
