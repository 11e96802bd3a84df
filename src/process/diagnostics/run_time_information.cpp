#include "process/diagnostics/run_time_information.h"

#include <concepts>
#include <limits>

#include "foundation/containers/indexed_set.h"
#include "process/locks/locks.h"

namespace rti::executive {

namespace {

struct Entry {
    std::shared_ptr<CDMRTIPROCESS> object;
    std::int32_t serial;
};

using PGKRTIPS = fastset::FASTSET<Entry, std::int32_t, "RTI.EXECUTIVE.PGKRTIPS">;
static_assert(std::same_as<PGKRTIPS::E_FASTSET_NOT_FOUND, E_FASTSET_NOT_FOUND>);

struct Registry {
    synchro::TCRITICALSECTION lock{synchro::LockPlace::none};
    PGKRTIPS entries{std::numeric_limits<std::int32_t>::min()};
    std::uint32_t next_serial = 0; // starts again at 0 after the largest number
};

Registry& registry() {
    static Registry& registry = *new Registry;
    return registry;
}

} // namespace

Registration Register(std::shared_ptr<CDMRTIPROCESS> object) {
    Registry& all = registry();
    const synchro::Guard guard(all.lock);
    const auto serial = static_cast<std::int32_t>(all.next_serial);
    const std::int32_t index = all.entries.Add({std::move(object), serial});
    ++all.next_serial;
    return {index, serial};
}

void Unregister(Registration registration) {
    Registry& all = registry();
    Entry removed; // destroyed after the lock has been released
    const synchro::Guard guard(all.lock);
    if (all.entries.Get(registration.index).serial != registration.serial) {
        throw errors::PROGRAM_ERROR("the run-time-information object is not the one that was registered");
    }
    removed = all.entries.Delete(registration.index);
}

TRTIPDESCR_ARR List_Registered() {
    TRTIPDESCR_ARR list;
    std::vector<std::shared_ptr<CDMRTIPROCESS>> objects;
    {
        Registry& all = registry();
        const synchro::Guard guard(all.lock);
        all.entries.Iterate([&](std::int32_t index, const Entry& entry) {
            list.push_back({index, entry.serial, {}});
            objects.push_back(entry.object);
        });
    }
    for (std::size_t i = 0; i < list.size(); ++i) list[i].name = objects[i]->Get_Name();
    return list;
}

std::optional<std::string> Execute(Registration registration, std::string_view command) {
    std::shared_ptr<CDMRTIPROCESS> object;
    {
        Registry& all = registry();
        const synchro::Guard guard(all.lock);
        const Entry* entry = all.entries.Find(registration.index);
        if (!entry || entry->serial != registration.serial) return std::nullopt;
        object = entry->object;
    }
    return object->Process_Command(command);
}

} // namespace rti::executive
