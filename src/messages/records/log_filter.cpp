#include "messages/records/log_filter.h"

#include <algorithm>

#include "foundation/text/line_parser.h"

namespace filterproc {

namespace {

constexpr std::string_view anything = "*";

bool is_used(const TFILTER& filter, std::size_t condition) {
    return filter.modes[condition] != TMODE::UNUSED && !filter.patterns[condition].empty();
}

template <std::size_t N, class Code>
bool is_on(const std::array<bool, N>& switches, Code code) {
    const std::size_t index = enumeration::code(code);
    return index < N && switches[index];
}

// Returns the texts that the conditions check, in the order of the conditions.
std::array<std::string_view, 6> texts_of(const sqlrec32::TLOGREC& entry) {
    return {entry.text_2, entry.text_6, entry.text_5, entry.text_7, entry.text_8, entry.text_9};
}

} // namespace

std::string Build(const TFILTER& filter) {
    std::string text(is_used(filter, 0) ? filter.patterns[0] : anything);
    if (is_used(filter, 1)) {
        const bool either = filter.modes[0] == TMODE::OR && filter.modes[1] == TMODE::OR;
        text += (either ? " OR " : " AND ") + filter.patterns[1];
    }
    return text;
}

void Parse(TFILTER& filter, std::string_view text) {
    const auto set = [&filter](std::size_t condition, std::string_view pattern, TMODE mode) {
        const bool used = !pattern.empty() && pattern != anything;
        filter.patterns[condition] = used ? pattern : "";
        filter.modes[condition] = used ? mode : TMODE::UNUSED;
    };
    set(0, "", TMODE::UNUSED);
    set(1, "", TMODE::UNUSED);

    const line_parser::TTOKENLIST tokens = line_parser::Parse(text);
    if (tokens.empty()) return;
    if (tokens.size() < 3) return set(0, tokens[0], TMODE::AND);
    if (tokens[1] != "AND" && tokens[1] != "OR") return;
    // If only one of the two conditions is used, it must be met, whatever the word between them is.
    const bool either = tokens[1] == "OR" && tokens[0] != anything && tokens[2] != anything;
    set(0, tokens[0], either ? TMODE::OR : TMODE::AND);
    set(1, tokens[2], either ? TMODE::OR : TMODE::AND);
}

bool Is_Active(const TFILTER& filter) {
    const auto is_off = [](bool on) { return !on; };
    return std::ranges::any_of(filter.modes, [](TMODE mode) { return mode != TMODE::UNUSED; }) ||
           std::ranges::any_of(filter.severities, is_off) || std::ranges::any_of(filter.log_types, is_off) ||
           filter.override_word != 0;
}

TCOMPILED Compile(const TFILTER& filter) {
    TCOMPILED compiled;
    std::ranges::transform(filter.patterns, compiled.begin(),
                           [](const std::string& pattern) { return fnmatch::Compile_Regexp(pattern); });
    return compiled;
}

bool Matches(const sqlrec32::TLOGREC& entry, const TFILTER& filter, const TCOMPILED& compiled) {
    const bool overridden = filter.override_word != 0;
    if (!is_on(filter.severities, entry.severity)) return false;
    if (!overridden && !is_on(filter.log_types, entry.log_type)) return false;

    const auto texts = texts_of(entry);
    bool has_either = false, either_met = false;
    for (std::size_t i = overridden ? 2 : 0; i < texts.size(); ++i) {
        const auto met = [&] { return fnmatch::Match_Pattern(texts[i], filter.patterns[i], compiled[i]); };
        if (filter.modes[i] == TMODE::AND && !met()) return false;
        if (filter.modes[i] == TMODE::OR) {
            has_either = true;
            either_met = either_met || met();
        }
    }
    return !has_either || either_met;
}

} // namespace filterproc
