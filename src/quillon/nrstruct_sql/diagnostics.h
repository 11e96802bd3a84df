// How the layer reports that an ODBC call has failed: to the thread's last SQL error, the connection's log, the system log and,
// where the request asks for it, the requester.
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

namespace nrstruct_sql {

// The connection to the kernel, which carries what reports send. The SQL layer works without the client, so the program fills
// this at start; while it is empty nothing is sent.
struct KernelConnection {
    void (*send)(m::CMESSAGE& message, std::uint8_t priority) = nullptr;
    std::uint32_t (*connection_id)() = nullptr;
};
inline KernelConnection kernel_connection;

// A line of the connection's SQL trace: a text, or a callable that makes it only while the trace is on.
template <class Text>
void trace_sql(const TDBCONNECTION& connection, const Text& text) {
    qln_trace::Trace_Sql(connection.log, connection.debug, text);
}

// Reads the driver's diagnostics of the statement, of the connection for an empty one, into the thread's last SQL error
// (process/threads/last_sql_error.h). False, and a code of 1 where there was none, when the connection is not open. Of a
// statement that has gone with a repair, what was read before stays.
bool Get_Diag_Text(const TDBCONNECTION& connection, const Statement& statement);

// The standard reactions to a failed ODBC call: mark the connection broken, read the diagnostics and, if there were any to
// read, report them. They notice when the failure has ended a client's database transaction.
void Handle_Error(TDBCONNECTION& connection, const Statement& statement, std::string_view operation_text, const Caller& caller);
// The worker context describes the request.
void Handle_Stmt_Error(TDBCONNECTION& connection, const Statement& statement, const Caller& caller);
// The same for a call that has succeeded with a remark, which ends no transaction.
void Handle_Remark(TDBCONNECTION& connection, const Statement& statement, const Caller& caller);

// Reports a text in place of the driver's diagnostics, with an operation text of the caller's own or with the description of
// the worker context. Of `caller`, the first reads only who wants to see it.
void ErrorReport(const TDBCONNECTION& connection, std::string_view text, std::string_view operation_text, const Caller& caller);
void Report_Text_Error(const TDBCONNECTION& connection, std::string_view text, const Caller& caller);
inline void Report_Without_Operation(const TDBCONNECTION& connection, std::string_view text) {
    ErrorReport(connection, text, {}, {});
}

// The same for what this program itself refuses: the text becomes the thread's last SQL error, too.
void refuse(const TDBCONNECTION& connection, std::string_view text, std::string_view operation_text, const Caller& caller);
void refuse(const TDBCONNECTION& connection, std::string_view text, const Caller& caller);

} // namespace nrstruct_sql
