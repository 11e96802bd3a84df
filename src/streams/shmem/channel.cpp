#include "streams/shmem/channel.h"

#include <algorithm>
#include <mutex>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "base/checked.h"
#include "process/diagnostics/assertions.h"
#include "process/os/files_and_process.h"
#include "streams/shmem/named_memory.h"

namespace shmem2_native {

using platform::SharedEvent;
using platform::Woken;
using shmem::utils::global_name;

namespace {

constexpr std::size_t alive_name_length = 40;

std::span<std::uint8_t> writers_name(const TSM2S& channel) {
    return std::span(channel.Ring().channel_names).first(alive_name_length);
}
std::span<std::uint8_t> readers_name(const TSM2S& channel) {
    return std::span(channel.Ring().channel_names).last(alive_name_length);
}

bool fail(std::string_view text) {
    assertutils::Report(text, true);
    return false;
}

bool map(TSM2S& channel, shmem::utils::THANDLE_RESULT mapping) {
    if (mapping.Failed) return fail(mapping.Message);
    channel.Mapping = std::move(mapping.Value);
    auto view = shmem::utils::Map_View(*channel.Mapping, mapping_size);
    if (view.Failed) return fail(view.Message);
    channel.View = std::move(view.Value);
    return true;
}

bool create_event(std::unique_ptr<SharedEvent>& event, const std::string& name, std::string_view failure) {
    event = SharedEvent::create(name, platform::EventState::NOT_SIGNALLED, platform::EventReset::MANUAL).object;
    return event || fail(failure);
}

bool open_event(std::unique_ptr<SharedEvent>& event, const std::string& name) {
    event = SharedEvent::open(name).object;
    return event != nullptr;
}

bool open_peer(std::unique_ptr<platform::Peer>& peer, std::span<const std::uint8_t> name, std::string_view failure) {
    peer = platform::Peer::of_alive_mutex(global_name(std::string(name.begin(), name.end()))).object;
    return peer || fail(failure);
}

bool signal(const std::unique_ptr<SharedEvent>& event) { return event && event->set() == 0; }

// Waits for the event, a disconnect or the end of the peer's process, and resets the event.
DataWait wait(std::string_view place, const SharedEvent* event, const TSM2S& channel, const platform::Peer* peer) {
    const Woken woken = platform::wait_for_first({event, channel.EventDataDisconnect.get(), peer});
    if (woken.by != Woken::By::ENTRY) {
        fail(std::string(place) + " ERROR waitRes= 4294967295.");
    } else if (woken.index == 0 && event->reset() != 0) {
        fail(std::string(place) + " ResetEvent FAILED.");
    } else {
        return static_cast<DataWait>(woken.index);
    }
    return DataWait::terminated;
}

} // namespace

ring_buffer::Ring& TSM2S::Ring() const {
    if (!View) checked::fail("the channel is not mapped");
    return shmem::utils::To_Address<ring_buffer::Ring>(*View);
}

std::string Own_Alive_Name() {
    struct Own {
        std::mutex lock;
        const std::string name = "KRVPROCM" + os_services::New_Guid_Text();
        std::vector<std::unique_ptr<platform::AliveMutex>> mutexes;
    };
    static Own& own = *new Own;
    // Usually, the mutex exists already. If its directory has been emptied, this creates a new one. The earlier ones are kept,
    // because earlier peers still watch them.
    auto made = platform::AliveMutex::create(global_name(own.name));
    const std::scoped_lock guard(own.lock);
    if (made.object) own.mutexes.push_back(std::move(made.object));
    return own.name;
}

bool Create_Channel(TSM2S& channel, const std::string& name) {
    return map(channel, shmem::utils::Create_Mapping(name, mapping_size, true));
}

bool Open_Channel(TSM2S& channel, const std::string& name) { return map(channel, shmem::utils::Open_Mapping(name)); }

void Close_Channel(TSM2S& channel) { channel = {}; }

// --- the writer

bool Create_Data_Events(TSM2S& channel, const std::string& name) {
    if (!create_event(channel.EventDataAvailable, name + "_ED", "CreateEventW_ED") ||
        !create_event(channel.EventDataDisconnect, name + "_EE", "CreateEventW_ED")) {
        return false;
    }
    std::ranges::copy(Own_Alive_Name(), writers_name(channel).begin());
    return true;
}

bool Open_Space_Objects(TSM2S& channel, const std::string& name) {
    return (open_event(channel.EventSpaceAvailable, name + "_ES") &&
            open_peer(channel.MutexSpaceAlive, readers_name(channel), "OpenMutex_S")) ||
           fail("OpenEvent_S");
}

bool Signal_Data_Available(const TSM2S& channel) { return signal(channel.EventDataAvailable); }

bool Signal_Disconnect(const TSM2S& channel) { return signal(channel.EventDataDisconnect); }

bool WaitForSpaceAvailable(const TSM2S& channel) {
    return wait("SHM:WaitForSpaceAvailable", channel.EventSpaceAvailable.get(), channel, channel.MutexSpaceAlive.get()) ==
           DataWait::data;
}

// --- the reader

bool Create_Space_Event(TSM2S& channel, const std::string& name) {
    if (!create_event(channel.EventSpaceAvailable, name + "_ES", "CreateEventW_ES")) return false;
    std::ranges::copy(Own_Alive_Name(), readers_name(channel).begin());
    return true;
}

bool Open_Data_Objects(TSM2S& channel, const std::string& name) {
    return (open_event(channel.EventDataAvailable, name + "_ED") && open_event(channel.EventDataDisconnect, name + "_EE") &&
            open_peer(channel.MutexDataAlive, writers_name(channel), "OpenMutex_D")) ||
           fail("OpenEvent_D");
}

bool Signal_Space_Available(const TSM2S& channel) { return signal(channel.EventSpaceAvailable); }

DataWait WaitForDataAvailable(const TSM2S& channel) {
    return wait("SHM:WaitForDataAvailable", channel.EventDataAvailable.get(), channel, channel.MutexDataAlive.get());
}

} // namespace shmem2_native
