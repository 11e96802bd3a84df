#include "quillon/pages/page_read.h"

#include <algorithm>
#include <limits>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "base/checked.h"
#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/tables/rows/column_parameter.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using global::TCOLUMNKIND;
using global::TUNIVALELEM;
using utility::TBROWSERSTATE;
using utility::TTABLECOLUMNS;

std::int32_t page_of_row(std::int32_t row, std::int32_t page_size) { return row < 1 ? 0 : (row - 1) / page_size + 1; }

void read_nothing(TBROWSERSTATE& state, const TTABLECOLUMNS& table) {
    state.page.page = Empty_Page(table);
    state.page.page.status.set(global::TSTATUSBIT::VALID, false);
    state.page.is_read = false;
    state.current_rows.clear();
}

class Reading {
public:
    Reading(TBROWSERSTATE& state, const TTABLECOLUMNS& table, PageWish wish, PageReader reader, const Operation& operation)
        : state_(state), page_(state.page), select_(*state.select), table_(table), wish_(wish),
          is_browser_(reader == PageReader::browser), size_(select_.rowset_size), operation_(operation),
          connection_(operation.connection) {}

    PageRead run() {
        if (is_browser_ && is_first_read() && wish_.direction == Direction::page && row_of_page(wish_.number) > total())
            wish_.number = std::max(1, total() / size_);
        if (keeps_page()) return PageRead::done;
        if (select_.next_page == 0) return read_at(first_row());

        const std::int32_t number = std::max(1, Page_Info(select_, wish_).page);
        const bool may_skip = is_browser_ || connection_.driver.only_goes_forward;
        if (number == select_.next_page || (number > select_.next_page && may_skip)) return read_forward(number);
        read_nothing(state_, table_);
        return PageRead::done;
    }

private:
    // --- where the page begins

    std::int32_t total() const { return select_.total_rows; }
    bool is_first_read() const { return page_.total_rows == 0; }
    std::int64_t row_of_page(std::int32_t number) const { return std::int64_t{number - 1} * size_ + 1; }
    std::int64_t row_behind_page() const { return std::int64_t{page_.rows_before} + page_.rows_on_page + 1; }

    bool keeps_page() const {
        if (state_.current_rows.empty()) return false;
        return (wish_.direction == Direction::next && row_behind_page() > total()) ||
               (wish_.direction == Direction::prior && page_.rows_before == 0);
    }

    std::int64_t first_row() const {
        const std::int64_t last_page = std::max(1, total() - size_ + 1);
        const auto within = [&](std::int64_t row) { return row > total() ? last_page : std::max<std::int64_t>(row, 1); };
        switch (wish_.direction) {
        case Direction::next:
            if (is_first_read()) return 1;
            return row_behind_page() <= total() ? row_behind_page() : within(std::int64_t{page_.rows_before} + 1);
        case Direction::prior: return is_first_read() ? 1 : within(page_.rows_before - size_ + 1);
        case Direction::first: return 1;
        case Direction::last: return last_page;
        case Direction::page: return row_of_page(wish_.number);
        case Direction::row: return within(wish_.number);
        }
        throw errors::RANGE_ERROR("no such direction");
    }

    // --- fetching

    PageRead read_at(std::int64_t row) {
        trace_begin(row);
        // Some drivers accept only 32 bits for the number of a row.
        const bool can_be_there = row <= std::numeric_limits<std::int32_t>::max() - size_;
        Outcome outcome = can_be_there ? fetch(SQL_FETCH_ABSOLUTE, row) : Outcome::no_data;
        if (outcome == Outcome::done && make_room()) outcome = fetch(SQL_FETCH_ABSOLUTE, row);
        return end(outcome, row);
    }

    // Makes the buffers larger if the page contains longer texts than the pages before. Returns true if the page must be
    // fetched again.
    bool make_room() {
        bool has_made = false;
        for (CFETCHDATA& buffer : select_.buffers) has_made = buffer.make_room(select_.select.statement) || has_made;
        return has_made;
    }

    PageRead read_forward(std::int32_t number) {
        trace_begin(row_of_page(number));
        Outcome outcome = Outcome::done;
        std::int64_t row = 0;
        while (outcome == Outcome::done && select_.next_page <= number) {
            row = row_of_page(select_.next_page);
            outcome = fetch(SQL_FETCH_NEXT, 0);
            if (outcome == Outcome::failed && select_.next_page < number)
                trace_sql(connection_, "SQLExtendedFetchScroll SQL_FETCH_NEXT failed, ret=-1");
            if (outcome == Outcome::done || outcome == Outcome::no_data) select_.next_page = checked::add(select_.next_page, 1);
        }
        return end(outcome, row);
    }

