// What becomes of a message before it is queued for message processing.
//
// The kernel's connect answer and its watchdog messages are for the connection itself; everything else is queued. All this runs
// on the stream's receive job, under the lock of the connection slot.
#pragma once

#include <memory>

#include "client/dispatch/channel.h"
#include "messages/m-bcast/broadcasts.h"
#include "messages/stream/queued_message_stream.h"

namespace client {

// From a stream to the kernel. What a stream receives that is not the slot's own any more is dropped.
void On_Stream_Message(const dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream, std::unique_ptr<m::CMESSAGE> message);

// Through whatever channel. What it raises has ended this message alone.
void Receive_Server_Message(unicom::Channel_Message& element);

// From the listeners of the redundancy group, who keep the message. A request is answered at once.
void Broadcast_Receive(const m::bcast::CBCMESSAGE& message);

// Answers with the name of the process's kind and that of its computer, whatever the broadcast has been told to say.
void Answer_BC_Info_Request(const m::bcast::CBCREQINFO& request);

} // namespace client
