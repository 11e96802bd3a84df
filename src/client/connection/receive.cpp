#include "client/connection/receive.h"

#include <string>
#include <utility>

#include "client/connection/connect_answer.h"
#include "client/connection/connection_slot.h"
#include "client/connection/kernel_stream.h"
#include "client/connection/message_trace.h"
#include "client/connection/send.h"
#include "client/dispatch/channels.h"
#include "client/dispatch/message_processing.h"
#include "client/dispatch/message_queue.h"
#include "client/redundancy/broadcast.h"
#include "client/redundancy/redundancy.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m/connection.h"
#include "messages/m/control.h"
#include "process/arguments/arguments.h"
#include "values/lines.h"

namespace client {

namespace {

// Each of these messages rolls back all database transactions, and can make the process leave its kernel.
bool changes_role(const m::CMESSAGE& message) {
    return dynamic_cast<const m::CCHANGERDSTATUS*>(&message) || dynamic_cast<const m::CCLIENTMODE*>(&message);
}

// Handles the messages that concern the connection itself. Only the kernel may send these, or change the role of the process.
// `packed` means that another process has sent the message; then it is ignored. Returns false if the message must be queued.
bool serve_connection(const m::CMESSAGE& message, bool packed) {
    const auto* const answer = dynamic_cast<const m::CANSCONNECT*>(&message);
    const auto* const sign_of_life = dynamic_cast<const m::WD*>(&message);
    if (!answer && !sign_of_life && !(packed && changes_role(message))) return false;
    if (packed) {
        cono::Put_Line(std::string(messages::External_Name(message)) +
                           " from another process ignored. UserId =" + number::image(message.header.clientId),
                       cono::Line_Kind::E);
        return true;
    }
    if (answer) return !On_Connect_Answer(*answer);
    if (arguments::Take_Server_Time) nrcalendar::Set_Clock(sign_of_life->time);
    return true;
}

} // namespace

void On_Stream_Message(const dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream, std::unique_ptr<m::CMESSAGE> message) {
    TCONNECTIONSLOT& slot = Connection_Slot(0);
    const synchro::Guard guard(slot.Lock);
    if (slot.Stream.get() != &stream) return;
    if (slot.WDPeriod > 0) slot.Stream->Note_Receive(receive_tick());
    unicom::Channel_Message element{CH_Server(), std::move(message)};
    Take_Step(element, &Receive_Server_Message);
}

void Receive_Server_Message(unicom::Channel_Message& element) {
    Trace_Message(*element.message, TMSGDIRECTION::INMESSKNL);
    const auto* const envelope = dynamic_cast<const m::CPACKEDMESS*>(element.message.get());
    if (envelope) element = Unpack_Packed(*envelope);
    if (serve_connection(*element.message, envelope != nullptr)) return;
    Send_Previous_Log_Once();
    element.connection = Connection_Slot(0).connectionSqId;
    Enqueue_Received(std::move(element));
}

void Broadcast_Receive(const m::bcast::CBCMESSAGE& message) {
    if (const auto* const request = dynamic_cast<const m::bcast::CBCREQINFO*>(&message)) {
        redundancy().Answer_Request(*request);
    } else {
        Put_Message(messages::copy(message), queueprio_mpsc::highest_level);
    }
}

void Answer_BC_Info_Request(const m::bcast::CBCREQINFO& request) { broadcast::Answer_Request(request); }

} // namespace client
