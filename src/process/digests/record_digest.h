// The digest of a record value. With it, two processes can compare a structured object without sending it.
//
//     digest  = MD5 of "EMPTY", or of {element}
//     element = 11*("TRUE" | "FALSE") limit:image alarm-type:u8 value-type:image flags:u16 time:f64 alarm-time:f64 payload
//
// The payload of an element that is not valid is "0". Ids are included only as the payload of a `NAN` element.
#pragma once

#include <optional>
#include <string>

#include "values/global/value.h"

namespace global {

// Returns 32 hexadecimal digits in lower case, or nothing if the value is not a record. Throws a range error for a code outside
// its list.
std::optional<std::string> Rec_Digest(const TUNIVAL& value);

} // namespace global
