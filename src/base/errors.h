// Failures: the exception base, the general kinds, and the name of any exception.
//
// Every failure carries its dotted name, its message and the call chain of the place that raised it. A unit declares an
// exception of its own in one line:
//
//     using INVALID_UTFENCODING = errors::Named<"KRVU.SFUTF8.INVALID_UTFENCODING">;
//     using E_BAD_MASK = errors::Named<"NRCALENDAR.E_BAD_MASK", errors::RANGE_ERROR>;
//
// This header stands below everything, the platform layer included.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <exception>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace errors {

// The return addresses of the calls that led to a place, innermost first.
class CallChain {
public:
    static constexpr std::size_t max_length = 50;

    // The callers of the function that calls `here`, without the innermost `skipped` of them. Never allocates.
    static CallChain here(std::size_t skipped = 0) noexcept;

    std::span<void* const> addresses() const { return {addresses_.data(), length_}; }

private:
    std::array<void*, max_length> addresses_{};
    std::size_t length_ = 0;
};

// The root of all failures of the program. Copies share what they carry, so copying never fails.
class Failure : public std::exception {
public:
    // The dotted name of the exception's kind, as reports print it.
    std::string_view name() const noexcept { return detail_->name; }
    std::string_view message() const noexcept { return detail_->message; }
    const CallChain& call_chain() const noexcept { return detail_->chain; }
    const char* what() const noexcept override { return detail_->message.c_str(); }

protected:
    // `name` is a literal: it is kept, not copied.
    Failure(std::string_view name, std::string message);

private:
    struct Detail {
        std::string_view name;
        std::string message;
        CallChain chain;
    };
    std::shared_ptr<const Detail> detail_;
};

// The text of a literal as a template argument.
template <std::size_t N>
struct Literal {
    std::array<char, N> text{};
    consteval Literal(const char (&literal)[N]) { std::copy_n(literal, N, text.begin()); }
    constexpr std::string_view view() const { return {text.data(), N - 1}; }
};

// "UNIT.INSTANCE" and "E_NAME" as "UNIT.INSTANCE.E_NAME": the exceptions of templates carry the name of their instance.
template <Literal Instance, Literal Exception>
consteval auto qualified() {
    constexpr std::size_t dot = Instance.text.size() - 1; // the place of the instance's closing NUL
    char name[dot + 1 + Exception.text.size()] = {};
    std::copy_n(Instance.text.begin(), dot, name);
    name[dot] = '.';
    std::copy_n(Exception.text.begin(), Exception.text.size(), name + dot + 1);
    return Literal(name);
}

// A named exception; `Base` is `Failure` or the kind that a handler may also know it by.
template <Literal Name, class Base = Failure>
class Named : public Base {
public:
    explicit Named(std::string message = {}) : Base(Name.view(), std::move(message)) {}

protected:
    Named(std::string_view name, std::string message) : Base(name, std::move(message)) {}
};

// The general kinds.
using RANGE_ERROR = Named<"RANGE_ERROR">;     // a value, length or index outside its range, a failed check
using PROGRAM_ERROR = Named<"PROGRAM_ERROR">; // an operation used against its rules
using STORAGE_ERROR = Named<"STORAGE_ERROR">; // memory exhausted
using END_ERROR = Named<"END_ERROR">;         // a stream that ends before the bytes that its reader needs

using LENGTH_ERROR = Named<"LENGTH_ERROR", RANGE_ERROR>;   // a result longer than a bounded text's maximum
using INDEX_ERROR = Named<"INDEX_ERROR", RANGE_ERROR>;     // a position outside a text
using PATTERN_ERROR = Named<"PATTERN_ERROR", RANGE_ERROR>; // an empty search pattern

// The name of any exception: a failure's own, the general kind that one of the language's stands for (`std::bad_alloc` is
// STORAGE_ERROR), else the type's name in the source.
std::string name_of(const std::exception& exception);

// The name and message of the exception that is being handled, also of one that is no `std::exception`.
struct Description {
    std::string name;
    std::string message;
};
Description describe_current();

} // namespace errors
