// Pings: who sends one gets it back at once, as it came, but with this process's id.
#pragma once

#include "messages/m-ping/ping.h"

namespace ping_reply {

void On_Ping(const m::ping::CPING& ping);
void On_Ping_Uni(const m::ping::CPINGUNI& ping);

} // namespace ping_reply
