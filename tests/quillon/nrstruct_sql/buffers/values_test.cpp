// Values in ODBC buffers and as SQL literals.
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <functional>
#include <limits>

#include "console/monitors/database_trace.h"
#include "process/diagnostics/debug_categories.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "values/nrcalendar/odbc_times.h"

using namespace nrstruct_sql;
using global::TCOLUMNKIND;
using global::TUNIVAL;
using global::TUNIVALKIND;

namespace {

TUNIVAL valid(TUNIVALKIND kind, global::Payload payload) {
    TUNIVAL value(kind, std::move(payload));
    value.status = global::TSTATUSBIT::VALID;
    return value;
}

// Reads a text from a buffer for 4 characters and a NUL, filled as a driver does it.
std::string fetched_text(std::u16string_view units, SQLLEN bytes) {
    const CFETCHDATA buffer(TCOLUMNKIND::TEXT, 2, 4);
    const BufferElement element = buffer.row(2);
    std::memcpy(element.value, units.data(), units.size() * sizeof(char16_t));
    *element.indicator = bytes;
    return std::get<std::string>(Fetched_Row_To_Values(buffer, 2, 0, {}).payload());
}

} // namespace

TEST(FetchedTexts, EndWhereTheDriverCutThem) {
    using namespace std::string_view_literals;
    EXPECT_EQ(fetched_text(u"ab??\0"sv, 4), "ab");
    EXPECT_EQ(fetched_text(u"abcd\0"sv, 8), "abcd");
    EXPECT_EQ(fetched_text(u"abcd\0"sv, 20), "abcd");
    EXPECT_EQ(fetched_text(u"abc\xD83D\0"sv, 20), "abc"); // a character that was cut in half is left out
    EXPECT_EQ(fetched_text(u"abcd\0"sv, SQL_NO_TOTAL), "abcd");
    EXPECT_EQ(fetched_text(u"a\0???"sv, SQL_NTS), "a");
}

TEST(Buffers, RefuseWhatTheyCannotHoldAndStayAsTheyWere) {
    const TDBCONNECTION connection;
    const auto put = [&](const CFETCHDATA& buffer, const TUNIVAL& value) {
        Set_Row_Value(buffer, 1, global::Value_To_Element(value), connection);
    };
    const CFETCHDATA integers(TCOLUMNKIND::INT, 1), texts(TCOLUMNKIND::TEXT, 1, 2);
    put(integers, valid(TUNIVALKIND::INT, -7));
    EXPECT_THROW(put(integers, valid(TUNIVALKIND::RE, 1.0)), errors::RANGE_ERROR);
    EXPECT_EQ(integers.row(1).integer(), -7);
    put(texts, valid(TUNIVALKIND::TXT, "abc")); // longer than the column; the database decides whether to accept it
    EXPECT_THROW(put(texts, valid(TUNIVALKIND::TXT, "abcd")), errors::LENGTH_ERROR);
    EXPECT_THROW(put(texts, valid(TUNIVALKIND::TXT, "\xFF")), errors::Failure);
    EXPECT_EQ(texts.row(1).text(), "abc");
    put(texts, TUNIVAL(TUNIVALKIND::NAN_));
    EXPECT_TRUE(texts.row(1).is_null());
    EXPECT_THROW(integers.row(2), errors::RANGE_ERROR);

    DINFO parameter;
    for (const TUNIVAL& value : {valid(TUNIVALKIND::INT, 5), valid(TUNIVALKIND::BO, std::uint8_t{1})}) {
        Value_To_Param_Buffer(TCOLUMNKIND::HOBJ_TYPE, value, parameter, connection);
        EXPECT_EQ(parameter.element(TCOLUMNKIND::HOBJ_TYPE).integer(), 0);
    }
    EXPECT_FALSE(Param_Buffer_To_Value(TCOLUMNKIND::HOBJ_TYPE, parameter, 0, connection).status.has(global::TSTATUSBIT::VALID));
}

TEST(Literals, ShowEveryKind) {
    const double time = nrcalendar::odbc::From_Timestamp({2024, 1, 2, 3, 4, 5, 678'000'000});
    struct Case {
        TUNIVAL value;
        const char* traced;
        const char* literal; // null: there is none
    };
    const Case cases[] = {
        {valid(TUNIVALKIND::BO, std::uint8_t{1}), " BTRUE;", "1"},
        {valid(TUNIVALKIND::BO, std::uint8_t{2}), " BOSC;", nullptr},
        {valid(TUNIVALKIND::INT, 7), " 7;", "7"},
        {valid(TUNIVALKIND::INT, -7), "-7;", "-7"},
        {valid(TUNIVALKIND::RE, 1.25), "  1.25000000000000E+00;", "1.25"},
        {valid(TUNIVALKIND::TMA, time), " 2024-01-02 03:04:05.678;", "{ts '2024-01-02 05:04:05.678'}"},
        {valid(TUNIVALKIND::TXT, "O'Brien"), " 'O'Brien';", "'O''Brien'"},
        {valid(TUNIVALKIND::TXT, std::string(199, 'x')), nullptr, nullptr},
        {TUNIVAL(TUNIVALKIND::TXT), " NULL;", nullptr},
        {valid(TUNIVALKIND::ST, std::uint8_t{1}), " Unsupported type ST;", nullptr},
    };
    qln_trace::Initialize();
    for (const Case& expected : cases) {
        EXPECT_EQ(Value_To_Odbc_Literal(expected.value, true, 2),
                  expected.literal ? std::optional<std::string>(expected.literal) : std::nullopt);
        if (!expected.traced) continue;
        std::string line;
        Value_To_Sql_Literal(line, expected.value, true);
        EXPECT_EQ(line, "");
        debuginfo::Set_By_Pattern("DBG.QUILLON.DATA", true, true);
        Value_To_Sql_Literal(line, expected.value, true);
        debuginfo::Set_By_Pattern("DBG.QUILLON.DATA", false, true);
        EXPECT_EQ(line, expected.traced);
    }
}
