// A UTF-8 text that knows the position of its first byte.
//
// Most texts are `std::string` and `std::string_view`, and their positions count from 1. `Text` is only for operations whose
// result depends on the first position: for example, a slice keeps the positions that its bytes have in the original text.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "base/errors.h"

namespace krvu::sfutf8 {

class Text {
public:
    Text() = default;
    // Throws a range error when the first position is below 1.
    Text(std::string bytes, std::int32_t first = 1) : bytes_(std::move(bytes)), first_(first) {
        if (first < 1) throw errors::RANGE_ERROR("first position below 1");
    }
    Text(std::string_view bytes, std::int32_t first = 1) : Text(std::string(bytes), first) {}
    Text(const char* bytes, std::int32_t first = 1) : Text(std::string(bytes), first) {}

    operator std::string_view() const { return bytes_; }
    const std::string& bytes() const { return bytes_; }

    // The positions of the first and the last byte. For an empty text, `last` is `first` - 1.
    std::int32_t first() const { return first_; }
    std::int64_t last() const { return first_ + static_cast<std::int64_t>(bytes_.size()) - 1; }

    // Two texts are equal if their bytes are equal. The positions do not matter.
    friend bool operator==(const Text& left, const Text& right) { return left.bytes_ == right.bytes_; }

private:
    std::string bytes_;
    std::int32_t first_ = 1;
};

} // namespace krvu::sfutf8
