#include "quillon/tables/old_rows/delete_old_rows.h"

#include <string>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/statement.h"
#include "quillon/tables/rows/column_parameter.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/days.h"
#include "values/nrcalendar/field_times.h"
#include "values/nrcalendar/pictures.h"

namespace nrstruct_sql {

namespace {

using global::TCOLUMNKIND;
using nrcalendar::TTIME;

// 1901-01-02 00:00:00 UTC: from this time on, the calendar is valid in every time zone.
constexpr TTIME earliest_limit = -2'240'438'400.0;

std::string limit_text(TTIME limit, const TDBCONNECTION& connection) {
    constexpr std::string_view mask = " rrrr-mm-dd hh:mi:ss.mss";
    if (connection.utc) return nrcalendar::lnk::Image(limit + connection.utc_offset * 3600.0, mask);
    return nrcalendar::Image(limit, mask, nrcalendar::Local_Offset());
}

// When summer time ends, the clock shows one hour twice. A limit in the first of these two hours would also delete rows from
// the second one, which are newer. In this case, the limit is the last millisecond before the first one.
TTIME limit_for(std::int32_t depth, const TDBCONNECTION& connection) {
    constexpr TTIME millisecond = 0.001;
    const TTIME limit = nrcalendar::Clock() - depth * 3600.0;
    const std::int32_t zone = nrcalendar::Local_Offset();
    if (connection.utc || nrcalendar::Repeated_Hour_Mark(limit, zone) != nrcalendar::RepeatedHourMark::First) return limit;
    return nrcalendar::Summer_Period(limit, zone).Summer_End - nrcalendar::Summer_Time_Shift() - millisecond;
}

bool is_date(const TCOLUMNDESCRIPT& column) { return column.sql_type == SQL_DATE || column.sql_type == SQL_TYPE_DATE; }

ParameterType limit_type(const TCOLUMNDESCRIPT& column, const TDBCONNECTION& connection) {
    // The database refuses a date that contains a time.
    return is_date(column) ? Parameter_Type_Of(TCOLUMNKIND::TIMA)
                           : Column_Parameter_Type(TCOLUMNKIND::TIMA, column, connection);
}

} // namespace

bool Can_Hold_Time(const TCOLUMNDESCRIPT& column) {
    constexpr std::int32_t mssql_time_with_zone = -155;
    const std::int32_t type = column.sql_type;
    return is_date(column) || type == SQL_TIMESTAMP || type == SQL_TYPE_TIMESTAMP || type == mssql_time_with_zone ||
           is_any_text_type(type);
}

bool ExecPeriodicDelete(std::string_view text, TDBCONNECTION& connection, std::int32_t depth,
                        const TCOLUMNDESCRIPT& time_column, const Caller& caller) {
    const Operation operation{connection, caller};
    const SqlText sql(text);
    global::TUNIVAL limit(global::TUNIVALKIND::TMA, limit_for(depth, connection));
    limit.status = global::TSTATUSBIT::VALID;
    // Before this time, there are no valid times, so no row is old enough.
    if (limit.real() < earliest_limit) return true;

    DINFO parameter;
    Statement statement; // destroyed before the value
    Value_To_Param_Buffer(TCOLUMNKIND::TIMA, limit, parameter, connection);
    const auto allocate = [&] {
        const Outcome outcome = operation.allocate(statement, "ExecPeriodicDelete", D_EXECPERIODICDELETE(0));
        connection.position = D_EXECPERIODICDELETE(5);
        return outcome;
    };
    const auto bind = [&] {
        trace_sql(connection, [&] { return "ExecPeriodicDelete: time is" + limit_text(limit.real(), connection); });
        const ParameterType type = limit_type(time_column, connection);
        return operation.step(
            {.position = D_EXECPERIODICDELETE(6)}, statement,
            [&] { return parameter.bind(statement, TCOLUMNKIND::TIMA, 1, SQL_PARAM_INPUT, type); },
            [&] {
                return "[ExecPeriodicDelete] error binding time parameter: " + sql.text() +
                       " sqltype=" + number::image(type.sql_type);
            });
    };
    if (repeat_after_repair(allocate) != Outcome::done || bind() != Outcome::done) {
        operation.give_up(statement, D_EXECPERIODICDELETE(1));
        return false;
    }

    bool is_done =
        operation.execute_whole(statement, {.position = D_EXECPERIODICDELETE(8), .text = &sql, .error_text = [&](const char*) {
                                                return "[ExecPeriodicDelete] SQLExecDirect: " + sql.text();
                                            }});
    if (is_done) {
        is_done = operation.free_and_commit(statement, D_EXECPERIODICDELETE(10), D_EXECPERIODICDELETE(12));
    } else {
        operation.give_up(statement, D_EXECPERIODICDELETE(1));
    }
    trace_sql(connection, "ExecPeriodicDelete end");
    return is_done;
}

} // namespace nrstruct_sql
