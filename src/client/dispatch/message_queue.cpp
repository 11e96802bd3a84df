#include "client/dispatch/message_queue.h"

#include <algorithm>
#include <string>
#include <utility>

#include "client/dispatch/channels.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "process/texts/transaction_kinds.h"
#include "values/lines.h"

namespace client {

queueprio_mpsc::TQUEUE& Message_Queue() {
    static queueprio_mpsc::TQUEUE& queue = *new queueprio_mpsc::TQUEUE;
    return queue;
}

void Put_Message(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level) {
    Message_Queue().Put({CH_Internal(), std::move(message)}, level);
}

void Enqueue_Received(unicom::Channel_Message element) {
    mess32::THEADER& header = element.message->header;
    if (header.transKind > transstore::last_kind) {
        return cono::Put_Line("Message with unknown kind of transaction" + number::image(header.transKind) +
                                  " dropped. Msg = " + std::string(messages::External_Name(*element.message)) +
                                  " UserId =" + number::image(header.clientId),
                              cono::Line_Kind::E);
    }
    header.priority = std::min(header.priority, queueprio_mpsc::highest_level); // answers are sent with the same priority
    const std::uint32_t level = header.priority;
    Message_Queue().Put(std::move(element), level);
}

void Post_Runnable_Action(std::shared_ptr<runnableaction::CRUNNABLEACTION> action, std::uint32_t level) {
    auto message = std::make_unique<CEXECRUNNABLEACTION>();
    message->Action = std::move(action);
    Put_Message(std::move(message), level);
}

void TMPQW_CLIENT::Put(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level) {
    if (!message) checked::fail("no message");
    Put_Message(std::move(message), level);
}

} // namespace client
