// The base class of all streams that send bytes to other processes, and the common part of their filters.
//
// A transport sends bytes to a peer. A filter changes the bytes and writes them to the next stream. A connection has a
// transport and a stack of filters on top of it, and owns all of them. At its end, it calls `Release` on each and then destroys
// them. Only one thread may use a stream at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace t3outputstream {

// The number of bytes that were written and flushed but are still in the memory of this process.
struct Held {
    std::size_t unsent = 0; // not sent to the peer yet
    std::size_t sent = 0;   // sent, but not acknowledged by the peer yet
    bool operator==(const Held&) const = default;
};

// Most transports wait for the network while they write. Others take over everything. While these hold more unsent bytes than
// this, their user must not write: it could not know when its data is sent. For the same reason, the TCP socket to the kernel
// takes over only so much.
inline constexpr std::size_t most_unsent = 64 * 1024;

class CT3OUTPUTSTREAM {
public:
    virtual ~CT3OUTPUTSTREAM() = default;
    CT3OUTPUTSTREAM(const CT3OUTPUTSTREAM&) = delete;
    CT3OUTPUTSTREAM& operator=(const CT3OUTPUTSTREAM&) = delete;

    // Returns when the stream has accepted all bytes. A filter may keep them in its buffer. A transport may wait for its peer.
    virtual void Write(std::span<const std::uint8_t> data) = 0;

    // Sends all bytes that the stream still has in its buffer.
    virtual void Flush() {}

    // Whether this number of bytes could be written and flushed now without waiting for the peer. False when this is unknown.
    virtual bool Takes_At_Once(std::size_t) const { return false; }

    // Filters return the answer of the next stream. Any thread may call this, even while another one writes. The call never
    // waits for the peer.
    virtual Held Bytes_Held() const { return {}; }

    // Ends the stream regularly.
    virtual void Close() {}

    // Releases the resources that the stream uses outside this object. Does not flush.
    virtual void Release() {}

protected:
    CT3OUTPUTSTREAM() = default;
};

// A filter with a buffer. It transforms the bytes in the buffer and sends them to the next stream when the buffer is flushed,
// or when more bytes are written than fit. A buffer that is exactly full is not sent until the next call. Exceptions of the
// next stream are passed on to the caller; the bytes then remain in the buffer.
class BufferedFilter : public CT3OUTPUTSTREAM {
public:
    void Write(std::span<const std::uint8_t> data) final;
    void Flush() final; // also flushes the next stream
    void Close() final; // flushes, then closes the next stream
    bool Takes_At_Once(std::size_t count) const final { return next_.Takes_At_Once(buffer_.size() + count); }
    Held Bytes_Held() const final { return next_.Bytes_Held(); }

protected:
    // Does not own the next stream, which must exist until the last call of this filter.
    BufferedFilter(CT3OUTPUTSTREAM& next, std::size_t buffer_size);

    CT3OUTPUTSTREAM& next_;

private:
    // Transforms the bytes in the buffer (at least one) and writes them to the next stream. May change them in place.
    virtual void send(std::span<std::uint8_t> bytes) = 0;

    void send_buffer();

    std::size_t buffer_size_;
    std::vector<std::uint8_t> buffer_; // never grows beyond its first allocation
};

} // namespace t3outputstream
