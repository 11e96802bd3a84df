#include "foundation/text/numbers/float_images.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/number_texts.h"

namespace strutils {

using krvu::sbutf8::Bounded;
using krvu::sbutf8::BOUNDED_20;
using krvu::sbutf8::BOUNDED_80;

namespace {

using Image = std::optional<std::string>;

Image fixed(double value, std::int32_t decimals) { return com_lib::raw_image(value, decimals, com_lib::fixed_form, 80); }

// The parts of a number such as "-1.23E+00004". This text must have at most 40 characters.
struct Scientific {
    std::string mantissa;
    int exponent;
};
std::optional<Scientific> scientific(double value, std::int32_t decimals) {
    const Image image = com_lib::raw_image(value, decimals, 6, 40);
    if (!image) return std::nullopt;
    const std::size_t letter = image->find('E');
    return Scientific{image->substr(0, letter), std::stoi(image->substr(letter + 1))};
}

std::string exponent_image(int exponent) { return (exponent < 0 ? "E" : "E+") + number::decimal(exponent); }
std::string zeros(int count) { return std::string(static_cast<std::size_t>(count), '0'); }

std::string whole(double value) {
    const std::string image = fixed(std::round(value), 1).value();
    return image.substr(0, image.find('.'));
}

Image plain_form(double value, std::int32_t decimals) {
    return decimals == 0 && std::abs(value) < 2'147'483'646.0 ? whole(value) : fixed(value, decimals);
}

Image form_of_15_digits(double value, std::int32_t decimals) {
    auto [digits, exponent] = scientific(value, 14).value();
    if (exponent >= 14) {
        std::erase(digits, '.');
        return digits + zeros(exponent - 14) + (decimals > 0 ? "." + zeros(decimals) : "");
    }
    if (decimals == 0) return whole(value);
    const std::int32_t printed = std::min(decimals, 14 - exponent);
    const Image image = fixed(value, printed);
    return image ? Image(*image + zeros(decimals - printed)) : std::nullopt;
}

Image exponent_form(double value, std::int32_t decimals) {
    const auto parts = scientific(value, decimals);
    return parts ? Image(parts->mantissa + exponent_image(parts->exponent)) : std::nullopt;
}

Image engineering_form(double value, std::int32_t decimals) {
    const auto shift_of = [](int exponent) { return (exponent % 3 + 3) % 3; };
    decimals = std::max(decimals, 1);
    auto parts = scientific(value, decimals + shift_of(scientific(value, 25).value().exponent));
    if (!parts) return std::nullopt;
    // Rounding may have increased the exponent by one (9.99 becomes 10.0). In this case, all digits after the first one are
    // zeros.
    const int shift = shift_of(parts->exponent);
    std::string& digits = parts->mantissa;
    const std::size_t point = digits.find('.') + static_cast<std::size_t>(shift);
    std::erase(digits, '.');
    digits.resize(point + static_cast<std::size_t>(decimals), '0');
    return digits.insert(point, ".") + exponent_image(parts->exponent - shift);
}

template <std::int32_t bound>
bool store(Image (*form)(double, std::int32_t), double value, std::int32_t decimals, Bounded<bound>& text, bool localize) {
    const Image image = std::isfinite(value) && decimals >= 0 && decimals <= 255 ? form(value, decimals) : std::nullopt;
    const bool fits = image && std::ssize(*image) <= bound;
    text = Bounded<bound>(!fits ? "?" : localize ? com_lib::Localize_Decimal_Point(*image) : *image);
    return fits;
}

} // namespace

bool Float_Image(double value, std::int32_t decimals, BOUNDED_20& text) {
    return store(plain_form, value, decimals, text, false);
}
bool Float_Image_15(double value, std::int32_t decimals, BOUNDED_80& text) {
    return store(form_of_15_digits, value, decimals, text, false);
}
bool Float_Image_Exp(double value, std::int32_t decimals, BOUNDED_80& text) {
    return store(exponent_form, value, decimals, text, false);
}
bool Float_Image_Eng(double value, std::int32_t decimals, BOUNDED_80& text) {
    return store(engineering_form, value, decimals, text, false);
}

bool Float_Image_Local(double value, std::int32_t decimals, BOUNDED_20& text, bool localize) {
    return store(plain_form, value, decimals, text, localize);
}
bool Float_Image_15_Local(double value, std::int32_t decimals, BOUNDED_80& text, bool localize) {
    return store(form_of_15_digits, value, decimals, text, localize);
}
bool Float_Image_Exp_Local(double value, std::int32_t decimals, BOUNDED_80& text, bool localize) {
    return store(exponent_form, value, decimals, text, localize);
}
bool Float_Image_Eng_Local(double value, std::int32_t decimals, BOUNDED_80& text, bool localize) {
    return store(engineering_form, value, decimals, text, localize);
}

std::string_view Strip_Leading_Zeros(std::string_view digits) {
    while (digits.size() > 1 && digits.front() == '0') digits.remove_prefix(1);
    return digits;
}

} // namespace strutils
