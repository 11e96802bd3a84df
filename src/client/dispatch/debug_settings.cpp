#include "client/dispatch/debug_settings.h"

#include <algorithm>
#include <string_view>

#include "process/diagnostics/debug_categories.h"

namespace client {

namespace {

void Apply_Debug_Pattern(std::string_view word) {
    const bool on = word.front() != '-';
    if (word.front() == '+' || word.front() == '-') word.remove_prefix(1);
    debuginfo::Set_By_Pattern(word, on, true);
}

} // namespace

void On_Set_Debug_Info(const m::CSETDEBUGINFO& message) {
    std::string_view rest = message.settings;
    while (!rest.empty()) {
        const std::string_view word = rest.substr(0, rest.find(' '));
        if (!word.empty()) Apply_Debug_Pattern(word);
        rest.remove_prefix(std::min(rest.size(), word.size() + 1));
    }
}

} // namespace client
