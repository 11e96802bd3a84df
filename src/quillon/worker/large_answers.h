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
#include <span>

#include "quillon/state/answers.h"
#include "quillon/state/worker_record.h"

namespace utility {

// After so much data, others get their turn.
inline constexpr std::size_t most_in_turn = 4 << 20;

// Sends an answer of a worker, which can have several parts. Up to 64 KiB of rows, or of a BLOB, are sent at once. Anything
// more is sent when it is the worker's turn and there is room. Returns false, and has not sent the rest, if the kernel
// connection by which the request has come ends before, or if `is_wanted` returns false. It is asked ten times a second. Call
// this without holding a lock.
bool Send_When_There_Is_Room(TCONDETAIL& con, std::span<Answer> parts, const std::function<bool()>& is_wanted);

// Sends one part of several without waiting. Returns false if there is no room; the caller then keeps it.
bool Send_If_There_Is_Room(Answer& part);

} // namespace utility
