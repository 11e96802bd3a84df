// One side of a connection, for tests of message streams.
#pragma once

#include <future>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "messages/stream/queued_message_stream.h"
#include "streams/core/thread_pools.h"

namespace dcsp_stream_queuedmsg {

// Receives messages. The test may read `messages` after `end` has returned.
struct Side final : Receiver {
    std::vector<std::unique_ptr<m::CMESSAGE>> messages;
    std::shared_ptr<std::promise<std::string>> ended = std::make_shared<std::promise<std::string>>();
    std::shared_ptr<CDCSP_STREAM_QUEUEDMSG> stream;

    Side(std::unique_ptr<t3streamchain::Stream_Chain> chain, const std::string& name, const Protocol& protocol = kernel_client)
        : stream(std::make_shared<CDCSP_STREAM_QUEUEDMSG>(protocol, std::move(chain), name, *this)) {}

    void start() const {
        stream->Start_Tasks(workertask::Get_Task(taskpool_pools::Small_Stack()),
                            workertask::Get_Task(taskpool_pools::Big_Stack()));
    }
    // Waits until the connection has ended, and returns the reason, or "none".
    std::string end() { return ended->get_future().get(); }

    void Message_Received(CDCSP_STREAM_QUEUEDMSG&, std::unique_ptr<m::CMESSAGE> message) override {
        messages.push_back(std::move(message));
    }
    void Disconnected(CDCSP_STREAM_QUEUEDMSG&, std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> reason) override {
        const auto kept = ended; // this object may be destroyed before the call returns
        kept->set_value(reason ? reason->Message() : "none");
    }
};

} // namespace dcsp_stream_queuedmsg
