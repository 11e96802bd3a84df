#include "process/diagnostics/debug_categories.h"

#include <algorithm>

#include "foundation/containers/indexed_set.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/patterns.h"
#include "process/locks/locks.h"

namespace debuginfo {

namespace detail {
constinit std::array<std::atomic<State>, open_states> states{State::OFF}; // the index 0 is OFF, all others are FREE
} // namespace detail

namespace {

struct TENTRY {
    TCATEGORYDESCR description;
    std::u32string matchable_name; // made before the lock is taken, because a report of invalid text tests a debug category
    TCHANGECALLBACK callback;
    std::int32_t references = 1;
    bool untouched = true; // it has not been switched yet
};

struct TFILTER {
    std::u32string pattern;
    bool on;
};

using PKGENTRIES = fastset::FASTSET<TENTRY, std::int32_t, "DEBUGINFO.PKGENTRIES">;
static_assert(std::same_as<PKGENTRIES::E_FASTSET_NOT_FOUND, E_FASTSET_NOT_FOUND>);

struct Registry {
    synchro::TCRITICALSECTION lock{synchro::LockPlace::none};
    PKGENTRIES entries{1};
    std::vector<TFILTER> filters; // oldest first
};

Registry& registry() {
    static Registry& registry = *new Registry;
    return registry;
}

void publish(std::int32_t index, detail::State state) {
    const auto place = static_cast<std::size_t>(index);
    if (place < detail::open_states) detail::states[place].store(state, std::memory_order_relaxed);
}

void publish(std::int32_t index, const TENTRY& entry) {
    publish(index, entry.description.on ? detail::State::ON : detail::State::OFF);
}

bool apply(std::int32_t index, TENTRY& entry, bool on, bool force) {
    if (!entry.untouched && !force) return false;
    entry.description.on = on;
    entry.untouched = false;
    publish(index, entry);
    return true;
}

} // namespace

std::int32_t Register(std::string_view name, std::string_view description, TCHANGECALLBACK callback) {
    std::u32string matchable_name = fnmatch::Matchable(name);
    Registry& all = registry();
    const synchro::Guard guard(all.lock);

    std::int32_t known = 0;
    all.entries.Iterate([&](std::int32_t index, TENTRY& entry) {
        if (entry.description.name == name) known = index;
    });
    if (known != 0) {
        ++all.entries.Get(known).references;
        return known;
    }

    TENTRY entry{.description = {std::string(name), std::string(description), false, callback != nullptr},
                 .matchable_name = std::move(matchable_name),
                 .callback = std::move(callback)};
    for (const TFILTER& filter : all.filters) {
        if (!fnmatch::Match_UTF32(entry.matchable_name, filter.pattern, false)) continue;
        entry.description.on = filter.on;
        entry.untouched = false;
    }
    const std::int32_t index = all.entries.Add(std::move(entry));
    publish(index, all.entries.Get(index));
    return index;
}

std::int32_t Register_Wide(std::u32string_view name, std::u32string_view description, TCHANGECALLBACK callback) {
    return Register(krvu::sfutf8::From_UTF32(name), krvu::sfutf8::From_UTF32(description), std::move(callback));
}

void Unregister(std::int32_t index) {
    if (index == 0) return;
    Registry& all = registry();
    const synchro::Guard guard(all.lock);
    if (--all.entries.Get(index).references > 0) return;
    all.entries.Delete(index);
    publish(index, detail::State::FREE);
}

bool detail::is_on_locked(std::int32_t index) {
    Registry& all = registry();
    const synchro::Guard guard(all.lock);
    return all.entries.Get(index).description.on;
}

void Set(std::int32_t index, bool on, bool force) {
    if (index == 0) return;
    Registry& all = registry();
    TCHANGECALLBACK callback;
    {
        const synchro::Guard guard(all.lock);
        TENTRY& entry = all.entries.Get(index);
        if (apply(index, entry, on, force)) callback = entry.callback;
    }
    if (callback) callback(index, on);
}

void Set_By_Pattern(std::string_view pattern, bool on, bool force) {
    std::u32string matchable_pattern = fnmatch::Matchable(pattern);
    Registry& all = registry();
    std::int32_t last = 0;
    TCHANGECALLBACK callback;
    {
        const synchro::Guard guard(all.lock);
        all.entries.Iterate([&](std::int32_t index, TENTRY& entry) {
            if (!fnmatch::Match_UTF32(entry.matchable_name, matchable_pattern, true)) return;
            if (apply(index, entry, on, force)) last = index;
        });
        if (last != 0) callback = all.entries.Get(last).callback;
        // If several patterns match a category that is registered later, the newest one decides. So an older pattern with the
        // same text is not needed any more.
        std::erase_if(all.filters, [&](const TFILTER& filter) { return filter.pattern == matchable_pattern; });
        all.filters.push_back({std::move(matchable_pattern), on});
    }
    if (callback) callback(last, on);
}

TCATEGORYDESCR_ARR List_Registered() {
    Registry& all = registry();
    const synchro::Guard guard(all.lock);
    TCATEGORYDESCR_ARR list;
    list.reserve(all.entries.Count());
    all.entries.Iterate([&](std::int32_t, const TENTRY& entry) { list.push_back(entry.description); });
    return list;
}

} // namespace debuginfo
