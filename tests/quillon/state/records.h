// The record of a database with connections, for tests of the units that use it.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "quillon/state/databases.h"
#include "quillon/state/handle_registry.h"
#include "quillon/state/worker_record.h"

// This database is in no registry. Its connections end with the object.
class Plant {
public:
    explicit Plant(std::string_view parameters = {}, std::uint32_t id = 500, std::string_view data_source = {}) {
        utility::TDBDEFINITION definition;
        definition.connection.data_source = krvu::sbutf8::BOUNDED_32(data_source);
        definition.object.item.object_id = id;
        definition.object.item.object_name = "PLANT";
        definition.parameters = utility::Parse_Db_Params(parameters);
        database = std::make_shared<utility::TDBDETAIL>(id, std::move(definition));
    }
    ~Plant() {
        std::vector<std::shared_ptr<utility::TCONDETAIL>> connections;
        database->connects.Iterate([&](const utility::CLOGCONNECT& element) { connections.push_back(element.Det); });
        for (const auto& con : connections) End_Worker(*con);
    }
    Plant(const Plant&) = delete;
    Plant& operator=(const Plant&) = delete;

    // Adds a connection to the database. It has no thread and is not open.
    std::shared_ptr<utility::TCONDETAIL> con(std::int32_t connect_id, std::int32_t number = 1) {
        auto made = std::make_shared<utility::TCONDETAIL>(
            utility::TNEWCONNECTION{.database = database, .number = number, .connect_id = connect_id});
        const synchro::Guard guard(database->lock);
        database->connects.Insert({connect_id, made});
        return made;
    }

    std::shared_ptr<utility::TDBDETAIL> database;
};

inline std::shared_ptr<utility::TTRANSDETAIL> handle_on(const std::shared_ptr<utility::TCONDETAIL>& con, std::int32_t id) {
    return std::make_shared<utility::TTRANSDETAIL>(
        utility::THANDLEFACTS{.id = id, .dbTransId = con->connect_id, .name = "PLANT", .may_write = true}, con);
}
