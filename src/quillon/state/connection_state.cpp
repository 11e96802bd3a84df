#include "quillon/state/connection_state.h"

#include "foundation/text/numbers/image.h"
#include "quillon/state/db_log.h"
#include "quillon/state/worker_record.h"

namespace utility {

using enum TCONNECTSTATE;

namespace {

// The state of a connection without a request. If requests are still waiting, they rely on the connection as it is, so it must
// not be given to other work. A closed connection can be chosen like any other one: its next request opens it.
TCONNECTSTATE state_at_rest(TCONDETAIL& con) { return con.handles.count() == 0 && con.queue.length() == 0 ? AVAIL : NORMAL; }

// Reports a new connection that has become available. Create this object before you take the database's lock: its destructor
// then reports after the lock has been released.
class FirstUse {
public:
    explicit FirstUse(const TCONDETAIL& con) : is_new_(con.state == INIT) {}
    ~FirstUse() {
        if (is_new_ && on_first_use) on_first_use();
    }

private:
    const bool is_new_;
};

} // namespace

void Note_Queued(TCONDETAIL& con) {
    const synchro::Guard guard(con.database->lock);
    if (con.state == AVAIL) con.state = NORMAL;
}

void Note_Opened(TCONDETAIL& con) {
    const FirstUse first_use(con);
    const synchro::Guard guard(con.database->lock);
    if (con.state == INIT) con.state = con.busy ? NORMAL : state_at_rest(con);
}

void Note_Served(TCONDETAIL& con) {
    const FirstUse first_use(con);
    const synchro::Guard guard(con.database->lock);
    if (con.state != ZOMBIE) con.state = state_at_rest(con);
}

void Note_Idle(TCONDETAIL& con) {
    const synchro::Guard guard(con.database->lock);
    if (con.state == NORMAL) con.state = state_at_rest(con);
}

void Note_Standby(TCONDETAIL& con) {
    const synchro::Guard guard(con.database->lock);
    if (con.state != ZOMBIE) con.state = INIT;
}

bool Note_Unused(TCONDETAIL& con, bool is_time_over) {
    const synchro::Guard guard(con.database->lock);
    if (con.queue.length() > 0) return true;
    if (is_time_over) Connect_Ending(con);
    if (con.state == ZOMBIE) return false;
    if (con.connect_id >= 0) {
        Change_Connect_Id(con, Unique_Pool_Key(*con.database, con.number));
        con.state = AVAIL;
        Db_Trace(con, "Thread no." + number::image(con.number) + ", reinserted as " + number::image(con.connect_id.load()));
    }
    return true;
}

} // namespace utility
