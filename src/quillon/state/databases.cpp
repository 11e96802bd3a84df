#include "quillon/state/databases.h"

#include "foundation/text/patterns.h"
#include "quillon/state/db_log.h"
#include "quillon/state/definitions.h"
#include "quillon/state/worker_record.h"

namespace utility {

using table::tree::TPROTECTEDTREE;

TPROTECTEDTREE<CDB_CONNECTOBJ>& databases() {
    static TPROTECTEDTREE<CDB_CONNECTOBJ>& registry = *new TPROTECTEDTREE<CDB_CONNECTOBJ>(platform::LockPlace::databases);
    return registry;
}

bool Is_Same_Place(const TDBDEFINITION& one, const TDBDEFINITION& other) {
    return one.connection.data_source == other.connection.data_source && one.connection.user_name == other.connection.user_name;
}

std::shared_ptr<TDBDETAIL> Lookup_Locked(std::uint32_t id) {
    const auto found = databases().Find(id);
    return found ? found->Det : nullptr;
}

std::vector<std::shared_ptr<TDBDETAIL>> All_Databases() {
    std::vector<std::shared_ptr<TDBDETAIL>> all;
    databases().Iterate([&](const CDB_CONNECTOBJ& element) { all.push_back(element.Det); });
    return all;
}

std::vector<std::shared_ptr<TDBDETAIL>> Matching_Databases(std::string_view mask) {
    auto matching = All_Databases();
    std::erase_if(matching,
                  [&](const auto& database) { return !fnmatch::Match_Name(database->definition.get()->name(), mask); });
    return matching;
}

const std::shared_ptr<TDBDETAIL>& Independent_Db() {
    static const std::shared_ptr<TDBDETAIL>& database = *new std::shared_ptr<TDBDETAIL>([] {
        TDBDEFINITION definition;
        definition.object.item.object_name = "Independent connects";
        return std::make_shared<TDBDETAIL>(0U, std::move(definition));
    }());
    return database;
}

std::string Object_Registry_Image(std::uint32_t id) {
    if (id == 0) return {};
    if (const auto table = Find_Table(id)) return std::string(table->definition.get()->name());
    if (const auto database = Lookup_Locked(id)) return std::string(database->definition.get()->name());
    return "???";
}

std::int32_t Unique_Pool_Key(TDBDETAIL& database, std::int32_t number) {
    constexpr std::int64_t last = 1'000'000;
    std::int64_t key = number == 0 ? 1 : std::abs(std::int64_t{number});
    const synchro::Guard guard(database.lock);
    while (database.connects.Get(static_cast<std::int32_t>(-key))) key = key % last + 1;
    return static_cast<std::int32_t>(-key);
}

bool Change_Connect_Id(TCONDETAIL& con, std::int32_t connect_id) {
    TDBDETAIL& database = *con.database;
    const synchro::Guard guard(database.lock);
    if (con.connect_id == connect_id) return true;
    if (database.connects.Get(connect_id)) return false;
    std::optional<CLOGCONNECT> element = database.connects.Remove(con.connect_id);
    if (!element) throw errors::PROGRAM_ERROR("the connection is in no registry");
    element->connect_id = connect_id;
    con.connect_id = connect_id;
    database.connects.Insert(*std::move(element));
    return true;
}

void Connect_Ending(TCONDETAIL& con) {
    std::optional<CLOGCONNECT> removed; // destroyed after the lock has been released
    const synchro::Guard guard(con.database->lock);
    if (con.state.exchange(TCONNECTSTATE::ZOMBIE) == TCONNECTSTATE::ZOMBIE) return;
    const CLOGCONNECT* const registered = con.database->connects.Get(con.connect_id);
    if (registered && registered->Det.get() == &con) removed = con.database->connects.Remove(con.connect_id);
    Db_Trace(con, "ending");
}

} // namespace utility
