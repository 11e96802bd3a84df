// The databases that the kernel has defined, and the connections of each.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "console/monitors/text_log.h"
#include "foundation/containers/ordered_table.h"
#include "foundation/containers/shared_table.h"
#include "messages/records/configuration_records.h"
#include "messages/records/shared_records.h"
#include "process/locks/locks.h"
#include "quillon/state/parameters.h"
#include "quillon/state/snapshot.h"
#include "quillon/state/statistics.h"

namespace utility {

struct TCONDETAIL; // worker_record.h

// A connection in the registry of its database. The id is the database transaction that it belongs to, or a negative number for
// a connection of the pool.
struct CLOGCONNECT {
    std::int32_t connect_id = 0;
    std::shared_ptr<TCONDETAIL> Det;
    std::int32_t key() const { return connect_id; }
};

// The definition of a database. It never changes: a new definition replaces it as a whole (snapshot.h).
struct TDBDEFINITION {
    mess32::TOBJDESCRIPTION object;
    sqlrec32::TDBCONNECTDATA connection;
    TDB_PARAMS parameters;
    bool is_deleted = false; // the kernel has deleted the object; another definition may follow

    std::string_view name() const { return object.item.object_name; }
};

// Whether both definitions reach the same place: they have the same data source and user.
bool Is_Same_Place(const TDBDEFINITION& one, const TDBDEFINITION& other);

// How long a request may take before it is reported; 0 seconds: for ever.
struct TDURATIONLIMIT {
    std::atomic<std::int32_t> seconds = 0;
    std::atomic<bool> only_outside_transactions = false;
};

// A database. The record exists until the process ends.
struct TDBDETAIL {
    TDBDETAIL(std::uint32_t object_id, TDBDEFINITION first_definition)
        : id(object_id), definition(std::move(first_definition)) {}

    const std::uint32_t id;             // 0: of the independent connections
    Snapshot<TDBDEFINITION> definition; // never null
    textlog::CTEXTLOG log;              // its own; closed unless it wants one
    RequestStatistics statistics{request_kinds()};
    TDURATIONLIMIT execution_limit;
    TDURATIONLIMIT total_limit; // with the time in the queue

    // Increased when a worker had to open its connection again. The other workers then check theirs.
    std::atomic<std::int32_t> reconnect_generation = 0;

    // Held while a permanent connection logs in, so that they do so one at a time. Requests don't wait for this lock.
    synchro::TCRITICALSECTION connect_lock{synchro::LockPlace::connect};

    // Guards the next three, and every change of who a connection is for (worker_record.h).
    synchro::TCRITICALSECTION lock{synchro::LockPlace::one_database};
    table::tree::TTREE<CLOGCONNECT> connects;
    std::int32_t connection_counter = 0; // where the search for a free worker number begins
    std::string context_refusal;         // where and why the last session was refused its table `process_params_table`
};

struct CDB_CONNECTOBJ {
    std::uint32_t HOBJ = 0;
    std::shared_ptr<TDBDETAIL> Det;
    std::uint32_t key() const { return HOBJ; }
};

table::tree::TPROTECTEDTREE<CDB_CONNECTOBJ>& databases();

// Finds a database by its id. Null when there is none.
std::shared_ptr<TDBDETAIL> Lookup_Locked(std::uint32_t id);
// All databases in ascending order of their ids, without the record of the independent connections. The list is a copy, so the
// caller can write and send without holding a lock.
std::vector<std::shared_ptr<TDBDETAIL>> All_Databases();
// The databases whose names fit a pattern, which ignores letter case.
std::vector<std::shared_ptr<TDBDETAIL>> Matching_Databases(std::string_view mask);

// The record for the independent connections, which scripts open with a connect string. It is in no registry.
const std::shared_ptr<TDBDETAIL>& Independent_Db();

// The name of a table or database. For an unknown id it is "???", and for 0 it is empty.
std::string Object_Registry_Image(std::uint32_t id);

// --- the registry of a database's connections

// A free id for a connection of the pool: the negative of `number` or, when that is taken, of the next free one; 0 counts as 1.
std::int32_t Unique_Pool_Key(TDBDETAIL& database, std::int32_t number);

// Gives a registered connection another id. False, and nothing has changed, when another connection has it.
bool Change_Connect_Id(TCONDETAIL& con, std::int32_t connect_id);

// The connection leaves the registry for good and is a `ZOMBIE` from then on.
void Connect_Ending(TCONDETAIL& con);

} // namespace utility
