#include "quillon/worker/large_answers.h"

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <source_location>
#include <utility>

#include "client/connection/send.h"
#include "foundation/clocks/elapsed_time.h"
#include "messages/m-db/answers.h"
#include "messages/m-db/requests.h"
#include "platform/lock_order.h"

namespace utility {

// A lock that its waiting threads get in the order in which they have come. With a mutex, a worker that sends block after block
// could get it again and again before the others wake up.
class Turn {
public:
    void lock() {
        platform::lock_order::entering(place, this, std::source_location::current());
        std::unique_lock guard(lock_);
        const std::uint64_t ticket = last_++;
        changed_.wait(guard, [&] { return ticket == first_; });
    }
    bool try_lock() {
        const std::scoped_lock guard(lock_);
        if (first_ != last_) return false;
        ++last_;
        platform::lock_order::entered(place, this, std::source_location::current());
        return true;
    }
    void unlock() {
        platform::lock_order::left(place, this);
        const std::scoped_lock guard(lock_);
        ++first_;
        changed_.notify_all();
    }

private:
    static constexpr platform::LockPlace place = platform::LockPlace::large_answer;
    std::mutex lock_; // guards what follows
    std::condition_variable changed_;
    std::uint64_t first_ = 0; // who has the turn
    std::uint64_t last_ = 0;  // the next one who comes
};

namespace {

constexpr std::size_t most_at_once = 64 << 10;

// How much the message adds to the queue if it is a part of a large answer; 0 for any other message.
std::size_t large_data(const m::CMESSAGE& message) {
    constexpr std::size_t envelope = 64; // at least; some clients ask for a BLOB in blocks of a few bytes
    if (const auto* const rows = dynamic_cast<const m::db::CDB_ANSREADMSG*>(&message)) return rows->Rows.size() + envelope;
    if (const auto* const blob = dynamic_cast<const m::db::CDB_ANSREADBLOBMSG*>(&message)) return blob->data.size() + envelope;
    if (const auto* const block = dynamic_cast<const m::db::CDB_BLOB_DATAMSG*>(&message)) return block->data.size() + envelope;
    return 0;
}

Turn& turn() {
    static Turn& only = *new Turn;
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

bool wait_for_room(std::size_t size, const std::function<bool()>& is_wanted) {
    constexpr std::chrono::milliseconds between_looks{100};
    client::Room room = client::Room::full;
    while (is_wanted() && room == client::Room::full) room = client::Wait_For_Room(size, between_looks);
    return room == client::Room::free && is_wanted();
}

} // namespace

bool Send_When_There_Is_Room(TCONDETAIL& con, std::span<Answer> parts, const std::function<bool()>& is_wanted) {
    std::unique_lock mine(turn(), std::defer_lock);
    std::size_t sent = 0; // in this turn
    while (!parts.empty()) {
        // Small parts share their room. It must not be larger than they are, see `CDCSP_STREAM_QUEUEDMSG::Wait_For_Room`.
        std::size_t count = 0, size = 0;
        while (count < parts.size() && size <= most_at_once) size += large_data(*parts[count++].message);
        if (size > most_at_once) {
            const NetworkWait waiting(con);
            if (sent >= most_in_turn) mine.unlock();
            if (!mine.owns_lock()) {
                mine.lock();
                sent = 0;
            }
            if (!wait_for_room(size, is_wanted)) return false;
            sent += size;
        }
        for (Answer& part : parts.first(count)) Send(std::move(part));
        parts = parts.subspan(count);
    }
    return true;
}

bool Send_If_There_Is_Room(Answer& part) {
    const std::unique_lock mine(turn(), std::try_to_lock);
    if (!mine.owns_lock() || client::Wait_For_Room(large_data(*part.message), {}) == client::Room::full) return false;
    Send(std::move(part));
    return true;
}

} // namespace utility
