#include "quillon/nrstruct_sql/scripts/script_fetch.h"

#include <algorithm>
#include <limits>
#include <new>
#include <span>
#include <string>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using global::TUNIVALELEM;

global::TUNIVAL empty_record(nrcalendar::TTIME time) {
    global::TUNIVAL record(global::TUNIVALKIND::REC);
    record.obj_value_type = global::TOBJVALUETYPE::REC;
    record.time = time;
    return record;
}

class Reader {
public:
    Reader(const Operation& operation, TSCRIPTSTMT& script, nrcalendar::TTIME time)
        : operation_(operation), script_(script), time_(time) {}

    std::int32_t count() const { return count_; }

    // Reads rows until there are `wanted` rows, or no more. Throws if a value cannot be stored.
    Outcome read(std::int32_t wanted) {
        Outcome outcome = Outcome::done;
        while (count_ < wanted && (outcome = find_row(D_FETCHSQLSTMT(1))) == Outcome::done) take_rows(wanted - count_);
        return outcome;
    }

    // Returns `done` if there is another row, and `no_data` if there is none.
    Outcome find_row(Position position) {
        if (script_.taken) return script_.taken->empty() ? Outcome::no_data : Outcome::done;
        return script_.next_row <= script_.rows_in_rowset ? Outcome::done : read_rowset(position);
    }

    global::TUNIVAL record() && {
        const auto columns = static_cast<std::int32_t>(script_.buffers.size());
        global::TUNIVAL record = empty_record(time_);
        elements_.Resize(count_ * columns); // without the values of an incomplete last row
        if (elements_.Length() > 0) {
            global::Rec_Reset(record, columns);
            record.record().elements = std::move(elements_);
        }
        return record;
    }

private:
    Outcome read_rowset(Position position) {
        script_.next_row = 1;
        return operation_.step(
            {.position = position, .accept = Accept::no_data}, script_.statement,
            [&] { return Fetch_Script_Rowset(operation_.connection, script_); },
            [] { return std::string("[FetchSqlStmt] SQLFetch"); });
    }

    // Takes the remaining rows of the current rowset, but not more than `most`.
    void take_rows(std::int32_t most) {
        if (script_.taken) return take_kept_row();
        const auto rows = std::min(static_cast<std::size_t>(most), script_.rows_in_rowset - script_.next_row + 1);
        make_room(static_cast<std::size_t>(most), rows);
        for (std::size_t taken = 0; taken < rows; ++taken) {
            for (std::size_t column = 0; column < script_.buffers.size(); ++column) elements_.Append(convert(column));
            ++script_.next_row;
            ++count_;
        }
    }

    void take_kept_row() {
        for (std::size_t column = 0; column < script_.buffers.size(); ++column) {
            elements_.Append(std::move(script_.taken->front()));
            script_.taken->pop_front();
        }
        ++count_;
    }

    // Reserves memory for all wanted rows, up to a limit. Growing step by step takes longer than reading the rows.
    void make_room(std::size_t wanted, std::size_t found) {
        constexpr std::size_t waste = 250'000;
        const std::size_t columns = script_.buffers.size();
        const std::size_t held = static_cast<std::size_t>(elements_.Length());
        if (held + found * columns > std::numeric_limits<std::int32_t>::max()) throw std::bad_alloc();
        if (held == 0 && found < wanted) elements_.Reserve(static_cast<std::int32_t>(std::min(wanted * columns, waste)));
    }

    // A value of the next row.
    TUNIVALELEM convert(std::size_t column) const try {
        const BufferElement element = script_.buffers[column].row(static_cast<std::int32_t>(script_.next_row));
        return value_of(element, time_, operation_.connection, NullText::not_valid);
    } catch (const errors::Failure& failure) {
        throw errors::RANGE_ERROR("[FetchSqlStmt] row" + number::image(count_ + 1) + ", column" + number::image(column + 1) +
                                  ": " + std::string(failure.message()));
    }

    const Operation& operation_;
    TSCRIPTSTMT& script_;
    nrcalendar::TTIME time_;
    global::TARR elements_; // row by row
    std::int32_t count_ = 0;
};

