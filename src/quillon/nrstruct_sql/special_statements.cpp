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

// Gives the same answer as `has_statement` in nearly all cases, but much faster: it also looks behind each ";" in quotes and
// comments, so it can return true by mistake.
bool may_have_statement(std::string_view sql, Dialect dialect, Words words) {
    Tokens tokens(sql, dialect);
    if (is_one_of(tokens.next_word(), words)) return true;
    sql = tokens.rest();
    for (std::size_t end; (end = sql.find(';')) != none;) {
        sql.remove_prefix(std::min(sql.find_first_not_of(" \t\n\v\f\r({?=", end + 1), sql.size()));
        const bool is_comment = sql.starts_with('-') || sql.starts_with('/') || sql.starts_with('#');
        if (is_comment ||
            std::ranges::any_of(words, [&](std::string_view word) { return is(sql.substr(0, word.size()), word); }))
            return true;
    }
    return false;
}

// Whether the text contains the word anywhere, also as a part of another one or in quotes.
bool contains(std::string_view sql, std::string_view word) {
    return !std::ranges::search(sql, word, [](char any, char upper) { return (any & ~0x20) == upper; }).empty();
}

// --- the effects of a text

bool runs_procedure(std::string_view sql) {
    Tokens tokens(sql, Dialect::mariadb);
    const std::string_view first = tokens.next_word();
    if (is(first, "SET")) return is(tokens.next(), "STATEMENT"); // it may contain a call
    return is_one_of(first, {"CALL", "BEGIN", "DECLARE", "DO", "IF", "CASE", "LOOP", "REPEAT", "WHILE", "FOR"}) ||
           tokens.next() == ":";
}

bool locks_tables(std::string_view sql) {
    return has_statement(sql, Dialect::mariadb, {"LOCK", "FLUSH", "SET"}) &&
           has_word(sql, Dialect::mariadb, {"TABLE", "TABLES"}) && has_word(sql, Dialect::mariadb, {"LOCK", "EXPORT"});
}

// The name of a setting can also be in quotes, for example in the text of a DO. The one in the arguments of set_config() can be
// a parameter.
bool changes_settings_of_postgresql(std::string_view sql) {
    const auto has = [&](Words words) { return has_statement(sql, Dialect::postgresql, words); };
    constexpr std::string_view names[] = {"DATESTYLE", "CLIENT_ENCODING", "SET_CONFIG"};
    return std::ranges::any_of(names, [&](std::string_view name) { return contains(sql, name); }) ||
           has({"RESET", "DISCARD"}) || (has({"SET"}) && has_word(sql, Dialect::postgresql, {"NAMES"})) ||
           (has({"DO"}) && (contains(sql, "NAMES") || contains(sql, "RESET")));
}

// The driver notices SET autocommit = 1, but not SET @@autocommit = 1.
bool changes_settings_of_mariadb(std::string_view sql, bool runs_procedure) {
    if (sql.find("@@") != none && contains(sql, "AUTOCOMMIT")) return true;
    constexpr std::string_view names[] = {"NAMES", "CHARSET", "CHARACTER", "COLLATION_CONNECTION"};
    return (runs_procedure || has_statement(sql, Dialect::mariadb, {"SET"})) &&
           has_word(sql, Dialect::mariadb, {"SET", "EXECUTE"}) &&
           std::ranges::any_of(names, [&](std::string_view name) { return contains(sql, name); });
}

// --- the texts that PostgreSQL's driver misreads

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

// --- the texts that MariaDB's driver misreads

// Whether the text is certainly not one statement. A compound statement contains a part that begins with END or UNTIL.
bool has_several_statements(std::string_view sql) {
    return !may_hold(sql, Dialect::mariadb, [](Tokens tokens) {
        bool is_single = true;
        while (skip_statement(tokens)) {
            const std::string_view first = Tokens(tokens).next();
            if (is_one_of(first, {"END", "UNTIL"})) return true;
            if (!first.empty() && first != ";") is_single = false;
        }
        return is_single;
    });
}

