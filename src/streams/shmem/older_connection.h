// The older connection over shared memory: one direction, one message at a time. The kernel's connection does not use it.
//
//     Global\N          the mapping:  creator's process id:i32  opener's process id:i32  length:u32  65,280 bytes
//     Global\NREAD      "a message is ready"
//     Global\NWRITE     "the buffer is free": the right to write
//     Global\NDISCON    "disconnected"; whoever takes it sets it again
//
// N is the connection's name in upper case. The wait that takes an event resets it. Results are 0, the code of a failure (2: no
// such connection, 183: it exists), or `lost`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "platform/shared/shared_objects.h"

namespace ipc::sharedmemory {

inline constexpr std::size_t largest_message = 65'280;

// A disconnect, a dead peer, a wait that has failed, or a message that is too long.
inline constexpr std::int32_t lost = -1;

// One side. It is closed with its record.
struct TCONNECTION {
    std::unique_ptr<platform::Mapping> Mapping;
    std::unique_ptr<platform::View> View;
    std::unique_ptr<platform::SharedEvent> Disconnect_Event;
    std::unique_ptr<platform::Peer> Peer_Process;
    std::unique_ptr<platform::SharedEvent> Read_Event;
    std::unique_ptr<platform::SharedEvent> Write_Event;
};

// A failure leaves nothing open.
std::int32_t Create(std::string_view name, TCONNECTION& connection);
std::int32_t Open(std::string_view name, TCONNECTION& connection);
// The creator waits ten seconds for the opener. Until then its other waits fail.
std::int32_t Accept(TCONNECTION& connection);

// Waits until the message before it has been taken. No bytes are no message.
std::int32_t Write(const TCONNECTION& connection, std::span<const std::uint8_t> message);
// Waits until the last message has been taken.
std::int32_t Wait_Writable(const TCONNECTION& connection);

struct Received {
    std::size_t length = 0;
    std::int32_t code = 0;
};
Received Read(const TCONNECTION& connection, std::span<std::uint8_t, largest_message> buffer);

// The rule of every wait: 0 when the wanted event has been taken, unless one of the two before it is signalled.
std::int32_t Wait_Any(const platform::SharedEvent* disconnect, const platform::Peer* peer, const platform::SharedEvent* wanted);

// Every wait of both sides fails from then on.
void Signal_Disconnect(const TCONNECTION& connection);
void Close(TCONNECTION& connection);

} // namespace ipc::sharedmemory
