// Compares names with patterns: wildcards, or regular expressions if the pattern begins with '!'.
//
// In a wildcard pattern, '?' stands for one character, '*' for any number of characters, and "[a-z_]" for one character of a
// set. After the opening bracket, '!' or '^' negates the set. A ']' at the start of the set and a '-' at its end are ordinary
// characters. There is no escape character. A set without a closing bracket matches nothing.
#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace fnmatch {

// Whether the pattern matches the whole name. If `literal_brackets` is True, a '[' before the first '*' is an ordinary
// character. Throws INVALID_UTFENCODING for invalid UTF-8.
bool Match(std::string_view name, std::string_view pattern, bool case_sensitive, bool literal_brackets);

// Whether the pattern matches the whole name, regardless of case. Use this function for names that other processes have chosen:
// a text that is not valid UTF-8 is read as Windows-1250. So a search can list all names, even if one of them is invalid.
bool Match_Name(std::string_view name, std::string_view pattern);

// Returns the form in which `Match_Name` compares texts, for `Match_UTF32`. The conversion can report invalid text to the hook
// of `krvu::sfutf8`.
std::u32string Matchable(std::string_view text);

// Works like a case-sensitive `Match` for UTF-32 texts. Both texts end at their first NUL, if they have one.
bool Match_UTF32(std::u32string_view name, std::u32string_view pattern, bool literal_brackets);

// A compiled regular expression. Several threads may use it at the same time.
class Regexp;
using RegexpHandle = std::shared_ptr<const Regexp>;

// Compiles the regular expression after a '!'. Returns null when the pattern does not begin with '!'. An invalid expression
// never matches, and `Is_Valid` returns False for it.
RegexpHandle Compile_Regexp(std::string_view pattern, bool case_sensitive = false);
bool Is_Valid(const RegexpHandle& compiled);

// If `compiled` is not null, returns whether the expression matches any part of the name. An expression that needs too many
// steps or too much memory does not match. If `compiled` is null, works like `Match_Name`.
bool Match_Pattern(std::string_view name, std::string_view pattern, const RegexpHandle& compiled);

} // namespace fnmatch
