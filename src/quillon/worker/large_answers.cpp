#include "quillon/worker/large_answers.h"

#include <chrono>
#include <cstddef>
#include <mutex>
#include <utility>

#include "client/connection/send.h"
#include "foundation/clocks/elapsed_time.h"
#include "messages/m-db/answers.h"
#include "platform/lock_order.h"

namespace utility {

namespace {

constexpr std::size_t most_waiting = 1 << 20; // bytes for the kernel

bool is_large(const m::CMESSAGE& message) {
    constexpr std::size_t limit = 64 * 1024;
    if (const auto* const rows = dynamic_cast<const m::db::CDB_ANSREADMSG*>(&message)) return rows->Rows.size() > limit;
    const auto* const blob = dynamic_cast<const m::db::CDB_ANSREADBLOBMSG*>(&message);
    return blob && blob->data.size() > limit;
}

platform::OrderedMutex& turn() {
    static platform::OrderedMutex& only = *new platform::OrderedMutex(platform::LockPlace::large_answer);
    return only;
}

// A slow network must not look like a slow or hanging database.
class NetworkWait {
public:
    explicit NetworkWait(TCONDETAIL& con) : con_(con), waiting_(con) {}
    ~NetworkWait() { con_.waited_for_network += rt_util::Now() - start_; }
    NetworkWait(const NetworkWait&) = delete;
    NetworkWait& operator=(const NetworkWait&) = delete;

private:
    TCONDETAIL& con_;
    const IdleWait waiting_;
    const std::int64_t start_ = rt_util::Now();
};

} // namespace

bool Wait_For_Room(TCONDETAIL& con, const std::function<bool()>& is_wanted) {
    constexpr std::chrono::milliseconds between_looks{100};
    const NetworkWait waiting(con);
    client::Room room = client::Room::full;
    while (room == client::Room::full) {
        room = client::Wait_For_Room(most_waiting, between_looks);
        if (!is_wanted()) return false;
    }
    return room == client::Room::free;
}

bool Send_When_There_Is_Room(TCONDETAIL& con, Answer answer, const std::function<bool()>& is_wanted) {
    std::unique_lock guard(turn(), std::defer_lock);
    if (is_large(*answer.message)) {
        {
            const NetworkWait waiting(con);
            guard.lock();
        }
        if (is_wanted()) Wait_For_Room(con, is_wanted);
        if (!is_wanted()) return false;
    }
    Send(std::move(answer)); // this does nothing if the kernel connection has ended
    return true;
}

bool Send_If_There_Is_Room(Answer& answer) {
    std::unique_lock guard(turn(), std::defer_lock);
    if (is_large(*answer.message) && (!guard.try_lock() || client::Wait_For_Room(most_waiting, {}) == client::Room::full))
        return false;
    Send(std::move(answer));
    return true;
}

} // namespace utility
