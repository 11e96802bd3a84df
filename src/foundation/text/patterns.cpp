#include "foundation/text/patterns.h"

#include <cstdint>
#include <new>
#include <string>

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"

namespace fnmatch {

namespace {

// Whether the set contains the character. `at` is the position after the '['. It is moved to the position after the ']'.
bool in_set(std::u32string_view pattern, std::size_t& at, char32_t character) {
    const bool negated = at < pattern.size() && (pattern[at] == U'!' || pattern[at] == U'^');
    if (negated) ++at;
    bool found = false;
    for (bool first = true; at < pattern.size(); first = false) {
        const char32_t low = pattern[at++];
        if (low == U']' && !first) return found != negated;
        char32_t high = low;
        if (at + 1 < pattern.size() && pattern[at] == U'-' && pattern[at + 1] != U']') {
            high = pattern[at + 1];
            at += 2;
        }
        found = found || (low <= character && character <= high);
    }
    return false;
}

// Whether the part of the pattern at `at` matches the character. Moves `at` to the next part.
bool matches_one(std::u32string_view pattern, std::size_t& at, char32_t character, bool literal_brackets) {
    const char32_t element = pattern[at++];
    if (element == U'?') return true;
    if (element == U'[' && !literal_brackets) return in_set(pattern, at, character);
    return element == character;
}

} // namespace

bool Match_UTF32(std::u32string_view name, std::u32string_view pattern, bool literal_brackets) {
    name = name.substr(0, name.find(U'\0'));
    pattern = pattern.substr(0, pattern.find(U'\0'));

    // If the rest does not match, only the last '*' is tried with more characters. Earlier ones need not be tried again,
    // because the last one can match the same characters.
    constexpr std::size_t none = std::u32string_view::npos;
    std::size_t behind_star = none;
    std::size_t star_end = 0; // the position in the name at which the part after the '*' is tried
    std::size_t in_name = 0;
    std::size_t in_pattern = 0;
    while (true) {
        if (in_pattern < pattern.size() && pattern[in_pattern] == U'*') {
            behind_star = ++in_pattern;
            star_end = in_name;
            literal_brackets = false;
            if (in_pattern == pattern.size()) return true;
            continue;
        }
        if (in_name == name.size()) return in_pattern == pattern.size();
        if (in_pattern < pattern.size() && matches_one(pattern, in_pattern, name[in_name], literal_brackets)) {
            ++in_name;
            continue;
        }
        if (behind_star == none) return false;
        in_name = ++star_end;
        in_pattern = behind_star;
    }
}

bool Match(std::string_view name, std::string_view pattern, bool case_sensitive, bool literal_brackets) {
    using namespace krvu::sfutf8;
    if (case_sensitive) return Match_UTF32(To_UTF32(name), To_UTF32(pattern), literal_brackets);
    return Match_UTF32(To_UTF32(utils::To_Upper(name)), To_UTF32(utils::To_Upper(pattern)), literal_brackets);
}

bool Match_Name(std::string_view name, std::string_view pattern) {
    return Match_UTF32(Matchable(name), Matchable(pattern), false);
}

std::u32string Matchable(std::string_view text) {
    return krvu::sfutf8::To_UTF32(krvu::sfutf8::utils::To_Upper(krvu::sfutf8::From_UTF8_Or_Default(text)));
}

class Regexp {
public:
    Regexp(std::string_view expression, bool case_sensitive) {
        int error = 0;
        std::size_t position = 0;
        code_.reset(pcre2_compile(reinterpret_cast<PCRE2_SPTR>(expression.data()), expression.size(),
                                  case_sensitive ? 0 : PCRE2_CASELESS, &error, &position, nullptr));
    }

    bool is_valid() const { return code_ != nullptr; }

    bool is_found_in(std::string_view text) const {
        if (!code_) return false;
        // Memory for the position of the match. PCRE2 needs it, but nobody reads it.
        const std::unique_ptr<pcre2_match_data, decltype(&pcre2_match_data_free)> data(pcre2_match_data_create(1, nullptr),
                                                                                       &pcre2_match_data_free);
        if (!data) throw std::bad_alloc();
        return pcre2_match(code_.get(), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), 0, 0, data.get(), limits()) >=
               0;
    }

private:
    // Users write the patterns, and names are compared while locks are held. Therefore, an expression that would take seconds
    // is stopped early. The limit of memory is necessary because each step of an expression with many groups copies them all.
    static pcre2_match_context* limits() {
        static pcre2_match_context* const context = [] {
            pcre2_match_context* made = pcre2_match_context_create(nullptr);
            if (!made) throw std::bad_alloc();
            pcre2_set_match_limit(made, 1'000'000);
            pcre2_set_heap_limit(made, 10'000); // in KiB
            return made;
        }();
        return context;
    }

    std::unique_ptr<pcre2_code, decltype(&pcre2_code_free)> code_{nullptr, &pcre2_code_free};
};

RegexpHandle Compile_Regexp(std::string_view pattern, bool case_sensitive) {
    if (!pattern.starts_with('!')) return nullptr;
    return std::make_shared<const Regexp>(pattern.substr(1), case_sensitive);
}

bool Is_Valid(const RegexpHandle& compiled) { return !compiled || compiled->is_valid(); }

bool Match_Pattern(std::string_view name, std::string_view pattern, const RegexpHandle& compiled) {
    return compiled ? compiled->is_found_in(name) : Match_Name(name, pattern);
}

} // namespace fnmatch
