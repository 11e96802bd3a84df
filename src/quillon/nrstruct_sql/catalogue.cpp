#include "quillon/nrstruct_sql/catalogue.h"

#include <algorithm>
#include <limits>
#include <map>

#include "foundation/text/letters/case_map.h"
#include "foundation/text/numbers/image.h"
#include "process/arguments/arguments.h"
#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

using global::TCOLUMNKIND;
using krvu::sbutf8::BOUNDED_32;
using krvu::sbutf8::BOUNDED_64;
using krvu::sfutf8::utils::Equal_Ignore_Case;
using krvu::sfutf8::utils::To_Lower;
using krvu::sfutf8::utils::To_Upper;

namespace {

std::string_view without_quotes(std::string_view name) {
    return name.size() >= 2 && name.starts_with('"') && name.ends_with('"') ? name.substr(1, name.size() - 2) : name;
}

// Returns a pattern that finds the name, and whose last UTF-16 unit is counted correctly by the driver.
std::string with_safe_end(const std::string& name) {
    const std::u16string units = krvu::sfutf16::From_UTF8(name);
    return !units.empty() && is_miscounted(units.back()) ? name + "%" : name;
}

// --- a row of the catalogue

// The columns of the catalogue's answer that are read, with their numbers.
enum Field : SQLUSMALLINT {
    TABLE_SCHEM = 2,
    TABLE_NAME = 3,
    COLUMN_NAME = 4,
    DATA_TYPE = 5,
    TYPE_NAME = 6,
    COLUMN_SIZE = 7,
    BUFFER_LENGTH = 8,
    DECIMAL_DIGITS = 9,
    NULLABLE = 11,
    IS_NULLABLE = 18,
};

class CatalogueRow {
public:
    SQLRETURN bind(const TDBCONNECTION& connection, const Statement& statement, Field field) {
        const bool is_text = field <= COLUMN_NAME || field == TYPE_NAME || field == IS_NULLABLE;
        constexpr std::int32_t longest_name = 128;
        CFETCHDATA buffer(is_text ? TCOLUMNKIND::TEXT : TCOLUMNKIND::INT, 1, longest_name);
        return fields_.insert_or_assign(field, std::move(buffer)).first->second.bind(connection, statement, field);
    }

