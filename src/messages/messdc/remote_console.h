// The messages between a remote console and the process that it watches.
#pragma once

#include <cstdint>

#include "console/hub/hub.h"
#include "messages/messdc/connection_control.h"

namespace messdc::evv {

// The console sends this message to get the lines.
struct CCONOSTART2 : CDM {
    std::uint64_t Value = 0; // not used by this process

    void fields(auto&& f) {
        CDM::fields(f);
        f(Value);
    }
    bool operator==(const CCONOSTART2&) const = default;
};

// A line, or a part of one. The four bytes of the colour are red, green, blue, and whether it is the default colour.
struct CDMCONOENTRY : CDM {
    cono::Line_Record Line;

    void fields(auto&& f) {
        CDM::fields(f);
        f(Line.sequence, Line.time, Line.text, Line.kind, Line.colour, Line.line_end);
    }
    bool operator==(const CDMCONOENTRY&) const = default;
};

} // namespace messdc::evv