    Outcome fetch(SQLUSMALLINT orientation, std::int64_t offset) {
        state_.current_rows.clear();
        select_.rows_fetched = 0;
        std::ranges::fill(select_.row_statuses, SQL_ROW_SUCCESS);
        connection_.position = D_READPAGE(1);
        const SQLRETURN result =
            sql_3x::utils::SQLExtendedFetch(connection_.driver.fetches_by_odbc_2, select_.select.statement.handle(),
                                            orientation, offset, select_.rows_fetched, select_.row_statuses.data());
        connection_.position = D_READPAGE(2);
        if (!SQL_SUCCEEDED(result) && result != SQL_NO_DATA && result != SQL_ERROR) return report_odd_result(result);
        const bool repairs = is_browser_ && operation_.caller.context; // a repair also reports the error
        return operation_.step(
            {.accept = Accept::no_data, .repair = repairs, .report = !repairs}, select_.select.statement,
            [&] { return result; },
            [&] {
                trace_sql(connection_,
                          [&] { return "SQLExtendedFetchScroll Direction=" + number::image(orientation) + " failed, ret=-1"; });
                return "[ReadPage] SQLFetchScroll: " + select_.text;
            });
    }

    // Reports a result for which drivers have no error message.
    Outcome report_odd_result(SQLRETURN result) const {
        const std::string text =
            std::string(connection_.data_source) + (result == SQL_INVALID_HANDLE ? " : Invalid Handle" : " : Unknown Error");
        threadvalue_errormsg::Set_SQL_Error(0, text);
        Send_Log_Write(text);
        qln_trace::Error(connection_.log, text, connection_.debug);
        if (!connection_.auto_commit) void_if_lost(connection_);
        return Outcome::failed;
    }

    PageRead end(Outcome outcome, std::int64_t row) {
        if (outcome == Outcome::repaired) return PageRead::repaired;
        state_.current_rows.clear();
        page_ = {.page = Empty_Page(table_), .is_read = outcome != Outcome::failed, .has_failed = outcome == Outcome::failed};
        if (outcome == Outcome::failed) {
            connection_.broken = true;
            select_.is_closed = true;
            return PageRead::failed;
        }
        const bool has_rows = outcome == Outcome::done && select_.rows_fetched > 0;
        end_transaction(has_rows ? 9 : 7);
        if (!has_rows) {
            if (row <= total()) select_.total_rows = static_cast<std::int32_t>(row - 1);
            trace_sql(connection_, "ReadPage end - No data");
            return PageRead::done;
        }
        count(checked::to<std::int32_t>(row - 1));
        const PageRead result = take_rows();
        trace_sql(connection_, "ReadPage end");
        return result;
    }

    // Commits, so that no transaction stays open while a user looks at the page.
    void end_transaction(int position) const {
        if (!connection_.auto_commit || ending_closes_cursors(connection_)) return;
        connection_.position = D_READPAGE(position);
        Commit(connection_);
        connection_.position = D_READPAGE(position + 1);
    }

    // Corrects the number of rows. They were counted by another statement, or before some of them were deleted, so the result
    // of the fetch is more reliable.
    void count(std::int32_t before) {
        const auto rows = static_cast<std::int32_t>(std::min(select_.rows_fetched, static_cast<SQLULEN>(size_)));
        const std::int32_t last = checked::add(before, rows);
        if (rows < size_ || last > total()) select_.total_rows = last;
        page_.total_rows = total();
        page_.rows_before = before;
        page_.rows_on_page = rows;
        page_.rows_after = total() - last;
    }

    // --- rows to values

    PageRead take_rows() {
        connection_.position = D_READPAGE(11);
        const std::size_t columns = select_.buffers.size();
        global::TUNIVAL record = page_.page;
        global::Rec_Set_Size(record, page_.rows_on_page, static_cast<std::int32_t>(columns));
        std::vector<bool> rows;
        std::int32_t row = 1;
        try {
            for (; row <= page_.rows_on_page; ++row) {
                const auto values = Page_Row(record, row);
                rows.push_back(take_row(row, values, record.time));
                trace_row(row, values);
            }
        } catch (const errors::Failure& failure) {
            connection_.last_error = "[ReadPage] " + select_.text;
            refuse(connection_,
                   "[ReadPage] " + table_.qualified_name + ", row" + number::image(page_.rows_before + row) + ": " +
                       std::string(failure.message()),
                   operation_.caller);
            page_.is_read = false;
            page_.has_failed = true;
            return PageRead::bad_value;
        }
        page_.page = std::move(record);
        state_.current_rows = std::move(rows);
        connection_.position = D_READPAGE(12);
        return PageRead::done;
    }

    // Returns false if the row was deleted through the cursor. Throws if a value cannot be stored.
    bool take_row(std::int32_t row, std::span<TUNIVALELEM> values, nrcalendar::TTIME time) const {
        const SQLUSMALLINT status = select_.row_statuses[static_cast<std::size_t>(row - 1)];
        const utility::RowNotes::Note* const note = state_.notes.find(page_.rows_before + row);
        const bool is_deleted = status == SQL_ROW_DELETED || (note && note->is_deleted);
        if (status == SQL_ROW_ERROR && !is_deleted) throw errors::RANGE_ERROR("the driver could not read it");
        for (std::size_t place = 0; place < values.size(); ++place) {
            const CFETCHDATA& buffer = select_.buffers[place];
            const auto column = static_cast<std::int32_t>(place + 1);
            if (is_deleted) {
                values[place] = As_Deleted(buffer.kind(), time);
            } else if (note && note->values.contains(column)) {
                values[place] = As_Shown(note->values.at(column), buffer.kind(), time);
            } else {
                values[place] = Fetched_Row_To_Values(buffer, row, time, connection_);
            }
        }
        return status != SQL_ROW_DELETED;
    }

