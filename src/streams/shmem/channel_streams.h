// A connection over shared memory as a pair of streams: one channel is read, the other one is written.
//
// The input always ends with an error: "Process disconected." when the peer has closed the connection or either side has given
// it up, "Process terminated." when the peer's process has ended. All data that was written before can be read first. When the
// peer can no longer receive data, later writes are dropped, and the reading side shows the error.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "foundation/streams/output_stream.h"
#include "streams/core/input_stream.h"
#include "streams/core/stream_chain.h"
#include "streams/shmem/channel.h"

namespace shmem2_streams {

// The data that the two streams share.
struct Channels {
    shmem2_native::TSM2S incoming;
    shmem2_native::TSM2S outgoing;
    std::atomic<bool> aborted = false;

    // Ends the waits of both streams, and those of the peer. Any thread may call it.
    void abort();
};

// Takes over two channels with all their objects. The chain's description is "ShM2".
std::unique_ptr<t3streamchain::Stream_Chain> make_chain(const std::shared_ptr<Channels>& channels);

} // namespace shmem2_streams

namespace t3inputstream_shmem2 {

class CT3INPUTSTREAMEXCEPTION_SHMEM2ERROR final : public t3inputstream::CT3INPUTSTREAMEXCEPTION {
public:
    explicit CT3INPUTSTREAMEXCEPTION_SHMEM2ERROR(std::string text) : CT3INPUTSTREAMEXCEPTION(std::move(text)) {}
};

class CT3INPUTSTREAM_SHMEM2 final : public t3inputstream::CT3ABORTABLEINPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_SHMEM2(std::shared_ptr<shmem2_streams::Channels> channels)
        : channels_(std::move(channels)), channel_(channels_->incoming), ring_(channel_.Ring()) {}

    // If the peer is waiting for space, its wait ends.
    void Close() override { Signal_Disconnect(channel_); }
    void Abort() override { channels_->abort(); }

private:
    t3inputstream::TDATABLOCK fetch() override;

    const std::shared_ptr<shmem2_streams::Channels> channels_;
    const shmem2_native::TSM2S& channel_;
    ring_buffer::Ring& ring_;
    // A copy of the data, so that the ring is free again at once and the peer cannot change the data while it is used.
    std::array<std::uint8_t, ring_buffer::Data_Size> buffer_;
    bool came_soon_ = false; // whether the last data arrived during the polling
};

} // namespace t3inputstream_shmem2

namespace t3outputstream_shmem2 {

// The reader is woken by a flush, by the end of the stream, and when the ring is full.
class CT3OUTPUTSTREAM_SHMEM2 final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit CT3OUTPUTSTREAM_SHMEM2(std::shared_ptr<shmem2_streams::Channels> channels)
        : channels_(std::move(channels)), channel_(channels_->outgoing), ring_(channel_.Ring()) {}

    void Write(std::span<const std::uint8_t> data) override;
    void Flush() override;
    bool Takes_At_Once(std::size_t count) const override { return count <= ring_buffer::free_bytes(ring_); }
    void Close() override;
    // The peer must also see the end of a connection that is dropped without `Close`: this process may run on for a long time.
    void Release() override { Signal_Disconnect(channel_); }

private:
    const std::shared_ptr<shmem2_streams::Channels> channels_;
    const shmem2_native::TSM2S& channel_;
    ring_buffer::Ring& ring_;
    bool broken_ = false;
};

} // namespace t3outputstream_shmem2
