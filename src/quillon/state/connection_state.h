// The state of a connection, which decides who may use it, and the operations that change the state:
//
//     operation           who                from                 to
//     Note_Queued         its queue          AVAIL                NORMAL
//     Note_Opened         its thread         INIT                 NORMAL when a request has opened it, else as `Note_Served`
//     Note_Served         its thread         INIT, AVAIL, NORMAL  AVAIL without handles and requests, else NORMAL
//     Note_Idle           its queue          NORMAL               AVAIL without handles
//     Note_Unused         its thread, idle   INIT, AVAIL, NORMAL  ZOMBIE when its time is over; else a transaction's
//                                                                 goes back to the pool's keys, AVAIL
//     Note_Standby        its thread         AVAIL, NORMAL        INIT
//     Connect_Ending      its thread         any                  ZOMBIE (databases.h)
//
// Each operation takes the lock of the connection's database. It changes nothing if the connection is in a state that the table
// does not name for it.
#pragma once

#include <cstdint>

#include "base/enumeration.h"

namespace utility {

struct TCONDETAIL;

ENUMERATION(TCONNECTSTATE, std::uint8_t,
            INIT,   // not opened yet, or closed while the process is not active
            AVAIL,  // free; its next request opens it if need be
            NORMAL, // with handles or requests
            LIVE,   // this and the next state have a place in the operators' listings, but no connection is in them:
            DIE,    // a connection is chosen and gets its request under one hold of the lock
            ZOMBIE) // has left its database's registry

// The connection has a request.
void Note_Queued(TCONDETAIL& con);

// The connection has been opened. From now on other requests can choose it, even while the request that has opened it still
// runs.
void Note_Opened(TCONDETAIL& con);

// Called after every request, executed or refused, and after a repair between two requests.
void Note_Served(TCONDETAIL& con);

// The thread begins to wait for a request. The last one that was queued for it may have been executed on another connection.
void Note_Idle(TCONDETAIL& con);

// The connection has been closed, and will be opened again when the process is active.
void Note_Standby(TCONDETAIL& con);

// The connection has no handles, and no request has come. Returns false when the connection has ended.
bool Note_Unused(TCONDETAIL& con, bool is_time_over);

// The worker of a new connection calls this when other requests can use the connection, too. The unit databases/waiting_line.h
// sets this function at start.
inline void (*on_first_use)() = nullptr;

} // namespace utility
