// The sources from which a help document can come.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/enumeration.h"

namespace html_types {

ENUMERATION(HELP_KIND, std::uint8_t, NoHelp, HelpByServer, HelpFileChm, HelpWebKRV, HelpWebServerConfluence, HelpWebServerHtml,
            HelpSharedDir, HelpLocalNordaDir, HelpLocalApplDir, HelpLocalAnyPath)

// Returns the kind with this name (case-insensitive), or NoHelp for any other text.
HELP_KIND Value(std::string_view text);

} // namespace html_types
