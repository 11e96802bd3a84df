// A transport in memory: `connection` returns the two ends of a connection inside this process.
#pragma once

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "streams/core/stream_chain.h"

namespace memory_pipe {

// One direction. Each write arrives as one block.
class Pipe {
public:
    void write(std::span<const std::uint8_t> bytes) { put({bytes.begin(), bytes.end()}, false); }
    void end() { put({}, true); }

    // Waits for the next block. Returns an empty one at the end.
    std::vector<std::uint8_t> read() {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [&] { return ended_ || !blocks_.empty(); });
        if (blocks_.empty()) return {};
        auto block = std::move(blocks_.front());
        blocks_.pop_front();
        return block;
    }

private:
    void put(std::vector<std::uint8_t> block, bool end) {
        {
            const std::scoped_lock guard(mutex_);
            if (!block.empty()) blocks_.push_back(std::move(block));
            ended_ = ended_ || end;
        }
        changed_.notify_all();
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<std::vector<std::uint8_t>> blocks_;
    bool ended_ = false;
};

class Input final : public t3inputstream::CT3ABORTABLEINPUTSTREAM {
public:
    explicit Input(std::shared_ptr<Pipe> pipe) : pipe_(std::move(pipe)) {}
    void Abort() override { pipe_->end(); }

private:
    t3inputstream::TDATABLOCK fetch() override {
        block_ = pipe_->read();
        return {block_, nullptr};
    }
    std::shared_ptr<Pipe> pipe_;
    std::vector<std::uint8_t> block_;
};

class Output final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit Output(std::shared_ptr<Pipe> pipe) : pipe_(std::move(pipe)) {}
    void Write(std::span<const std::uint8_t> bytes) override { pipe_->write(bytes); }
    void Close() override { pipe_->end(); }
    void Release() override { pipe_->end(); }

private:
    std::shared_ptr<Pipe> pipe_;
};

using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;
using Connection = std::pair<Chain, Chain>;

inline Connection connection() {
    const auto there = std::make_shared<Pipe>();
    const auto back = std::make_shared<Pipe>();
    const auto end = [](const auto& in, const auto& out) {
        return std::make_unique<t3streamchain::Stream_Chain>(std::make_unique<Input>(in), std::make_unique<Output>(out),
                                                             "memory");
    };
    return {end(back, there), end(there, back)};
}

} // namespace memory_pipe
