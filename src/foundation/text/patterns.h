// Names against patterns: wildcards, and regular expressions behind a '!'.
//
// Wildcards: '?' is one character, '*' any run of them, "[a-z_]" one character of a set; '!' or '^' behind the bracket negates
// the set, a ']' that comes first and a '-' that comes last are its members. There is no escape character. A set without its
// end matches nothing.
#pragma once

#include <memory>
#include <string_view>

namespace fnmatch {

// Whether the pattern matches the whole name. With `literal_brackets` a '[' before the first '*' is an ordinary character.
// Invalid UTF-8 fails as decoding does.
bool Match(std::string_view name, std::string_view pattern, bool case_sensitive, bool literal_brackets);

// The same for characters as they are; either text ends at its first NUL, if it has one.
bool Match_UTF32(std::u32string_view name, std::u32string_view pattern, bool literal_brackets);

// A compiled regular expression; any number of threads may match with one at the same time.
class Regexp;
using RegexpHandle = std::shared_ptr<const Regexp>;

// For a pattern that begins with '!' the regular expression behind it, otherwise null. What does not compile never matches.
RegexpHandle Compile_Regexp(std::string_view pattern, bool case_sensitive = false);

// With an expression, whether it matches anywhere in the name's bytes; an expression that needs too many attempts does not.
// With null, whether the wildcard pattern matches the whole name, in any letter case.
bool Match_Pattern(std::string_view name, std::string_view pattern, const RegexpHandle& compiled);

} // namespace fnmatch
