// Writes raw bytes into a message stream, between two of its frames.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <span>

#include "foundation/streams/output_stream.h"

namespace stand_in {

// A filter that passes all data on unchanged. The message stream above it flushes after each frame, so each flush is the end of
// a frame.
class Gate final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit Gate(t3outputstream::CT3OUTPUTSTREAM& next) : next_(next) {}

    void Write(std::span<const std::uint8_t> data) override {
        const std::scoped_lock guard(lock_);
        in_frame_ = true;
        next_.Write(data);
    }
    void Flush() override {
        {
            const std::scoped_lock guard(lock_);
            next_.Flush();
            in_frame_ = false;
            ++frames_;
        }
        flushed_.notify_all();
    }
    void Close() override {
        const std::scoped_lock guard(lock_);
        next_.Close();
    }
    bool Takes_At_Once(std::size_t count) const override { return next_.Takes_At_Once(count); }
    t3outputstream::Held Bytes_Held() const override { return next_.Bytes_Held(); }

    // Waits until at least `frames` frames have passed, then writes the bytes. Any thread may call this.
    void write_after(std::uint64_t frames, std::span<const std::uint8_t> bytes) {
        std::unique_lock guard(lock_);
        flushed_.wait(guard, [&] { return !in_frame_ && frames_ >= frames; });
        next_.Write(bytes);
        next_.Flush();
    }

private:
    t3outputstream::CT3OUTPUTSTREAM& next_;
    std::mutex lock_; // guards what follows
    std::condition_variable flushed_;
    bool in_frame_ = false;
    std::uint64_t frames_ = 0;
};

} // namespace stand_in
