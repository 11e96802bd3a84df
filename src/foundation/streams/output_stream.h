// The root of every outgoing byte path between processes, and what the filters on it share.
//
// Transports send bytes to a peer; a filter transforms them on their way to the next stream. A connection stacks filters over a
// transport, owns all of them, and at its end calls `Release` on each before it destroys them. One thread uses a stream at a
// time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace t3outputstream {

// Bytes that were written and flushed, and that a transport still keeps in this process's memory.
struct Held {
    std::size_t unsent = 0; // they wait for the peer
    std::size_t sent = 0;   // they wait only for its acknowledgement
    bool operator==(const Held&) const = default;
};

class CT3OUTPUTSTREAM {
public:
    virtual ~CT3OUTPUTSTREAM() = default;
    CT3OUTPUTSTREAM(const CT3OUTPUTSTREAM&) = delete;
    CT3OUTPUTSTREAM& operator=(const CT3OUTPUTSTREAM&) = delete;

    // Returns when every byte has been accepted: a filter may keep them, a transport may wait for its peer.
    virtual void Write(std::span<const std::uint8_t> data) = 0;

    // Sends on whatever the stream still holds.
    virtual void Flush() {}

    // Whether so many bytes could be written and flushed now without waiting for the peer. False when nobody can tell.
    virtual bool Takes_At_Once(std::size_t) const { return false; }

    // Filters ask the next stream. Any thread may ask, while another one writes; it never waits for the peer.
    virtual Held Bytes_Held() const { return {}; }

    // Ends the stream in order.
    virtual void Close() {}

    // Lets go of what the stream holds outside itself, without flushing.
    virtual void Release() {}

protected:
    CT3OUTPUTSTREAM() = default;
};

// A filter that collects bytes and sends them on, transformed, whenever its buffer is full or flushed. A buffer that has just
// become full waits for the next call. What the next stream raises passes through; the bytes then stay in the buffer.
class BufferedFilter : public CT3OUTPUTSTREAM {
public:
    void Write(std::span<const std::uint8_t> data) final;
    void Flush() final; // also flushes the next stream
    void Close() final; // flushes, then closes the next stream
    bool Takes_At_Once(std::size_t count) const final { return next_.Takes_At_Once(buffer_.size() + count); }
    Held Bytes_Held() const final { return next_.Bytes_Held(); }

protected:
    // The next stream is not owned and must outlive the filter's last call.
    BufferedFilter(CT3OUTPUTSTREAM& next, std::size_t buffer_size);

    CT3OUTPUTSTREAM& next_;

private:
    // Writes the collected bytes, at least one, to the next stream; may transform them in place.
    virtual void send(std::span<std::uint8_t> bytes) = 0;

    void send_buffer();

    std::size_t buffer_size_;
    std::vector<std::uint8_t> buffer_; // never grows beyond its first allocation
};

} // namespace t3outputstream
