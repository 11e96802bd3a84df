#include "foundation/text/numbers/integer_literal.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace integer_literal {

namespace {

// Greater than any 32-bit number. A result that reaches this value is not increased further, so it cannot overflow.
constexpr std::int64_t too_large = std::int64_t{1} << 40;

int digit_value(char character) {
    if (character >= '0' && character <= '9') return character - '0';
    if (character >= 'A' && character <= 'F') return character - 'A' + 10;
    if (character >= 'a' && character <= 'f') return character - 'a' + 10;
    return std::numeric_limits<int>::max();
}

// Reads the parts of a number one by one. If the text does not have a part, nothing is taken from it.
class Reader {
public:
    explicit Reader(std::string_view text) : rest_(text) {}

    std::string_view rest() const { return rest_; }

    void skip_blanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t"), rest_.size())); }

    bool take(char character) {
        const bool found = rest_.starts_with(character);
        if (found) rest_.remove_prefix(1);
        return found;
    }

    std::optional<std::int64_t> digits(int base) {
        if (!has_digit(0, base)) return {};
        std::int64_t value = 0;
        while (true) {
            value = std::min(too_large, value * base + digit_value(rest_.front()));
            rest_.remove_prefix(1);
            if (rest_.starts_with('_') && has_digit(1, base)) rest_.remove_prefix(1);
            if (!has_digit(0, base)) return value;
        }
    }

    std::optional<std::int64_t> number() {
        std::optional<std::int64_t> value = digits(10);
        if (!value) return {};
        std::int64_t base = 10;
        if (const auto digits_of_base = based_digits(*value)) {
            base = *value;
            value = digits_of_base;
        }
        for (std::int64_t power = exponent(); power > 0 && *value != 0 && *value < too_large; --power) *value *= base;
        return value;
    }

private:
    bool has_digit(std::size_t offset, int base) const { return offset < rest_.size() && digit_value(rest_[offset]) < base; }

    std::optional<std::int64_t> based_digits(std::int64_t base) {
        Reader ahead = *this;
        if (base < 2 || base > 16 || !ahead.take('#')) return {};
        const auto value = ahead.digits(static_cast<int>(base));
        if (!value || !ahead.take('#')) return {};
        *this = ahead;
        return value;
    }

    std::int64_t exponent() {
        Reader ahead = *this;
        if (!ahead.take('E') && !ahead.take('e')) return 0;
        ahead.take('+');
        const auto value = ahead.digits(10);
        if (value) *this = ahead;
        return value.value_or(0);
    }

    std::string_view rest_;
};

std::optional<std::int32_t> read(Reader& reader) {
    reader.skip_blanks();
    const bool negative = reader.take('-');
    if (!negative) reader.take('+');
    std::optional<std::int64_t> value = reader.number();
    if (value && negative) *value = -*value;
    if (!value || !std::in_range<std::int32_t>(*value)) return {};
    return static_cast<std::int32_t>(*value);
}

} // namespace

std::optional<std::int32_t> at_start(std::string_view text) {
    Reader reader(text);
    return read(reader);
}

std::optional<std::int32_t> whole(std::string_view text) {
    Reader reader(text);
    const std::optional<std::int32_t> value = read(reader);
    reader.skip_blanks();
    return reader.rest().empty() ? value : std::nullopt;
}

} // namespace integer_literal