void trace_rows(const TDBCONNECTION& connection, const global::TUNIVAL& rows) {
    if (!connection.debug || !qln_trace::Data_On()) return;
    const std::span<const TUNIVALELEM> elements = rows.record().elements.elements();
    const auto columns = static_cast<std::size_t>(rows.record().columns);
    for (std::size_t begin = 0; begin < elements.size(); begin += columns) {
        const auto row = elements.subspan(begin, columns);
        std::string text = "FetchSqlStmt data row" + number::image(begin / columns + 1) + ":";
        for (const TUNIVALELEM& value : row) Value_To_Sql_Literal(text, value, connection.utc);
        const auto is_time = [](const TUNIVALELEM& value) { return value.kind() == global::TUNIVALKIND::TMA; };
        if (begin == 0 && std::ranges::any_of(row, is_time)) Time_Display_Note(connection, "FetchSqlStmt");
        qln_trace::Trace_Data(connection.log, text);
    }
}

// The parameters of a fetch.
struct Request {
    const Operation& operation;
    std::string_view operation_text;
    std::int32_t wanted;
    bool is_cut; // the limit is lower than the requested number
};

// Returns false after a failure, which is reported.
bool read_rows(const Request& request, Reader& reader, const Statement& statement, bool& has_more) try {
    Outcome outcome = reader.read(request.wanted);
    if (outcome == Outcome::done && request.is_cut) {
        outcome = reader.find_row(D_FETCHSQLSTMT(7));
        has_more = outcome == Outcome::done;
    }
    if (outcome == Outcome::failed)
        Handle_Error(request.operation.connection, statement, request.operation_text, request.operation.caller);
    return outcome != Outcome::failed;
} catch (const std::bad_alloc&) {
    const std::string text =
        "Too many rows returned, memory allocation error in FetchSqlStmt on" + number::image(request.wanted) + " rows.";
    refuse(request.operation.connection, text, request.operation_text, request.operation.caller);
    if (send_error_alarm) send_error_alarm(text);
    return false;
} catch (const errors::Failure& failure) {
    refuse(request.operation.connection, failure.message(), request.operation_text, request.operation.caller);
    return false;
}

// Ends the result after a failure, because the next rows must not be read without the missing ones.
void end_result(const Operation& operation, std::unique_ptr<TSCRIPTSTMT>& script) {
    if (IsConnectionBroken(operation.connection)) {
        script.reset();
        operation.connection.position = D_FETCHSQLSTMT(3);
        CloseDatabase(operation.connection, true, operation.caller);
        operation.connection.position = D_FETCHSQLSTMT(4);
    } else {
        script->is_executed = false;
        SQLFreeStmt(script->statement.handle(), SQL_CLOSE);
    }
}

} // namespace

FetchedRows FetchSqlStmt(TDBCONNECTION& connection, std::unique_ptr<TSCRIPTSTMT>& script, std::int32_t requested,
                         std::int32_t row_limit, std::string_view operation_text, const Caller& caller) {
    const Operation operation{connection, caller};
    const std::int32_t wanted = std::min(requested, row_limit);
    const nrcalendar::TTIME time = nrcalendar::Clock();
    FetchedRows result{.rows = empty_record(time)};
    std::int32_t count = 0;
    connection.position = D_FETCHSQLSTMT(0);
    trace_sql(connection, "FetchSqlStmt start");

    const bool is_ready = script && script->statement && script->is_executed;
    if (!is_ready) {
        refuse(connection, "Either SQL_PREPARE was unsuccessful or a call to SQL_BINDIN is required. FetchSqlStmt is aborting",
               operation_text, caller);
    } else if (!script->has_result) {
        result.success = true;
    } else if (wanted > 0) {
        Reader reader(operation, *script, time);
        const Request request{operation, operation_text, wanted, wanted < requested};
        result.success = read_rows(request, reader, script->statement, result.has_more);
        count = reader.count();
        result.rows = std::move(reader).record();
        if (!result.success) end_result(operation, script);
    }
    trace_rows(connection, result.rows);
    const std::string_view end = is_ready && !script ? ", connection is broken" : "";
    trace_sql(connection, [&] { return "FetchSqlStmt end, fetched" + number::image(count) + " rows" + std::string(end); });
    return result;
}

} // namespace nrstruct_sql
