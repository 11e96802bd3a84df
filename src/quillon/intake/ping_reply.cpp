#include "quillon/intake/ping_reply.h"

#include "client/connection/send.h"

namespace ping_reply {

namespace {

template <class Ping>
void echo(Ping reply) {
    client::Send_Message(reply, {.is_answer = true});
}

} // namespace

void On_Ping(const m::ping::CPING& ping) { echo(ping); }
void On_Ping_Uni(const m::ping::CPINGUNI& ping) { echo(ping); }

} // namespace ping_reply
