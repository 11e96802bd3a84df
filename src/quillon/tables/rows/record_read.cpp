#include "quillon/tables/rows/record_read.h"

#include <algorithm>
#include <array>
#include <new>
#include <span>
#include <string>
#include <vector>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/select_text.h"
#include "quillon/reports/system_alarms.h"
#include "quillon/tables/rows/column_parameter.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using global::TUNIVAL;
using global::TUNIVALELEM;

constexpr std::int32_t block_size = TREADING::block_size;

TUNIVAL empty_record(const utility::TTABLECOLUMNS& table, nrcalendar::TTIME time) {
    TUNIVAL record(global::TUNIVALKIND::REC);
    global::Rec_Reset(record, static_cast<std::int32_t>(table.structure->columns.size()));
    record.record().word = table.table->table.structure_id;
    record.time = time;
    return record;
}

std::size_t count_texts(const utility::TTABLECOLUMNS& table) {
    const auto is_text = [](const auto& column) { return column.kind == global::TCOLUMNKIND::TEXT; };
    return static_cast<std::size_t>(std::ranges::count_if(table.structure->columns, is_text));
}

TREADROWS too_many_rows() {
    TUNIVAL nothing;
    nothing.time = nrcalendar::Clock();
    return {.rows = nothing, .success = true};
}

class Reader {
public:
    Reader(const TREADING& reading, std::int32_t limit, const Operation& operation)
        : table_(reading.table), reading_(reading), limit_(std::max(limit, 0)),
          rowset_size_(Rowset_Size(std::clamp(limit, 1, block_size), count_texts(table_), operation.connection.driver)),
          operation_(operation), connection_(operation.connection),
          text_(Select_Text(connection_, table_.qualified_name, table_.structure->columns, table_.descriptions,
                            reading.where.text, {})),
          time_(nrcalendar::Clock()), rows_(empty_record(table_, time_)), columns_(table_.structure->columns.size()) {}

    // With `reports_more`, the result says whether there are more rows than the limit.
    TREADROWS read(bool reports_more) try {
        connection_.position = D_READRECORD(0);
        trace_sql(connection_, [&] { return "ReadRecord: " + text_; });
        if (!Bind_Where_Keys(
                {"ReadRecord", table_, reading_.where, D_READRECORD(31), 1, Single_Execution(table_, reading_.where)}, text_,
                rowset_size_, operation_, statement_, parameters_, reading_.driver_limit))
            return {};
        Outcome outcome = execute();
        if (outcome != Outcome::failed) outcome = bind_columns();
        while (outcome == Outcome::done && total_ < limit_) {
            outcome = fetch(D_READRECORD(16));
            if (fetched_ > static_cast<SQLULEN>(rowset_size_)) {
                return give_up("Fetch error in ReadRecord: got" + number::image(fetched_) + " rows, tried to read" +
                               number::image(rowset_size_));
            }
            if (outcome == Outcome::done) take_rows();
        }
        TREADROWS result{.rows = {}, .success = true, .has_more = reports_more && total_ > limit_};
        if (reports_more && outcome == Outcome::done && total_ == limit_) {
            outcome = fetch(D_READRECORD(22));
            result.has_more = outcome == Outcome::done;
        }
        if (outcome == Outcome::failed) {
            clean_up(true);
            return {};
        }
        global::Rec_Set_Rows(rows_, held_);
        result.rows = std::move(rows_);
        end();
        return result;
    } catch (const std::bad_alloc&) {
        return give_up("Storage error in ReadRecord trying to allocate" + number::image(rowset_size_));
    } catch (const errors::Failure& failure) { // a value that cannot be stored
        refuse(connection_, "[ReadRecord] " + table_.qualified_name + ": " + std::string(failure.message()), operation_.caller);
        clean_up(false);
        return {};
    }

private:
    // Called when there is not enough memory for the rows.
    TREADROWS give_up(const std::string& reason) {
        const std::string text = reason + " rows x" + number::image(columns_) + " columns for table " + table_.qualified_name;
        Report_Text_Error(connection_, text, operation_.caller);
        systemalarms::Send_Alarm(text, true);
        clean_up(false);
        return too_many_rows();
    }

