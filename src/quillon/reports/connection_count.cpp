#include "quillon/reports/connection_count.h"

#include <cstdint>

#include "client/connection/send.h"
#include "messages/m-o/values.h"
#include "values/nrcalendar/clock.h"

namespace utility {

namespace {

std::int32_t count_of(TDBDETAIL& database) {
    const synchro::Guard guard(database.lock);
    return static_cast<std::int32_t>(database.connects.Count());
}

void send(std::uint32_t database_id, std::int32_t count) {
    m::o::NV message;
    message.id = database_id;
    message.value = global::TUNIVAL(global::TUNIVALKIND::INT, count);
    message.value.status = global::TSTATUSBIT::VALID;
    message.value.obj_value_type = global::TOBJVALUETYPE::INT;
    message.value.time = nrcalendar::Clock();
    client::Send_Message(message);
}

} // namespace

void Send_Connection_Count(TDBDETAIL& database) {
    if (database.id == 0) return;
    // Another thread may have sent a newer number before this one. So repeat this until the number that was sent is correct.
    for (std::int32_t sent = -1, count = count_of(database); count != sent; count = count_of(database)) {
        send(database.id, count);
        sent = count;
    }
}

} // namespace utility
