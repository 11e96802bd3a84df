#include "client/dispatch/channels.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "client/connection/send.h"
#include "client/dispatch/message_queue.h"
#include "foundation/streams/memory_streams.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m/roots.h"
#include "values/lines.h"

namespace client {

namespace {

constexpr std::uint32_t own_messages_level = 10;

class TCOMCHANNEL_SERVER final : public unicom_ch::TCOMCHANNEL {
public:
    TCOMCHANNEL_SERVER() : TCOMCHANNEL("CH_Server") {}
    void Send(m::CMESSAGE& message) override { Send_Message(message); }
};

class TCOMCHANNEL_INTERNAL final : public unicom_ch::TCOMCHANNEL {
public:
    TCOMCHANNEL_INTERNAL() : TCOMCHANNEL("CH_Internal") {}
    void Send(m::CMESSAGE& message) override { Put_Message(messages::copy(message), own_messages_level); }
};

class TCOMCHANNEL_REMOTECLIENT final : public unicom_ch::TCOMCHANNEL {
public:
    TCOMCHANNEL_REMOTECLIENT(std::string name, std::uint32_t sender_id, std::uint32_t destination_id, bool direct_status)
        : TCOMCHANNEL(std::move(name)), sender_id_(sender_id), destination_id_(destination_id), direct_status_(direct_status) {}

    void Send(m::CMESSAGE& message) override {
        if (!direct_status_ && dynamic_cast<const m::CTRANSSTATUS*>(&message)) {
            return Send_Message(message, {.sender_id = sender_id_});
        }
        const auto* const user_message = dynamic_cast<const m::CUSERMESS*>(&message);
        Send_Addressed(message, {.id = destination_id_, .transaction_id = user_message ? user_message->TID : 0},
                       {.sender_id = sender_id_});
    }

private:
    const std::uint32_t sender_id_;
    const std::uint32_t destination_id_;
    const bool direct_status_; // false: the kernel manages the transaction, so it gets the status messages
};

void report_unknown_class(const m::CPACKEDMESS& envelope, const messages::UNKNOWN_CLASS& error) {
    constexpr std::size_t most_raw_bytes = 268;
    const auto bytes = envelope.packed.bytes().first(std::min(envelope.packed.size(), most_raw_bytes));
    const std::string_view raw(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    for (const std::string& line : {
             "Extended information for " + std::string(error.name()),
             "ADDRESS_ID = " + number::image(envelope.destination_id),
             "ADDRESS_NAME = " + std::string(std::string_view(envelope.destination_name)),
             "ADDRESS_ID_INSTANCE = " + number::image(envelope.word),
             "Raw data begin <<" + krvu::sfutf8::From_Encoded(raw, charencoding::Default_Encoding()),
             std::string(">> Raw data end"),
         }) {
        cono::Put_Line(line, cono::Line_Kind::E);
    }
}

std::unique_ptr<m::CMESSAGE> Unpack_Message(const m::CPACKEDMESS& envelope) {
    stream_buf::memory::CSTREAMBUFFERMEMORY packed(envelope.packed.bytes());
    try {
        auto message = messages::read_with_class<m::CMESSAGE>(packed);
        if (auto* const user_message = dynamic_cast<m::CUSERMESS*>(message.get())) user_message->TID = envelope.TID;
        return message;
    } catch (const messages::UNKNOWN_CLASS& error) {
        report_unknown_class(envelope, error);
        throw;
    }
}

} // namespace

const unicom::TCOMCHANNELHANDLE& CH_Server() {
    static const auto& channel = *new unicom::TCOMCHANNELHANDLE(std::make_shared<TCOMCHANNEL_SERVER>());
    return channel;
}

const unicom::TCOMCHANNELHANDLE& CH_Internal() {
    static const auto& channel = *new unicom::TCOMCHANNELHANDLE(std::make_shared<TCOMCHANNEL_INTERNAL>());
    return channel;
}

unicom::TCOMCHANNELHANDLE CreateRemoteProcessChannel(std::uint32_t sender_id, std::uint32_t remote_process_id) {
    return std::make_shared<TCOMCHANNEL_REMOTECLIENT>(
        "::CreateRemoteProcessChannel remoteProcId =" + number::image(remote_process_id), sender_id, remote_process_id, false);
}

unicom::Channel_Message Unpack_Packed(const m::CPACKEDMESS& envelope) {
    std::unique_ptr<m::CMESSAGE> message = Unpack_Message(envelope);
    mess32::THEADER& header = message->header;
    auto channel = std::make_shared<TCOMCHANNEL_REMOTECLIENT>(
        "CH_RemoteClient(from PM:" + std::string(messages::External_Name(*message)) + ")", envelope.header.clientId,
        header.clientId, envelope.TID == 0);
    header.clientId = envelope.header.clientId;
    header.transKind = envelope.header.transKind;
    header.transNr = envelope.header.transNr;
    return {std::move(channel), std::move(message)};
}

} // namespace client