// The driver finds RETURNING only behind a blank, and only if it reads all quotes as the server does.
bool returns_rows(std::string_view sql) { return contains(sql, "RETURNING") && has_word(sql, Dialect::mariadb, {"RETURNING"}); }

bool is_misread(std::string_view sql) {
    Tokens tokens(sql, Dialect::mariadb);
    const std::string_view first = tokens.next_word();
    const std::string_view beginning = sql.substr(0, sql.size() - tokens.rest().size());
    if (is(first, "SET")) { // the other form would lose a new sql_mode
        const std::string_view second = tokens.next();
        // The other form would lose the outputs of a call. With markers, the driver reads the results of a call correctly.
        const bool may_have_outputs = sql.find('?') != none && has_word(sql, Dialect::mariadb, {"CALL"});
        return is(second, "STATEMENT") ? !may_have_outputs : is(second, "NAMES"); // the driver refuses SET NAMES
    }
    if (beginning.find('!') != none) return true;                // an executed comment, which the driver skips
    if (is(first, "LOAD")) return is(tokens.next(), "INDEX");    // only the driver can send the file of a LOAD DATA
    if (is(first, "DROP")) return !is(tokens.next(), "PREPARE"); // as DEALLOCATE PREPARE, not possible in the other form
    if (is_one_of(first, {"INSERT", "REPLACE", "UPDATE", "DELETE"})) return returns_rows(sql);
    return !is_one_of(first, {"SELECT", "WITH", "CALL", "SHOW", "SAVEPOINT", "RELEASE", "COMMIT", "ROLLBACK", "PREPARE",
                              "EXECUTE", "DEALLOCATE"});
}

std::string in_hexadecimal(std::string_view text) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string result;
    result.reserve(2 * text.size());
    for (const char each : text) {
        result += digits[static_cast<unsigned char>(each) >> 4];
        result += digits[each & 0xF];
    }
    return result;
}

// --- the names that SQLite's driver misreads

bool is_misread_name(std::string_view token) {
    return (token[0] == '`' || token[0] == '[') && (token.find_first_of("'\"?;{") != none || token.find("--") != none);
}

// Writes a comment with a quote before and after the name. The driver takes the two quotes for those of a text, and leaves what
// is between them as it is.
std::string shielded(std::string_view name) {
    const auto comment = [](char quote) { return quote == 0 ? "" : "/*" + std::string(1, quote) + "*/"; };
    char open = name.find('\'') == none ? '\'' : '"'; // the quote of the text in which the driver believes to be
    const std::string before = comment(open);
    for (const char each : name) {
        if (each == open) {
            open = 0;
        } else if (open == 0 && (each == '\'' || each == '"')) {
            open = each;
        }
    }
    return before + std::string(name) + comment(open);
}

// --- the texts that end the process when MariaDB's driver executes them directly

// A function or a subquery needs parentheses, in addition to those around the arguments of a call.
bool may_look_names_up(Tokens tokens) {
    const std::string_view first = tokens.next_word();
    const bool is_call = is(first, "CALL");
    if (!is_call && !(is(first, "SHOW") && is_one_of(tokens.next(), {"SESSION", "ERRORS"}))) return true;
    int parentheses = is_call ? 1 : 0;
    for (std::string_view token; !(token = tokens.next()).empty();) {
        if (token == "(" && --parentheses < 0) return true;
        if (is_one_of(token, {"FOR", "NEXTVAL", "CURRVAL"})) return true; // the value of a sequence
    }
    return false;
}

} // namespace

