#include "quillon/nrstruct_sql/scripts/procedure_outputs.h"

#include <iterator>

#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"

namespace nrstruct_sql {

using krvu::sfutf8::utils::To_Upper;
using procparameters::TDIRECTION;

namespace {

// Returns the positions of the markers that have neither of these directions.
std::vector<std::size_t> places_without(std::string text, std::size_t count, TDIRECTION one, TDIRECTION other) {
    std::vector<TDIRECTION> directions(count, TDIRECTION::INPUT);
    procparameters::Parse(U'?', text, directions);
    std::vector<std::size_t> places;
    for (std::size_t place = 0; place < count; ++place) {
        if (directions[place] != one && directions[place] != other) places.push_back(place);
    }
    return places;
}

// Returns the table name of the current result. Empty if the result has no columns or no table name.
std::string table_name(const Statement& statement) {
    SQLWCHAR name[256] = {};
    SQLSMALLINT bytes = 0;
    SQLColAttributeW(statement.handle(), 1, SQL_DESC_BASE_TABLE_NAME, name, sizeof name / 2, &bytes, nullptr);
    return utf8(name, std::size(name));
}

} // namespace

OutputResult::OutputResult(std::string_view text, std::vector<global::TCOLUMNKIND> kinds)
    : kinds_(std::move(kinds)), text_(To_Upper(text)),
      possible_(places_without(std::string(text), kinds_.size(), TDIRECTION::INPUT, TDIRECTION::INPUT)),
      declared_(places_without(krvu::sfutf8::Replace(text, "inout ?", "out ?", true), kinds_.size(), TDIRECTION::INPUT,
                               TDIRECTION::INPUT_OUTPUT)) {}

bool OutputResult::is_called(const std::string& name) const {
    constexpr std::string_view around = " \t\r\n`\".";
    for (std::size_t at = 0; (at = text_.find("CALL", at)) != std::string::npos; ++at) {
        std::string_view called = std::string_view(text_).substr(at, text_.find('(', at) - at);
        called = called.substr(0, called.find_last_not_of(around) + 1);
        if (called.size() > name.size() && called.ends_with(name) &&
            around.find(called[called.size() - name.size() - 1]) != std::string_view::npos)
            return true;
    }
    return false;
}

SQLRETURN OutputResult::look_at(const TDBCONNECTION& connection, const Statement& statement) {
    SQLSMALLINT columns = 0;
    if (possible_.empty() || !SQL_SUCCEEDED(SQLNumResultCols(statement.handle(), &columns)) || columns <= 0) return SQL_SUCCESS;
    buffers_.clear();
    count_ = 0;
    const std::string name = To_Upper(table_name(statement));
    if (name.empty() || !is_called(name)) return SQL_SUCCESS;

    count_ = static_cast<std::size_t>(columns);
    places_ = count_ == possible_.size() ? &possible_ : count_ == declared_.size() ? &declared_ : nullptr;
    if (!places_) return SQL_SUCCESS;
    SQLRETURN result = SQL_SUCCESS;
    for (const std::size_t place : *places_) {
        CFETCHDATA& buffer = buffers_.emplace_back(kinds_[place], 1, 0, connection.driver);
        result = buffer.bind(connection, statement, static_cast<SQLUSMALLINT>(buffers_.size()));
        if (!SQL_SUCCEEDED(result)) return result;
    }
    result = SQLFetch(statement.handle());
    if (result == SQL_NO_DATA) count_ = 0; // this was the result of a table with the same name as the procedure
    return result == SQL_ERROR ? result : SQLFreeStmt(statement.handle(), SQL_UNBIND);
}

std::vector<std::pair<std::size_t, global::TUNIVALELEM>> OutputResult::take(const TDBCONNECTION& connection) {
    const std::size_t count = std::exchange(count_, 0);
    if (count > 0 && !places_) {
        throw errors::RANGE_ERROR("the procedure has" + number::image(count) +
                                  " outputs, and the text does not say which: write in, out or inout before each marker");
    }
    std::vector<std::pair<std::size_t, global::TUNIVALELEM>> outputs;
    for (std::size_t each = 0; each < count; ++each)
        outputs.emplace_back((*places_)[each], value_of(buffers_[each].row(1), 0, connection, NullText::not_valid));
    return outputs;
}

} // namespace nrstruct_sql
