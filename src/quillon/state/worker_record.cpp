#include "quillon/state/worker_record.h"

#include <exception>
#include <utility>

#include "console/hub/hub.h"
#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "quillon/state/handle_registry.h"
#include "quillon/state/queued_request.h"
#include "values/nrcalendar/calendar.h"

namespace utility {

namespace {

// Refuses the waiting requests. If sending one answer throws, the other requests are still answered.
void refuse_rest(RequestQueue& queue) {
    const std::int32_t count = queue.length();
    if (count > 0) cono::Put_Line("Destroying no-empty queue. nr = " + number::image(count), cono::Line_Kind::E);
    while (const auto request = queue.next(0)) {
        try {
            Refuse(*request, {.result = mess32::TRESULTCODE::QLN_OFF});
        } catch (const std::exception& failure) {
            cono::Put_Line("Error answering a request: " + errors::describe_current().message, cono::Line_Kind::E);
        }
        queue.done(*request);
    }
}

TTIMEZONE zone_of(const nrstruct_sql::TDBCONNECTION& connection) {
    if (connection.utc) return {.offset = std::int64_t{connection.utc_offset} * 3600};
    return {nrcalendar::Local_Offset(), nrcalendar::Summer_Time_Shift()};
}

} // namespace

TCONDETAIL::TCONDETAIL(TNEWCONNECTION data)
    : database(std::move(data.database)), number(data.number), connect_string(data.connect_string),
      own_options(database->id == 0 ? std::optional(Parse_Connect_String(data.connect_string)) : std::nullopt),
      connect_id(data.connect_id), Task_NTC(is_independent() || data.connect_id < 0), IsBrowseConn(data.is_browse),
      creation_text(std::move(data.creation_text)) {
    log = &database->log;
    auto_commit = Task_NTC;
    if (is_independent()) {
        name = krvu::sbutf8::BOUNDED_80("DSN=" + std::string(own_options->login.data_source) + ":");
        label = krvu::sbutf8::BOUNDED_64("Indep#" + number::image(number));
        debug = own_options->parameters.DEBUG;
        time_out = own_options->TIM;
    } else {
        name = krvu::sbutf8::BOUNDED_80("con" + number::image(number) + ":");
        Take_Settings(*this, *database->definition.get());
    }
}

TCONDETAIL::~TCONDETAIL() = default;

TDB_PARAMS TCONDETAIL::parameters() const {
    return own_options ? own_options->parameters : database->definition.get()->parameters;
}

TLOGIN TCONDETAIL::login() const {
    if (own_options) return own_options->login;
    const auto definition = database->definition.get();
    return {definition->connection.data_source, definition->connection.user_name, definition->connection.password};
}

void Take_Settings(nrstruct_sql::TDBCONNECTION& connection, const TDBDEFINITION& definition) {
    connection.label = definition.object.item.object_name;
    connection.debug = definition.parameters.DEBUG;
    connection.utc = definition.connection.times_in_utc;
    connection.utc_offset = definition.connection.utc_offset;
}

IdleWait::IdleWait(TCONDETAIL& con) : con_(con) {
    con_.last_alive = rt_util::Now();
    con_.is_waiting = true;
}

IdleWait::~IdleWait() {
    con_.last_alive = rt_util::Now();
    con_.is_waiting = false;
}

void Begin_Request(TCONDETAIL& con) {
    con.last_alive = rt_util::Now();
    con.busy = true;
    con.waited_for_network = 0;
    con.auto_commit = con.Task_NTC;
    if (!con.is_independent()) Take_Settings(con, *con.database->definition.get());
    if (const TTIMEZONE zone = zone_of(con); std::exchange(con.zone, zone) != zone) {
        con.handles.iterate([](const TOPENHANDLE& handle) {
            if (handle.browser) handle.browser->after_change_of_zone();
        });
    }
}

void Reset_Request_State(TCONDETAIL& con) {
    con.utility_position = 0;
    con.position = nrstruct_sql::Position::D_NONE;
    con.idle_since = rt_util::Now();
    con.busy = false;
}

std::string Connection_Text(TCONDETAIL& con) {
    if (!con.comment.empty()) return con.comment;
    const synchro::Guard guard(con.database->lock);
    return con.creation_text;
}

std::string Db_Context_Prefix(const TCONDETAIL& con) {
    return std::string(con.name) + " " + std::string(process_params_table) + " -";
}

void End_Worker(TCONDETAIL& con) {
    Connect_Ending(con);
    refuse_rest(con.queue);
    con.handles.iterate([](const TOPENHANDLE& handle) { Trans_Free(*handle.Det); });
    con.handles.close_all();
}

} // namespace utility
