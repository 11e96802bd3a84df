// Reads the columns of a table from the database's own catalogue, and writes the names of tables for SQL texts.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/bounded_text.h"
#include "messages/records/configuration_records.h"
#include "quillon/nrstruct_sql/connection.h"

namespace nrstruct_sql {

// Converts a name to the form in which the catalogue has it. If the table is "SCHEMA.TABLE", this schema replaces the given
// one. The quotes around both names are removed. Throws a LENGTH_ERROR if a name no longer fits.
void Split_Table_Name(const TDBCONNECTION& connection, krvu::sbutf8::BOUNDED_32& schema, krvu::sbutf8::BOUNDED_64& table);

// The name as SQL texts contain it: quoted, and with the schema before it, unless that is empty.
std::string Qualified_Table_Name(const TDBCONNECTION& connection, krvu::sbutf8::BOUNDED_32 schema,
                                 krvu::sbutf8::BOUNDED_64 table);

// A structure's column in the database.
struct TCOLUMNDESCRIPT {
    std::int32_t sql_type = -1;      // that is also the type of long texts: `found` tells whether the table has the column
    std::int32_t size = -1;          // characters of a text, bytes of anything else
    std::int32_t decimal_digits = 0; // this and the precision on MSSQL only
    std::int32_t precision = 0;
    bool found = false;
    bool not_null = false;
    bool is_float = false;     // on MariaDB; its driver takes a FLOAT(7,2) for a decimal number
    bool is_bits = false;      // on MariaDB, a BIT(n) with n above 1
    bool is_money = false;     // on PostgreSQL
    bool has_odd_type = false; // on PostgreSQL: a domain, for example, which the driver takes for another type unless it asks

    bool operator==(const TCOLUMNDESCRIPT&) const = default;
};

// A column of the table, with the kind that a structure's column for it would have.
struct TTABLECOLUMN {
    krvu::sbutf8::BOUNDED_32 name; // cut on the right
    global::TCOLUMNKIND kind = global::TCOLUMNKIND::BOOL;

    bool operator==(const TTABLECOLUMN&) const = default;
};

struct TableCatalogue {
    std::vector<TCOLUMNDESCRIPT> descriptions; // one for each column of the structure
    std::vector<TTABLECOLUMN> listing;         // only when it is asked for; without the columns that no kind suits
};

// Reads the catalogue. Letter case is ignored when names are compared. Returns none after a failure, and for a table that the
// catalogue does not have; both are reported. After a failed call, the connection is repaired if it is broken.
std::optional<TableCatalogue> GetColumnDescript(TDBCONNECTION& connection, const krvu::sbutf8::BOUNDED_32& schema,
                                                const krvu::sbutf8::BOUNDED_64& table,
                                                std::span<const sqlrec32::TSTRUCTITEMDATA> structure, bool listing_wanted,
                                                const Caller& caller);

} // namespace nrstruct_sql
