#include "client/connection/send.h"

#include <string>
#include <utility>

#include "client/connection/connection_slot.h"
#include "client/connection/message_trace.h"
#include "console/hub/hub.h"
#include "foundation/streams/memory_streams.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m-bcast/broadcasts.h"
#include "messages/m-o/values.h"
#include "messages/m/control.h"
#include "messages/m/roots.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/debug_categories.h"
#include "process/texts/transaction_kinds.h"

namespace client {

namespace {

using cono::Line_Kind;

bool is_value(const m::CMESSAGE& message) { return dynamic_cast<const m::o::NV*>(&message) != nullptr; }

std::int32_t category_of(const m::CMESSAGE& message) {
    if (is_value(message)) return arguments::Trace.nv_out;
    if (dynamic_cast<const m::bcast::CBCMESSAGE*>(&message)) return arguments::Trace.broadcast_out;
    return arguments::Trace.msg_out;
}

void stamp(m::CMESSAGE& message, const SendOptions& options) {
    message.header.priority = options.priority;
    message.header.clientId = options.sender_id != 0 ? options.sender_id : Connection_Id(options.slot);
}

using Stream = std::shared_ptr<dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG>;

// Returns the stream for a message. Returns null if the message must not be sent.
Stream stream_for(const SendOptions& options) {
    const auto [stream, connectionSqId] = Connection_Slot(options.slot).Outgoing.get();
    const bool is_late = options.is_answer && Request_Connection != 0 && Request_Connection != connectionSqId;
    return is_late ? nullptr : stream;
}

void trace_packed(const m::CMESSAGE& message, const Destination& destination, const SendOptions& options) {
    const bool value = is_value(message);
    if (!debuginfo::Is_On(value ? arguments::Trace.nv_out : arguments::Trace.msg_out)) return;
    const mess32::THEADER& header = message.header;
    cono::Put_Line((value ? "PACKED NV OUT <" : "PACKED MSG OUT <") + std::string(messages::External_Name(message)) +
                       "> prio =" + number::image(options.priority) + " to " + std::string(destination.name) + " (" +
                       number::image(destination.id) + ")" +
                       int_pair_image::Image(static_cast<std::int32_t>(header.dsTransId.word_1),
                                             static_cast<std::int32_t>(header.dsTransId.word_2)) +
                       transstore::Image_State(header.transKind, header.transNr),
                   Line_Kind::D);
}

m::CPACKEDMESS packed(const m::CMESSAGE& message, const Destination& destination) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC body;
    messages::write_with_class(body, message);
    m::CPACKEDMESS envelope;
    envelope.header = message.header;
    envelope.destination_id = destination.id;
    envelope.destination_name = krvu::sbutf8::BOUNDED_64(destination.name);
    envelope.word = destination.instance;
    envelope.TID = destination.transaction_id;
    envelope.packed = controlledblob::CBLOB::Create(body.Data());
    return envelope;
}

} // namespace

void Send_Message(m::CMESSAGE& message, const SendOptions& options) {
    if (const Stream stream = stream_for(options)) Send_On(*stream, message, options);
}

void Send_On(dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream, m::CMESSAGE& message, const SendOptions& options) {
    if (const auto hook = Send_Hook.load()) hook(message);
    if (debuginfo::Is_On(category_of(message))) cono::Put_Line(message.Image(), Line_Kind::D);
    stamp(message, options);
    Trace_Message(message, TMSGDIRECTION::OUTMESSKNL);
    stream.Send(message);
}

std::size_t Send_Addressed(m::CMESSAGE& message, const Destination& destination, const SendOptions& options) {
    if (destination.id == 0 && destination.name.empty()) {
        if (auto* const command = dynamic_cast<m::CUSERMESS*>(&message)) command->TID = destination.transaction_id;
        Send_Message(message, options);
        return 0;
    }
    const Stream stream = stream_for(options);
    if (!stream) return 0;
    trace_packed(message, destination, options);
    stamp(message, options);
    Trace_Message(message, TMSGDIRECTION::OUTMESSKNL, true);
    const m::CPACKEDMESS envelope = packed(message, destination);
    stream->Send(envelope);
    return envelope.packed.size();
}

Room Wait_For_Room(std::size_t size, std::chrono::milliseconds time) {
    const Stream stream = stream_for({.is_answer = true});
    return stream ? stream->Wait_For_Room(size, time) : Room::ended;
}

TimeToCome When_Written() {
    const Stream stream = stream_for({.is_answer = true});
    return stream ? stream->When_Written() : std::make_shared<const std::atomic<std::int64_t>>(not_yet);
}

bool Wait_Until(const TimeToCome& time, std::chrono::milliseconds most) {
    const Stream stream = stream_for({.is_answer = true});
    return stream ? stream->Wait_Until(time, most) : *time != not_yet;
}

void Send_Previous_Log_Once() {
    static std::atomic<bool> wanted = true;
    if (Connection_Id(0) == 0 || !wanted.exchange(false)) return;
    m::CPREVLOGCONTENT content;
    content.log = cono::Previous_Log_Content();
    if (!content.log.empty()) Send_Message(content);
}

} // namespace client
