// Connections without a stream header and filters: they transfer the bytes unchanged.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "streams/sockets/socket.h"

namespace rawstream {

class CRAWSTREAM {
public:
    virtual ~CRAWSTREAM() = default;

    // `Read` and `Write` transfer all bytes or throw END_ERROR. After the error, the connection has ended in both directions.
    virtual void Read(std::span<std::uint8_t> buffer) = 0;
    virtual void Write(std::span<const std::uint8_t> data) = 0;

    // The peer sees the end of the stream. What it still sends can be read.
    virtual void Shutdown() = 0;
    virtual void Flush() = 0;
    virtual std::string Description() const = 0;
    // Call it at most once. The destructor closes the stream, too.
    virtual void Close() = 0;
};

} // namespace rawstream

namespace rawstream_stcpip {

class CRAWSTREAM_STCPIP final : public rawstream::CRAWSTREAM {
public:
    // Takes over a connected socket.
    explicit CRAWSTREAM_STCPIP(const commsocket::TSOCKET& socket) : socket_(socket) {}
    ~CRAWSTREAM_STCPIP() override { socket_.Handle.close(); }
    CRAWSTREAM_STCPIP(const CRAWSTREAM_STCPIP&) = delete;
    CRAWSTREAM_STCPIP& operator=(const CRAWSTREAM_STCPIP&) = delete;

    void Read(std::span<std::uint8_t> buffer) override;
    void Write(std::span<const std::uint8_t> data) override;
    void Shutdown() override;
    void Flush() override {}
    std::string Description() const override;
    void Close() override;

private:
    void require(bool moved) const;

    const commsocket::TSOCKET socket_;
};

} // namespace rawstream_stcpip

namespace dcsd_rawstream {

// Takes over new raw streams.
class CDCSD_RAWSTREAM {
public:
    virtual ~CDCSD_RAWSTREAM() = default;
    virtual void DispatchStream(std::unique_ptr<rawstream::CRAWSTREAM> stream) = 0;
};

} // namespace dcsd_rawstream
