#include "values/nrcalendar/pictures.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>

#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/number_texts.h"

namespace nrcalendar {

namespace {

constexpr std::size_t absent = std::string::npos;

// Replaces the first occurrence of the group with the last digits of the number, and returns its position.
std::size_t put_number(std::string& text, std::string_view group, std::int32_t number) {
    const std::size_t place = text.find(group);
    if (place == absent) return place;
    com_lib::Put_Digits(number, std::span(text).subspan(place, group.size()));
    return place;
}

// The order is important because groups overlap: "mss" must be replaced before "mm" and "ss".
std::size_t put_clock(std::string& text, const ClockTime& shown) {
    put_number(text, "rrrr", shown.date.year);
    put_number(text, "rr", shown.date.year);
    put_number(text, "yyyy", shown.date.year);
    put_number(text, "yy", shown.date.year);
    put_number(text, "dd", shown.date.day);
    put_number(text, "mss", shown.millisecond);
    put_number(text, "mm", shown.date.month);
    put_number(text, "ss", shown.second);
    const std::size_t hour = put_number(text, "hh", shown.hour);
    put_number(text, "mi", shown.minute);
    return hour;
}

bool contains(std::string_view text, std::string_view group) { return text.find(group) != absent; }

void put_weekday(std::string& text, std::int32_t weekday) {
    struct Keys {
        std::string_view group;
        std::array<std::string_view, 7> texts;
    };
    static constexpr Keys all_keys[] = {
        {"tttt", {"{!Monday}", "{!Tuesday}", "{!Wednesday}", "{!Thursday}", "{!Friday}", "{!Saturday}", "{!Sunday}"}},
        {"ttt", {"{!Mon}", "{!Tue}", "{!Wed}", "{!Thu}", "{!Fri}", "{!Sat}", "{!Sun}"}},
        {"tt", {"{!Mo}", "{!Tu}", "{!We}", "{!Th}", "{!Fr}", "{!Sa}", "{!Su}"}},
    };
    for (const auto& [group, texts] : all_keys) {
        if (const std::size_t place = text.find(group); place != absent) {
            text.replace(place, group.size(), texts[static_cast<std::size_t>(weekday)]);
        }
    }
}

// Replaces the repeated letter at `place` with a number. At most five letters are replaced. A number with more digits makes the
// text longer.
void put_run(std::string& text, std::size_t place, std::int32_t number) {
    const std::size_t end = std::min({text.find_first_not_of(text[place], place), text.size(), place + 5});
    const std::string digits = number::decimal(number);
    const std::size_t width = end - place;
    text.replace(place, width, std::string(std::max(width, digits.size()) - digits.size(), '0') + digits);
}

struct Unit {
    std::string_view group;
    std::int32_t number;
    std::string_view prefix; // put in front of a mask that does not contain the unit
};

// The groups that must be put in front of the mask: from the largest unit that is not 0 in the interval to the last one before
// the first unit of the mask.
std::string missing_units(std::string_view mask, std::span<const Unit> units) {
    const auto present = std::ranges::find_if(units, [&](const Unit& unit) { return contains(mask, unit.group); });
    const auto largest = std::find_if(units.begin(), present, [](const Unit& unit) { return unit.number != 0; });
    std::string groups;
    std::for_each(largest, present, [&](const Unit& unit) { groups += unit.prefix; });
    return groups;
}

std::string question_marks(std::string text) {
    for (const std::string_view group : {"ddd", "mss", "dd", "hhhhh", "hhhh", "hhh", "hh", "mi", "ss"}) {
        if (const std::size_t place = text.find(group); place != absent) text.replace(place, group.size(), group.size(), '?');
    }
    return text;
}

} // namespace

std::string Image(TTIME time, std::string_view mask, std::int32_t zone) {
    return Format(time, mask, Repeated_Hour_Mark(time, zone), zone);
}

std::string Image_With_Mask(TTIME time, std::string_view mask, std::int32_t zone) {
    return Format(time, mask, RepeatedHourMark::None, zone);
}

std::string Format(TTIME time, std::string_view mask, RepeatedHourMark mark, std::int32_t zone) {
    std::string text(mask);
    const std::size_t hour = put_clock(text, Split_Local(time, zone));
    if (hour != absent && mark != RepeatedHourMark::None) text[hour] = mark == RepeatedHourMark::First ? 'A' : 'B';

    // These calculations are slow, and some fail for times outside the calendar. So they are made only if the mask contains
    // their groups.
    if (contains(text, "ww")) put_number(text, "ww", Week_Number(time, zone));
    for (const std::string_view group : {"HH", "hb"}) {
        if (contains(text, group)) put_number(text, group, Hour_Number(time, zone));
    }
    if (contains(text, "tt")) put_weekday(text, Day_Of_Week(time, zone));
    return text;
}

std::string Image_With_Offset(TTIME time, std::int32_t offset, std::string_view mask) {
    const ClockTime shown = clock_time(Split_UTC(time + offset));
    std::string text = clock_image(shown, mask);
    put_number(text, "hb", shown.hour + 1);
    return text;
}

std::string clock_image(const ClockTime& shown, std::string_view mask) {
    std::string text(mask);
    put_clock(text, shown);
    return text;
}

std::string Interval_Image(TINTERVAL interval, std::string_view mask) {
    constexpr double most_days = 24'855;
    std::string text(mask);
    const double size = rounded_ms_count(std::abs(interval));
    if (!(size < most_days * 86'400'000)) return question_marks(std::move(text));
    const auto milliseconds = static_cast<std::int64_t>(size);
    const auto seconds = static_cast<std::int32_t>(milliseconds / 1000);
    const std::int32_t days = seconds / 86'400;
    const std::array<Unit, 4> units{{{"dd", days, days >= 100 ? "ddd " : "dd "},
                                     {"hh", seconds / 3600 % 24, "hh:"},
                                     {"mi", seconds / 60 % 60, "mi:"},
                                     {"ss", seconds % 60, "ss."}}};

    const std::size_t fraction = put_number(text, "mss", static_cast<std::int32_t>(milliseconds % 1000));
    std::size_t first = contains(text, "dd") ? absent : text.find("hhh");
    if (first != absent) {
        if (seconds / 3600 >= 100'000) checked::fail("more hours than a picture holds");
        put_run(text, first, seconds / 3600);
    } else {
        text.insert(0, missing_units(text, units));
    }
    for (const Unit& unit : units) {
        const std::size_t place = text.find(unit.group);
        if (place == absent) continue;
        if (first == absent) first = place;
        if (unit.group == "dd") {
            put_run(text, place, unit.number);
        } else {
            put_number(text, unit.group, unit.number);
        }
    }
    if (first == absent) first = fraction;
    if (interval < 0 && first != absent) text.insert(first, "-");
    return text;
}

} // namespace nrcalendar
