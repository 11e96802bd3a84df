// A value, or the text that says why there is none.
#pragma once

#include <string>
#include <utility>

namespace gresult {

template <class T>
struct TRESULT {
    bool Failed = false;
    T Value{};             // unless it has failed
    std::string Message{}; // when it has

    static TRESULT of(T value) { return {false, std::move(value), {}}; }
    static TRESULT failure(std::string message) { return {true, T{}, std::move(message)}; }

    bool operator==(const TRESULT&) const = default;
};

} // namespace gresult
