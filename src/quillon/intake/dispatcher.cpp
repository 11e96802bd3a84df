#include "quillon/intake/dispatcher.h"

#include <memory>
#include <typeindex>
#include <unordered_map>
#include <utility>

#include "client/dispatch/process_message.h"
#include "messages/m-db/requests.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/values.h"
#include "quillon/databases/waiting_line.h"
#include "quillon/intake/connects.h"
#include "quillon/intake/on_handles.h"
#include "quillon/reports/descriptions.h"
#include "quillon/worker/dbctx.h"

namespace utility {

namespace {

using Way = void (*)(std::unique_ptr<TMSGQUEUEEL>& request);

// The keys are exact classes; derived classes are not found.
const std::unordered_map<std::type_index, Way>& ways() {
    using namespace m::db;
    static const auto& all = *new std::unordered_map<std::type_index, Way>{
        {typeid(CSQL_CONNECTMSG), Forward_Sql_Connect},
        {typeid(CSQL_SELECTMSG), Forward_Sql_Select},
        {typeid(CSTARTDBTRANSACTION), Forward_Start_Transaction},
        {typeid(CDB_CONNECTMSG), Forward_Db_Connect},
        {typeid(CPG_CONNECTMSG), Forward_Pg_Connect},
        {typeid(CDB_CTRLMSG), Forward_Db_Ctrl},
        {typeid(m::o::CGETDBP), Forward_Browser_Open},

        {typeid(CSQL_PREPARE), Forward_Sql_Prepare},
        {typeid(CSQL_BINDIN), Forward_Sql_Bindin},
        {typeid(CSQL_FETCH), Forward_Sql_Fetch},
        {typeid(CSQL_EXECDIRECT), Forward_Sql_Exec},
        {typeid(CSQL_EXECPROC), Forward_Sql_Exec},
        {typeid(CSQL_CLOSE), Forward_Sql_Close},
        {typeid(CDBTRANSACTIONCONTROL), Forward_Transaction_Control},
        {typeid(CPG_CTRLMSG), Forward_Pg_Ctrl},
        {typeid(m::o::CDBPCTRL), Forward_Browser_Control},
        {typeid(m::o::DBSNV), Forward_Database_New_Value},
        {typeid(m::o::CCHANGEBROWSERAUTOREFRESH), Forward_Auto_Refresh},
    };
    return all;
}

} // namespace

void Dispatch_Db_Request(unicom::Channel_Message& element) {
    const m::CMESSAGE& message = *element.message;
    const auto known = ways().find(typeid(message));
    if (known == ways().end()) return client::ProcessMessage(element);
    Trace_Processing(message);
    auto request = std::make_unique<TMSGQUEUEEL>(std::move(element.message));
    request->arrival = element.arrival;
    request->context = dbctx::Context_Now(request->fields().idOwner);
    Take_Guarded(request, known->second);
}

} // namespace utility
