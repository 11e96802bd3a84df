// What a remote console and the process that it watches say to each other.
#pragma once

#include <cstdint>

#include "console/hub/hub.h"
#include "messages/messdc/connection_control.h"

namespace messdc::evv {

// The console asks for the lines.
struct CCONOSTART2 : CDM {
    std::uint64_t Value = 0; // means nothing to this process

    void fields(auto&& f) {
        CDM::fields(f);
        f(Value);
    }
    bool operator==(const CCONOSTART2&) const = default;
};

// A line, or a piece of one. The colour's four bytes are red, green, blue, and whether it is the default one.
struct CDMCONOENTRY : CDM {
    cono::Line_Record Line;

    void fields(auto&& f) {
        CDM::fields(f);
        f(Line.sequence, Line.time, Line.text, Line.kind, Line.colour, Line.line_end);
    }
    bool operator==(const CDMCONOENTRY&) const = default;
};

} // namespace messdc::evv
