// The requests that wait for a connection, and how its worker gets the next one.
//
// Each request is put into the queue of one connection. If any connection of the pool can execute it, another worker may take
// it from there: one that has no requests of its own, or one that sees that the request has waited for a long time behind a
// hanging one. So a slow or hanging request only delays those that need its connection.
//
// Everything happens under the lock of the connection's database, under which connections are chosen, too. So nobody can take a
// request or a connection between a search and what follows from it.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "process/locks/locks.h"

namespace utility {

struct TCONDETAIL;  // worker_record.h
struct TMSGQUEUEEL; // queued_request.h

// A request that takes longer than this may be hanging, and others wait behind it no longer than this. Only tests change it.
inline std::atomic<std::chrono::milliseconds> hanging_time = std::chrono::milliseconds(5'000);

class RequestQueue {
public:
    using Request = std::unique_ptr<TMSGQUEUEEL>;

    explicit RequestQueue(TCONDETAIL& con);
    ~RequestQueue();
    RequestQueue(const RequestQueue&) = delete;
    RequestQueue& operator=(const RequestQueue&) = delete;

    // --- for those who have a request; `Queue_Request` in queued_request.h calls both

    // Adds the request. Returns false if the connection has ended. The caller then keeps the request, and must see that its
    // sender gets an answer.
    [[nodiscard]] bool put(Request& request);
    // Wakes the worker. Call this after `put`, when you have released the database's lock: waking a thread takes much longer
    // than adding a request, and the woken thread needs the lock at once.
    void wake();

    // --- for the worker's thread

    // Waits for the next request, at most `timeout` milliseconds. Returns null if none has come. When the connection has ended,
    // this returns what still waits in its queue, and then null without waiting.
    Request next(std::int32_t timeout);
    // The request has been executed or refused. If it was to open a handle, the handle exists now or never will.
    void done(const TMSGQUEUEEL& request);

    // --- for others

    // The clients of the selected requests have ended the handles that these were to open. Marks such requests, and takes those
    // that still wait out of the queue. The caller must refuse them after it has released the database's lock. A request with
    // the id 0, by which no client can give it up, is marked, but stays. Returns the ids of all handles.
    std::vector<std::int32_t> end_openings(const std::function<bool(const TMSGQUEUEEL&)>& is_wanted,
                                           std::vector<Request>& withdrawn);

    std::int32_t length() const;
    std::int32_t take_peak(); // the most that have waited since the last call

    // Call these two under the database's lock, to choose a connection.
    bool is_idle() const;    // the worker waits, and takes the next request at once; this is also true before the first one
    bool is_hanging() const; // its present request may be hanging

private:
    Request take();

    TCONDETAIL& con_;
    std::deque<Request> waiting_;
    std::int32_t movable_ = 0;               // how many of them others may take; with 0, they do not search this queue
    std::int32_t peak_ = 0;                  // since it was last read
    std::int64_t busy_since_ = 0;            // when the worker got its present work; 0: it is idle
    TMSGQUEUEEL* opening_request_ = nullptr; // which the worker executes, and which opens a handle
    synchro::TEVSEM event_;
};

} // namespace utility
