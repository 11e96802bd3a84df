// The two jobs of each channel of a dual stream. They run on threads of the small-stack pool.
//
// The send job gets the connections of the channel, one after the other, and writes frames to them. The receive job reads the
// frames of the peer. A session is the life of one connection: it ends when neither job uses the socket any more.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "streams/dualtcpip/shared_stream.h"

namespace t3iostream_dualtcpip {

// The send job of a channel calls this function at its start and after each session. The function waits for a connection and
// begins its session. If it returns nothing, both jobs of the channel end.
using NextSession = std::function<std::optional<commsocket::TSOCKET>(TSTREAM& stream, TCHANNELID channel)>;

// Starts the four jobs and the watchdog. Each send job gets its own copy of the function. The jobs and the watchdog keep the
// stream alive until it has closed. Returns false when there are not enough threads; then nothing runs.
bool Start_Jobs(const std::shared_ptr<TSTREAM>& stream, const NextSession& next_session);

} // namespace t3iostream_dualtcpip
