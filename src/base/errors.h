// The exceptions of the program: their base class, the general kinds, and functions that describe any exception.
//
// Every exception carries its dotted name, its message and the call chain of the place that threw it. A unit declares an
// exception of its own in one line:
//
//     using INVALID_UTFENCODING = errors::Named<"KRVU.SFUTF8.INVALID_UTFENCODING">;
//     using E_BAD_MASK = errors::Named<"NRCALENDAR.E_BAD_MASK", errors::RANGE_ERROR>;
//
// Every folder may include this header, also `platform`.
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

// The return addresses of the calls that led to a place in the code, innermost first.
class CallChain {
public:
    static constexpr std::size_t max_length = 50;

    // Returns the callers of the function that calls `here`, without the innermost `skipped` ones. Never allocates memory.
    static CallChain here(std::size_t skipped = 0) noexcept;

    std::span<void* const> addresses() const { return {addresses_.data(), length_}; }

private:
    std::array<void*, max_length> addresses_{};
    std::size_t length_ = 0;
};

// The base class of all exceptions of the program. Copies share their content, so copying never fails.
class Failure : public std::exception {
public:
    // The dotted name of the exception, as reports print it.
    std::string_view name() const noexcept { return detail_->name; }
    std::string_view message() const noexcept { return detail_->message; }
    const CallChain& call_chain() const noexcept { return detail_->chain; }
    const char* what() const noexcept override { return detail_->message.c_str(); }

protected:
    // `name` must be a literal: the exception keeps a view of it, not a copy.
    Failure(std::string_view name, std::string message);

private:
    struct Detail {
        std::string_view name;
        std::string message;
        CallChain chain;
    };
    std::shared_ptr<const Detail> detail_;
};

// A string literal that can be a template argument.
template <std::size_t N>
struct Literal {
    std::array<char, N> text{};
    consteval Literal(const char (&literal)[N]) { std::copy_n(literal, N, text.begin()); }
    constexpr std::string_view view() const { return {text.data(), N - 1}; }
};

// Joins "UNIT.INSTANCE" and "E_NAME" to "UNIT.INSTANCE.E_NAME". The exceptions of class templates need this, because their
// names contain the name of the template's instance.
template <Literal Instance, Literal Exception>
consteval auto qualified() {
    constexpr std::size_t dot = Instance.text.size() - 1; // the index of the terminating NUL of `Instance`
    char name[dot + 1 + Exception.text.size()] = {};
    std::copy_n(Instance.text.begin(), dot, name);
    name[dot] = '.';
    std::copy_n(Exception.text.begin(), Exception.text.size(), name + dot + 1);
    return Literal(name);
}

// An exception with a name of its own. `Base` is `Failure`, or a more general exception by which a handler may also catch it.
template <Literal Name, class Base = Failure>
class Named : public Base {
public:
    explicit Named(std::string message = {}) : Base(Name.view(), std::move(message)) {}

protected:
    Named(std::string_view name, std::string message) : Base(name, std::move(message)) {}
};

// The general kinds.
using RANGE_ERROR = Named<"RANGE_ERROR">;     // a value, length or index outside its range, or a failed check
using PROGRAM_ERROR = Named<"PROGRAM_ERROR">; // an operation that was used against its rules
using STORAGE_ERROR = Named<"STORAGE_ERROR">; // memory exhausted
using END_ERROR = Named<"END_ERROR">;         // a stream that ends before the reader has all the bytes that it needs

using LENGTH_ERROR = Named<"LENGTH_ERROR", RANGE_ERROR>;   // a result that is longer than the maximum of a bounded text
using INDEX_ERROR = Named<"INDEX_ERROR", RANGE_ERROR>;     // a position outside a text
using PATTERN_ERROR = Named<"PATTERN_ERROR", RANGE_ERROR>; // an empty search pattern

// Returns the name of any exception: the own name of a `Failure`; for some exceptions of the standard library, the name of the
// corresponding general kind (STORAGE_ERROR for `std::bad_alloc`); for all others, the name of the C++ type.
std::string name_of(const std::exception& exception);

// The name and the message of the exception that is being handled. It need not be a `std::exception`.
struct Description {
    std::string name;
    std::string message;
};
Description describe_current();

} // namespace errors
