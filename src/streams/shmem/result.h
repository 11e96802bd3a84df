// A value, or the error message that says why there is none.
#pragma once

#include <string>
#include <utility>

namespace gresult {

template <class T>
struct TRESULT {
    bool Failed = false;
    T Value{};             // only valid if it has not failed
    std::string Message{}; // only if it has failed

    static TRESULT of(T value) { return {false, std::move(value), {}}; }
    static TRESULT failure(std::string message) { return {true, T{}, std::move(message)}; }

    bool operator==(const TRESULT&) const = default;
};

} // namespace gresult
