#include "foundation/text/auxutil.h"

#include <algorithm>

#include "foundation/text/charenc_conv.h"

namespace auxutil {

namespace {

constexpr std::string_view white_space = " \t\n\v\f\r";

// What follows the white space at the start of the text, or nothing when there is none.
std::string_view behind_space(std::string_view text) {
    const std::size_t end = std::min(text.find_first_not_of(white_space), text.size());
    return end == 0 ? std::string_view() : text.substr(end);
}

// `word` is in upper case, and a letter differs from its small form in one bit.
bool begins_with(std::string_view text, std::string_view word) {
    return text.size() >= word.size() && std::ranges::equal(word, text.substr(0, word.size()), [](char upper, char any) {
               return upper == any || (upper | 0x20) == any;
           });
}

bool begins_order_by(std::string_view text) {
    const std::string_view order = behind_space(text);
    return begins_with(order, "ORDER") && begins_with(behind_space(order.substr(5)), "BY");
}

// The offset of the clause's white space, or the text's length.
std::size_t find_order_by(std::string_view sql) {
    int depth = 0;
    std::size_t at = 0;
    while (at < sql.size()) {
        const char character = sql[at];
        if (character == '\'' || character == '"') {
            // A doubled quote inside a quoted text ends it and begins the next one.
            at = std::min(sql.find(character, at + 1), sql.size() - 1);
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

} // namespace auxutil
