// One byte stream over two TCP connections, usually on two networks: nothing is lost as long as one of them works.
//
// `connector.h` and `acceptor.h` make the pair. To the chain above it is a transport like any other.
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

// Each read gives one payload, as the peer has flushed it. The end is an error without a text, for every later read too; the
// read that meets it closes the whole stream.
class CT3INPUTSTREAM_DTCPIP final : public t3inputstream::CT3ABORTABLEINPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_DTCPIP(std::shared_ptr<TSTREAM> stream);
    ~CT3INPUTSTREAM_DTCPIP() override;

    void Close() override;
    // What has arrived before can still be read.
    void Abort() override;

    // A silent channel is up until its connection is given up.
    PerChannel<bool> Channels_Up() const;
    // The peer's dotted address on the accepting side, else empty.
    std::string Channel_Peer(TCHANNELID channel) const;

private:
    t3inputstream::TDATABLOCK fetch() override;

    const std::shared_ptr<TSTREAM> stream_;
    Bytes payload_;
};

// Never waits: what the peer has not acknowledged is kept, without a limit.
class CT3OUTPUTSTREAM_DTCPIP final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit CT3OUTPUTSTREAM_DTCPIP(std::shared_ptr<TSTREAM> stream);
    ~CT3OUTPUTSTREAM_DTCPIP() override;

    void Write(std::span<const std::uint8_t> data) override;
    void Flush() override;
    bool Takes_At_Once(std::size_t) const override { return true; }
    t3outputstream::Held Bytes_Held() const override;
    // Both flush, and close the whole stream in order. What the peer sends until it sees that can be read; later writes are
    // dropped.
    void Close() override;
    void Release() override { Close(); }

    PerChannel<bool> Channels_Up() const;

private:
    const std::shared_ptr<TSTREAM> stream_;
    Bytes buffer_;
};

} // namespace t3iostream_dualtcpip
