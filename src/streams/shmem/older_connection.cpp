#include "streams/shmem/older_connection.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <string>
#include <utility>

#include "base/checked.h"
#include "foundation/text/letters/case_map.h"
#include "streams/shmem/named_memory.h"

namespace ipc::sharedmemory {

using platform::SharedEvent;
using platform::Woken;

namespace {

struct Block {
    std::int32_t creator;
    std::int32_t opener;
    std::uint32_t length;
    std::array<std::uint8_t, largest_message> message;
};
static_assert(sizeof(Block) == 65'292);

Block& block_of(const TCONNECTION& connection) {
    if (!connection.View) checked::fail("the connection is not mapped");
    return shmem::utils::To_Address<Block>(*connection.View);
}

std::string object_name(std::string_view name, std::string_view suffix = {}) {
    return shmem::utils::global_name(krvu::sfutf8::utils::To_Upper(std::string(name).append(suffix)));
}

// Stores the object that has been found. Returns 0, or the reason why there is none.
template <class Object>
std::int32_t keep(std::unique_ptr<Object>& field, platform::Obtained<Object> found) {
    field = std::move(found.object);
    return field ? 0 : found.code;
}

std::int32_t keep_events(TCONNECTION& connection, std::string_view name, auto find) {
    if (const auto code = keep(connection.Write_Event, find(object_name(name, "Write")))) return code;
    if (const auto code = keep(connection.Read_Event, find(object_name(name, "Read")))) return code;
    return keep(connection.Disconnect_Event, find(object_name(name, "Discon")));
}

std::int32_t keep_mapping(TCONNECTION& connection, platform::Obtained<platform::Mapping> found) {
    if (found.code != 0) return found.code;
    connection.Mapping = std::move(found.object);
    return keep(connection.View, connection.Mapping->map(sizeof(Block), 0));
}

std::int32_t wait_for(const TCONNECTION& connection, const std::unique_ptr<SharedEvent>& wanted) {
    return Wait_Any(connection.Disconnect_Event.get(), connection.Peer_Process.get(), wanted.get());
}

} // namespace

std::int32_t Create(std::string_view name, TCONNECTION& connection) {
    Close(connection);
    TCONNECTION made;
    const auto create = [](const std::string& event) {
        return SharedEvent::create(event, platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC);
    };
    if (const auto code = keep_events(made, name, create)) return code;
    if (const auto code = keep_mapping(made, platform::Mapping::create(object_name(name), sizeof(Block)))) return code;
    block_of(made).creator = platform::own_process_id();
    connection = std::move(made);
    return 0;
}

std::int32_t Open(std::string_view name, TCONNECTION& connection) {
    Close(connection);
    TCONNECTION opened;
    if (const auto code = keep_events(opened, name, &SharedEvent::open)) return code;
    if (const auto code = keep_mapping(opened, platform::Mapping::open(object_name(name)))) return code;
    block_of(opened).opener = platform::own_process_id();
    if (const auto code = keep(opened.Peer_Process, platform::Peer::of_process(block_of(opened).creator))) return code;
    if (const auto code = opened.Write_Event->set()) return code;
    connection = std::move(opened);
    return 0;
}

std::int32_t Accept(TCONNECTION& connection) {
    if (platform::wait_for_first({connection.Write_Event.get()}, std::chrono::seconds(10)).by != Woken::By::ENTRY) return lost;
    keep(connection.Peer_Process, platform::Peer::of_process(block_of(connection).opener)); // if this fails, every wait fails
    connection.Write_Event->set();
    return 0;
}

std::int32_t Wait_Any(const SharedEvent* disconnect, const platform::Peer* peer, const SharedEvent* wanted) {
    const Woken woken = platform::wait_for_first({disconnect, peer, wanted});
    if (woken.by != Woken::By::ENTRY) return lost;
    if (woken.index == 0) disconnect->set();
    return woken.index == 2 ? 0 : lost;
}

std::int32_t Write(const TCONNECTION& connection, std::span<const std::uint8_t> message) {
    if (message.empty()) return 0;
    if (message.size() > largest_message || wait_for(connection, connection.Write_Event) != 0) return lost;
    Block& block = block_of(connection);
    std::ranges::copy(message, block.message.begin());
    std::atomic_ref(block.length).store(static_cast<std::uint32_t>(message.size()));
    return connection.Read_Event->set();
}

std::int32_t Wait_Writable(const TCONNECTION& connection) {
    return wait_for(connection, connection.Write_Event) == 0 ? connection.Write_Event->set() : lost;
}

Received Read(const TCONNECTION& connection, std::span<std::uint8_t, largest_message> buffer) {
    if (wait_for(connection, connection.Read_Event) != 0) return {0, lost};
    Block& block = block_of(connection);
    const std::size_t length = std::atomic_ref(block.length).load(); // read only once, as the peer can change it
    if (length > largest_message) return {0, lost};
    std::copy_n(block.message.begin(), length, buffer.begin());
    return {length, connection.Write_Event->set()};
}

void Signal_Disconnect(const TCONNECTION& connection) {
    if (connection.Disconnect_Event) connection.Disconnect_Event->set();
}

void Close(TCONNECTION& connection) { connection = {}; }

} // namespace ipc::sharedmemory
