#include "quillon/nrstruct_sql/buffers/spelled_values.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <iterator>

#include "base/errors.h"

namespace nrstruct_sql {

namespace {

// Reads a text piece by piece. Throws if an expected piece is missing.
class Pieces {
public:
    Pieces(std::string_view text, std::string_view what) : text_(text), rest_(text), what_(what) {}

    bool has(std::string_view piece) const { return rest_.find(piece) != std::string_view::npos; }
    bool is_empty() const { return rest_.empty(); }

    bool take(std::string_view piece) {
        if (!rest_.starts_with(piece)) return false;
        rest_.remove_prefix(piece.size());
        return true;
    }
    int sign() { return take("-") ? -1 : (take("+"), 1); }

    std::uint32_t number(std::uint32_t most) {
        std::uint32_t number = 0;
        advance(std::from_chars(rest_.data(), rest_.data() + rest_.size(), number));
        expect(number <= most);
        return number;
    }
    SQLUSMALLINT behind(std::string_view separator, SQLUSMALLINT most) {
        expect(take(separator));
        return static_cast<SQLUSMALLINT>(number(most));
    }
    double real() {
        double real = 0;
        take("+");
        advance(std::from_chars(rest_.data(), rest_.data() + rest_.size(), real));
        return real;
    }
    // Reads the fraction of a second, if there is one.
    SQLUINTEGER nanoseconds() {
        SQLUINTEGER sum = 0;
        if (!take(".")) return sum;
        for (SQLUINTEGER place = 100'000'000; !rest_.empty() && rest_[0] >= '0' && rest_[0] <= '9'; place /= 10) {
            sum += static_cast<SQLUINTEGER>(rest_[0] - '0') * place;
            rest_.remove_prefix(1);
        }
        return sum;
    }

    void expect(bool condition) const {
        if (!condition) throw errors::RANGE_ERROR("no " + std::string(what_) + ": '" + shown() + "'");
    }

private:
    void advance(const std::from_chars_result& read) {
        expect(read.ec == std::errc());
        rest_.remove_prefix(static_cast<std::size_t>(read.ptr - rest_.data()));
    }

    // Makes the text fit for the log and the requester, because it may contain any bytes.
    std::string shown() const {
        std::string shown(text_);
        for (char& byte : shown) {
            if (byte < ' ' || byte > '~') byte = '?';
        }
        return shown;
    }

    const std::string_view text_;
    std::string_view rest_;
    const std::string_view what_;
};

} // namespace

std::string spelled(double real) {
    if (std::isnan(real)) return "NaN";
    if (std::isinf(real)) return real < 0 ? "-Infinity" : "Infinity";
    const bool is_plain = real == 0 || (std::abs(real) >= 1e-4 && std::abs(real) < 1e17);
    char digits[40];
    const auto format = is_plain ? std::chars_format::fixed : std::chars_format::scientific;
    return std::string(digits, std::to_chars(digits, std::end(digits), real, format).ptr);
}

std::string spelled(const SQL_TIMESTAMP_STRUCT& timestamp) {
    char text[64];
    const int length =
        std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d.%03u", timestamp.year, timestamp.month, timestamp.day,
                      timestamp.hour, timestamp.minute, timestamp.second, timestamp.fraction / 1'000'000);
    constexpr std::string_view no_fraction = ".000";
    const std::string_view all(text, static_cast<std::size_t>(length));
    return std::string(all.ends_with(no_fraction) ? all.substr(0, all.size() - no_fraction.size()) : all);
}

std::string spelled_as_date(const SQL_TIMESTAMP_STRUCT& timestamp) {
    constexpr std::string_view midnight = " 00:00:00";
    std::string text = spelled(timestamp);
    if (text.ends_with(midnight)) text.resize(text.size() - midnight.size());
    return text;
}

std::string spelled_as_time(double seconds) {
    constexpr double longest = 1e9;
    if (!(std::abs(seconds) < longest)) throw errors::RANGE_ERROR("no duration: " + spelled(seconds));
    const std::int64_t microseconds = std::llround(std::abs(seconds) * 1e6);
    const std::int64_t whole = microseconds / 1'000'000;
    char text[64];
    const int length = std::snprintf(text, sizeof text, "%s%02d:%02d:%02d.%06d", seconds < 0 && microseconds > 0 ? "-" : "",
                                     static_cast<int>(whole / 3600), static_cast<int>(whole / 60 % 60),
                                     static_cast<int>(whole % 60), static_cast<int>(microseconds % 1'000'000));
    std::string_view all(text, static_cast<std::size_t>(length));
    all.remove_suffix(all.size() - 1 - all.find_last_not_of('0'));
    return std::string(all.ends_with('.') ? all.substr(0, all.size() - 1) : all);
}

bool is_fetched_bit(std::string_view text) { return text == "\1" || text == std::string_view("\0", 1); }

double real_in(std::string_view text) {
    Pieces pieces(text, "number");
    const double real = pieces.real();
    pieces.expect(pieces.is_empty());
    return real;
}

double duration_in(std::string_view text) {
    constexpr std::uint32_t any = 1'000'000'000;
    Pieces pieces(text, "duration");
    if (!pieces.has(":") && !pieces.has(" day")) return real_in(text);
    double seconds = 0;
    if (pieces.has(" day")) {
        const int sign = pieces.sign();
        seconds = sign * 86'400.0 * pieces.number(any);
        pieces.expect(pieces.take(" days") || pieces.take(" day"));
        if (pieces.is_empty()) return seconds;
        pieces.expect(pieces.take(" "));
    }
    const int sign = pieces.sign();
    double time = 3600.0 * pieces.number(any);
    time += 60 * pieces.behind(":", 59);
    time += pieces.behind(":", 59);
    time += pieces.nanoseconds() / 1e9;
    pieces.expect(pieces.is_empty());
    return seconds + sign * time;
}

SpelledTime time_in(std::string_view text, const std::function<SQL_TIMESTAMP_STRUCT()>& today) {
    Pieces pieces(text, "time");
    SpelledTime time{};
    SQL_TIMESTAMP_STRUCT& stamp = time.timestamp;
    if (text.size() > 4 && text[4] == '-') {
        stamp.year = static_cast<SQLSMALLINT>(pieces.number(9999));
        stamp.month = pieces.behind("-", 12);
        stamp.day = pieces.behind("-", 31);
        if (pieces.is_empty()) return time;
        pieces.expect(pieces.take(" ") || pieces.take("T"));
    } else {
        stamp = today();
    }
    stamp.hour = pieces.behind("", 23);
    stamp.minute = pieces.behind(":", 59);
    stamp.second = pieces.take(":") ? pieces.behind("", 59) : SQLUSMALLINT{0};
    stamp.fraction = pieces.nanoseconds();
    if (pieces.take("Z")) {
        time.zone = 0;
    } else if (pieces.has("+") || pieces.has("-")) {
        const int sign = pieces.sign();
        const int hours = pieces.behind("", 15);
        time.zone = sign * (hours * 3600 + (pieces.is_empty() ? 0 : pieces.behind(":", 59) * 60));
    }
    pieces.expect(pieces.is_empty());
    return time;
}

} // namespace nrstruct_sql
