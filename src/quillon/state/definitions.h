// The structures and tables that the kernel has defined.
//
//     if (const auto table = Find_Table(request.DbTableId)) {
//         const auto definition = table->definition.get();
//         open(definition->table.table_name, definition->key_columns);
//     }
//
// A definition is a snapshot that never changes: a new one takes its place, and who holds the old one may finish with it. Only
// the message-processing thread brings new ones. The record of a table lives as long as its object, and longer where a request
// still names it.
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

// What says where the rows of a table are, and what they look like.
struct TTABLEDEFINITIONS {
    std::shared_ptr<const TTABLEDEFINITION> table;
    std::shared_ptr<const CSTRUCTTYPDETAIL> structure; // null: the kernel has not defined it
};

// Whether rows of the earlier definitions are still right by the later ones: in the same table, by the same keys and in the
// same columns, behind which there may be new ones. A structure that is withdrawn changes nothing; one that was unknown does.
bool Still_Hold(const TTABLEDEFINITIONS& earlier, const TTABLEDEFINITIONS& later);

// What a database has said about a table's columns, with the definitions that it was asked for.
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

// How a database stores a table, with the columns that it has named.
struct TTABLESTORAGE {
    std::shared_ptr<const TTABLECOLUMNS> columns;
    bool is_index_organized = false;
};

struct TTABLEDETAIL {
    TTABLEDETAIL(std::uint32_t object_id, TTABLEDEFINITION first_definition)
        : id(object_id), definition(std::move(first_definition)) {}

    TTABLEDEFINITIONS definitions() const; // of this moment
    // Those that were read for them; null when the database is to be asked again.
    std::shared_ptr<const TTABLECOLUMNS> current_columns() const;

    const std::uint32_t id;
    Snapshot<TTABLEDEFINITION> definition; // never null
    Snapshot<TTABLECOLUMNS> columns;       // the last ones that were read
    Snapshot<TTABLESTORAGE> storage;       // null until a browser or page connection has needed it
    std::atomic<std::int32_t> browser = 0; // the one that may edit the table, by its handle's id; 0: none
    RequestStatistics<table_request_kinds> statistics;

    // Held by who asks the database for the columns, so that others wait for the answer and don't ask, too.
    synchro::TCRITICALSECTION catalogue_lock{synchro::LockPlace::table_catalogue};
};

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

// Null when there is none.
std::shared_ptr<const CSTRUCTTYPDETAIL> Find_Structure(std::uint32_t id);
std::shared_ptr<TTABLEDETAIL> Find_Table(std::uint32_t id);

// What answers tell about an object that is opened, with the value that it is opened with.
mess32::TOBJBASEINFO Db_Object_Info(const mess32::TOBJDESCRIPTION& object, const global::TUNIVAL& value);

} // namespace utility
