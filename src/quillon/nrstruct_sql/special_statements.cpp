#include "quillon/nrstruct_sql/special_statements.h"

#include <algorithm>
#include <cstddef>

namespace nrstruct_sql {

namespace {

constexpr std::size_t none = std::string_view::npos;

bool is_letter(char each) { return each == '_' || (each & 0x80) != 0 || ((each | 0x20) >= 'a' && (each | 0x20) <= 'z'); }
bool is_letter_or_digit(char each) { return is_letter(each) || (each >= '0' && each <= '9'); }

// Compares a token with a word in upper case. A letter differs from its lower-case form in only one bit.
bool is(std::string_view token, std::string_view word) {
    return std::ranges::equal(token, word, [](char any, char upper) { return (any & ~0x20) == upper; });
}

// Splits a text into words, quoted texts and single characters. A quoted text without an end continues to the end of the text.
class Tokens {
public:
    Tokens(std::string_view text, bool backslash_escapes) : rest_(text), always_escapes_(backslash_escapes) {}

    // Returns the next token; empty at the end of the text.
    std::string_view next() {
        while (const std::size_t length = gap()) take(length);
        if (rest_.empty()) return {};
        if (rest_[0] == '\'') return take(quoted_text()); // after another quoted text, this continues it, with the same escapes
        escapes_ = false;
        if (rest_[0] == '"') return take(behind("\"", 1));
        if (rest_[0] == '$') return take(dollar_quoted());
        if (!is_letter(rest_[0])) return take(1);
        const std::string_view word = take(end_of([](char each) { return is_letter_or_digit(each) || each == '$'; }, 1));
        escapes_ = is(word, "E") && rest_.starts_with('\'');
        return word;
    }

private:
    std::string_view take(std::size_t length) {
        const std::string_view taken = rest_.substr(0, length);
        rest_.remove_prefix(taken.size());
        return taken;
    }

    std::size_t end_of(bool (*belongs)(char), std::size_t at) const {
        while (at < rest_.size() && belongs(rest_[at])) ++at;
        return at;
    }

    std::size_t behind(std::string_view end, std::size_t from) const {
        const std::size_t at = rest_.find(end, from);
        return at == none ? none : at + end.size();
    }

    // The length of the white space or the comment at the start.
    std::size_t gap() const {
        if (rest_.starts_with("--")) return rest_.find_first_of("\r\n");
        if (!rest_.starts_with("/*")) return end_of([](char each) { return each == ' ' || (each >= '\t' && each <= '\r'); }, 0);
        std::size_t at = 2;
        for (std::size_t depth = 1; depth > 0 && at < rest_.size();) {
            const std::string_view two = rest_.substr(at, 2);
            if (two == "/*") ++depth;
            if (two == "*/") --depth;
            at += two == "/*" || two == "*/" ? 2u : 1u;
        }
        return at;
    }

    std::size_t quoted_text() const {
        std::size_t at = 1;
        while (at < rest_.size() && rest_[at] != '\'') at += rest_[at] == '\\' && (escapes_ || always_escapes_) ? 2u : 1u;
        return at + 1;
    }

    // The length of $tag$ ... $tag$, or 1 if this is a "$" alone.
    std::size_t dollar_quoted() const {
        const std::size_t end = rest_.size() > 1 && is_letter(rest_[1]) ? end_of(is_letter_or_digit, 1) : 1;
        return rest_.substr(end).starts_with('$') ? behind(rest_.substr(0, end + 1), end + 1) : 1;
    }

    std::string_view rest_;
    const bool always_escapes_;
    bool escapes_ = false;
};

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
        if (is(first, "COPY") && depth == 0 && (is(previous, "FROM") || is(previous, "TO")) &&
            (is(token, "STDIN") || is(token, "STDOUT")))
            return true;
        previous = token;
    }
    return false;
}

} // namespace

// A setting of the session decides whether a backslash is an escape in a plain quoted text. So both possibilities are checked.
bool copies_through_client(std::string_view sql) {
    return has_client_copy({sql, false}) || (sql.find('\\') != none && has_client_copy({sql, true}));
}

bool ends_transaction(std::string_view sql) {
    constexpr std::string_view words[] = {"COMMIT", "END", "ROLLBACK", "ABORT"};
    Tokens tokens(sql, false);
    std::string_view previous = ";";
    for (std::string_view token; !(token = tokens.next()).empty(); previous = token) {
        if (previous == ";" && std::ranges::any_of(words, [&](std::string_view word) { return is(token, word); })) return true;
    }
    return false;
}

bool sets_variables_for_result(std::string_view sql) {
    Tokens tokens(sql, true);
    if (!is(tokens.next(), "SET") || !is(tokens.next(), "STATEMENT")) return false;
    std::string_view token;
    while (!(token = tokens.next()).empty() && !is(token, "FOR")) {
    }
    constexpr std::string_view words[] = {"INSERT", "REPLACE", "UPDATE", "DELETE", "LOAD",  "SET",    "DO",      "CALL",
                                          "CREATE", "ALTER",   "DROP",   "RENAME", "GRANT", "REVOKE", "TRUNCATE"};
    token = tokens.next();
    if (std::ranges::none_of(words, [&](std::string_view word) { return is(token, word); })) return true;
    while (!(token = tokens.next()).empty()) {
        if (is(token, "RETURNING")) return true;
    }
    return false;
}

} // namespace nrstruct_sql
