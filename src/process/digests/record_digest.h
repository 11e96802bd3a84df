// The digest of a record value, by which two processes compare a structured object without sending it.
//
//     digest  = MD5 of "EMPTY", or of {element}
//     element = 11*("TRUE" | "FALSE") limit:image alarm-type:u8 value-type:image flags:u16 time:f64 alarm-time:f64 payload
//
// The payload of an element that is not valid is "0". Ids count only as the payload of a `NAN` element.
#pragma once

#include <optional>
#include <string>

#include "values/global/value.h"

namespace global {

// 32 lower-case digits; nothing for a value that is no record. A range error for a code outside its list.
std::optional<std::string> Rec_Digest(const TUNIVAL& value);

} // namespace global
