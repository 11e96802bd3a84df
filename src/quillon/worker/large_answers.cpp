#include "quillon/worker/large_answers.h"

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>
#include <source_location>
#include <utility>

#include "client/connection/send.h"
#include "foundation/clocks/elapsed_time.h"
#include "messages/m-db/answers.h"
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

// The size of the rows or the BLOB in a large answer; 0 for any other message.
std::size_t large_data(const m::CMESSAGE& message) {
    constexpr std::size_t limit = 64 * 1024;
    std::size_t size = 0;
    if (const auto* const rows = dynamic_cast<const m::db::CDB_ANSREADMSG*>(&message)) size = rows->Rows.size();
    if (const auto* const blob = dynamic_cast<const m::db::CDB_ANSREADBLOBMSG*>(&message)) size = blob->data.size();
    return size > limit ? size : 0;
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

} // namespace

LargeAnswerTurn::LargeAnswerTurn(TCONDETAIL& con) : con_(con), turn_(turn(), std::defer_lock) {
    const NetworkWait waiting(con_);
    turn_.lock();
}

LargeAnswerTurn::~LargeAnswerTurn() = default;

bool LargeAnswerTurn::wait_for_room(std::size_t size, const std::function<bool()>& is_wanted) const {
    constexpr std::chrono::milliseconds between_looks{100};
    const NetworkWait waiting(con_);
    client::Room room = client::Room::full;
    while (is_wanted() && room == client::Room::full) room = client::Wait_For_Room(size, between_looks);
    return room == client::Room::free && is_wanted();
}

bool Send_When_There_Is_Room(TCONDETAIL& con, std::span<Answer> parts, const std::function<bool()>& is_wanted) {
    std::optional<LargeAnswerTurn> turn;
    for (Answer& part : parts) {
        if (const std::size_t size = large_data(*part.message)) {
            if (!turn) turn.emplace(con);
            if (!turn->wait_for_room(size, is_wanted)) return false;
        }
        Send(std::move(part));
    }
    return true;
}

bool Send_If_There_Is_Room(Answer& answer) {
    std::unique_lock guard(turn(), std::defer_lock);
    if (const std::size_t size = large_data(*answer.message))
        if (!guard.try_lock() || client::Wait_For_Room(size, {}) == client::Room::full) return false;
    Send(std::move(answer));
    return true;
}

} // namespace utility
