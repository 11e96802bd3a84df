#include "values/nrcalendar/parsing.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstddef>
#include <optional>
#include <span>

#include "foundation/text/letters/utf8.h"
#include "values/nrcalendar/days.h"

namespace nrcalendar {

namespace {

// Converts the text to one byte for each character, so that a text and its mask have the same positions. A character above 0xFF
// becomes a blank.
std::string characters(std::string_view text) {
    std::string result;
    for (const char32_t character : krvu::sfutf8::To_UTF32(text)) {
        result += character <= 0xFF ? static_cast<char>(character) : ' ';
    }
    return result;
}

bool is_digit(char character) { return character >= '0' && character <= '9'; }

template <class Number>
std::optional<Number> to_number(std::string_view text) {
    const std::size_t start = text.find_first_not_of(' ');
    if (start == std::string_view::npos) return std::nullopt;
    text = text.substr(start, text.find_last_not_of(' ') + 1 - start);
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

// --- the scan of a text by a mask

// A mask can contain each part only once, in any of its groups. "rr" and "rrrr" are the same part, "yy" and "yyyy" are two
// different ones.
enum class Part : std::uint8_t { Year, ShortYear, LongYear, Month, Day, Hour, Minute, Second, Millisecond };

struct Group {
    std::string_view letters;
    Part part;
    std::int32_t added = 0;
};

// At each position, the mask is compared with the groups in this order.
constexpr Group time_groups[] = {
    {"rrrr", Part::Year}, {"rr", Part::Year, 2000},   {"yyyy", Part::LongYear}, {"yy", Part::ShortYear, 2000},
    {"mm", Part::Month},  {"dd", Part::Day},          {"hh", Part::Hour},       {"mi", Part::Minute},
    {"ss", Part::Second}, {"mss", Part::Millisecond},
};
constexpr Group interval_groups[] = {
    {"dddd", Part::Day},  {"ddd", Part::Day},   {"dd", Part::Day},          {"d", Part::Day},
    {"hhhh", Part::Hour}, {"hhh", Part::Hour},  {"hh", Part::Hour},         {"h", Part::Hour},
    {"mi", Part::Minute}, {"ss", Part::Second}, {"mss", Part::Millisecond},
};

class Scan {
public:
    Scan(std::string_view text, std::string_view mask, std::span<const Group> groups, bool hour_letters)
        : text_(characters(text)), hour_letters_(hour_letters) {
        const std::string walked = characters(mask);
        if (walked.empty()) throw TIME_ERROR("empty mask");
        for (std::size_t at = 0; at < walked.size() && position_ < text_.size();) {
            const auto group = std::ranges::find_if(groups, [&](const Group& candidate) {
                return std::string_view(walked).substr(at).starts_with(candidate.letters);
            });
            if (group == groups.end()) {
                ++at;
                ++position_;
            } else {
                at += group->letters.size();
                read(*group);
            }
        }
    }

    std::optional<std::int32_t> find(Part part) const { return numbers_[static_cast<std::size_t>(part)]; }
    std::int32_t get(Part part, std::int32_t absent = 0) const { return find(part).value_or(absent); }
    // Returns 'A', 'B', or 0 if the hour has no letter.
    char hour_letter() const { return hour_letter_; }

private:
    void read(const Group& group) {
        std::optional<std::int32_t>& number = numbers_[static_cast<std::size_t>(group.part)];
        if (number) throw TIME_ERROR("a mask that asks twice for the same");
        skip_to_digits(hour_letters_ && group.part == Part::Hour);
        const std::string_view field = std::string_view(text_).substr(position_, group.letters.size());
        const std::string_view digits =
            field.substr(0, static_cast<std::size_t>(std::ranges::find_if_not(field, is_digit) - field.begin()));
        number = to_number<std::int32_t>(digits);
        if (!number) checked::fail("a time without a number that its mask asks for");
        *number += group.added;
        position_ += digits.size();
    }

    void skip_to_digits(bool letters) {
        for (; position_ < text_.size(); ++position_) {
            const char character = text_[position_];
            if (letters && (character == 'A' || character == 'B')) {
                if (hour_letter_ != 0) throw TIME_ERROR("two letters before an hour");
                hour_letter_ = character;
            } else if (character != ' ') {
                return;
            }
        }
    }

    std::string text_;
    std::size_t position_ = 0;
    std::array<std::optional<std::int32_t>, 9> numbers_;
    bool hour_letters_;
    char hour_letter_ = 0;
};

TTIME time_of(const ParsedTime& parsed, std::int32_t zone) {
    const ClockTime& reading = parsed.reading;
    const TTIME time = Time_Of_Fields(reading, zone);
    if (!parsed.marked) return time;
    if (!Is_Repeated_Local_Hour(reading.date, reading.hour, zone)) throw TIME_ERROR("a letter before an hour that comes once");
    return parsed.first_occurrence ? time - Summer_Time_Shift() : time;
}

// --- free text

// A text that is read from its start, part by part.
class FreeText {
public:
    explicit FreeText(std::string_view text) : text_(Normalize_Blanks(text)) {}

    bool empty() const { return text_.empty(); }
    bool has(char separator) const { return text_.find(separator) != std::string::npos; }

    // Returns the number before the separator, and removes both from the text.
    std::int32_t number_before(char separator) {
        const std::size_t end = text_.find(separator);
        if (end == std::string::npos) throw TIME_ERROR("a separator is missing");
        const auto number = to_number<std::int32_t>(text_.substr(0, end));
        text_.erase(0, end + 1);
        return existing(number);
    }
    std::int32_t number_before_if(char separator) { return has(separator) ? number_before(separator) : 0; }

    template <class Number>
    Number last_number() {
        return existing(to_number<Number>(std::exchange(text_, {})));
    }

private:
    template <class Number>
    static Number existing(std::optional<Number> number) {
        if (!number) throw TIME_ERROR("a number is missing");
        return *number;
    }

    std::string text_;
};

// Years of two digits mean 1998 to 2097. Numbers from 100 on continue the count from 1900, so 100 is 2000.
std::int32_t full_year(std::int32_t year) {
    if (year < 0 || year > 199) checked::fail("year outside its range");
    return year + (year <= 97 ? 2000 : 1900);
}

IntervalParts whole_minutes(FreeText& text) {
    IntervalParts parts;
    parts.days = text.number_before(' ');
    parts.hours = text.number_before(':');
    parts.minutes = text.number_before(':');
    return parts;
}

} // namespace

TTIME Value(std::string_view text, std::string_view mask, std::int32_t zone) {
    return time_of(Scan_Fields(text, mask, zone), zone);
}

TTIME Value_Fixed(std::string_view text, std::string_view mask, bool default_date, std::int32_t zone) {
    ParsedTime parsed = Parse_Fields(text, mask);
    if (default_date) {
        Date& date = parsed.reading.date;
        if (date.year == 0) date.year = 1972;
        if (date.month == 0) date.month = 1;
        if (date.day == 0) date.day = 1;
    }
    return time_of(parsed, zone);
}

TTIME Value_At_Offset(std::string_view text, std::string_view mask, std::int32_t offset) {
    return time_of_utc_clock(Scan_Fields(text, mask, offset).reading) - offset;
}

TTIME Value_Fixed_At_Offset(std::string_view text, std::string_view mask, std::int32_t offset) {
    return time_of_utc_clock(Parse_Fields(text, mask).reading) - offset;
}

ParsedTime Scan_Fields(std::string_view text, std::string_view mask, std::int32_t zone) {
    const Scan scan(text, mask, time_groups, true);
    const std::int32_t year = scan.find(Part::Year).value_or(scan.get(Part::ShortYear, scan.get(Part::LongYear, 1972)));
    const ClockTime reading{.date = {year, scan.get(Part::Month, 1), scan.get(Part::Day, 1)},
                            .hour = scan.get(Part::Hour),
                            .minute = scan.get(Part::Minute),
                            .second = scan.get(Part::Second),
                            .millisecond = scan.get(Part::Millisecond)};
    const bool marked = scan.hour_letter() != 0;
    if (marked && reading.hour != zone / 3600 + 1) throw TIME_ERROR("a letter before an hour that comes once");
    return {reading, marked, scan.hour_letter() == 'A'};
}

ParsedTime Parse_Fields(std::string_view text, std::string_view mask) {
    const std::string all = characters(text);
    std::string groups = characters(mask);
    // Returns the text at the position of a group, and removes the group from the mask, so that "mss" is not found again as
    // "ss".
    const auto field = [&](std::string_view letters) -> std::optional<std::string> {
        const std::size_t place = groups.find(letters);
        if (place == std::string::npos) return std::nullopt;
        if (place + letters.size() > all.size()) throw TIME_ERROR("text shorter than its mask");
        groups.replace(place, letters.size(), letters.size(), ' ');
        return all.substr(place, letters.size());
    };
    const auto number = [&](std::string_view letters) -> std::optional<std::int32_t> {
        const auto found = field(letters);
        if (!found) return std::nullopt;
        const auto value = to_number<std::int32_t>(*found);
        if (!value) checked::fail("a time without a number that its mask asks for");
        return value;
    };

    ParsedTime parsed;
    ClockTime& reading = parsed.reading;
    reading.millisecond = number("mss").value_or(0);
    reading.date.day = number("dd").value_or(0);
    reading.date.month = number("mm").value_or(0);
    reading.date.year = 0;
    for (const auto& [letters, part, added] : std::span(time_groups).first(4)) {
        if (const auto year = number(letters)) {
            reading.date.year = *year + added;
            break;
        }
    }
    field("hb");
    if (auto hour = field("hh")) {
        parsed.marked = (*hour)[0] == 'A' || (*hour)[0] == 'B';
        parsed.first_occurrence = (*hour)[0] == 'A';
        if (parsed.marked) hour->erase(0, 1);
        const auto value = to_number<std::int32_t>(*hour);
        if (!value || *value < 0) checked::fail("a time without an hour");
        reading.hour = *value;
    }
    reading.minute = number("mi").value_or(0);
    reading.second = number("ss").value_or(0);
    return parsed;
}

TTIME Time_Of_Fields(ClockTime reading, std::int32_t zone, bool first_occurrence) {
    check_date(reading.date);
    const bool next_day = reading.hour >= 24;
    if (next_day) reading.hour -= 24;
    const TTIME time = Time_Of_Local(reading, zone, first_occurrence);
    return next_day ? Add_Calendar(time, {.days = 1}, zone) : time;
}

TINTERVAL Interval_Value(std::string_view text, std::string_view mask) {
    const Scan scan(text, mask, interval_groups, false);
    return Interval_Of({.days = scan.get(Part::Day),
                        .hours = scan.get(Part::Hour),
                        .minutes = scan.get(Part::Minute),
                        .seconds = scan.get(Part::Second),
                        .milliseconds = scan.get(Part::Millisecond)});
}

std::string Normalize_Blanks(std::string_view text) {
    std::string result;
    for (const char character : text) {
        const char last = result.empty() ? 0 : result.back();
        if (character == ' ' && (last == ' ' || last == ':' || last == '-')) continue;
        if (last == ' ' && (character == ':' || character == '-')) result.pop_back();
        result += character;
    }
    return result;
}

TTIME Value_Time_Date(std::string_view text, bool two_digit_year, std::int32_t zone) {
    FreeText rest(text);
    ClockTime reading;
    reading.hour = rest.number_before(':');
    if (rest.has(':')) {
        reading.minute = rest.number_before(':');
        reading.second = rest.has(' ') ? rest.number_before(' ') : rest.last_number<std::int32_t>();
        if (!rest.empty()) {
            reading.date.day = rest.number_before('-');
            reading.date.month = rest.number_before('-');
            const auto year = rest.last_number<std::int32_t>();
            reading.date.year = two_digit_year ? full_year(year) : year;
        }
    }
    check_date(reading.date);
    return Time_Of_Local(reading, zone);
}

TTIME Value_Date_Time(std::string_view text, std::int32_t zone) {
    FreeText rest(text);
    ClockTime reading;
    reading.date.day = rest.number_before('-');
    reading.date.month = rest.number_before('-');
    reading.date.year = rest.number_before(' ');
    reading.hour = rest.number_before_if(':');
    reading.minute = rest.number_before_if(':');
    if (rest.has('.')) {
        reading.second = rest.number_before('.');
        reading.millisecond = rest.last_number<std::int32_t>();
    }
    check_date(reading.date);
    return Time_Of_Local(reading, zone);
}

TINTERVAL Interval_Value_Decimal(std::string_view text) {
    try {
        FreeText rest(text);
        const TINTERVAL minutes = Interval_Of(whole_minutes(rest));
        const auto seconds = rest.last_number<double>();
        if (!std::isfinite(seconds)) checked::fail("seconds outside their range");
        return minutes + seconds;
    } catch (const TIME_ERROR& failure) {
        checked::fail(failure.what());
    }
}

TINTERVAL Interval_Value_Ms(std::string_view text) {
    FreeText rest(text);
    IntervalParts parts = whole_minutes(rest);
    parts.seconds = rest.number_before('.');
    parts.milliseconds = rest.last_number<std::int32_t>();
    return Interval_Of(parts);
}

} // namespace nrcalendar