    // Also true for a field that is not bound.
    bool is_null(Field field) const {
        const auto found = fields_.find(field);
        return found == fields_.end() || found->second.row(1).is_null();
    }
    // For a NULL, these return an empty text or 0.
    std::string text(Field field) const { return is_null(field) ? std::string() : fields_.at(field).row(1).text(); }
    std::int32_t number(Field field) const {
        using Limits = std::numeric_limits<std::int32_t>;
        if (is_null(field)) return 0;
        return static_cast<std::int32_t>(
            std::clamp<std::int64_t>(fields_.at(field).row(1).integer(), Limits::min(), Limits::max()));
    }

private:
    std::map<Field, CFETCHDATA> fields_;
};

// --- what a row means

// The SQL type of the column. By default, PostgreSQL's driver describes a Boolean column as a text.
std::int32_t type_in(const CatalogueRow& row, const TDBCONNECTION& connection) {
    const bool is_boolean = connection.kind == TDATABASEKIND::DB_PGSQL && row.text(TYPE_NAME) == "bool";
    return is_boolean ? SQL_BIT : row.number(DATA_TYPE);
}

constexpr bool is_time_type(std::int32_t sql_type) {
    return (sql_type >= 9 && sql_type <= 11) || (sql_type >= 91 && sql_type <= 93);
}

// Drivers for MSSQL have special type codes for its newer time types. Older drivers describe these types as texts.
bool Is_Mssql_Time_Column(const TDBCONNECTION& connection, const CatalogueRow& row, bool admit_texts) {
    if (connection.kind != TDATABASEKIND::MSSQL) return false;
    const std::int32_t type = row.number(DATA_TYPE);
    if (is_time_type(type)) return true;
    if (type >= SQL_WLONGVARCHAR && type <= SQL_VARCHAR && !(type == SQL_WVARCHAR && admit_texts)) return false;
    const std::string name = To_Upper(row.text(TYPE_NAME));
    return name == "DATETIME2" || name == "DATETIME" || name == "DATE" || name == "TIME";
}

std::optional<TCOLUMNKIND> suitable_kind(const TDBCONNECTION& connection, const CatalogueRow& row) {
    const std::int32_t type = type_in(row, connection);
    if (is_time_type(type) || Is_Mssql_Time_Column(connection, row, true)) return TCOLUMNKIND::TIMA;
    // SQLite's driver describes DECIMAL as a text, but NUMERIC, which means the same, as a real number.
    if (connection.driver.has_loose_types && To_Upper(row.text(TYPE_NAME)).starts_with("DECIMAL")) return TCOLUMNKIND::REAL;
    switch (type) {
    case SQL_BIT: return TCOLUMNKIND::BOOL;
    case SQL_NUMERIC: return row.number(DECIMAL_DIGITS) == 0 ? TCOLUMNKIND::INT : TCOLUMNKIND::REAL;
    case SQL_INTEGER:
    case SQL_SMALLINT:
    case SQL_TINYINT:
    case SQL_BIGINT: return TCOLUMNKIND::INT;
    case SQL_DECIMAL:
    case SQL_FLOAT:
    case SQL_REAL:
    case SQL_DOUBLE: return TCOLUMNKIND::REAL;
    case SQL_CHAR:
    case SQL_VARCHAR:
    case SQL_LONGVARCHAR:
    case SQL_WCHAR:
    case SQL_WVARCHAR:
    case SQL_WLONGVARCHAR: return TCOLUMNKIND::TEXT;
    default: return std::nullopt;
    }
}

// The types for which tests have shown that a value means the same in prepared and in unprepared statements.
bool is_common_postgresql_type(std::string_view name) {
    constexpr std::string_view names[] = {"bool",     "int2",      "int4",        "int8",  "serial", "bigserial",
                                          "numeric",  "float4",    "float8",      "money", "text",   "varchar",
                                          "bpchar",   "timestamp", "timestamptz", "date",  "time",   "timetz",
                                          "interval", "bytea",     "json",        "jsonb", "uuid"};
    return std::ranges::find(names, name) != std::end(names);
}

TCOLUMNDESCRIPT description_of(const TDBCONNECTION& connection, const CatalogueRow& row) {
    TCOLUMNDESCRIPT column{.sql_type = type_in(row, connection), .found = true};
    column.size = row.number(column.sql_type == SQL_CHAR || column.sql_type == SQL_VARCHAR ? COLUMN_SIZE : BUFFER_LENGTH);
    column.not_null = row.is_null(IS_NULLABLE) ? !row.is_null(NULLABLE) && row.number(NULLABLE) == SQL_NO_NULLS
                                               : row.text(IS_NULLABLE) == "NO";
    column.is_float = connection.driver.compares_floats_as_doubles && row.text(TYPE_NAME).starts_with("FLOAT");
    column.is_bits =
        connection.driver.compares_bits_as_numbers && column.sql_type != SQL_BIT && To_Upper(row.text(TYPE_NAME)) == "BIT";
    column.is_money = connection.kind == TDATABASEKIND::DB_PGSQL && row.text(TYPE_NAME) == "money";
    column.has_odd_type = connection.kind == TDATABASEKIND::DB_PGSQL && !is_common_postgresql_type(row.text(TYPE_NAME));
    if (connection.kind == TDATABASEKIND::MSSQL) {
        constexpr std::int32_t shortest_time = 19; // "2024-01-02 03:04:05"
        if (Is_Mssql_Time_Column(connection, row, false)) column.size = std::max(column.size, shortest_time);
        column.decimal_digits = row.number(DECIMAL_DIGITS);
        column.precision = row.number(COLUMN_SIZE);
    }
    return column;
}

// --- reading

class CatalogueReader {
public:
    CatalogueReader(const Operation& operation, BOUNDED_32 schema, BOUNDED_64 table,
                    std::span<const sqlrec32::TSTRUCTITEMDATA> structure, bool listing_wanted)
        : connection_(operation.connection), operation_(operation), shown_(Qualified_Table_Name(connection_, schema, table)),
          listing_wanted_(listing_wanted) {
        Split_Table_Name(connection_, schema, table);
        schema_ = std::string_view(schema);
        table_ = std::string_view(table);
        using enum TDATABASEKIND;
        if (connection_.kind == MSACCESS || connection_.kind == MSSQL || connection_.kind == INFORMIX) schema_.clear();
        if (connection_.kind == ORACLE) {
            schema_ = To_Upper(schema_);
            table_ = To_Upper(table_);
        }
        for (const sqlrec32::TSTRUCTITEMDATA& column : structure) names_.push_back(To_Upper(column.column_name));
    }

