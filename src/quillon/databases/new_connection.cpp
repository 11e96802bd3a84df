#include "quillon/databases/new_connection.h"

#include <exception>
#include <string>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "process/diagnostics/assertions.h"
#include "quillon/reports/connection_count.h"
#include "quillon/reports/log.h"

namespace utility {

using mess32::TRESULTCODE;

namespace {

bool is_number_used(const TDBDETAIL& database, std::int32_t number) {
    bool is_used = false;
    database.connects.Iterate([&](const CLOGCONNECT& element) { is_used = is_used || element.Det->number == number; });
    return is_used;
}

// Returns an unused number. The low numbers belong to the permanent connections.
std::int32_t free_number(TDBDETAIL& database, bool is_permanent) {
    constexpr std::int32_t last = 1'000'000;
    std::int32_t number = 1;
    if (!is_permanent) number = database.connection_counter = database.connection_counter % last + 1;
    while (is_number_used(database, number)) number = number % last + 1;
    return number;
}

// Describes permanent connection number `number`. The first ones belong to the two pools; the others wait for database
// transactions.
TNEWCONNECTION permanent_connection(const std::shared_ptr<TDBDETAIL>& database, const TDB_PARAMS& parameters,
                                    std::int32_t number) {
    TNEWCONNECTION connection{.database = database, .creation_text = "PreConnect" + number::image(number)};
    if (number <= std::int64_t{parameters.NTC} + parameters.BRC) {
        connection.connect_id = Unique_Pool_Key(*database, number);
        connection.is_browse = number > parameters.NTC;
    } else {
        connection.connect_id = number;
        while (database->connects.Get(connection.connect_id)) ++connection.connect_id; // a transaction uses this id already
    }
    return connection;
}

} // namespace

TCHOSENCONNECTION CreateNewTDB_Task(TNEWCONNECTION connection, FirstConnect first_connect) {
    const std::shared_ptr<TDBDETAIL> database = connection.database;
    const auto definition = database->definition.get();
    const synchro::Guard guard(database->lock);
    const auto count = static_cast<std::int64_t>(database->connects.Count()) + 1;
    const TDB_PARAMS& parameters = definition->parameters;
    if (parameters.MAX > 0 && parameters.MAX < count) return {.result = TRESULTCODE::QLN_MAX_CONNECTIONS};
    try {
        connection.number = free_number(*database, count <= parameters.PRE);
        auto con = std::make_shared<TCONDETAIL>(std::move(connection));
        database->connects.Insert({con->connect_id, con});
        try {
            Start_Worker(con, first_connect);
        } catch (const std::exception&) {
            Connect_Ending(*con);
            throw;
        }
        return {.con = std::move(con), .is_new = true};
    } catch (const std::exception&) {
        Write_Log({}, "CreateNewTDB_Task: exception occured " + assertutils::information(assertutils::occurrence()) +
                          " for con " + std::string(definition->name()));
        return {};
    }
}

void PreConnect(const std::shared_ptr<TDBDETAIL>& database) {
    const TDB_PARAMS parameters = database->definition.get()->parameters;
    if (!parameters.OFF) {
        const synchro::Guard guard(database->lock);
        for (std::int32_t number = 1; number <= parameters.PRE; ++number) {
            CreateNewTDB_Task(permanent_connection(database, parameters, number), FirstConnect::at_once);
        }
    }
    Send_Connection_Count(*database);
}

} // namespace utility
