// Where a help document comes from.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/enumeration.h"

namespace html_types {

ENUMERATION(HELP_KIND, std::uint8_t, NoHelp, HelpByServer, HelpFileChm, HelpWebKRV, HelpWebServerConfluence, HelpWebServerHtml,
            HelpSharedDir, HelpLocalNordaDir, HelpLocalApplDir, HelpLocalAnyPath)

// The kind with this name in any letter case; NoHelp for any other text.
HELP_KIND Value(std::string_view text);

} // namespace html_types
