// Who may have a connection: its state, and all that changes it.
//
//     operation           who                from                 to
//     Hand_Out            intake             AVAIL, NORMAL        LIVE
//     Note_Queued         whoever queues     AVAIL                NORMAL
//     Note_Opened_Ahead   its thread         INIT                 AVAIL, unless a request waits
//     Note_Served         its thread         INIT, AVAIL, NORMAL  AVAIL when it is open, without handles and requests;
//                                                                 else NORMAL
//                                            LIVE                 NORMAL; an independent one as from the others
//     Note_Repaired       its thread, idle   INIT, AVAIL, NORMAL  as `Note_Served`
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
            AVAIL,  // open and free
            NORMAL, // open, with handles or just used
            LIVE,   // handed to a request: it is not closed for idleness before that has been executed
            DIE,    // ends after the current request
            ZOMBIE) // has left its database's registry

// From now on the connection is not closed for idleness, and nobody else takes it.
void Hand_Out(TCONDETAIL& worker);

// Since the connection was chosen for the request, it may have become free.
void Note_Queued(TCONDETAIL& worker);

void Note_Opened_Ahead(TCONDETAIL& worker);

// After every request, executed or refused.
void Note_Served(TCONDETAIL& worker);

void Note_Repaired(TCONDETAIL& worker);

// It has been closed, and is opened again when the process is active.
void Note_Standby(TCONDETAIL& worker);

// It has no handles, and no request has come. False when it has ended.
bool Note_Unused(TCONDETAIL& worker, bool is_time_over);

// Called by the worker of a new connection when others can have it, too. The waiting line fills the slot at start.
inline void (*on_first_use)() = nullptr;

} // namespace utility