bool has_statement(std::string_view sql, Dialect dialect, Words words) {
    if (!may_have_statement(sql, dialect, words)) return false;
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

Effects effects_of(std::string_view sql, Dialect dialect) {
    Effects effects{.ends_transaction = has_statement(sql, dialect, {"COMMIT", "END", "ROLLBACK", "ABORT"})};
    if (dialect == Dialect::postgresql) {
        effects.sets_savepoint = has_statement(sql, dialect, {"SAVEPOINT"});
        effects.begins_with_upkeep =
            is_one_of(Tokens(sql, dialect).next_word(), {"REINDEX", "CLUSTER", "CHECKPOINT", "VACUUM"});
        effects.changes_settings = changes_settings_of_postgresql(sql);
        effects.removes_tables = has_statement(sql, dialect, {"DISCARD", "DROP", "TRUNCATE"});
    } else if (dialect == Dialect::mariadb) {
        effects.locks_tables = locks_tables(sql);
        effects.runs_procedure = runs_procedure(sql);
        effects.changes_settings = changes_settings_of_mariadb(sql, effects.runs_procedure);
    }
    return effects;
}

bool controls_transaction(std::string_view sql, Dialect dialect) {
    return has_statement(sql, dialect, {"COMMIT", "END", "ROLLBACK", "ABORT", "PREPARE", "SAVEPOINT", "RELEASE"});
}

bool copies_through_client(std::string_view sql) {
    if (sql.find('{') == none && !has_statement(sql, Dialect::postgresql, {"COPY"})) return false;
    return may_hold(sql, Dialect::postgresql, has_client_copy);
}

std::optional<std::string> readable_by_driver(std::string_view sql) {
    std::string result;
    Tokens tokens(sql, Dialect::sqlite);
    for (;;) {
        const std::string_view rest = tokens.rest();
        std::string_view token = tokens.next();
        const std::string_view before =
            token.empty() ? rest : rest.substr(0, static_cast<std::size_t>(token.data() - rest.data()));
        const bool has_comment = before.find_first_not_of(" \t\n\v\f\r") != none;
        result += has_comment ? " " : before;
        if (token.empty()) return result == sql ? std::nullopt : std::optional(std::move(result));
        while (token[0] == '`' && tokens.rest().starts_with('`')) // a backquote in the name is doubled
            token = {token.data(), token.size() + tokens.next().size()};
        result += is_misread_name(token) ? shielded(token) : std::string(token);
    }
}

std::optional<std::string> keeping_prepared(std::string_view sql) {
    if (!has_statement(sql, Dialect::postgresql, {"DEALLOCATE"})) return std::nullopt;
    std::string result;
    std::size_t copied = 0;
    Tokens tokens(sql, Dialect::postgresql);
    do {
        const std::size_t begin = sql.size() - tokens.rest().size();
        Tokens statement = tokens;
        if (!is(statement.next(), "DEALLOCATE")) continue;
        std::string_view name = statement.next();
        if (is(name, "PREPARE")) name = statement.next();
        if (!is(name, "ALL")) continue;
        result.append(sql, copied, begin - copied);
        result += "DO 'DECLARE n text; BEGIN FOR n IN SELECT name FROM pg_catalog.pg_prepared_statements WHERE from_sql LOOP "
                  "EXECUTE pg_catalog.format(''DEALLOCATE %I'', n); END LOOP; END'";
        copied = sql.size() - statement.rest().size();
    } while (skip_statement(tokens));
    if (copied == 0) return std::nullopt;
    return result.append(sql, copied);
}

// The server executes the text in the hexadecimal number. Inside the compound statement, the driver expects any number of
// results.
std::optional<std::string> hidden_from_driver(std::string_view sql) {
    if (!is_misread(sql) || has_several_statements(sql)) return std::nullopt;
    std::string markers;
    Tokens tokens(sql, Dialect::mariadb);
    if (sql.find('?') != none) {
        for (std::string_view token; !(token = tokens.next()).empty();) {
            if (token == "?") markers += markers.empty() ? " USING ?" : ", ?";
        }
    }
    return "BEGIN NOT ATOMIC EXECUTE IMMEDIATE _utf8mb4 X'" + in_hexadecimal(sql) + "'" + markers + "; END";
}

bool may_crash_in_direct_execution(std::string_view sql) {
    return sql.find('%') != none || may_hold(sql, Dialect::mariadb, may_look_names_up);
}

} // namespace nrstruct_sql
