#include "messages/core/message.h"

#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "process/texts/transaction_kinds.h"

namespace m {

namespace {

// If no transaction has this kind, its number is shown: an invalid byte from a peer must not stop a trace.
std::string transaction_text(const mess32::THEADER& header) {
    if (header.transKind <= transstore::last_kind) return transstore::Image_State(header.transKind, header.transNr);
    return number::image(header.transKind) + "(" + transstore::Image_Number(header.transNr) + ")";
}

} // namespace

std::string CMESSAGE::Image() const {
    std::string text(messages::External_Name(*this));
    if (header.transKind != 0) text += "[TR=" + transaction_text(header) + "] ";
    if (datastore::Key_Is_Set(header.dsTransId)) {
        text += "[DS=[" + number::decimal(header.dsTransId.word_1) + ":" + number::decimal(header.dsTransId.word_2) + "]] ";
    }
    if (header.priority != mess32::THEADER::default_priority) text += "[PRTY=" + number::image(header.priority) + "] ";
    return text + number::image(header.clientId);
}

} // namespace m
