#include "quillon/reports/access.h"

#include "console/hub/hub.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/debug_categories.h"
#include "quillon/state/answers.h"

namespace utility {

namespace {

void report(TDBDETAIL& database, std::string text, const TREFUSEDACCESS& access) {
    const auto definition = database.definition.get();
    textlog::CTEXTLOG* log = &database.log;
    if (!log->Enabled()) {
        log = &textlog::Default_Log();
        text = "Db " + std::string(definition->name()) + " " + text;
    }
    textlog::Put_Line(*log, text, true, definition->parameters.DEBUG);
    if (debuginfo::Is_On(arguments::Trace.msg_out)) cono::Put_Line("AccessError: " + text, cono::Line_Kind::D);
    if (access.bSendDebug) Send_Debug_Text(access.TransactId, text);
}

std::string prefix_of(const TREFUSEDACCESS& access) { return std::string(access.prefix) + " - "; }

} // namespace

std::string Access_Text(std::string_view comment, CommentForm form) {
    if (comment.empty()) return {};
    if (form == CommentForm::in) return " in " + std::string(comment);
    return " (opened in " + std::string(comment) + ")";
}

void Report_Access_Denied(TDBDETAIL& database, const TREFUSEDACCESS& access, Need need, CommentForm form) {
    const std::string_view needed = need == Need::write ? "WRITE" : "at least READ";
    report(database,
           prefix_of(access) + "insufficient permission (need " + std::string(needed) + ") to access object " +
               std::string(access.object_name) + Access_Text(access.comment, form),
           access);
}

void Report_Read_Only(TDBDETAIL& database, const TREFUSEDACCESS& access) {
    report(database,
           prefix_of(access) + "object " + std::string(access.object_name) + " was opened for READ access, cannot modify" +
               Access_Text(access.comment, CommentForm::opened_in),
           access);
}

} // namespace utility
