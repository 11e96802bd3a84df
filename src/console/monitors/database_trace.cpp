#include "console/monitors/database_trace.h"

#include "values/lines.h"

namespace qln_trace {

namespace {

void put_line(textlog::CTEXTLOG* log, std::string_view text, cono::Line_Kind kind, bool to_error, bool also_main) {
    cono::Put_Line(text, kind);
    textlog::Put_Line(log && log->Enabled() ? *log : textlog::Default_Log(), text, to_error, also_main);
}

} // namespace

Categories categories;

void Initialize() {
    using debuginfo::Register;
    categories.quillon = Register("DBG.QUILLON", "detailed information on sql commands");
    categories.data = Register("DBG.QUILLON.DATA", "detailed information on sql data");
    categories.sql_connect =
        Register("DBG.QUILLON.SQL_CONNECT", "same as specifying DEBUG in connectString in all SQL_CONNECT");
    categories.performance = Register("DBG.QUILLON.PERFORMANCE", "auxiliary information on performance");
    debuginfo::Set(categories.quillon, false, false);
    debuginfo::Set(categories.data, false, false);
}

void trace(textlog::CTEXTLOG* log, std::string_view text) { put_line(log, text, cono::Line_Kind::P, false, false); }
void Warning(textlog::CTEXTLOG* log, std::string_view text) { put_line(log, text, cono::Line_Kind::W, false, false); }
void Error(textlog::CTEXTLOG* log, std::string_view text, bool also_main) {
    put_line(log, text, cono::Line_Kind::E, true, also_main);
}

} // namespace qln_trace
