// Reads times and intervals from text: with a picture (pictures.h), or in the formats in which people write them.
//
// All functions throw TIME_ERROR if the text does not have the expected structure, or if its date or hour does not exist. They
// throw a range error if a number is missing or outside its range.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "values/nrcalendar/calendar.h"

namespace nrcalendar {

// --- with a picture

// Reads the text and the mask in parallel. A number can have fewer digits than its group, and blanks before it. For every other
// character of the mask, one character of the text is skipped, whatever it is. If the text or the mask does not contain a part,
// the start of 1972 or of the day is used for it. An hour with the letter "A" or "B" must be the hour that occurs twice when
// summer time ends. Without a letter, this hour means its second occurrence.
TTIME Value(std::string_view text, std::string_view mask, std::int32_t zone);

// Like `Value`, but each number must be exactly at the position of its group in the mask. A part that the mask does not contain
// is 0. This is not a valid date, unless `default_date` replaces it by the start of 1972.
TTIME Value_Fixed(std::string_view text, std::string_view mask, bool default_date, std::int32_t zone);

// Like `Value` and `Value_Fixed`, but with a fixed offset and without summer time.
TTIME Value_At_Offset(std::string_view text, std::string_view mask, std::int32_t offset);
TTIME Value_Fixed_At_Offset(std::string_view text, std::string_view mask, std::int32_t offset);

// The fields that `Value` and `Value_Fixed` read from the text, before they convert them to a time.
struct ParsedTime {
    ClockTime reading;
    bool marked = false;           // the hour had a letter
    bool first_occurrence = false; // the letter was "A"
};
ParsedTime Scan_Fields(std::string_view text, std::string_view mask, std::int32_t zone);
ParsedTime Parse_Fields(std::string_view text, std::string_view mask);

// Converts a local date and time to a time. Hours from 24 on belong to the next day.
TTIME Time_Of_Fields(ClockTime reading, std::int32_t zone, bool first_occurrence = false);

// An interval can have these groups in its mask: d to dddd, h to hhhh, mi, ss and mss.
TINTERVAL Interval_Value(std::string_view text, std::string_view mask);

// --- as people write them; blanks around ":" and "-" and repeated blanks are ignored

std::string Normalize_Blanks(std::string_view text);

// "hh:mi:ss dd-mm-yyyy". The minutes are read only if a ":" follows them. If they are not read, or if there is no date, the day
// is 1972-01-01. Years of two digits mean 1998 to 2097.
TTIME Value_Time_Date(std::string_view text, bool two_digit_year, std::int32_t zone);

// "dd-mm-yyyy hh:mi:ss.mss". A blank must follow the date. A part of the time is read only if its separator follows it.
TTIME Value_Date_Time(std::string_view text, std::int32_t zone);

// "days hh:mi:ss.mss". `Interval_Value_Decimal` reads the seconds as a decimal number, `Interval_Value_Ms` reads the digits
// after the point as a number of milliseconds.
TINTERVAL Interval_Value_Decimal(std::string_view text);
TINTERVAL Interval_Value_Ms(std::string_view text);

} // namespace nrcalendar
