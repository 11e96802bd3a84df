#include "foundation/text/sql_text.h"

#include <utility>

namespace sql_text {

namespace {

constexpr std::size_t none = std::string_view::npos;

bool is_space(char each) { return each == ' ' || (each >= '\t' && each <= '\r'); }
bool is_digit(char each) { return each >= '0' && each <= '9'; }
bool is_letter(char each) { return each == '_' || (each & 0x80) != 0 || ((each | 0x20) >= 'a' && (each | 0x20) <= 'z'); }
bool is_letter_or_digit(char each) { return is_letter(each) || is_digit(each); }

std::size_t end_of(std::string_view text, bool (*belongs)(char), std::size_t at) {
    while (at < text.size() && belongs(text[at])) ++at;
    return at;
}

// The end of the text if `end` does not occur in it.
std::size_t behind(std::string_view text, std::string_view end, std::size_t from) {
    const std::size_t at = text.find(end, from);
    return at == none ? text.size() : at + end.size();
}

std::size_t nested_comment(std::string_view text) {
    std::size_t at = 2;
    for (std::size_t depth = 1; depth > 0 && at < text.size();) {
        const std::string_view two = text.substr(at, 2);
        if (two == "/*") ++depth;
        if (two == "*/") --depth;
        at += two == "/*" || two == "*/" ? 2u : 1u;
    }
    return at;
}

// The length of the mark before or after a text that MariaDB executes although it looks like a comment.
std::size_t mark_of_executed_comment(std::string_view text) {
    if (text.starts_with("*/")) return 2;
    const std::size_t length = text.starts_with("/*!") ? 3 : text.starts_with("/*M!") ? 4 : 0;
    return length == 0 ? 0 : end_of(text, is_digit, length); // with the number of a version
}

// For MariaDB, "--" begins a comment only if white space or a control character follows.
bool begins_line_comment(std::string_view text, Dialect dialect) {
    if (dialect != Dialect::mariadb) return text.starts_with("--");
    return text.starts_with('#') ||
           (text.starts_with("--") && (text.size() == 2 || static_cast<unsigned char>(text[2]) <= ' '));
}

} // namespace

std::size_t comment_length(std::string_view text, Dialect dialect) {
    if (begins_line_comment(text, dialect))
        return std::min(text.find_first_of(dialect == Dialect::postgresql ? "\r\n" : "\n"), text.size());
    if (dialect == Dialect::mariadb) {
        if (const std::size_t mark = mark_of_executed_comment(text); mark > 0) return mark;
    }
    if (!text.starts_with("/*")) return 0;
    return dialect == Dialect::postgresql ? nested_comment(text) : behind(text, "*/", 2);
}

std::span<const std::string_view> escaping_quotes(Dialect dialect) {
    static constexpr std::string_view mariadb[] = {"'\"", "'", ""}, postgresql[] = {"", "'"}, others[] = {""};
    switch (dialect) {
    case Dialect::mariadb: return mariadb;       // the others with ANSI_QUOTES and with NO_BACKSLASH_ESCAPES
    case Dialect::postgresql: return postgresql; // the other one without standard_conforming_strings
    default: return others;
    }
}

std::string_view Tokens::next() {
    for (;;) {
        const std::size_t spaces = end_of(rest_, is_space, 0);
        const std::size_t comment = comment_length(rest_.substr(spaces), dialect_);
        rest_.remove_prefix(spaces + comment);
        if (comment == 0) break;
    }
    if (rest_.empty()) return {};
    const char first = rest_[0];
    const bool continues_escapes = std::exchange(continues_escapes_, false);
    if (first == '\'' || first == '"') {
        continues_escapes_ = continues_escapes && first == '\''; // quoted texts one after the other have the same escapes
        return take(quoted(first, continues_escapes_ || escaping_.find(first) != none));
    }
    if (first == '`' && dialect_ != Dialect::postgresql) return take(quoted('`', false));
    if (first == '[' && dialect_ == Dialect::sqlite) return take(quoted(']', false));
    if (first == '$' && dialect_ == Dialect::postgresql) return take(dollar_quoted());
    if (!is_letter(first)) return take(1);
    const std::string_view word = take(end_of(
        rest_, [](char each) { return is_letter_or_digit(each) || each == '$'; }, 1));
    continues_escapes_ = dialect_ == Dialect::postgresql && is(word, "E") && rest_.starts_with('\'');
    return word;
}

std::string_view Tokens::next_word() {
    std::string_view token;
    do {
        token = next();
    } while (!token.empty() && !is_letter(token[0]));
    return token;
}

std::string_view Tokens::take(std::size_t length) {
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(taken.size());
    return taken;
}

std::size_t Tokens::quoted(char end, bool has_escapes) const {
    if (!has_escapes) return behind(rest_, std::string_view(&end, 1), 1);
    std::size_t at = 1;
    while (at < rest_.size() && rest_[at] != end) at += rest_[at] == '\\' ? 2u : 1u;
    return at + 1;
}

// The length of $tag$ ... $tag$, or 1 if this is a "$" alone.
std::size_t Tokens::dollar_quoted() const {
    const std::size_t end = rest_.size() > 1 && is_letter(rest_[1]) ? end_of(rest_, is_letter_or_digit, 1) : 1;
    return rest_.substr(end).starts_with('$') ? behind(rest_, rest_.substr(0, end + 1), end + 1) : 1;
}

// A letter differs from its lower-case form in only one bit.
bool is(std::string_view token, std::string_view word) {
    return std::ranges::equal(token, word, [](char any, char upper) { return any == upper || (any & ~0x20) == upper; });
}

bool is_one_of(std::string_view token, Words words) {
    return std::ranges::any_of(words, [&](std::string_view word) { return is(token, word); });
}

} // namespace sql_text
