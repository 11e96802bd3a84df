// One byte stream over two TCP connections, usually on two networks: nothing is lost as long as one of them works.
//
// `connector.h` and `acceptor.h` create the pair of streams. A chain uses the pair like any other transport.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "foundation/streams/output_stream.h"
#include "streams/core/input_stream.h"
#include "streams/dualtcpip/channels.h"
#include "streams/dualtcpip/frames.h"

namespace t3iostream_dualtcpip {

class TSTREAM;

// Each read returns one payload, as the peer has flushed it. At the end of the stream, this read and all later ones return an
// error without a text. The first of these reads closes the whole stream.
class CT3INPUTSTREAM_DTCPIP final : public t3inputstream::CT3ABORTABLEINPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_DTCPIP(std::shared_ptr<TSTREAM> stream);
    ~CT3INPUTSTREAM_DTCPIP() override;

    void Close() override;
    // Data that has arrived before can still be read.
    void Abort() override;

    // A silent channel counts as up until its connection is given up.
    PerChannel<bool> Channels_Up() const;
    // Returns the peer's dotted address on the accepting side, and an empty text on the connecting side.
    std::string Channel_Peer(TCHANNELID channel) const;

private:
    t3inputstream::TDATABLOCK fetch() override;

    const std::shared_ptr<TSTREAM> stream_;
    Bytes payload_;
};

// Never waits: data that the peer has not acknowledged is kept in memory, without a limit.
class CT3OUTPUTSTREAM_DTCPIP final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit CT3OUTPUTSTREAM_DTCPIP(std::shared_ptr<TSTREAM> stream);
    ~CT3OUTPUTSTREAM_DTCPIP() override;

    void Write(std::span<const std::uint8_t> data) override;
    void Flush() override;
    bool Takes_At_Once(std::size_t count) const override { return Bytes_Held().unsent + count <= t3outputstream::most_unsent; }
    t3outputstream::Held Bytes_Held() const override;
    // Both functions flush, and close the whole stream normally. Data that the peer sends before it sees the end can still be
    // read. Later writes are dropped.
    void Close() override;
    void Release() override { Close(); }

    PerChannel<bool> Channels_Up() const;

private:
    const std::shared_ptr<TSTREAM> stream_;
    Bytes buffer_;
};

} // namespace t3iostream_dualtcpip
