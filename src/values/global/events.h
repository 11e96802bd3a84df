// Tests if a value meets the condition that an event kind names.
#pragma once

#include "values/global/value.h"

namespace global {

struct EventResult {
    bool occurred = false;
    // `VALID` if the test has a result. `WEAK` is copied from the value if the result depends on its payload or limit state.
    TVALUESTATUS status;
};

// The status of the result keeps the bits of `status` above the eleven flags. `invert` inverts the result, except for an
// invalid value and an oscillating Boolean (`BOSC`): their result is always false. Throws a range error for an event or a
// Boolean payload outside its list.
EventResult Event_Occurs(const TUNIVAL& value, TEVENTKIND event, bool invert, TVALUESTATUS status);

} // namespace global