    Outcome execute() const {
        begin_reading(connection_);
        return operation_.step(
            {.position = D_READRECORD(6), .accept = Accept::with_info}, statement_,
            [&]() -> SQLRETURN {
                const SQLRETURN result = statement_.execute();
                return result == SQL_NO_DATA ? SQL_SUCCESS : result; // the first fetch reports this, too
            },
            [&] { return "[ReadRecord] SqlExecDirect: " + text_; });
    }

    Outcome bind_columns() {
        SQLUSMALLINT result_column = 0;
        for (std::size_t place = 0; place < columns_; ++place) {
            const auto number = static_cast<std::int32_t>(place + 1);
            const global::TCOLUMNKIND kind = table_.structure->columns[place].kind;
            if (!Has_Column(table_, number)) {
                buffers_.emplace_back(kind, 1);
                continue;
            }
            auto [buffer, outcome] = Bind_Fetch_Column(operation_, statement_,
                                                       {.operation_name = "ReadRecord",
                                                        .message_tail = text_,
                                                        .position = D_READRECORD(71),
                                                        .kind = kind,
                                                        .number = number,
                                                        .result_column = ++result_column,
                                                        .rows = rowset_size_});
            if (outcome != Outcome::done) return outcome;
            buffers_.push_back(std::move(buffer));
        }
        return Outcome::done;
    }

    Outcome fetch(Position position) {
        return operation_.step(
            {.position = position, .accept = Accept::no_data}, statement_,
            [&] { return Fetch_Next_Rowset(connection_, statement_, fetched_, row_statuses_); },
            [&] { return "[ReadRecord] SQLFetch: " + text_; });
    }

    // Converts the fetched rows, up to the limit.
    void take_rows() {
        const auto fetched = static_cast<std::int32_t>(fetched_);
        const std::int32_t wanted = std::min(fetched, limit_ - total_);
        for (std::int32_t taken = 0; taken < wanted;) {
            if (held_ == block_size) {
                reading_.send_block(rows_);
                held_ = 0;
            }
            const std::int32_t part = std::min(wanted - taken, block_size - held_);
            const auto elements = room_for(part);
            for (std::size_t place = 0; place < elements.size(); ++place)
                elements[place] = value(taken + static_cast<std::int32_t>(place / columns_) + 1, place % columns_);
            trace_rows(elements, taken);
            taken += part;
        }
        total_ += fetched;
    }

    // Returns the elements for this number of new rows, after the rows that are already held.
    std::span<TUNIVALELEM> room_for(std::int32_t rows) {
        const std::size_t first = static_cast<std::size_t>(held_) * columns_;
        const std::size_t count = static_cast<std::size_t>(rows) * columns_;
        global::TARR& elements = rows_.record().elements;
        if (std::cmp_less(elements.Length(), first + count)) elements.Resize(static_cast<std::int32_t>(first + count));
        held_ += rows;
        return elements.own_elements().subspan(first, count);
    }

    // A text that is NULL counts as a valid empty text, except if only one row is read.
    TUNIVALELEM value(std::int32_t row, std::size_t place) const {
        const bool is_read = Has_Column(table_, static_cast<std::int32_t>(place + 1));
        return value_of(buffers_[place].row(is_read ? row : 1), time_, connection_,
                        is_read && limit_ > 1 ? NullText::valid : NullText::not_valid);
    }

