// Whether a value meets the condition that an event kind names.
#pragma once

#include "values/global/value.h"

namespace global {

struct EventResult {
    bool occurred = false;
    // `VALID` when the question has an answer, and `WEAK` from the value where its payload or limit decides.
    TVALUESTATUS status;
};

// The result's status keeps the bits of `status` above the eleven flags. `invert` leaves alone the False of an invalid value
// and of an oscillating one. A range error for an event or a Boolean payload outside its list.
EventResult Event_Occurs(const TUNIVAL& value, TEVENTKIND event, bool invert, TVALUESTATUS status);

} // namespace global
