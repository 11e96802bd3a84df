#include "streams/shmem/channel_streams.h"

#include <algorithm>
#include <chrono>
#include <cstring>

#include "base/errors.h"
#include "platform/event.h"

namespace {

void expect_set(bool set) {
    if (!set) throw errors::PROGRAM_ERROR("an event of the channel cannot be set");
}

} // namespace

namespace shmem2_streams {

void Channels::abort() {
    aborted = true;
    Signal_Disconnect(incoming);
    Signal_Disconnect(outgoing);
}

std::unique_ptr<t3streamchain::Stream_Chain> make_chain(const std::shared_ptr<Channels>& channels) {
    return std::make_unique<t3streamchain::Stream_Chain>(
        std::make_unique<t3inputstream_shmem2::CT3INPUTSTREAM_SHMEM2>(channels),
        std::make_unique<t3outputstream_shmem2::CT3OUTPUTSTREAM_SHMEM2>(channels), "ShM2");
}

} // namespace shmem2_streams

namespace t3inputstream_shmem2 {

using shmem2_native::DataWait;

// Waking a waiting thread takes longer than most answers, so a read first polls the ring for a short time. Polling that ends
// just before the data arrives is a waste. Therefore the polling lasts as long as a request to a nearby database, and is left
// out if the last data took longer to arrive.
t3inputstream::TDATABLOCK CT3INPUTSTREAM_SHMEM2::fetch() {
    constexpr std::chrono::microseconds look_time{400};
    const auto look_end = std::chrono::steady_clock::now() + look_time;
    if (came_soon_) platform::look_for([this] { return !Read_Span(ring_).empty(); }, look_time);
    // The ring is checked after every wait, also after the wait that reports the end.
    for (DataWait woken = DataWait::data;; woken = WaitForDataAvailable(channel_)) {
        if (const auto waiting = Read_Span(ring_); !waiting.empty()) {
            came_soon_ = std::chrono::steady_clock::now() < look_end;
            std::memcpy(buffer_.data(), waiting.data(), waiting.size());
            Commit_Read(ring_, waiting.size());
            expect_set(Signal_Space_Available(channel_));
            return {std::span(buffer_).first(waiting.size()), nullptr};
        }
        if (woken != DataWait::data) {
            return {{},
                    std::make_unique<CT3INPUTSTREAMEXCEPTION_SHMEM2ERROR>(
                        woken == DataWait::disconnected ? "Process disconected." : "Process terminated.")};
        }
    }
}

} // namespace t3inputstream_shmem2

namespace t3outputstream_shmem2 {

void CT3OUTPUTSTREAM_SHMEM2::Write(std::span<const std::uint8_t> data) {
    while (!data.empty() && !broken_ && !channels_->aborted) {
        const auto space = Write_Span(ring_);
        if (space.empty()) {
            Flush();
            broken_ = !WaitForSpaceAvailable(channel_);
            continue;
        }
        const std::size_t count = std::min(space.size(), data.size());
        std::memcpy(space.data(), data.data(), count);
        Commit_Write(ring_, count);
        data = data.subspan(count);
    }
}

void CT3OUTPUTSTREAM_SHMEM2::Flush() { expect_set(Signal_Data_Available(channel_)); }

void CT3OUTPUTSTREAM_SHMEM2::Close() {
    Flush();
    expect_set(Signal_Disconnect(channel_));
}

} // namespace t3outputstream_shmem2
