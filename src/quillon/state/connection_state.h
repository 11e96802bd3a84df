// The state of a connection, which decides who may use it, and the operations that change the state:
//
//     operation           who                from                 to
//     Hand_Out            intake             AVAIL, NORMAL        LIVE
//     Note_Queued         whoever queues     AVAIL, LIVE          NORMAL
//     Note_Opened         its thread         INIT                 NORMAL when a request has opened it, else as `Note_Served`
//     Note_Served         its thread         INIT, AVAIL, NORMAL  AVAIL without handles and requests, else NORMAL
//     Note_Unused         its thread, idle   INIT, LIVE           NORMAL when its time is over
//                                            AVAIL, NORMAL        ZOMBIE when its time is over; else a transaction's
//                                                                 goes back to the pool's keys, AVAIL
//     Note_Idle           its thread         NORMAL               AVAIL without handles
//     Note_Standby        its thread         AVAIL, NORMAL, LIVE  INIT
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
            LIVE,   // handed to a request that is on its way
            DIE,    // ends after the current request
            ZOMBIE) // has left its database's registry

// From now on, the connection is not closed for being idle, and no other request can take it.
void Hand_Out(TCONDETAIL& con);

// A request has been queued for the connection. The connection may have become free since it was chosen for the request, so
// this sets its state again.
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
