#include "foundation/text/order_by.h"

#include <algorithm>

#include "foundation/text/letters/code_pages.h"

namespace auxutil {

namespace {

constexpr std::string_view white_space = " \t\n\v\f\r";

// Returns the text after the white space at its start. The result is empty if the text does not begin with white space.
std::string_view behind_space(std::string_view text) {
    const std::size_t end = std::min(text.find_first_not_of(white_space), text.size());
    return end == 0 ? std::string_view() : text.substr(end);
}

// Whether the text begins with the word (case-insensitive). `word` must be in upper case. Upper-case and lower-case letters
// differ only in one bit.
bool begins_with(std::string_view text, std::string_view word) {
    return text.size() >= word.size() && std::ranges::equal(word, text.substr(0, word.size()), [](char upper, char any) {
               return upper == any || (upper | 0x20) == any;
           });
}

bool begins_order_by(std::string_view text) {
    const std::string_view order = behind_space(text);
    return begins_with(order, "ORDER") && begins_with(behind_space(order.substr(5)), "BY");
}

constexpr std::size_t none = std::string_view::npos;

// Returns the comment at the start of the text, without the line end after it. Returns an empty text if there is none.
std::string_view leading_comment(std::string_view text) {
    if (text.starts_with("--")) return text.substr(0, text.find('\n'));
    if (!text.starts_with("/*")) return {};
    const std::size_t end = text.find("*/", 2);
    return end == none ? text : text.substr(0, end + 2);
}

// Returns the comment or the quoted text at the start of the text. A doubled quote counts as the end of one quoted text and the
// start of the next one.
std::string_view leading_quotation(std::string_view text) {
    if (!text.starts_with('\'') && !text.starts_with('"')) return leading_comment(text);
    const std::size_t end = text.find(text[0], 1);
    return end == none ? text : text.substr(0, end + 1);
}

// Whether some databases may see another end of the comment or quoted text: because of an escaped quote, a comment inside a
// comment, or a carriage return. Also True for "/*!", because MySQL executes the content of such a comment.
bool is_doubtful(std::string_view quotation) {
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

bool has_words(std::string_view text) {
    while (!text.empty()) {
        const std::string_view comment = leading_comment(text);
        if (comment.empty() ? text[0] != ';' && white_space.find(text[0]) == none : is_doubtful(comment)) return true;
        text.remove_prefix(std::max<std::size_t>(comment.size(), 1));
    }
    return false;
}

// Returns the offset of the white space before ORDER BY, or the length of the text if there is no such clause.
std::size_t find_order_by(std::string_view sql) {
    int depth = 0;
    std::size_t at = 0;
    while (at < sql.size()) {
        const char character = sql[at];
        if (const std::string_view quotation = leading_quotation(sql.substr(at)); !quotation.empty()) {
            at += quotation.size() - 1;
        } else if (character == '(') {
            ++depth;
        } else if (character == ')') {
            depth = std::max(0, depth - 1);
        } else if (white_space.find(character) != std::string_view::npos) {
            if (depth == 0 && begins_order_by(sql.substr(at))) return at;
            at = std::min(sql.find_first_not_of(white_space, at), sql.size());
            continue;
        }
        ++at;
    }
    return sql.size();
}

} // namespace

std::string Remove_Order_By(std::string_view sql) {
    const std::size_t end = find_order_by(sql);
    return end == sql.size() ? std::string(sql) : krvu::sfutf8::From_UTF8_Or_Default(sql.substr(0, end));
}

bool May_Have_Second_Statement(std::string_view sql) {
    constexpr std::string_view of_dialects = "$`[#"; // in some databases, each of these begins a quoted text or a comment
    while (!sql.empty() && sql[0] != ';') {
        const std::string_view quotation = sql[0] == '`' ? leading_plain_name(sql) : leading_quotation(sql);
        if (quotation.empty() ? of_dialects.find(sql[0]) != none : is_doubtful(quotation)) break;
        sql.remove_prefix(std::max<std::size_t>(quotation.size(), 1));
    }
    if (sql.starts_with(';')) return has_words(sql);
    const std::size_t first = sql.find(';');
    return first != none && sql.find_first_not_of(" \t\n\v\f\r;", first) != none;
}

} // namespace auxutil
