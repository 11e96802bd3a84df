#include "foundation/text/line_parser.h"

#include <algorithm>

namespace line_parser {

namespace {

// Separators and quotes are ASCII characters. In UTF-8, their bytes never occur inside another character.
bool is_separator(char c) { return static_cast<unsigned char>(c) <= ' '; }

// Returns the length of the token at the start of the text.
std::size_t token_length(std::string_view text) {
    const auto end = std::ranges::find_if(text, [](char c) { return is_separator(c) || c == '"'; });
    const auto length = static_cast<std::size_t>(end - text.begin());
    if (end == text.end() || *end != '"') return length;
    const auto closing = text.find('"', length + 1);
    return closing == std::string_view::npos ? text.size() : closing + 1;
}

} // namespace

TTOKENLIST Parse(std::string_view line) {
    TTOKENLIST tokens;
    while (true) {
        line.remove_prefix(static_cast<std::size_t>(std::ranges::find_if_not(line, is_separator) - line.begin()));
        if (line.empty()) return tokens;
        const std::size_t length = token_length(line);
        tokens.emplace_back(line.substr(0, length));
        line.remove_prefix(length);
    }
}

std::string Token(const TTOKENLIST& tokens, std::ptrdiff_t index) {
    if (index >= std::ssize(tokens)) throw INVALID_INDEX("line_parser:216");
    if (tokens.empty()) throw UNEXPECTED_ERROR("line_parser:223");
    return tokens[static_cast<std::size_t>(std::max<std::ptrdiff_t>(index, 0))];
}

} // namespace line_parser
