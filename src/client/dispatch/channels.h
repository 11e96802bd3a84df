// The channels of this process: to the kernel, to itself, and to other processes through the kernel.
#pragma once

#include <cstdint>

#include "client/dispatch/channel.h"
#include "messages/m/control.h"

namespace client {

// The channel to the kernel. Messages from the kernel arrive with this channel.
const unicom::TCOMCHANNELHANDLE& CH_Server();
// The channel to the process itself: it puts a copy of each message into the process's own queue.
const unicom::TCOMCHANNELHANDLE& CH_Internal();

// Creates a channel to the process with the id `remote_process_id`.
unicom::TCOMCHANNELHANDLE CreateRemoteProcessChannel(std::uint32_t sender_id, std::uint32_t remote_process_id);

// Returns the message that another process has sent in this envelope, with a channel back to that process. The sender and the
// transaction are taken from the envelope. Throws if the message cannot be decoded. If the class of the message is unknown, the
// contents of the envelope are also written as error lines.
unicom::Channel_Message Unpack_Packed(const m::CPACKEDMESS& envelope);

} // namespace client
