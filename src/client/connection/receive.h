// Receives messages and puts them into the queue for message processing.
//
// The kernel's connect answer and its watchdog messages are handled immediately, because they concern the connection itself.
// All other messages are only queued. For messages from the kernel, this happens in the receive job of the stream, under the
// lock of the connection slot.
#pragma once

#include <memory>

#include "client/dispatch/channel.h"
#include "messages/m-bcast/broadcasts.h"
#include "messages/stream/queued_message_stream.h"

namespace client {

// A stream to the kernel calls this for each message. If the stream no longer belongs to the slot, the message is dropped.
void On_Stream_Message(const dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream, std::unique_ptr<m::CMESSAGE> message);

// Handles or queues one message from the kernel. If this throws, only this message is lost.
void Receive_Server_Message(unicom::Channel_Message& element);

// The threads that receive broadcasts call this for each message. A request is answered immediately; any other message is
// copied into the queue.
void Broadcast_Receive(const m::bcast::CBCMESSAGE& message);

// Answers with the information about this process that `broadcast::Set_Info` has set.
void Answer_BC_Info_Request(const m::bcast::CBCREQINFO& request);

} // namespace client