    void trace_rows(std::span<const TUNIVALELEM> elements, std::int32_t before) {
        if (!connection_.debug || !qln_trace::Data_On()) return;
        for (std::size_t first = 0; first < elements.size(); first += columns_) {
            const auto row = elements.subspan(first, columns_);
            const std::size_t number = static_cast<std::size_t>(total_ + before) + first / columns_ + 1;
            const auto is_time = [](const TUNIVALELEM& each) { return each.kind() == global::TUNIVALKIND::TMA; };
            if (number == 1 && std::ranges::any_of(row, is_time)) Time_Display_Note(connection_, "ReadRecord");
            std::string text = "ReadRecord data row" + number::image(number) + ":";
            for (std::size_t place = 0; place < columns_; ++place) {
                if (Has_Column(table_, static_cast<std::int32_t>(place + 1)))
                    Value_To_Sql_Literal(text, row[place], connection_.utc);
            }
            qln_trace::Trace_Data(connection_.log, text);
        }
    }

    void end() {
        connection_.position = D_READRECORD(18);
        statement_.free();
        connection_.position = D_READRECORD(19);
        if (connection_.auto_commit) connection_.position = D_READRECORD(20);
        end_reading(connection_);
        if (connection_.auto_commit) connection_.position = D_READRECORD(21);
        trace_sql(connection_, "ReadRecord end");
    }

    // Frees the statement after a failure. There is no rollback: nothing was changed, and other clients may still be reading
    // their results on this connection.
    void clean_up(bool reports) {
        if (connection_.debug && !buffers_.empty())
            qln_trace::Trace_Data(connection_.log, "ReadRecord data so far: row" + number::image(total_ + 1) + ":");
        if (reports) operation_.report(statement_);
        connection_.position = D_READRECORD(2);
        statement_.free();
        connection_.position = D_READRECORD(3);
        if (!IsConnectionBroken(connection_)) return;
        connection_.position = D_READRECORD(4);
        CloseDatabase(connection_, true, operation_.caller);
        connection_.position = D_READRECORD(5);
    }

    const utility::TTABLECOLUMNS& table_;
    const TREADING& reading_;
    const std::int32_t limit_, rowset_size_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
    const std::string text_;
    const nrcalendar::TTIME time_;

    TUNIVAL rows_; // may contain old rows of an earlier block at its end
    const std::size_t columns_;
    std::int32_t held_ = 0;
    std::int32_t total_ = 0; // rows that were fetched before the current rowset

    SQLULEN fetched_ = 0;
    std::array<SQLUSMALLINT, block_size> row_statuses_ = {};
    std::vector<CFETCHDATA> buffers_; // one for each column of the structure
    Parameters parameters_;
    Statement statement_; // after the buffers, so that it is destroyed first
};

std::optional<std::int64_t> count_rows(const utility::TTABLECOLUMNS& table, const TWHERE& where, const std::string& text,
                                       const Operation& operation) {
    TDBCONNECTION& connection = operation.connection;
    Parameters parameters;
    Statement statement; // destroyed before the values
    trace_sql(connection, [&] { return "ExecuteCommand: " + text; });
    if (!Bind_Where_Keys({"CountRecord", table, where, D_COUNTRECORD(1), 1, Single_Execution(table, where)}, text, 1, operation,
                         statement, parameters))
        return std::nullopt;
    if (where.text.empty()) connection.position = D_EVENTREAD(7); // this operation has no position codes of its own
    std::int64_t count = 0;
    begin_reading(connection);
    const auto run = [&] {
        const SQLRETURN result = statement.execute();
        return SQL_SUCCEEDED(result) ? Fetch_Integer(connection, statement, count) : result;
    };
    const Outcome outcome = operation.step({.report = true}, statement, run, [&] { return "[ExecuteCommand]: " + text; });
    statement.free();
    if (outcome != Outcome::done) return std::nullopt;
    trace_sql(connection, [&] { return "ExecuteCommand end, result" + number::image(count); });
    return count;
}

// Locks the database by a statement that deletes nothing. Returns false after a failure, which is reported.
bool lock_database(const utility::TTABLECOLUMNS& table, const Operation& operation) {
    const SqlText text("DELETE FROM " + table.qualified_name + " WHERE 0");
    Statement statement;
    const auto run = [&] {
        const SQLRETURN allocated = MyAllocStmt(operation.connection, statement);
        return allocated == SQL_SUCCESS ? statement.execute(text) : allocated;
    };
    return operation.step({.accept = Accept::no_data, .report = true}, statement, run,
                          [&] { return "[CountRecord]: " + text.text(); }) != Outcome::failed;
}

} // namespace

