// Answers pings. The sender gets its message back at once and unchanged, except that the sender's id is that of this process.
#pragma once

#include "messages/m-ping/ping.h"

namespace ping_reply {

void On_Ping(const m::ping::CPING& ping);
void On_Ping_Uni(const m::ping::CPINGUNI& ping);

} // namespace ping_reply
