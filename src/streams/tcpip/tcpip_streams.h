// One TCP connection as a pair of streams.
//
// The two streams share the socket. It is closed when both have released it, in any order. When a write fails, later writes are
// dropped, and the reading side shows that the connection has ended.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/streams/output_stream.h"
#include "streams/core/input_stream.h"
#include "streams/core/stream_chain.h"
#include "streams/sockets/socket.h"

namespace t3sharedsocket {

class TSHAREDSOCKET {
public:
    explicit TSHAREDSOCKET(const commsocket::TSOCKET& socket);

    // Throws PROGRAM_ERROR after the release.
    const commsocket::TSOCKET& Socket() const;
    void Release() { owner_.reset(); }

    // Ends the connection in both directions, for all who share it. Any thread may call it. Data that has not been sent yet is
    // dropped.
    void Abort() const;
    bool Aborted() const;

private:
    struct Owner;
    std::shared_ptr<Owner> owner_;
};

} // namespace t3sharedsocket

namespace t3inputstream_tcpip {

class CT3INPUTSTREAMEXCEPTION_SOCKETERROR final : public t3inputstream::CT3INPUTSTREAMEXCEPTION {
public:
    explicit CT3INPUTSTREAMEXCEPTION_SOCKETERROR(std::string_view text) : CT3INPUTSTREAMEXCEPTION(std::string(text)) {}
};

class CT3INPUTSTREAM_TCPIP final : public t3inputstream::CT3ABORTABLEINPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_TCPIP(t3sharedsocket::TSHAREDSOCKET socket);

    void Close() override { socket_.Release(); }
    // Data that has arrived before can still be read.
    void Abort() override { socket_.Abort(); }

    // The peer's dotted address.
    const std::string& Peer_Description() const { return peer_; }

private:
    t3inputstream::TDATABLOCK fetch() override;
    t3inputstream::TDATABLOCK receive();

    t3sharedsocket::TSHAREDSOCKET socket_;
    const std::string peer_;
    std::vector<std::uint8_t> buffer_ = std::vector<std::uint8_t>(4'000); // grows for a peer that sends a lot of data
    bool was_full_ = false;
};

} // namespace t3inputstream_tcpip

namespace t3outputstream_tcpip {

class CT3OUTPUTSTREAM_TCPIP final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit CT3OUTPUTSTREAM_TCPIP(t3sharedsocket::TSHAREDSOCKET socket) : socket_(std::move(socket)) {}

    void Write(std::span<const std::uint8_t> data) override;
    bool Takes_At_Once(std::size_t count) const override;
    // The peer sees the end of the stream. What it still sends can be read.
    void Close() override;
    void Release() override { socket_.Release(); }

private:
    t3sharedsocket::TSHAREDSOCKET socket_;
    bool broken_ = false;
};

} // namespace t3outputstream_tcpip

namespace tcpip_streams {

// Takes over a connected socket. The chain's description names the peer: "TCP/IP {192.0.2.7:49211}".
std::unique_ptr<t3streamchain::Stream_Chain> make_chain(const commsocket::TSOCKET& connected);

} // namespace tcpip_streams
