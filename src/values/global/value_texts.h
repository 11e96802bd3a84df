// Short texts of values and their parts, for traces and diagnostic dumps.
//
// What a damaged value cannot show is "<exception>": no trace line is lost because of it.
#pragma once

#include <cstdint>
#include <string>

#include "values/global/value.h"
#include "values/nrcalendar/clock.h"

namespace global::textutils {

// The payload: "(invalid)" without `VALID`, "Array" and "Record" for what holds elements.
std::string Value_Image(const TUNIVAL& value);

// "TimeAbsolute". Padded, the name stands at the left of so many blanks; a width below 12, the longest name, gives only blanks.
std::string Kind_Name(TUNIVALKIND kind);
std::string Kind_Name_Padded(TUNIVALKIND kind, std::int32_t width);

// "31.12.2024 23:59:59.999" in local time, "(null)" for the time 0. `Time_Image_LNK` writes it in UTC.
std::string Time_Image(nrcalendar::TTIME time);
std::string Time_Image_LNK(nrcalendar::TTIME time);

// "yes" and "no".
std::string Bool_Image(bool value);

// "T" or "F" for each flag, `FA` first: "T,F,...".
std::string Flags_Image(TFLAGS flags);

} // namespace global::textutils
