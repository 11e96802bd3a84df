#include "quillon/pages/place_check.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/pages/page_read.h"
#include "quillon/pages/row_condition.h"

namespace nrstruct_sql {

namespace {

using global::TCOLUMNKIND;

// Whether a column that is no key is sure to equal the value that was read from it.
bool can_be_compared(TCOLUMNKIND kind, std::int32_t sql_type, const global::TUNIVALELEM& value) {
    if (!value.status.has(global::TSTATUSBIT::VALID)) return true;
    switch (sql_type) {
    case SQL_SMALLINT:
    case SQL_INTEGER:
    case SQL_BIGINT: return kind == TCOLUMNKIND::INT;
    case SQL_TYPE_TIMESTAMP: return kind == TCOLUMNKIND::TIMA;
    case SQL_WCHAR:
    case SQL_WVARCHAR:
    case SQL_WLONGVARCHAR: return kind == TCOLUMNKIND::TEXT;
    default: return false; // reals are rounded, and a Boolean is printed otherwise than the driver gives it
    }
}

} // namespace

// The buffers may hold what an earlier edit has left there. The driver has the row as it was fetched or last stored.
bool PlaceCheck::read_row() const {
    const SQLHSTMT select = state_.select->select.statement.handle();
    const auto read = [&] {
        SQLRETURN result = SQLSetPos(select, static_cast<SQLSETPOSIROW>(edit_.row), SQL_POSITION, SQL_LOCK_NO_CHANGE);
        SQLUSMALLINT result_column = 0;
        for (std::size_t place = 0; place < state_.select->buffers.size() && SQL_SUCCEEDED(result); ++place) {
            if (!edit_.table.descriptions[place].found) continue;
            const BufferElement element = state_.select->buffers[place].row(edit_.row);
            const SQLLEN size = element.form.element_size * static_cast<SQLLEN>(std::max<std::size_t>(element.room, 1));
            result = SQLGetData(select, ++result_column, element.form.c_type, element.value, size, element.indicator);
        }
        return result;
    };
    return operation_.step({.accept = Accept::with_info, .report = true}, state_.select->select.statement, read,
                           [&] { return "[PageEdit] SQLGetData: " + state_.select->text; }) == Outcome::done;
}

// Of the buffers, as a page shows them; none when it could not.
std::vector<global::TUNIVALELEM> PlaceCheck::row_values() const try {
    std::vector<global::TUNIVALELEM> values;
    for (const CFETCHDATA& buffer : state_.select->buffers)
        values.push_back(Fetched_Row_To_Values(buffer, edit_.row, state_.page.page.time, operation_.connection));
    return values;
} catch (const errors::Failure&) {
    return {};
}

// By the keys where the page shows them whole, else by whatever it does show so.
TWHERE PlaceCheck::condition() const {
    const TDBCONNECTION& connection = operation_.connection;
    const auto whole_values = [&](const std::vector<std::int32_t>& columns) {
        std::vector<ColumnValue> values;
        for (const std::int32_t column : columns) {
            if (auto value = Stored_Value(state_, edit_.table, edit_.row, column, connection))
                values.push_back(*std::move(value));
        }
        return values;
    };
    const std::vector<std::int32_t> keys = Key_Columns(edit_.table);
    std::vector<ColumnValue> values = whole_values(keys);
    if (!keys.empty() && values.size() == keys.size()) return Row_Condition(edit_.table, values, connection);

    values.clear();
    for (ColumnValue& each : whole_values(Value_Columns(edit_.table))) {
        const auto place = static_cast<std::size_t>(each.column - 1);
        const TCOLUMNKIND kind = edit_.table.structure->columns[place].kind;
        each.as_printed = kind == TCOLUMNKIND::TEXT;
        if (can_be_compared(kind, edit_.table.descriptions[place].sql_type, each.value)) values.push_back(std::move(each));
    }
    return Row_Condition(edit_.table, values, connection);
}

// A sum over the places of the rows; 0 without rows. None after a failure.
std::optional<std::int64_t> PlaceCheck::places() {
    std::int64_t sum = 0;
    const auto run = [&] {
        const SQLRETURN result = SQLExecute(statement_.handle());
        return SQL_SUCCEEDED(result) ? Fetch_Integer(operation_.connection, statement_, sum) : result;
    };
    if (operation_.step({.report = true}, statement_, run, [&] { return "[PageEdit] " + text_; }) != Outcome::done)
        return std::nullopt;
    SQLFreeStmt(statement_.handle(), SQL_CLOSE);
    return sum;
}

PlaceCheck::Verdict PlaceCheck::refuse_row() const {
    operation_.connection.last_error = "[PageEdit] " + state_.select->text;
    refuse(operation_.connection, "[PageEdit] the row has been changed or deleted since its page was read", operation_.caller);
    return Verdict::wrong_row;
}

PlaceCheck::Verdict PlaceCheck::before_edit() {
    if (!operation_.connection.driver.finds_rows_by_place) return Verdict::right;
    if (!read_row()) return Verdict::failed;
    // Places also tell the driver's own copies apart, so a new one may have hidden this row.
    if (!Shows_The_Same(row_values(), Page_Row(state_.page.page, edit_.row))) return refuse_row();
    const TWHERE where = condition();
    if (where.text.empty()) return Verdict::right;
    text_ =
        "SELECT SUM(hashtext(concat(tableoid, ctid)) + 4294967296) FROM " + edit_.table.qualified_name + " WHERE " + where.text;
    trace_sql(operation_.connection, [&] { return "PageEdit: " + text_; });
    if (!Bind_Where_Keys({"PageEdit", edit_.table, where, D_COUNTRECORD(1)}, text_, 1, operation_, statement_, parameters_))
        return Verdict::failed;
    const std::optional<std::int64_t> sum = places();
    if (!sum) return Verdict::failed;
    before_ = *sum;
    return before_ == 0 ? refuse_row() : Verdict::right;
}

PlaceCheck::Verdict PlaceCheck::after_edit() {
    if (text_.empty()) return Verdict::right;
    const std::optional<std::int64_t> sum = places();
    statement_.free(); // before the commit, which must notice when that has met a lost session
    if (!sum) return Verdict::failed;
    return *sum == before_ ? refuse_row() : Verdict::right;
}

void PlaceCheck::show_as_stored() const {
    if (operation_.connection.driver.finds_rows_by_place && read_row())
        std::ranges::copy(row_values(), Page_Row(state_.page.page, edit_.row).begin());
}

} // namespace nrstruct_sql