    // --- traces

    void trace_begin(std::int64_t row) const {
        using number::image;
        trace_sql(connection_, [&] {
            return "ReadPage (Direction:" + image(static_cast<int>(wish_.direction)) + "): " + select_.text + ", FetchOffset" +
                   image(row) + ", Total rows" + image(total()) + ", PageSize" + image(size_) + ", PrevRows" +
                   image(page_.rows_before) + ", NextRows" + image(is_first_read() ? total() : page_.rows_after) + ", PageNr" +
                   image(wish_.number) + ", NextPageNr =" + image(select_.next_page);
        });
    }

    void trace_row(std::int32_t row, std::span<const TUNIVALELEM> values) const {
        if (!connection_.debug || !qln_trace::Data_On()) return;
        std::string text = "ReadPage data row" + number::image(page_.rows_before + row) + ":";
        bool has_time = false;
        for (std::size_t place = 0; place < values.size(); ++place) {
            if (!Has_Column(table_, static_cast<std::int32_t>(place + 1))) continue;
            Value_To_Sql_Literal(text, values[place], connection_.utc);
            has_time = has_time || values[place].kind() == global::TUNIVALKIND::TMA;
        }
        if (row == 1 && has_time) Time_Display_Note(connection_, "ReadPage");
        qln_trace::Trace_Data(connection_.log, text);
    }

    TBROWSERSTATE& state_;
    TPAGESTATE& page_;
    TSELECTSTMT& select_;
    const TTABLECOLUMNS& table_;
    PageWish wish_;
    const bool is_browser_;
    const std::int32_t size_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
};

} // namespace

PageRead ReadPage(TBROWSERSTATE& state, const TTABLECOLUMNS& table, PageWish wish, PageReader reader, TDBCONNECTION& connection,
                  const Caller& caller) {
    connection.position = D_READPAGE(0);
    state.page.has_failed = false;
    if (!state.select || wish.number < 1) {
        read_nothing(state, table);
        return PageRead::done;
    }
    return Reading(state, table, wish, reader, {connection, caller}).run();
}

PageInfo Page_Info(const TSELECTSTMT& select, PageWish wish) {
    if (select.next_page == 0) return {wish.number, false, false};
    const auto page = [&] {
        switch (wish.direction) {
        case Direction::next: return select.next_page;
        case Direction::first: return 1;
        case Direction::last: return page_of_row(select.total_rows, select.rowset_size);
        case Direction::prior: return std::max(1, select.next_page - 2);
        case Direction::page: return wish.number;
        case Direction::row: return page_of_row(wish.number, select.rowset_size);
        }
        throw errors::RANGE_ERROR("no such direction");
    }();
    return {page, true, select.next_page > page};
}

global::TUNIVAL Empty_Page(const TTABLECOLUMNS& table) {
    global::TUNIVAL record(global::TUNIVALKIND::REC);
    global::Rec_Reset(record, static_cast<std::int32_t>(table.structure->columns.size()));
    record.record().word = table.structure->id;
    record.obj_value_type = global::TOBJVALUETYPE::REC;
    record.time = nrcalendar::Clock();
    return record;
}

std::span<TUNIVALELEM> Page_Row(global::TUNIVAL& page, std::int32_t row) {
    const auto columns = static_cast<std::size_t>(page.record().columns);
    return page.record().elements.own_elements().subspan(static_cast<std::size_t>(row - 1) * columns, columns);
}

std::span<const TUNIVALELEM> Page_Row(const global::TUNIVAL& page, std::int32_t row) {
    const auto columns = static_cast<std::size_t>(page.record().columns);
    return page.record().elements.elements().subspan(static_cast<std::size_t>(row - 1) * columns, columns);
}

bool Shows_The_Same(std::span<const TUNIVALELEM> values, std::span<const TUNIVALELEM> others) {
    return std::ranges::equal(values, others, [](const TUNIVALELEM& value, const TUNIVALELEM& other) {
        return value.status == other.status && value.payload() == other.payload();
    });
}

TUNIVALELEM As_Deleted(TCOLUMNKIND kind, nrcalendar::TTIME time) {
    TUNIVALELEM value(Form_Of(kind).value_kind);
    value.obj_value_type = global::Object_Value_Type_Of(value.kind());
    value.time = time;
    return value;
}

TUNIVALELEM As_Shown(const TUNIVALELEM& written, TCOLUMNKIND kind, nrcalendar::TTIME time) {
    TUNIVALELEM value = As_Deleted(kind, time);
    const bool has_value = written.status.has(global::TSTATUSBIT::VALID) && kind != TCOLUMNKIND::HOBJ_TYPE;
    value.status.set(global::TSTATUSBIT::VALID, has_value || kind == TCOLUMNKIND::TEXT);
    return has_value ? TUNIVALELEM(value.kind(), written.payload(), value) : value;
}

} // namespace nrstruct_sql
