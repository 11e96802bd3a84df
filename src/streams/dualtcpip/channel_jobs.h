// The two jobs of each channel of a dual stream, on threads of the small-stack pool.
//
// The send job gets the channel its connections, one after the other, and writes their frames. The receive job reads them. A
// session is the life of one connection: it ends when both jobs have left the socket.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "streams/dualtcpip/shared_stream.h"

namespace t3iostream_dualtcpip {

// Called by the send job of a channel, at first and after each session: waits for a connection and begins its session. None
// ends both jobs.
using NextSession = std::function<std::optional<commsocket::TSOCKET>(TSTREAM& stream, TCHANNELID channel)>;

// Starts the four jobs, each send job with its own copy of the function, and the watchdog. They hold the stream until it has
// closed. False when there are not enough threads: then nothing runs.
bool Start_Jobs(const std::shared_ptr<TSTREAM>& stream, const NextSession& next_session);

} // namespace t3iostream_dualtcpip
