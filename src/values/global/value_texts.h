// Short texts for values and their parts, for traces and diagnostic dumps.
//
// If a part of a damaged value has no text, it is shown as "<exception>", so that the trace line is still written.
#pragma once

#include <cstdint>
#include <string>

#include "values/global/value.h"
#include "values/nrcalendar/clock.h"

namespace global::textutils {

// The text of the payload. A value without `VALID` gives "(invalid)", arrays and records give "Array" and "Record".
std::string Value_Image(const TUNIVAL& value);

// The name of the kind, for example "TimeAbsolute". `Kind_Name_Padded` adds blanks on the right up to `width`. If `width` is
// below 12, the length of the longest name, the text consists only of blanks.
std::string Kind_Name(TUNIVALKIND kind);
std::string Kind_Name_Padded(TUNIVALKIND kind, std::int32_t width);

// "31.12.2024 23:59:59.999" in local time, or "(null)" for the time 0. `Time_Image_LNK` uses UTC.
std::string Time_Image(nrcalendar::TTIME time);
std::string Time_Image_LNK(nrcalendar::TTIME time);

// "yes" and "no".
std::string Bool_Image(bool value);

// "T" or "F" for each flag, starting with `FA`: "T,F,...".
std::string Flags_Image(TFLAGS flags);

} // namespace global::textutils
