#include "client/transactions/answer_delivery.h"

#include <string>

#include "base/checked.h"
#include "base/readable_name.h"
#include "client/transactions/data_store_requests.h"
#include "client/transactions/waiting_object.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "values/lines.h"

namespace dstranshandler {

namespace {

std::int32_t trace = 0;

void Handle_Direct(const m::CMESSAGE& message) {
    const std::string name(messages::External_Name(message));
    const auto found = datastore::client::Lookup_Trans(message.header.dsTransId);
    if (!found) {
        return assertutils::Report("CommonDSTransHandlerDirect::Unknown trans received. " + name +
                                       " UserId =" + number::image(message.header.clientId),
                                   false);
    }
    auto* const waiting = dynamic_cast<dstrans::CDS_TRANS*>(found.get());
    if (!waiting) checked::fail("the object handles no messages");
    if (waiting->Handled_Counter) *waiting->Handled_Counter = checked::add(*waiting->Handled_Counter, 1);

    const std::string both = debuginfo::Is_On(trace) ? name + " -> " + expanded_name(typeid(*waiting)) : std::string();
    if (!both.empty()) cono::Put_Line("BEGIN DSTRANS " + both, cono::Line_Kind::D);
    waiting->Handle_Message(message);
    if (!both.empty() && debuginfo::Is_On(trace)) cono::Put_Line("END DSTRANS " + both, cono::Line_Kind::D);
}

} // namespace

void Initialize() { trace = debuginfo::Register("DBG.DSTRANS.EXEC"); }

void CommonDSTransHandlerDirect(const m::CMESSAGE& message) {
    if (datastore::Key_Is_Set(message.header.dsTransId)) Handle_Direct(message);
}

} // namespace dstranshandler
