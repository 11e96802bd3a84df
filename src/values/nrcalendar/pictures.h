// Writes times and intervals as text. A picture (also called mask) describes the format: groups of letters in it are replaced
// with the parts of the time. All other characters are copied, and also the second occurrence of a group.
//
//     rrrr yyyy  year            hh   hour 00 to 23            mss  millisecond
//     rr yy      year, 2 digits  mi   minute                   ww   week of the year
//     mm         month           ss   second                   tttt ttt tt  weekday, as a key for translation: "{!Monday}"
//     dd         day             HH hb  number of the hour within its day, 01 to 25
//
// Pictures of intervals can contain ddd (days, also with another number of letters), hh, mi, ss and mss. If the mask has no
// days, hhh is the total number of hours.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "values/nrcalendar/days.h"

namespace nrcalendar {

inline constexpr std::string_view Mask_Ms = "dd-mm-rrrr hh:mi:ss.mss";
inline constexpr std::string_view Mask_Sec = "dd-mm-rrrr hh:mi:ss";
inline constexpr std::string_view Mask_Min = "dd-mm-rrrr hh:mi";

// Writes the time in the local time of a zone. When summer time ends, one hour occurs twice; its two occurrences are written as
// "A2" and "B2".
std::string Image(TTIME time, std::string_view mask, std::int32_t zone);

// Like `Image`, but `Image_With_Mask` never writes such a letter, and `Format` writes the letter that the caller selects.
std::string Image_With_Mask(TTIME time, std::string_view mask, std::int32_t zone);
std::string Format(TTIME time, std::string_view mask, RepeatedHourMark mark, std::int32_t zone);

// Writes the time at a fixed offset, without summer time. The groups for weeks, weekdays and HH are copied like other text.
std::string Image_With_Offset(TTIME time, std::int32_t offset, std::string_view mask);

// Writes the time that a clock shows. The group hb is also copied.
std::string clock_image(const ClockTime& shown, std::string_view mask);

// Writes an interval with all of its larger units: those that the mask does not contain are put in front of it ("ss.mss" gives
// "01:15.500" for 75.5 seconds). If the field for the days or for all hours is too short, it becomes longer. A minus sign is
// written before the first field. An interval of more than 24,854 days, or a NaN, gives question marks. Throws a range error
// for 100,000 hours or more in "hhh".
std::string Interval_Image(TINTERVAL interval, std::string_view mask);

} // namespace nrcalendar
