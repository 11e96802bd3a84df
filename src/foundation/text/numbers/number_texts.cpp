#include "foundation/text/numbers/number_texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/checked.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"

namespace com_lib {

namespace {

using krvu::sfutf8::Char_Count;

constexpr const char* no_image = "?";
constexpr const char* no_width_image = "<E:FVal>";

// The length of an exponent after its 'E': the sign and two or three digits.
constexpr int short_exponent = 3;
constexpr int long_exponent = 4;

// Removes the trailing zeros of the decimals. If no decimals remain, the point is removed, too. But before an exponent, one
// zero remains after the point.
std::string without_zeros(std::string image) {
    const std::size_t end = std::min(image.find('E'), image.size());
    std::size_t kept = image.find_last_not_of('0', end - 1) + 1;
    const bool bare_point = image[kept - 1] == '.';
    const bool has_exponent = end < image.size();
    if (bare_point && !has_exponent) --kept;
    return image.replace(kept, end - kept, bare_point && has_exponent ? "0" : "");
}

int integer_digits(double magnitude) {
    int digits = 0;
    for (double limit = 1; digits < 5 && magnitude >= limit; limit *= 10) ++digits;
    return digits;
}

int sign_width(double value) { return value < 0 ? 1 : 0; }

std::optional<std::string> exponent_image_in(double value, std::int64_t width) {
    const double magnitude = std::fabs(value);
    const int exponent = magnitude >= 1e100 || magnitude <= 1e-98 ? long_exponent : short_exponent;
    const std::int64_t mantissa = width - exponent - 1;
    if (mantissa < 1 + sign_width(value)) return std::nullopt;
    auto image = raw_image(value, 14, exponent);
    if (!image) return std::nullopt;
    const std::size_t letter = image->find('E');
    const std::size_t kept = std::min(letter, static_cast<std::size_t>(mantissa));
    return without_zeros(image->erase(kept, letter - kept));
}

std::optional<std::string> fixed_image_in(double value, std::int64_t width) {
    const auto before_point = checked::truncated<std::int64_t>(std::ceil(std::log10(std::fabs(value))));
    const std::int64_t decimals = std::max<std::int64_t>(
        0, std::min({std::int64_t{14}, 18 - before_point, width - before_point - 2 - sign_width(value)}));
    const auto image = raw_image(value, decimals, fixed_form);
    if (!image) return std::nullopt;
    std::string result = without_zeros(*image);
    // Only decimals may be cut off. A text without a point is a whole number and already fits.
    if (result.find('.') != std::string::npos) result.resize(std::min(result.size(), static_cast<std::size_t>(width)));
    return result;
}

// Whether the text is a number: digits with an optional sign. A real number may also have a point with digits on both sides,
// and an exponent.
bool is_number(std::string_view text, bool real) {
    const auto skip_sign = [&] {
        if (text.starts_with('+') || text.starts_with('-')) text.remove_prefix(1);
    };
    const auto skip_digits = [&] {
        const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
        text.remove_prefix(digits);
        return digits > 0;
    };
    skip_sign();
    if (!skip_digits()) return false;
    if (real && text.starts_with('.')) {
        text.remove_prefix(1);
        if (!skip_digits()) return false;
    }
    if (real && (text.starts_with('E') || text.starts_with('e'))) {
        text.remove_prefix(1);
        skip_sign();
        if (!skip_digits()) return false;
    }
    return text.empty();
}

template <class T>
std::optional<T> number_in(std::string text) {
    std::erase(text, ' ');
    if (!is_number(text, std::floating_point<T>)) return std::nullopt;
    const char* const end = text.data() + text.size();
    T value{};
    const auto [behind, error] = std::from_chars(text.data() + (text.starts_with('+') ? 1 : 0), end, value);
    if (error != std::errc{} || behind != end) return std::nullopt;
    return value;
}

std::int32_t width_of(std::string_view text, bool visual) {
    const auto is_wide = [](char byte) {
        return (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z') || byte == '?';
    };
    const auto wide = visual ? std::ranges::count_if(text, is_wide) : 0;
    return checked::to<std::int32_t>(Char_Count(text) + static_cast<std::size_t>(wide));
}

std::string localized(std::string text, bool localize) { return localize ? Localize_Decimal_Point(std::move(text)) : text; }

} // namespace

std::optional<std::string> raw_image(double value, std::int64_t decimals, int exponent, std::size_t field_width) {
    if (!std::isfinite(value) || decimals > 255) return std::nullopt;
    value += 0.0; // turns -0.0 into 0.0, which has no sign
    char field[80];
    const auto format = exponent == fixed_form ? std::chars_format::fixed : std::chars_format::scientific;
    const int precision = static_cast<int>(std::max<std::int64_t>(decimals, 1));
    const auto [end, error] = std::to_chars(field, std::end(field), value, format, precision);
    if (error != std::errc{}) return std::nullopt;
    std::string image(field, end);
    if (exponent != fixed_form) {
        const std::size_t letter = image.find('e');
        image[letter] = 'E';
        const std::size_t width = image.size() - letter - 1;
        if (width < static_cast<std::size_t>(exponent))
            image.insert(letter + 2, static_cast<std::size_t>(exponent) - width, '0');
    }
    if (image.size() > field_width) return std::nullopt;
    return image;
}

std::string Float_Image(double value, int fixed_digits, int exponent_digits) {
    const double magnitude = std::fabs(value);
    std::optional<std::string> image;
    if ((magnitude > 1e-16 && magnitude < 0.01) || magnitude >= 100000) {
        const std::int64_t digits = exponent_digits == 0 ? 15 : exponent_digits;
        image = raw_image(value, digits - 1, magnitude >= 1e100 || magnitude <= 1e-9 ? long_exponent : short_exponent);
    } else {
        const std::int64_t digits = fixed_digits == 0 ? 15 : fixed_digits;
        image = raw_image(value, digits - integer_digits(magnitude), fixed_form);
    }
    return image ? without_zeros(*image) : no_image;
}

std::string Fixed_Image(double value, int decimals, bool plus_sign) {
    auto image = decimals < 0 ? std::nullopt : raw_image(value, decimals, fixed_form);
    if (!image) return no_image;
    if (decimals == 0) image->resize(image->size() - 2);
    return plus_sign && value >= 0 ? '+' + *image : *image;
}

bool Needs_Exponent(double value, int width) {
    const double magnitude = std::fabs(value);
    if (magnitude == 0 || !std::isfinite(value)) return false;
    return magnitude >= std::pow(10.0, static_cast<double>(width) - 2 - sign_width(value)) || magnitude < 0.0001;
}

std::string Float_Image_Width(double value, int width) {
    if (value == 0) return "0";
    if (!std::isfinite(value)) return no_width_image;
    return (Needs_Exponent(value, width) ? exponent_image_in(value, width) : fixed_image_in(value, width))
        .value_or(no_width_image);
}

std::string Localize_Decimal_Point(std::string text) {
    if constexpr (Decimal_Separator == '.') return text;
    return krvu::sfutf8::Replace(text, ".", krvu::sfutf8::From_UTF32_Char(Decimal_Separator), true);
}

std::string Float_Image_Local(double value, int fixed_digits, int exponent_digits, bool localize) {
    return localized(Float_Image(value, fixed_digits, exponent_digits), localize);
}

std::string Fixed_Image_Local(double value, int decimals, bool plus_sign, bool localize) {
    return localized(Fixed_Image(value, decimals, plus_sign), localize);
}

std::string Float_Image_Width_Local(double value, int width, bool localize) {
    return localized(Float_Image_Width(value, width), localize);
}

std::optional<std::int32_t> Integer_Value(std::string_view text) { return number_in<std::int32_t>(std::string(text)); }

std::optional<double> Float_Value(std::string_view text) {
    std::string number(text);
    std::ranges::replace(number, ',', '.');
    return number_in<double>(std::move(number));
}

Widths Decimal_Widths(std::string_view text, bool visual) {
    const std::string number = krvu::sfutf8::Trim(text);
    const std::string_view characters = number;
    std::size_t separator = characters.find(',');
    if (separator == std::string_view::npos) separator = characters.find('.');
    if (separator == std::string_view::npos) return {width_of(characters, visual), 0};
    return {width_of(characters.substr(0, separator), visual), width_of(characters.substr(separator + 1), visual)};
}

Widths Max_Decimal_Widths(std::string_view text, Widths column, bool visual) {
    const Widths own = Decimal_Widths(text, visual);
    return {std::max(own.integer, column.integer), std::max(own.fraction, column.fraction)};
}

std::string Align_Number(std::string_view text, Widths column, bool visual) try {
    const Widths own = Decimal_Widths(text, visual);
    const std::int32_t left = checked::subtract(column.integer, own.integer);
    std::int32_t right = own.fraction;
    // A number without decimals has no separator either, so it needs one more blank.
    if (column.fraction > 0) right = own.fraction == 0 ? checked::add(column.fraction, 1) : column.fraction - own.fraction;
    const auto blanks = [](std::int32_t count) { return std::string(static_cast<std::size_t>(std::clamp(count, 0, 20)), ' '); };
    return blanks(left) + krvu::sfutf8::Trim(text) + blanks(right);
} catch (const errors::Failure&) {
    return std::string(text);
}

void Put_Digits(std::int32_t value, std::span<char> field) {
    for (std::size_t place = field.size(); place > 0; value /= 10) field[--place] = static_cast<char>('0' + value % 10);
}

void Replace_First(std::string& text, std::string_view pattern, std::string_view replacement) {
    if (!krvu::sfutf8::Contains(text, pattern)) return;
    const std::size_t length = Char_Count(text);
    text = krvu::sfutf8::Replace(text, pattern, replacement, false);
    if (Char_Count(text) == length) return;
    std::u32string characters = krvu::sfutf8::To_UTF32(text);
    characters.resize(length, U' ');
    text = krvu::sfutf8::From_UTF32(characters);
}

void To_C_Buffer(std::span<char> buffer, std::string_view text) {
    std::ranges::fill(buffer, '\0');
    if (!buffer.empty()) text.copy(buffer.data(), buffer.size() - 1);
}

std::string_view From_C_Buffer(std::span<const char> buffer) {
    const std::string_view bytes(buffer.data(), buffer.size());
    return bytes.substr(0, bytes.find('\0'));
}

} // namespace com_lib
