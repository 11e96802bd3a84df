// The root of every incoming byte path between processes: sockets, shared memory, and the filters above them.
//
//     t3inputstream::TDATABLOCK block = stream.Read();
//     if (block.Error) ...            // the read failed
//     else if (block.Data.empty()) ... // the end of the stream
//     else { use the first k bytes; stream.Give_Back(block.Data.subspan(k)); }
//
// A read copies nothing: it gives a view of the stream's own buffer. What its reader does not use goes back and comes first in
// the next read, so that another reader, or a filter put on the stream meanwhile, goes on exactly where this one has stopped.
// Failed reads do not raise. One thread reads a stream; most streams hold large buffers, so they are never on a stack.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "base/errors.h"

namespace t3inputstream {

// Why a read failed. Each transport derives a kind of its own.
class CT3INPUTSTREAMEXCEPTION {
public:
    virtual ~CT3INPUTSTREAMEXCEPTION() = default;
    const std::string& Message() const { return Message_Text_; }
    bool operator==(const CT3INPUTSTREAMEXCEPTION&) const = default;

protected:
    explicit CT3INPUTSTREAMEXCEPTION(std::string text) : Message_Text_(std::move(text)) {}

private:
    std::string Message_Text_;
};

// The stream has ended where its reader needed more.
class CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY final : public CT3INPUTSTREAMEXCEPTION {
public:
    explicit CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY(std::string text) : CT3INPUTSTREAMEXCEPTION(std::move(text)) {}
};

// An error, bytes, or neither: the end of the stream.
struct TDATABLOCK {
    // Valid until the next `Read` or `Close` of the stream. Its reader may change them in place.
    std::span<std::uint8_t> Data{};
    std::unique_ptr<CT3INPUTSTREAMEXCEPTION> Error{};
};

class CT3INPUTSTREAM {
public:
    virtual ~CT3INPUTSTREAM() = default;
    CT3INPUTSTREAM(const CT3INPUTSTREAM&) = delete;
    CT3INPUTSTREAM& operator=(const CT3INPUTSTREAM&) = delete;

    // Waits for bytes, the end or a failure.
    TDATABLOCK Read() {
        if (!rest_.empty()) return {std::exchange(rest_, {}), nullptr};
        return fetch();
    }

    // Takes back the unread tail of the last block, which may be empty. A second one before the next read is a PROGRAM_ERROR.
    void Give_Back(std::span<std::uint8_t> rest) {
        if (rest.empty()) return;
        if (!rest_.empty()) throw errors::PROGRAM_ERROR("the stream still holds a rest");
        rest_ = rest;
    }

    // Lets go of what a transport holds outside itself; called once, after the last read. Filters leave it to the chain.
    virtual void Close() {}

protected:
    CT3INPUTSTREAM() = default;

private:
    // The next block of the stream's own source.
    virtual TDATABLOCK fetch() = 0;

    std::span<std::uint8_t> rest_;
};

// A transport whose reads can wait for long.
class CT3ABORTABLEINPUTSTREAM : public CT3INPUTSTREAM {
public:
    // From any thread: gives the connection up in both directions. A read that waits returns the end of the stream, a write
    // that waits for the peer returns, and later writes are dropped. It writes no line, and the streams are still to be closed.
    virtual void Abort() = 0;
};

} // namespace t3inputstream
