// A value that is replaced as a whole while other threads read it.
//
// A reader may keep the value that it got for as long as it needs it; this value never changes. The next read may return a
// newer one.
#pragma once

#include <memory>
#include <mutex>
#include <utility>

namespace utility {

template <class T>
class Snapshot {
public:
    Snapshot() = default;
    explicit Snapshot(T value) : value_(std::make_shared<const T>(std::move(value))) {}

    // Null before the first value.
    std::shared_ptr<const T> get() const {
        const std::scoped_lock guard(lock_);
        return value_;
    }

    void set(std::shared_ptr<const T> value) {
        const std::scoped_lock guard(lock_);
        value_.swap(value); // the old one ends after the lock has been left
    }
    void set(T value) { set(std::make_shared<const T>(std::move(value))); }

private:
    mutable std::mutex lock_;
    std::shared_ptr<const T> value_;
};

} // namespace utility
