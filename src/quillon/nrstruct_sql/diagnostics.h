// Reports that an ODBC call has failed: in the thread's last SQL error, the connection's log, the system log and, if the
// request asks for it, to the requester.
//
// A report has these lines, each with the connection's name before it: "*** Error in ", the connection's last error text, the
// operation text, the diagnostic text; empty ones are left out. Reporting never fails its caller.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "console/monitors/database_trace.h"
#include "messages/core/message.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"

namespace nrstruct_sql {

// The functions that send reports to the kernel. The SQL layer does not depend on the client, so the program sets them at
// start. Until then nothing is sent.
struct KernelConnection {
    void (*send)(m::CMESSAGE& message, std::uint8_t priority) = nullptr;
    std::uint32_t (*connection_id)() = nullptr;
    void (*send_debug_text)(std::int32_t requester, std::string_view text) = nullptr;
};
inline KernelConnection kernel_connection;

// Writes a line to the connection's SQL trace. `text` is a text, or a function that makes it and is called only while the trace
// is on.
template <class Text>
void trace_sql(const TDBCONNECTION& connection, const Text& text) {
    qln_trace::Trace_Sql(connection.log, connection.debug, text);
}

// Writes an entry into the system log. A long text is cut.
void Send_Log_Write(std::string_view text);

// Reads the driver's diagnostics into the thread's last SQL error (process/threads/last_sql_error.h). They are those of the
// statement or, if it is empty, of the connection. If the connection is not open, returns false, and sets the code to 1 if
// there was none. If the statement has been lost in a repair, the diagnostics that were read before stay.
bool Get_Diag_Text(const TDBCONNECTION& connection, const Statement& statement);

// Whether a server of MariaDB or MySQL has refused a change because it is read-only. Usually, another server has taken over its
// address. The open sessions stay at the old one, and only a new login leads to the other.
bool is_from_replica(const sql_3x::utils::Diagnostics& error);

// Handles a failed ODBC call: marks the connection as broken, reads the diagnostics and, if there are any, reports them. It
// also notices if the failure has ended a client's database transaction.
void Handle_Error(TDBCONNECTION& connection, const Statement& statement, std::string_view operation_text, const Caller& caller);
// Does the same. The report contains the worker context's description of the request instead of an operation text.
void Handle_Stmt_Error(TDBCONNECTION& connection, const Statement& statement, const Caller& caller);
// Does the same for a call that has succeeded with a warning. A warning ends no transaction.
void Handle_Remark(TDBCONNECTION& connection, const Statement& statement, const Caller& caller);

// Both report a text instead of the driver's diagnostics. The first one adds the operation text of the caller, and uses
// `caller` only to see who wants the report. The second one adds the description of the worker context.
void ErrorReport(const TDBCONNECTION& connection, std::string_view text, std::string_view operation_text, const Caller& caller);
void Report_Text_Error(const TDBCONNECTION& connection, std::string_view text, const Caller& caller);
inline void Report_Without_Operation(const TDBCONNECTION& connection, std::string_view text) {
    ErrorReport(connection, text, {}, {});
}

// Both do the same for a request that Quillon itself refuses. The text also becomes the thread's last SQL error.
void refuse(const TDBCONNECTION& connection, std::string_view text, std::string_view operation_text, const Caller& caller);
void refuse(const TDBCONNECTION& connection, std::string_view text, const Caller& caller);

} // namespace nrstruct_sql