    std::optional<TableCatalogue> read() {
        const Outcome outcome = repeat_after_repair([&] { return attempt(); });
        statement_.free();
        end_reading(connection_);
        if (outcome != Outcome::no_data) return std::nullopt;
        if (is_known_) return std::move(catalogue_);
        connection_.last_error = "[GetColumnDescript]";
        Report_Text_Error(connection_,
                          " Cannot get any result from SQLColumns. Possible causes are: table " + shown_ +
                              " does not exist in SQL database; table is not visible by defined user; table has not any "
                              "column with name matching its structure definition in Norda",
                          operation_.caller);
        return std::nullopt;
    }

private:
    Outcome attempt() {
        is_known_ = false;
        catalogue_ = {.descriptions = std::vector<TCOLUMNDESCRIPT>(names_.size()), .listing = {}};
        Outcome outcome = step("SqlAllocStmt ", [&] { return MyAllocStmt(connection_, statement_); });
        if (outcome == Outcome::done) outcome = step("SQLColumns ", [&] { return ask(); });
        if (outcome == Outcome::done) outcome = bind();
        while (outcome == Outcome::done) {
            outcome = fetch();
            if (outcome == Outcome::done && is_of_the_table()) take_row();
        }
        return outcome;
    }

    template <class Call>
    Outcome step(const std::string& name, Call&& call, Accept accept = Accept::success) const {
        return operation_.step({.accept = accept, .repair = true}, statement_, call,
                               [&] { return "[GetColumnDescript] " + name + shown_; });
    }

    SQLRETURN ask() const {
        trace_sql(connection_,
                  [&] { return "Calling SQLColumns, Schema=" + (schema_.empty() ? "null" : schema_) + ", Table=" + table_; });
        const DriverFacts& driver = connection_.driver;
        const std::string table = driver.miscounts_wide_texts ? with_safe_end(table_) : table_;
        const SqlText names[] = {SqlText(driver.schema_is_catalogue ? schema_ : ""),
                                 SqlText(driver.schema_is_catalogue ? "" : schema_), SqlText(table)};
        if (driver.dialect != Dialect::mariadb) return statement_.list_columns(names[0], names[1], names[2]);
        // A script may have limited the rows of all results. The columns behind this limit would seem to be missing, and nobody
        // could write them as long as the table is defined.
        set("@quillon_limit = @@sql_select_limit, sql_select_limit = 18446744073709551615");
        const SQLRETURN listed = statement_.list_columns(names[0], names[1], names[2]);
        set("sql_select_limit = @quillon_limit");
        return listed;
    }

    void set(const std::string& variables) const {
        Statement statement;
        if (statement.allocate(connection_) == SQL_SUCCESS) statement.ask(SqlText("SET " + variables));
    }

    SQLSMALLINT count_result_columns() const {
        SQLSMALLINT count = 0;
        const Outcome outcome = operation_.step(
            {.accept = Accept::with_info}, statement_, [&] { return SQLNumResultCols(statement_.handle(), &count); },
            [&] { return "[GetColumnDescript] SQLNumResultCols " + shown_; });
        if (outcome != Outcome::done) {
            Report_Text_Error(connection_, " error calling SQLNumResultCols for " + shown_, operation_.caller);
            return 12; // the number of columns in ODBC 2
        }
        trace_sql(connection_, [&] {
            return "[GetColumnDescript] SQLNumResultCols: ODBC driver returned" + number::image(count) + " columns";
        });
        return count;
    }

