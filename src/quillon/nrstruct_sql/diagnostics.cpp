#include "quillon/nrstruct_sql/diagnostics.h"

#include "console/monitors/database_trace.h"
#include "messages/m-log/log.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

using krvu::sbutf8::BOUNDED_200;

// Returns the beginning of a text, without a part of a character at its end. Unlike the functions of bounded_text.h, it accepts
// any bytes, because a report must never fail.
BOUNDED_200 beginning_of(std::string_view text) {
    std::size_t length = text.size();
    if (length > BOUNDED_200::Max_Length) {
        length = BOUNDED_200::Max_Length;
        while (length > 0 && (text[length] & 0xC0) == 0x80) --length;
    }
    return BOUNDED_200(text.substr(0, length));
}

std::string description(const Caller& caller) { return caller.context ? caller.context->describe() : std::string(); }

} // namespace

void Send_Log_Write(std::string_view text) {
    constexpr std::uint8_t database_error = 4;
    m::log::CLOGWRITEMSG message;
    if (kernel_connection.connection_id) message.sender_id = kernel_connection.connection_id();
    message.text = beginning_of(text);
    message.kind = database_error;
    if (kernel_connection.send) kernel_connection.send(message, mess32::THEADER::default_priority);
}

bool Get_Diag_Text(const TDBCONNECTION& connection, const Statement& statement) {
    if (Is_Not_Open(connection)) {
        if (threadvalue::SQLERROR_ATTRIBUTE == 0) threadvalue::SQLERROR_ATTRIBUTE = 1;
        return false;
    }
    // After a repair, the statement no longer exists, and the new session does not know its error.
    const bool is_gone = statement.opening() != 0 && statement.opening() != connection.opening;
    if (is_gone && !threadvalue_errormsg::SQLERROR_ATTRIBUTE.empty()) return true;
    sql_3x::utils::Diagnostics read =
        statement.text().hidden_error
            ? *statement.text().hidden_error
            : sql_3x::utils::Get_Error_Text(connection.environment, connection.handle, statement.handle());
    threadvalue::SQLERROR_ATTRIBUTE = read.code;
    threadvalue_errormsg::SQLERROR_ATTRIBUTE = std::move(read.text);
    return true;
}

bool is_from_replica(const sql_3x::utils::Diagnostics& error) {
    constexpr std::int32_t prevented_by_option = 1290;
    return error.code == prevented_by_option && error.text.find("--read-only") != std::string::npos;
}

void Handle_Error(TDBCONNECTION& connection, const Statement& statement, std::string_view operation_text,
                  const Caller& caller) {
    connection.broken = true;
    if (!Get_Diag_Text(connection, statement)) return;
    ErrorReport(connection, threadvalue_errormsg::SQLERROR_ATTRIBUTE, operation_text, caller);
    if (!connection.auto_commit) void_if_lost(connection);
}

void Handle_Stmt_Error(TDBCONNECTION& connection, const Statement& statement, const Caller& caller) {
    Handle_Error(connection, statement, description(caller), caller);
}

void Handle_Remark(TDBCONNECTION& connection, const Statement& statement, const Caller& caller) {
    connection.broken = true;
    if (Get_Diag_Text(connection, statement)) Report_Text_Error(connection, threadvalue_errormsg::SQLERROR_ATTRIBUTE, caller);
}

void ErrorReport(const TDBCONNECTION& connection, std::string_view text, std::string_view operation_text,
                 const Caller& caller) {
    const std::string name(std::string_view(connection.name));
    Send_Log_Write(name + std::string(text));

    std::string debug_text;
    const auto put = [&](const std::string& line) {
        qln_trace::Error(connection.log, line, connection.debug);
        if (!debug_text.empty()) debug_text += "\r\n";
        debug_text += line;
    };
    put("*** Error in " + name);
    if (!connection.last_error.empty()) put(name + connection.last_error);
    if (!operation_text.empty()) put(name + std::string(operation_text));
    put(name + std::string(text));
    if (caller.debug_message && kernel_connection.send_debug_text)
        kernel_connection.send_debug_text(caller.requester, debug_text);
}

void Report_Text_Error(const TDBCONNECTION& connection, std::string_view text, const Caller& caller) {
    ErrorReport(connection, text, description(caller), caller);
}

void refuse(const TDBCONNECTION& connection, std::string_view text, std::string_view operation_text, const Caller& caller) {
    threadvalue_errormsg::Set_SQL_Error(0, text);
    ErrorReport(connection, text, operation_text, caller);
}

void refuse(const TDBCONNECTION& connection, std::string_view text, const Caller& caller) {
    refuse(connection, text, description(caller), caller);
}

} // namespace nrstruct_sql
