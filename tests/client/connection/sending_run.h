// Test fixture for message processing with a connection. The test reads what the process sends at the other end.
#pragma once

#include <utility>

#include "client/connection/connection_slot.h"
#include "foundation/streams/memory_streams.h"
#include "messages/m/control.h"
#include "process/texts/transaction_kinds.h"
#include "streams/core/typed_stream.h"
#include "tests/client/dispatch/processing_run.h"
#include "tests/messages/stream/side.h"
#include "tests/support/memory_pipe.h"

struct Sent {
    std::unique_ptr<m::CMESSAGE> message; // without its envelope
    std::uint32_t destination_id;         // 0: the kernel
    std::int32_t transaction_id;
    std::uint32_t sender_id;

    template <class T>
    const T& as() const {
        return dynamic_cast<const T&>(*message);
    }
};

class SendingRun : public ProcessingRun {
protected:
    static constexpr std::uint32_t connection_id = 42;

    SendingRun() : SendingRun(memory_pipe::connection()) {}
    ~SendingRun() override {
        connect(nullptr);
        process_.stream->Send_End();
        kernel_->Top().output.Close();
        process_.end();
    }

    // All messages that were sent since the last call.
    std::vector<Sent> take_sent() {
        std::vector<Sent> all;
        for (; taken_ < process_.stream->Messages_Queued(); ++taken_) all.push_back(read());
        return all;
    }
    // "M.CTRANSABORT COB(7) to 0 from 5"
    static Texts texts_of(const std::vector<Sent>& sent) {
        Texts texts;
        for (const auto& [message, destination_id, transaction_id, sender_id] : sent) {
            texts.push_back(std::string(messages::External_Name(*message)) +
                            transstore::Image_State(message->header.transKind, message->header.transNr) + " to " +
                            std::to_string(destination_id) + " from " + std::to_string(sender_id));
        }
        return texts;
    }
    Texts sent_texts() { return texts_of(take_sent()); }

private:
    explicit SendingRun(memory_pipe::Connection ends)
        : process_(std::move(ends.first), "kernel"), kernel_(std::move(ends.second)) {
        taskpool_pools::Create_Pools();
        process_.start();
        connect(process_.stream);
    }

    static void connect(std::shared_ptr<dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG> stream) {
        client::TCONNECTIONSLOT& slot = client::Connection_Slot(0);
        slot.State = stream ? client::TCONNECTIONSTATE::CONNECTED : client::TCONNECTIONSTATE::NOTCONNECTED;
        slot.ClientId = stream ? connection_id : 0;
        slot.Outgoing.set({stream, slot.connectionSqId});
        slot.Stream = std::move(stream);
    }

    Sent read() {
        EXPECT_EQ(root_stream::get<std::uint32_t>(wire_), dcsp_stream_queuedmsg::kernel_client.message_kind);
        auto message = messages::read_with_class<m::CMESSAGE>(wire_);
        const std::uint32_t sender_id = message->header.clientId;
        const auto* const envelope = dynamic_cast<const m::CPACKEDMESS*>(message.get());
        if (!envelope) return {std::move(message), 0, 0, sender_id};
        stream_buf::memory::CSTREAMBUFFERMEMORY packed(envelope->packed.bytes());
        return {messages::read_with_class<m::CMESSAGE>(packed), envelope->destination_id, envelope->TID, sender_id};
    }

    dcsp_stream_queuedmsg::Side process_;
    memory_pipe::Chain kernel_;
    t3stream_typedstream_wrapper::CT3STREAM_TO_TYPEDSTREAM wire_{kernel_->Top().input, kernel_->Top().output};
    std::uint64_t taken_ = 0;
};
