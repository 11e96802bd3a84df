#include "foundation/text/help_sources.h"

#include "foundation/text/letters/case_map.h"

namespace html_types {

HELP_KIND Value(std::string_view text) {
    for (const HELP_KIND kind : enumeration::values<HELP_KIND>()) {
        if (krvu::sfutf8::utils::Equal_Ignore_Case(text, enumeration::image(kind))) return kind;
    }
    return HELP_KIND::NoHelp;
}

} // namespace html_types
