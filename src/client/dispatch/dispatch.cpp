#include "client/dispatch/dispatch.h"

#include <memory>
#include <string>

#include "client/dispatch/channel_handlers.h"
#include "client/dispatch/handlers.h"
#include "client/dispatch/message_queue.h"
#include "client/redundancy/redundancy.h"
#include "client/transactions/data_store_requests.h"
#include "client/transactions/transaction_store.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m-bcast/broadcasts.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "values/lines.h"

namespace client {

namespace {

// If an object waits for this message, counts how often that object handles it.
class DataStoreCount {
public:
    explicit DataStoreCount(const m::CMESSAGE& message) : waiting_(datastore::client::Find_Trans(message.header.dsTransId)) {
        if (waiting_) waiting_->Handled_Counter = &handled;
    }
    ~DataStoreCount() {
        if (waiting_) waiting_->Handled_Counter = nullptr;
    }
    DataStoreCount(const DataStoreCount&) = delete;
    DataStoreCount& operator=(const DataStoreCount&) = delete;

    std::int32_t handled = 0;

private:
    const std::shared_ptr<datastore::CDSBASE> waiting_;
};

// Handles the messages that are for the client itself.
std::int32_t call_own_receivers(const m::CMESSAGE& message) {
    if (const auto* const request = dynamic_cast<const m::bcast::CBCREQINFO*>(&message)) {
        return redundancy().Answer_Request(*request), 1;
    }
    if (const auto* const end = dynamic_cast<const transstore::data::CSPECMSG_UNREGISTERCONTEXT*>(&message)) {
        return end->context->Trans_Ended(), 1;
    }
    if (const auto* const work = dynamic_cast<const CEXECRUNNABLEACTION*>(&message)) return work->Action->Run(), 1;
    return 0;
}

} // namespace

bool Dispatch(const unicom::Channel_Message& element, std::int32_t option) {
    const m::CMESSAGE& message = *element.message;
    const DataStoreCount data_store(message);
    std::int32_t count = Call_Handlers(message);
    count += call_own_receivers(message);
    count += unicomdisp::Dispatch(element.channel, message, option);

    if (data_store.handled >= 2) {
        assertutils::Report("iDSCount >= 2 Tag=" + std::string(messages::External_Name(message)), false);
    }
    if (debuginfo::Is_On(Handler_Count_Category)) {
        cono::Put_Line("iHandlerCount =" + number::image(count), cono::Line_Kind::D);
    }
    return count > 0;
}

void Process_Trans_Message(const m::CMESSAGE& message) {
    const mess32::THEADER& header = message.header;
    const auto store = transstore::data::pgTransStoreData();
    if (!store) return assertutils::Report("INTERNAL ERROR - pgTransStoreData = null", false);

    const auto context = store->Receiver({header.transKind, header.transNr});
    if (!context) {
        return cono::Put_Line("Unknown trans" + transstore::Image_State(header.transKind, header.transNr) +
                                  " received. Msg = " + std::string(messages::External_Name(message)) +
                                  " UserId =" + number::image(header.clientId),
                              cono::Line_Kind::E);
    }
    const bool aborted = typeid(message) == typeid(m::CTRANSABORT) && transstore::data::Is_Trans_Closing(header.transKind);
    if (aborted)
        context->Trans_Ended();
    else
        context->Handle_Message(message);
}

} // namespace client