std::optional<std::int64_t> Count_Rows(const utility::TTABLECOLUMNS& table, const TWHERE& where, const Operation& operation) {
    return count_rows(table, where, Count_Text(operation.connection, table.qualified_name, where.text), operation);
}

std::optional<std::int64_t> Count_Rows_To_Write(const utility::TTABLECOLUMNS& table, const TWHERE& where,
                                                const Operation& operation, LockedRows locked) {
    std::string text = Count_Text(operation.connection, table.qualified_name, where.text);
    // The clause begins a new line, because a client's condition can end with a comment.
    if (operation.connection.driver.counts_deleted_rows) text += "\nFOR UPDATE";
    if (locked == LockedRows::skip) text += " /*M!100600 SKIP LOCKED */";
    if (operation.connection.driver.refuses_to_write_after_reading && !lock_database(table, operation)) return std::nullopt;
    return count_rows(table, where, text, operation);
}

TREADROWS EventRead(const TREADING& reading, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    connection.position = D_EVENTREAD(0);
    const auto columns = reading.table.structure ? reading.table.structure->columns.size() : 0;
    std::int32_t column = 1;
    while (std::cmp_less_equal(column, columns) && !Has_Column(reading.table, column)) ++column;
    if (std::cmp_greater(column, columns)) {
        refuse(connection,
               "ReadRecord: table " + reading.table.qualified_name + ", no columns to read in database, aborting operation.",
               caller);
        return {};
    }

    // `position` is the second of three position codes.
    const auto read = [&](int position, std::int32_t limit, bool reports_more) {
        connection.position = D_EVENTREAD(position);
        TREADROWS result = Reader(reading, limit, operation).read(reports_more);
        connection.position = D_EVENTREAD(position + 1);
        return result;
    };
    if (reading.rows == TREADING::one_row) {
        TREADROWS result = read(2, 1, false);
        if (result.success && result.rows.kind() == global::TUNIVALKIND::REC && global::Rec_Rows(result.rows) == 0)
            result.success = false;
        return result;
    }
    if (reading.rows > 0) {
        return read(16, std::min(reading.rows, reading.row_limit), reading.rows > reading.row_limit);
    }
    if (reading.rows != TREADING::count_rows) return read(5, reading.row_limit, true);

    connection.position = D_EVENTREAD(7);
    const std::optional<std::int64_t> count = Count_Rows(reading.table, reading.where, operation);
    end_reading(connection);
    connection.position = D_EVENTREAD(8);
    if (!count) return read(13, reading.row_limit, true);
    if (*count == 0) return {.rows = empty_record(reading.table, nrcalendar::Clock()), .success = true};
    if (*count > reading.row_limit) return too_many_rows();
    return read(10, static_cast<std::int32_t>(*count), false);
}

TTABLETYPE Get_Table_Type(std::string_view table_name, TDBCONNECTION& connection, const Caller& caller) {
    if (connection.kind != TDATABASEKIND::ORACLE) return TTABLETYPE::TT_NORMAL;
    std::string literal;
    for (const char character : table_name) literal += character == '\'' ? std::string("''") : std::string(1, character);
    const auto quoted = [&](std::string_view name) { return QuoteIdentifier(connection, name); };
    const ExecuteCommandResult found =
        ExecuteCommand("SELECT COUNT(*) FROM " + quoted("USER_TABLES") + " WHERE " + quoted("IOT_TYPE") +
                           " = 'IOT' AND UPPER(" + quoted("TABLE_NAME") + ") = UPPER('" + literal + "')",
                       connection, caller);
    return found.success && found.value == 1 ? TTABLETYPE::TT_IOT : TTABLETYPE::TT_NORMAL;
}

} // namespace nrstruct_sql
