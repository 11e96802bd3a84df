#include "foundation/text/order_by.h"

#include <algorithm>

#include "foundation/text/letters/code_pages.h"

namespace auxutil {

using namespace sql_text;

namespace {

constexpr std::string_view white_space = " \t\n\v\f\r";

constexpr std::size_t none = std::string_view::npos;

// Returns the comment or the quoted text at the start of the text. A doubled quote counts as the end of one quoted text and the
// start of the next one.
std::string_view leading_quotation(std::string_view text, Dialect dialect) {
    if (!text.starts_with('\'') && !text.starts_with('"')) return text.substr(0, comment_length(text, dialect));
    const std::size_t end = text.find(text[0], 1);
    return end == none ? text : text.substr(0, end + 1);
}

// Whether a database or its driver may see another end of the comment or quoted text: because of an escaped quote, a comment
// inside a comment, or a carriage return. Also True for "#", which not all know, and for "/*!", because MySQL executes the
// content of such a comment.
bool is_doubtful(std::string_view quotation) {
    if (quotation.starts_with('#')) return true;
    if (quotation.starts_with("--")) return quotation.find('\r') < quotation.size() - 1;
    if (quotation.starts_with("/*")) return quotation.find("/*", 1) != none || quotation.find('!') <= 3;
    return quotation.size() > 2 && quotation[quotation.size() - 2] == '\\';
}

// Returns the name in backquotes at the start of the text. Some databases do not know backquotes. Therefore, the result is
// empty if the name contains a ";" or a character that can begin a quoted text or a comment.
std::string_view leading_plain_name(std::string_view text) {
    const std::size_t end = text.starts_with('`') ? text.find_first_of("`'\";$[#-/", 1) : none;
    return end != none && text[end] == '`' ? text.substr(0, end + 1) : std::string_view();
}

bool has_words(std::string_view text, Dialect dialect) {
    while (!text.empty()) {
        const std::string_view comment = text.substr(0, comment_length(text, dialect));
        if (comment.empty() ? text[0] != ';' && white_space.find(text[0]) == none : is_doubtful(comment)) return true;
        text.remove_prefix(std::max<std::size_t>(comment.size(), 1));
    }
    return false;
}

} // namespace

std::string Remove_Order_By(std::string_view sql, Dialect dialect) {
    Tokens tokens(sql, dialect);
    int depth = 0;
    for (std::string_view token; !(token = tokens.next()).empty();) {
        if (token == "(") ++depth;
        if (token == ")") depth = std::max(0, depth - 1);
        if (depth > 0 || !is(token, "ORDER") || !is(Tokens(tokens).next(), "BY")) continue;
        const std::string_view before = sql.substr(0, static_cast<std::size_t>(token.data() - sql.data()));
        const std::string_view kept = before.substr(0, before.find_last_not_of(white_space) + 1);
        if (kept.size() < before.size()) return krvu::sfutf8::From_UTF8_Or_Default(kept);
    }
    return std::string(sql);
}

bool May_Have_Second_Statement(std::string_view sql, Dialect dialect) {
    constexpr std::string_view of_dialects = "$`[#"; // in some databases, each of these begins a quoted text or a comment
    while (!sql.empty() && sql[0] != ';') {
        const std::string_view quotation = sql[0] == '`' ? leading_plain_name(sql) : leading_quotation(sql, dialect);
        if (quotation.empty() ? of_dialects.find(sql[0]) != none : is_doubtful(quotation)) break;
        sql.remove_prefix(std::max<std::size_t>(quotation.size(), 1));
    }
    if (sql.starts_with(';')) return has_words(sql, dialect);
    const std::size_t first = sql.find(';');
    return first != none && sql.find_first_not_of(" \t\n\v\f\r;", first) != none;
}

} // namespace auxutil
