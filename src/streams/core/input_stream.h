// The base class of every incoming byte stream between processes: sockets, shared memory, and the filters above them.
//
//     t3inputstream::TDATABLOCK block = stream.Read();
//     if (block.Error) ...            // the read failed
//     else if (block.Data.empty()) ... // the end of the stream
//     else { use the first k bytes; stream.Give_Back(block.Data.subspan(k)); }
//
// A read copies nothing: it returns a view of the stream's own buffer. The reader gives back the bytes that it does not use,
// and the next read returns them first. So another reader, or a filter that is put on the stream later, continues exactly where
// this reader has stopped. A failed read does not throw. Only one thread may read a stream. Most streams contain large buffers,
// so never create them on a stack.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "base/errors.h"

namespace t3inputstream {

// The reason why a read has failed. Each transport has its own derived class.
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

// The stream has ended, but its reader needed more bytes.
class CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY final : public CT3INPUTSTREAMEXCEPTION {
public:
    explicit CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY(std::string text) : CT3INPUTSTREAMEXCEPTION(std::move(text)) {}
};

// The result of a read: an error or bytes. If there is neither, the stream has ended.
struct TDATABLOCK {
    // Valid until the next `Read` or `Close` of the stream. The reader may change the bytes in place.
    std::span<std::uint8_t> Data{};
    std::unique_ptr<CT3INPUTSTREAMEXCEPTION> Error{};
};

class CT3INPUTSTREAM {
public:
    virtual ~CT3INPUTSTREAM() = default;
    CT3INPUTSTREAM(const CT3INPUTSTREAM&) = delete;
    CT3INPUTSTREAM& operator=(const CT3INPUTSTREAM&) = delete;

    // Waits for bytes, the end of the stream or a failure.
    TDATABLOCK Read() {
        if (!rest_.empty()) return {std::exchange(rest_, {}), nullptr};
        return fetch();
    }

    // Takes back the unread end of the last block, which may be empty. Throws PROGRAM_ERROR if the stream still holds an
    // earlier one.
    void Give_Back(std::span<std::uint8_t> rest) {
        if (rest.empty()) return;
        if (!rest_.empty()) throw errors::PROGRAM_ERROR("the stream still holds a rest");
        rest_ = rest;
    }

    // Releases what a transport holds outside this object. Called once, after the last read. A filter does not close the stream
    // below it: the chain closes every stream.
    virtual void Close() {}

protected:
    CT3INPUTSTREAM() = default;

private:
    // Returns the next block from the stream's own source.
    virtual TDATABLOCK fetch() = 0;

    std::span<std::uint8_t> rest_;
};

// A transport whose reads can wait for a long time.
class CT3ABORTABLEINPUTSTREAM : public CT3INPUTSTREAM {
public:
    // Ends the connection in both directions. Any thread may call it. A read that is waiting returns the end of the stream, a
    // write that is waiting for the peer returns, and later writes are dropped. The call writes no line, and the streams must
    // still be closed.
    virtual void Abort() = 0;
};

} // namespace t3inputstream
