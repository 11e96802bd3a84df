// Remote consoles that watch the lines of this process.
//
//     console -> process   3:u32 MESSDC.EVV.CCONOSTART2     anything else ends the connection
//     process -> console   3:u32 MESSDC.EVV.CDMCONOENTRY    the lines that the hub still holds, then each new one
//
// A console gets every sequence number once and in order. Whoever writes a line only queues it, and each console has two
// threads of its own. One that lets more than 16 MiB wait is cut off with a warning, and so are those that are furthest
// behind when more than 64 MiB wait for all of them together. They can come again. While 64 consoles watch, others are turned
// away.
#pragma once

#include <memory>

#include "streams/core/stream_chain.h"

namespace dccono {

// Start of the unit, before the hub's outputs are set up. From then on consoles that call the process are served.
void Start_Up();

// Serves the console at the other end of a connection whose header is done, whoever has made it. False when there are no
// threads for it: the connection has ended then.
bool Start_Observable(std::unique_ptr<t3streamchain::Stream_Chain> chain);

} // namespace dccono
