// What the database's own catalogue says about the columns of a table, and how the name of a table is written.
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

// Brings a name into the form of the catalogue: a table "SCHEMA.TABLE" brings its own schema, and both names lose the quotes
// around them. A LENGTH_ERROR when a name no longer fits.
void Split_Table_Name(const TDBCONNECTION& connection, krvu::sbutf8::BOUNDED_32& schema, krvu::sbutf8::BOUNDED_64& table);

// The same name as SQL texts write it: quoted, and behind its schema unless that is empty.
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

// Reads the catalogue. Names are compared without regard to letter case. None after a failure, and for a table that the
// catalogue does not know; that is reported. A failed call is repaired, or reported by the repair.
std::optional<TableCatalogue> GetColumnDescript(TDBCONNECTION& connection, const krvu::sbutf8::BOUNDED_32& schema,
                                                const krvu::sbutf8::BOUNDED_64& table,
                                                std::span<const sqlrec32::TSTRUCTITEMDATA> structure, bool listing_wanted,
                                                const Caller& caller);

} // namespace nrstruct_sql
