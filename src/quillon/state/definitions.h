// The structures and tables that the kernel has defined.
//
//     if (const auto table = Find_Table(request.DbTableId)) {
//         const auto definition = table->definition.get();
//         open(definition->table.table_name, definition->key_columns);
//     }
//
// A definition is a snapshot that never changes: a new one replaces it, and whoever holds the old one may finish with it. Only
// the message-processing thread stores new ones. The record of a table exists as long as the kernel's object, and longer while
// a request still uses it.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/containers/shared_table.h"
#include "foundation/text/bounded_text.h"
#include "messages/records/configuration_records.h"
#include "messages/records/shared_records.h"
#include "process/locks/locks.h"
#include "quillon/nrstruct_sql/catalogue.h"
#include "quillon/state/snapshot.h"
#include "quillon/state/statistics.h"
#include "values/global/value.h"
#include "values/nrcalendar/clock.h"

namespace utility {

// --- structures

struct CSTRUCTTYPDETAIL {
    std::uint32_t id = 0;
    krvu::sbutf8::BOUNDED_64 name;
    std::vector<sqlrec32::TSTRUCTITEMDATA> columns; // lists of columns name them by their positions, from 1 on
};

struct CSTRUCTTYP {
    std::uint32_t HOBJ = 0;
    std::shared_ptr<const CSTRUCTTYPDETAIL> Det;
    bool is_withdrawn = false; // the element stays, so that open handles can be compared with the last definition
    std::uint32_t key() const { return HOBJ; }
};

// --- tables

struct TTABLEDEFINITION {
    static constexpr std::uint8_t no_access = 0;
    static constexpr std::uint8_t read_and_write = 2; // 1 allows reading

    mess32::TOBJDESCRIPTION object;
    sqlrec32::TDBTABLEDATA table;

    // Positions in the structure, from 1 on; all empty while the structure is unknown.
    std::vector<std::int32_t> key_columns; // at most 16
    std::vector<std::int32_t> optional_columns;
    std::vector<std::int32_t> not_null_columns;

    std::string_view name() const { return object.item.object_name; }
    std::uint32_t database_id() const { return object.item.database_id; }
    std::uint8_t access_right() const { return table.access_right; }
};

// The definitions that say where the rows of a table are, and which columns they have.
struct TTABLEDEFINITIONS {
    std::shared_ptr<const TTABLEDEFINITION> table;
    std::shared_ptr<const CSTRUCTTYPDETAIL> structure;      // null: the kernel has not defined it, or has withdrawn it
    std::shared_ptr<const CSTRUCTTYPDETAIL> withdrawn = {}; // its last definition in the second case
};

// Whether the definitions name the same table with the same columns, after which there may be new columns. A structure that was
// withdrawn counts as it was defined last. One that was unknown before is a change.
bool Have_Same_Columns(const TTABLEDEFINITIONS& earlier, const TTABLEDEFINITIONS& later);
// Whether a request that was made under the earlier definitions still means the same under the later ones: they also name the
// same keys.
bool Still_Hold(const TTABLEDEFINITIONS& earlier, const TTABLEDEFINITIONS& later);

// The columns of a table as its database has reported them, together with the definitions for which it was asked.
struct TTABLECOLUMNS {
    std::shared_ptr<const TTABLEDEFINITION> table;
    std::shared_ptr<const CSTRUCTTYPDETAIL> structure;       // null: the kernel has not defined it
    std::string qualified_name;                              // as SQL texts write it
    std::vector<nrstruct_sql::TCOLUMNDESCRIPT> descriptions; // one for each column of the structure
    krvu::sbutf8::BOUNDED_32 data_source = {}, user = {};    // by which the database was reached

    TTABLEDEFINITIONS definitions() const { return {table, structure}; }
    bool are_of(const nrstruct_sql::TDBCONNECTION& connection) const {
        return data_source == connection.data_source && user == connection.user;
    }
};

// How a database stores a table, together with the columns that the database has reported.
struct TTABLESTORAGE {
    std::shared_ptr<const TTABLECOLUMNS> columns;
    bool is_index_organized = false;
};

struct TTABLEDETAIL {
    TTABLEDETAIL(std::uint32_t object_id, TTABLEDEFINITION first_definition)
        : id(object_id), definition(std::move(first_definition)) {}

    TTABLEDEFINITIONS definitions() const; // of this moment
    // The columns that were read for the current definitions; null when the database must be asked again.
    std::shared_ptr<const TTABLECOLUMNS> current_columns() const;

    const std::uint32_t id;
    Snapshot<TTABLEDEFINITION> definition; // never null
    Snapshot<TTABLECOLUMNS> columns;       // the last ones that were read
    Snapshot<TTABLESTORAGE> storage;       // null until a browser or page connection has needed it
    std::atomic<std::int64_t> browser = 0; // the mark of the one that may edit the table; 0: none
    std::atomic<std::int64_t> changes = 0; // for which the browsers were refreshed
    RequestStatistics statistics{table_request_kinds};

    // Held while the database is asked for the columns. Others that need them wait for the answer, and don't ask a second time.
    synchro::TCRITICALSECTION catalogue_lock{synchro::LockPlace::table_catalogue};
};

// The browser with this mark no longer reserves the table for its edits. Each browser has a mark of its own, so a repeated or
// late call does nothing.
inline void Release_Browser_Mark(TTABLEDETAIL& table, std::int64_t mark) { table.browser.compare_exchange_strong(mark, 0); }

struct CDBTABLEOBJ {
    std::uint32_t HOBJ = 0;
    std::shared_ptr<TTABLEDETAIL> Det;
    std::uint32_t key() const { return HOBJ; }
};

struct TDBDETAIL;

// A table whose old rows are deleted from time to time.
struct CCLEARTABLEOBJ {
    std::uint32_t HOBJ = 0;
    std::shared_ptr<TTABLEDETAIL> Det;
    std::shared_ptr<const TTABLEDEFINITION> definition; // that asked for it
    krvu::sbutf8::BOUNDED_32 time_column;               // of a row's time
    std::int64_t last_run = 0;                          // a reading of rt_util::Now()
    std::shared_ptr<TDBDETAIL> database;
    std::uint32_t key() const { return HOBJ; }
};

// --- the registries

table::tree::TPROTECTEDTREE<CSTRUCTTYP>& structures();
table::tree::TPROTECTEDTREE<CDBTABLEOBJ>& tables();
table::tree::TPROTECTEDTREE<CCLEARTABLEOBJ>& periodic_deletes();

// Find a structure or table by its id. Null when there is none, also for a structure that was withdrawn.
std::shared_ptr<const CSTRUCTTYPDETAIL> Find_Structure(std::uint32_t id);
std::shared_ptr<TTABLEDETAIL> Find_Table(std::uint32_t id);

// The description of an object that answers contain when it is opened, with the value that it is opened with.
mess32::TOBJBASEINFO Db_Object_Info(const mess32::TOBJDESCRIPTION& object, const global::TUNIVAL& value);

} // namespace utility
