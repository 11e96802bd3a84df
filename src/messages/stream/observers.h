// Remote consoles that show the lines of this process.
//
//     console -> process   3:u32 MESSDC.EVV.CCONOSTART2     anything else ends the connection
//     process -> console   3:u32 MESSDC.EVV.CDMCONOENTRY    the lines that the hub still holds, then each new one
//
// A console gets every sequence number once and in order. A thread that writes a line only queues it, and each console has two
// threads of its own. A console is cut off with a warning when more than 16 MiB are waiting for it. When more than 64 MiB are
// waiting for all consoles together, those that are furthest behind are cut off, too. They can connect again. While 64 consoles
// are connected, others are refused.
#pragma once

#include <memory>

#include "streams/core/stream_chain.h"

namespace dccono {

// Called at start, before the hub's outputs are set up. From then on, consoles that connect to the process are served.
void Start_Up();

// Serves the console at the other end of a connection, whichever side has opened it. The stream header must be complete.
// Returns false when there are too many consoles or not enough threads; the connection has then ended.
bool Start_Observable(std::unique_ptr<t3streamchain::Stream_Chain> chain);

} // namespace dccono
