// Debug categories: named switches that units test before they write a trace line.
//
//     Category = debuginfo::Register("DBG.SOCKET", "socket calls"); // once, at the unit's start
//     if (debuginfo::Is_On(Category)) ...
//
// Categories are switched one by one or by pattern. A pattern is kept and switches the categories that are registered after it.
// All operations may run on any thread at once.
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

// Called on the thread that switched the category, without any lock, with the category's index and its new state.
using TCHANGECALLBACK = std::function<void(std::int32_t index, bool on)>;

// The index of the category, at least 1: it is valid until `Unregister` was called as often as `Register` with this name, and
// may afterwards belong to another one. The first registration of a name decides on the description and the callback. A new
// category is off unless a pattern that was given earlier says otherwise.
std::int32_t Register(std::string_view name, std::string_view description = {}, TCHANGECALLBACK callback = nullptr);
std::int32_t Register_Wide(std::u32string_view name, std::u32string_view description = {}, TCHANGECALLBACK callback = nullptr);

// The index 0 is no category: it is off, and switching or releasing it does nothing. Any other index that is not in use raises
// E_FASTSET_NOT_FOUND.
void Unregister(std::int32_t index);
bool Is_On(std::int32_t index);

// Without `force` only a category is switched that nobody has switched yet: so a unit sets its default.
void Set(std::int32_t index, bool on, bool force);

// Switches every category whose name matches: "*" stands for any text, "?" for one character, "[A-D]" for one of a set, and the
// letter case does not matter. At most one callback runs, that of the last category switched.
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

// `Is_On` stands before every trace line of every thread, so the states of the first categories can be read without the lock.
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
