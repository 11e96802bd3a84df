// The channels of this process: to the kernel, to itself, and to other processes through the kernel.
#pragma once

#include <cstdint>

#include "client/dispatch/channel.h"
#include "messages/m/control.h"

namespace client {

// Of messages from the kernel: answers go to it.
const unicom::TCOMCHANNELHANDLE& CH_Server();
// A message sent through it comes back as a copy in the process's own queue.
const unicom::TCOMCHANNELHANDLE& CH_Internal();

// To another process, whose id is `remote_process_id`.
unicom::TCOMCHANNELHANDLE CreateRemoteProcessChannel(std::uint32_t sender_id, std::uint32_t remote_process_id);

// The message that another process has sent in the envelope, with the channel back to it. Sender and transaction are the
// envelope's. What does not decode raises; for an unknown class, error lines show the envelope.
unicom::Channel_Message Unpack_Packed(const m::CPACKEDMESS& envelope);

} // namespace client
