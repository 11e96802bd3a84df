// Who may have a connection: its state, and all that changes it.
//
//     operation           who                from                 to
//     Hand_Out            intake             AVAIL, NORMAL        LIVE
//     Note_Queued         whoever queues     AVAIL, LIVE          NORMAL
//     Note_Opened         its thread         INIT                 NORMAL when a request has opened it, else as `Note_Served`
//     Note_Served         its thread         INIT, AVAIL, NORMAL  AVAIL without handles and requests, else NORMAL
//     Note_Unused         its thread, idle   INIT, LIVE           NORMAL when its time is over
//                                            AVAIL, NORMAL        ZOMBIE when its time is over; else a transaction's
//                                                                 goes back to the pool's keys, AVAIL
//     Note_Standby        its thread         AVAIL, NORMAL, LIVE  INIT
//     Connect_Ending      its thread         any                  ZOMBIE (databases.h)
//
// Each takes the lock of the connection's database, and leaves the states that its line does not name.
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

// From now on the connection is not closed for idleness, and nobody else takes it.
void Hand_Out(TCONDETAIL& worker);

// Since the connection was chosen for the request, it may have become free.
void Note_Queued(TCONDETAIL& worker);

// It can be chosen from now on, however long the request takes that has opened it.
void Note_Opened(TCONDETAIL& worker);

// After every request, executed or refused, and after a repair between two requests.
void Note_Served(TCONDETAIL& worker);

// It has been closed, and is opened again when the process is active.
void Note_Standby(TCONDETAIL& worker);

// It has no handles, and no request has come. False when it has ended.
bool Note_Unused(TCONDETAIL& worker, bool is_time_over);

// Called by the worker of a new connection when others can have it, too. The waiting line fills the slot at start.
inline void (*on_first_use)() = nullptr;

} // namespace utility
