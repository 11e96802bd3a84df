// Times and intervals read back from text: by the pictures of `pictures.h`, or from the forms that people write.
//
// A text that does not have the structure asked for is a TIME_ERROR, and so is a date or an hour that does not exist; a number
// that is missing or outside its range is a range error.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "values/nrcalendar/calendar.h"

namespace nrcalendar {

// --- by a picture

// Walks mask and text side by side: numbers may be shorter than their group, and blanks may stand before them. Every other
// character of the mask passes over one of the text, whatever it is. What the text does not reach is the start of 1972, or of
// the day. An hour with the letter "A" or "B" must be the one that comes twice; without a letter that is its second occurrence.
TTIME Value(std::string_view text, std::string_view mask, std::int32_t zone);

// The same with each number exactly where the mask has its group. A part that the mask leaves out is 0, which is no date unless
// `default_date` makes it the start of 1972.
TTIME Value_Fixed(std::string_view text, std::string_view mask, bool default_date, std::int32_t zone);

// The same two at a fixed offset, without summer time.
TTIME Value_At_Offset(std::string_view text, std::string_view mask, std::int32_t offset);
TTIME Value_Fixed_At_Offset(std::string_view text, std::string_view mask, std::int32_t offset);

// What they read before any calendar is asked.
struct ParsedTime {
    ClockTime reading;
    bool marked = false;           // the hour had a letter
    bool first_occurrence = false; // and it was "A"
};
ParsedTime Scan_Fields(std::string_view text, std::string_view mask, std::int32_t zone);
ParsedTime Parse_Fields(std::string_view text, std::string_view mask);

// A reading as a time. From 24 on the hours belong to the next day.
TTIME Time_Of_Fields(ClockTime reading, std::int32_t zone, bool first_occurrence = false);

// The groups of an interval are d to dddd, h to hhhh, mi, ss and mss.
TINTERVAL Interval_Value(std::string_view text, std::string_view mask);

// --- as people write them; blanks around ":" and "-" and more than one blank do not matter

std::string Normalize_Blanks(std::string_view text);

// "hh:mi:ss dd-mm-yyyy". Minutes count only with the ":" behind them; without them, or without a date, the day is 1972-01-01.
// Years of two digits reach from 1998 to 2097.
TTIME Value_Time_Date(std::string_view text, bool two_digit_year, std::int32_t zone);

// "dd-mm-yyyy hh:mi:ss.mss". The blank behind the date must be there; a part of the time counts only with the separator behind
// it.
TTIME Value_Date_Time(std::string_view text, std::int32_t zone);

// "days hh:mi:ss.mss": the seconds as a decimal number, or with a count of milliseconds behind the point.
TINTERVAL Interval_Value_Decimal(std::string_view text);
TINTERVAL Interval_Value_Ms(std::string_view text);

} // namespace nrcalendar
