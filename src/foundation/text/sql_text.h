// Splits SQL texts into tokens. Databases differ in what they take for a comment or a quoted text, so all functions need to
// know whose rules apply.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string_view>

namespace sql_text {

enum class Dialect : std::uint8_t { unknown, mariadb, postgresql, sqlite };

// Returns the length of the comment at the start of the text, without the line end after it; 0 if there is no comment.
// MariaDB executes what stands in /*! ... */ and /*M! ... */, so there only the two marks count as comments.
std::size_t comment_length(std::string_view text, Dialect dialect);

// Returns the quotes in which a backslash may be an escape, for each possible setting of a session. The default comes first.
std::span<const std::string_view> escaping_quotes(Dialect dialect);

// Splits a text into words, quoted texts, quoted names and single characters, and skips white space and comments. A doubled
// quote is the end of one quoted text and the start of the next one. A quoted text without an end continues to the end of the
// text.
class Tokens {
public:
    Tokens(std::string_view text, Dialect dialect) : Tokens(text, dialect, escaping_quotes(dialect)[0]) {}
    Tokens(std::string_view text, Dialect dialect, std::string_view escaping)
        : rest_(text), dialect_(dialect), escaping_(escaping) {}

    // Returns the next token, which is a part of the text; empty at the end of the text.
    std::string_view next();
    std::string_view next_word();                   // skips all other tokens
    std::string_view rest() const { return rest_; } // what follows the last token

private:
    std::string_view take(std::size_t length);
    std::size_t quoted(char end, bool has_escapes) const;
    std::size_t dollar_quoted() const;

    std::string_view rest_;
    Dialect dialect_;
    std::string_view escaping_;      // the quotes in which a backslash is an escape
    bool continues_escapes_ = false; // the last token was E'...' of PostgreSQL, or only its E
};

using Words = std::initializer_list<std::string_view>; // in upper case

// Compare a token with words. The case of the token does not matter.
bool is(std::string_view token, std::string_view word);
bool is_one_of(std::string_view token, Words words);

// Whether the condition holds for the tokens of the text with any possible setting of the session.
template <class Condition>
bool may_hold(std::string_view text, Dialect dialect, Condition&& condition) {
    const bool depends_on_setting = text.find('\\') != std::string_view::npos;
    return std::ranges::any_of(escaping_quotes(dialect).first(depends_on_setting ? escaping_quotes(dialect).size() : 1),
                               [&](std::string_view escaping) { return condition(Tokens(text, dialect, escaping)); });
}

} // namespace sql_text
