// The older connection over shared memory. It has one direction and transfers one message at a time. The kernel's connection
// does not use it.
//
//     Global\N          the mapping:  creator's process id:i32  opener's process id:i32  length:u32  65,280 bytes
//     Global\NREAD      "a message is ready"
//     Global\NWRITE     "the buffer is free": the right to write
//     Global\NDISCON    "disconnected"; a side whose wait has reset this event sets it again
//
// N is the connection's name in upper case. A wait for an event also resets it. The functions return 0, the code of a failure
// (2: the connection does not exist, 183: it exists already), or `lost`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "platform/shared/shared_objects.h"

namespace ipc::sharedmemory {

inline constexpr std::size_t largest_message = 65'280;

// A disconnect, the end of the peer's process, a failed wait, or a message that is too long.
inline constexpr std::int32_t lost = -1;

// One side of a connection. The destructor closes it.
struct TCONNECTION {
    std::unique_ptr<platform::Mapping> Mapping;
    std::unique_ptr<platform::View> View;
    std::unique_ptr<platform::SharedEvent> Disconnect_Event;
    std::unique_ptr<platform::Peer> Peer_Process;
    std::unique_ptr<platform::SharedEvent> Read_Event;
    std::unique_ptr<platform::SharedEvent> Write_Event;
};

// After a failure, `connection` is closed.
std::int32_t Create(std::string_view name, TCONNECTION& connection);
std::int32_t Open(std::string_view name, TCONNECTION& connection);
// The creator calls it to wait for the opener, for at most ten seconds. Before that, the creator's other waits fail.
std::int32_t Accept(TCONNECTION& connection);

// Waits until the reader has taken the previous message. An empty message is not sent.
std::int32_t Write(const TCONNECTION& connection, std::span<const std::uint8_t> message);
// Waits until the reader has taken the last message.
std::int32_t Wait_Writable(const TCONNECTION& connection);

struct Received {
    std::size_t length = 0;
    std::int32_t code = 0;
};
Received Read(const TCONNECTION& connection, std::span<std::uint8_t, largest_message> buffer);

// Every wait for a message or for the free buffer uses this function. Returns 0 when only `wanted` is signalled, otherwise
// `lost`.
std::int32_t Wait_Any(const platform::SharedEvent* disconnect, const platform::Peer* peer, const platform::SharedEvent* wanted);

// From then on, every wait of both sides fails.
void Signal_Disconnect(const TCONNECTION& connection);
void Close(TCONNECTION& connection);

} // namespace ipc::sharedmemory
