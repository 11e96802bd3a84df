// Keeps large answers from filling the memory, and from delaying the answers of everybody else.
//
// The queue to the kernel has no limit. While a database delivers rows faster than the network can take them, the queue would
// grow, and each new answer would wait behind all earlier ones. So a worker waits before it sends a lot of data, until less
// than 1 MiB of such data is in the queue. The workers get their turns in the order in which they have come. They only wait for
// each other: however much small answers keep the network busy, a large one soon stands between them in the queue. Neither the
// watchdogs nor the duration of the request count this time.
#pragma once

#include <cstddef>
#include <functional>
#include <mutex>
#include <span>

#include "quillon/state/answers.h"
#include "quillon/state/worker_record.h"

namespace utility {

class Turn;

// The turn of a worker to send a lot of data. The constructor waits for it. Only workers may do this, and without a lock.
class LargeAnswerTurn {
public:
    explicit LargeAnswerTurn(TCONDETAIL& con);
    ~LargeAnswerTurn();
    LargeAnswerTurn(const LargeAnswerTurn&) = delete;
    LargeAnswerTurn& operator=(const LargeAnswerTurn&) = delete;

    // Waits for room for the next message, which has `size` bytes of data. Returns false, and then the message must not be
    // sent, if the kernel connection by which the request has come ends before, or if `is_wanted` returns false. It is asked
    // ten times a second.
    bool wait_for_room(std::size_t size, const std::function<bool()>& is_wanted) const;

private:
    TCONDETAIL& con_;
    std::unique_lock<Turn> turn_;
};

// Sends an answer of a worker, which can have several parts, in one turn. Only a part with more than 64 KiB of rows, or of a
// BLOB, first waits for room. Returns false, and has not sent such a part and what follows it, if `is_wanted` returns false
// before there is room.
bool Send_When_There_Is_Room(TCONDETAIL& con, std::span<Answer> parts, const std::function<bool()>& is_wanted);

// Sends one part without waiting. Returns false if there is no room; the caller then keeps it.
bool Send_If_There_Is_Room(Answer& answer);

} // namespace utility
