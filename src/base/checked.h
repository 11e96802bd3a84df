// Integer arithmetic and conversions that throw a range error when the result does not fit, instead of losing a part of it.
//
// Every folder may include this header, also `platform`.
#pragma once

#include <cmath>
#include <concepts>
#include <limits>
#include <utility>

#include "base/errors.h"

namespace checked {

template <class T>
concept Integer = std::integral<T> && !std::same_as<T, bool>;

[[noreturn]] inline void fail(const char* what) { throw errors::RANGE_ERROR(what); }

// Converts a number to another integer type.
template <Integer To, Integer From>
constexpr To to(From value) {
    if (!std::in_range<To>(value)) fail("number outside its range");
    return static_cast<To>(value);
}

// Convert a real number to an integer: `truncated` drops the fraction, `rounded` takes the nearest integer and rounds halves
// away from zero. A NaN or an infinity is a range error.
template <Integer To, std::floating_point From>
To truncated(From value) {
    // Both bounds are powers of two or zero, so they are exact in every floating-point type.
    constexpr From above = From(2) * static_cast<From>(std::numeric_limits<To>::max() / 2 + 1);
    constexpr From lowest = static_cast<From>(std::numeric_limits<To>::min());
    const From whole = std::trunc(value);
    if (!(whole >= lowest && whole < above)) fail("number outside its range");
    return static_cast<To>(whole);
}

template <Integer To, std::floating_point From>
To rounded(From value) {
    return truncated<To>(std::round(value));
}

template <Integer T>
constexpr T add(T left, std::type_identity_t<T> right) {
    T result{};
    if (__builtin_add_overflow(left, right, &result)) fail("sum outside its range");
    return result;
}

template <Integer T>
constexpr T subtract(T left, std::type_identity_t<T> right) {
    T result{};
    if (__builtin_sub_overflow(left, right, &result)) fail("difference outside its range");
    return result;
}

template <Integer T>
constexpr T multiply(T left, std::type_identity_t<T> right) {
    T result{};
    if (__builtin_mul_overflow(left, right, &result)) fail("product outside its range");
    return result;
}

} // namespace checked
