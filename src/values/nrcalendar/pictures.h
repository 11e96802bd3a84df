// Times and intervals as text by a picture: a mask in which groups of letters stand for parts of the time. Everything else in
// the mask is copied, and so is a group's second occurrence.
//
//     rrrr yyyy  year            hh   hour 00 to 23            mss  millisecond
//     rr yy      year, 2 digits  mi   minute                   ww   week of the year
//     mm         month           ss   second                   tttt ttt tt  weekday, as a key for translation: "{!Monday}"
//     dd         day             HH hb  number of the hour within its day, 01 to 25
//
// Pictures of intervals know ddd (days, also with other numbers of letters), hh, mi, ss and mss; hhh, where the mask has no
// days, holds all hours.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "values/nrcalendar/days.h"

namespace nrcalendar {

inline constexpr std::string_view Mask_Ms = "dd-mm-rrrr hh:mi:ss.mss";
inline constexpr std::string_view Mask_Sec = "dd-mm-rrrr hh:mi:ss";
inline constexpr std::string_view Mask_Min = "dd-mm-rrrr hh:mi";

// The time in the local time of a zone. When summer time ends, the hour that comes twice is written "A2" and "B2".
std::string Image(TTIME time, std::string_view mask, std::int32_t zone);

// The same without these letters, and with the letter that the caller asks for.
std::string Image_With_Mask(TTIME time, std::string_view mask, std::int32_t zone);
std::string Format(TTIME time, std::string_view mask, RepeatedHourMark mark, std::int32_t zone);

// The time at a fixed offset, without summer time. Weeks, weekdays and HH are copied like other text.
std::string Image_With_Offset(TTIME time, std::int32_t offset, std::string_view mask);

// What a clock shows; hb is copied, too.
std::string clock_image(const ClockTime& shown, std::string_view mask);

// An interval never loses its larger units: those that the mask leaves out are put in front of it ("ss.mss" gives "01:15.500"
// for 75.5 seconds), and too short a field of days or of all hours grows. A minus sign stands before the first field. An
// interval of more than 24,854 days, or that is no number, shows question marks. A range error for 100,000 hours or more in
// "hhh".
std::string Interval_Image(TINTERVAL interval, std::string_view mask);

} // namespace nrcalendar
