// Debug categories: named switches for trace lines. A unit tests its category before it writes a trace line.
//
//     Category = debuginfo::Register("DBG.SOCKET", "socket calls"); // once, at the unit's start
//     if (debuginfo::Is_On(Category)) ...
//
// Categories can be switched one by one or with a pattern. A pattern is stored, and also switches the categories that are
// registered later. All functions can be called by several threads at the same time.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"

namespace debuginfo {

using E_FASTSET_NOT_FOUND = errors::Named<"DEBUGINFO.PKGENTRIES.E_FASTSET_NOT_FOUND">;

// A function that is called when a category has been switched. It runs on the thread that switched the category, and the
// registry holds no lock. The arguments are the index of the category and its new state.
using TCHANGECALLBACK = std::function<void(std::int32_t index, bool on)>;

// Returns the index of the category, which is at least 1. The index is valid until `Unregister` has been called as often as
// `Register` with this name. After that, another category can get the same index. The description and the callback of the first
// registration are used. A new category is off, unless a pattern that was set earlier switches it on.
std::int32_t Register(std::string_view name, std::string_view description = {}, TCHANGECALLBACK callback = nullptr);
std::int32_t Register_Wide(std::u32string_view name, std::u32string_view description = {}, TCHANGECALLBACK callback = nullptr);

// The index 0 means "no category": it is always off, and `Set` and `Unregister` ignore it. Any other index that is not in use
// throws E_FASTSET_NOT_FOUND.
void Unregister(std::int32_t index);
bool Is_On(std::int32_t index);

// Without `force`, the category is switched only if it has never been switched before. In this way, a unit can set the default
// of its category.
void Set(std::int32_t index, bool on, bool force);

// Switches all categories whose name matches the pattern: "*" stands for any text, "?" for one character, and "[A-D]" for one
// character of a set. For categories that are registered already, this is a set only behind the first "*". The letter case is
// ignored. At most one callback is called: that of the last category that was switched.
void Set_By_Pattern(std::string_view pattern, bool on, bool force);

struct TCATEGORYDESCR {
    std::string name;
    std::string description;
    bool on = false;
    bool has_callback = false;

    void fields(auto&& f) { f(name, description, on, has_callback); }
    bool operator==(const TCATEGORYDESCR&) const = default;
};
using TCATEGORYDESCR_ARR = std::vector<TCATEGORYDESCR>;
TCATEGORYDESCR_ARR List_Registered();

// All threads call `Is_On` before every trace line. So the states of the first categories can be read without the lock.
namespace detail {
enum class State : std::uint8_t { FREE, OFF, ON };
inline constexpr std::size_t open_states = 1024;
extern std::array<std::atomic<State>, open_states> states;
bool is_on_locked(std::int32_t index);
} // namespace detail

inline bool Is_On(std::int32_t index) {
    const auto place = static_cast<std::uint32_t>(index);
    if (place < detail::open_states) {
        const detail::State state = detail::states[place].load(std::memory_order_relaxed);
        if (state != detail::State::FREE) return state == detail::State::ON;
    }
    return detail::is_on_locked(index);
}

} // namespace debuginfo