    Outcome bind() {
        std::vector<Field> fields{TABLE_SCHEM, TABLE_NAME,  COLUMN_NAME,   DATA_TYPE,
                                  TYPE_NAME,   COLUMN_SIZE, BUFFER_LENGTH, DECIMAL_DIGITS};
        if (count_result_columns() >= IS_NULLABLE) fields.insert(fields.end(), {NULLABLE, IS_NULLABLE});
        row_ = {};
        for (const Field field : fields) {
            const Outcome outcome = step("SQLBindCol #" + number::decimal(SQLUSMALLINT{field}) + " ",
                                         [&] { return row_.bind(connection_, statement_, field); });
            if (outcome != Outcome::done) return outcome;
        }
        return Outcome::done;
    }

    Outcome fetch() const {
        SQLRETURN result = SQL_SUCCESS;
        const Outcome outcome = step(
            "SQLFetch ", [&] { return result = SQLFetch(statement_.handle()); }, Accept::no_data);
        if (outcome == Outcome::failed)
            trace_sql(connection_, [&] { return "[GetColumnDescript] returned " + number::decimal(result); });
        return outcome;
    }

    // The catalogue treats both names as patterns, so for "T_Y" it also returns the columns of "TXY". Not every database has
    // schemas.
    bool is_of_the_table() const {
        const std::string schema = row_.text(TABLE_SCHEM);
        return Equal_Ignore_Case(row_.text(TABLE_NAME), table_) &&
               (schema_.empty() || schema.empty() || Equal_Ignore_Case(schema, schema_));
    }

    void take_row() {
        is_known_ = true;
        const std::string name = row_.text(COLUMN_NAME);
        const auto place = static_cast<std::size_t>(std::ranges::find(names_, To_Upper(name)) - names_.begin());
        if (place < names_.size()) catalogue_.descriptions[place] = description_of(connection_, row_);
        if (!listing_wanted_) return;
        if (const std::optional<TCOLUMNKIND> kind = suitable_kind(connection_, row_))
            catalogue_.listing.push_back({BOUNDED_32(name, krvu::sbutf8::Truncation::Right), *kind});
    }

    TDBCONNECTION& connection_;
    const Operation operation_;
    const std::string shown_; // the name of the table in reports
    const bool listing_wanted_;
    std::string schema_; // empty: none
    std::string table_;
    std::vector<std::string> names_; // of the structure's columns, in upper case

    CatalogueRow row_;
    Statement statement_;
    TableCatalogue catalogue_;
    bool is_known_ = false; // whether the catalogue contains the table
};

} // namespace

// --- names

void Split_Table_Name(const TDBCONNECTION& connection, BOUNDED_32& schema, BOUNDED_64& table) {
    std::string_view table_part = table;
    std::string_view schema_part = schema;
    if (const std::size_t dot = table_part.find('.'); dot != std::string_view::npos) {
        schema_part = table_part.substr(0, dot);
        table_part.remove_prefix(dot + 1);
    }
    std::string new_schema(without_quotes(schema_part));
    std::string new_table(table_part == "\"" ? std::string_view() : without_quotes(table_part));
    if (connection.kind == TDATABASEKIND::DB_PGSQL && !arguments::Quote_Identifiers) {
        new_schema = To_Lower(new_schema);
        new_table = To_Lower(new_table);
    }
    schema = BOUNDED_32(new_schema);
    table = BOUNDED_64(new_table);
}

std::string Qualified_Table_Name(const TDBCONNECTION& connection, BOUNDED_32 schema, BOUNDED_64 table) {
    Split_Table_Name(connection, schema, table);
    const std::string name = QuoteIdentifier(connection, table);
    return schema.empty() ? name : QuoteIdentifier(connection, schema) + "." + name;
}

// --- the catalogue

std::optional<TableCatalogue> GetColumnDescript(TDBCONNECTION& connection, const BOUNDED_32& schema, const BOUNDED_64& table,
                                                std::span<const sqlrec32::TSTRUCTITEMDATA> structure, bool listing_wanted,
                                                const Caller& caller) {
    if (connection.kind == TDATABASEKIND::PARADOX) {
        const TCOLUMNDESCRIPT any{.sql_type = SQL_VARCHAR, .size = 256, .found = true};
        return TableCatalogue{.descriptions = std::vector(structure.size(), any), .listing = {}};
    }

    return CatalogueReader({connection, caller}, schema, table, structure, listing_wanted).read();
}

} // namespace nrstruct_sql
