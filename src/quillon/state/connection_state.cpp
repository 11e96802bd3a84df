#include "quillon/state/connection_state.h"

#include "foundation/text/numbers/image.h"
#include "quillon/state/db_log.h"
#include "quillon/state/worker_record.h"

namespace utility {

using enum TCONNECTSTATE;

namespace {

bool is_ending(const TCONDETAIL& worker) { return worker.state == DIE || worker.state == ZOMBIE; }

// What still waits is meant for the connection as it is, so nobody may take it for something else. One that is closed is as
// good as any other: its next request opens it.
TCONNECTSTATE state_at_rest(TCONDETAIL& worker) {
    return worker.handles.count() == 0 && worker.MsgQueue.Length() == 0 ? AVAIL : NORMAL;
}

// Made before the database's lock is taken: tells of a new connection that can be chosen once the lock is left.
class FirstUse {
public:
    explicit FirstUse(const TCONDETAIL& worker) : is_new_(worker.state == INIT) {}
    ~FirstUse() {
        if (is_new_ && on_first_use) on_first_use();
    }

private:
    const bool is_new_;
};

} // namespace

void Hand_Out(TCONDETAIL& worker) {
    const synchro::Guard guard(worker.database->lock);
    if (worker.state == AVAIL || worker.state == NORMAL) worker.state = LIVE;
}

void Note_Queued(TCONDETAIL& worker) {
    const synchro::Guard guard(worker.database->lock);
    if (worker.state == AVAIL || worker.state == LIVE) worker.state = NORMAL;
}

void Note_Opened(TCONDETAIL& worker) {
    const FirstUse first_use(worker);
    const synchro::Guard guard(worker.database->lock);
    if (worker.state == INIT) worker.state = worker.busy ? NORMAL : state_at_rest(worker);
}

void Note_Served(TCONDETAIL& worker) {
    const FirstUse first_use(worker);
    const synchro::Guard guard(worker.database->lock);
    if (!is_ending(worker) && worker.state != LIVE) worker.state = state_at_rest(worker);
}

void Note_Standby(TCONDETAIL& worker) {
    const synchro::Guard guard(worker.database->lock);
    if (!is_ending(worker)) worker.state = INIT;
}

bool Note_Unused(TCONDETAIL& worker, bool is_time_over) {
    const synchro::Guard guard(worker.database->lock);
    if (worker.MsgQueue.Length() > 0) return true;
    if (worker.state == LIVE || worker.state == INIT) { // its request is still on the way
        if (is_time_over) worker.state = NORMAL;
    } else if (is_time_over) {
        Connect_Ending(worker);
        return false;
    } else if (worker.connect_id >= 0 && !is_ending(worker)) {
        Change_Connect_Id(worker, Unique_Pool_Key(*worker.database, worker.number));
        worker.state = AVAIL;
        Db_Trace(worker,
                 "Thread no." + number::image(worker.number) + ", reinserted as" + number::image(worker.connect_id.load()));
    }
    return true;
}

} // namespace utility
