#include "quillon/state/answers.h"

#include "base/enumeration.h"
#include "client/connection/send.h"
#include "console/hub/hub.h"
#include "messages/m-db/requests.h"
#include "messages/m-o/notices.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/debug_categories.h"
#include "process/threads/last_sql_error.h"

namespace utility {

using cono::Line_Kind;

void Send(Answer answer) {
    const client::SendOptions options{.priority = answer.priority, .is_answer = true};
    if (answer.transfer != 0) {
        Send_To_Transfer(answer.transfer, *answer.message);
    } else if (answer.receiver == 0) {
        client::Send_Message(*answer.message, options);
    } else {
        client::Send_Addressed(*answer.message, {.id = answer.receiver, .transaction_id = answer.TransactId}, options);
    }
}

Refusal After_SQL_Error(mess32::TRESULTCODE result) {
    return {
        .result = result, .ExtErrorCode = threadvalue::SQLERROR_ATTRIBUTE, .text = threadvalue_errormsg::SQLERROR_ATTRIBUTE};
}

Answer Error_Code_Answer(std::uint32_t user, const mess32::THEADER& request, const Refusal& refusal) {
    if (debuginfo::Is_On(arguments::Trace.msg_out)) {
        cono::Put_Line("CErrCodeResp - Err: " + enumeration::image_or_number(refusal.result) + " - " + refusal.object_name,
                       Line_Kind::D);
    }
    auto message = std::make_unique<m::o::CERRCODERESP>();
    message->header = request;
    message->ObjID = refusal.object_id;
    message->object_name = krvu::sbutf8::BOUNDED_64(refusal.object_name);
    message->Error = refusal.result;
    return {std::move(message), request.priority, user};
}

void Send_Debug_Text(std::int32_t transaction_id, std::string_view text) {
    auto message = std::make_unique<m::db::CDB_DBG_STR>();
    message->TransactId = transaction_id;
    message->text = text;
    Send({std::move(message)});
}

void Send_Dbg_Str(std::string_view text, bool wanted, std::int32_t transaction_id) {
    if (!wanted) return;
    cono::Put_Line(" -------- Sending: CDB_DBG_Str", Line_Kind::I);
    Send_Debug_Text(transaction_id, text);
}

} // namespace utility
