// Streams over the connection of older_connection.h. Each stream takes over one side of a connection.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <utility>

#include "foundation/streams/output_stream.h"
#include "streams/core/input_stream.h"
#include "streams/shmem/older_connection.h"

namespace t3inputstream_shmem {

class CT3INPUTSTREAMEXCEPTION_SHMEMERROR final : public t3inputstream::CT3INPUTSTREAMEXCEPTION {
public:
    explicit CT3INPUTSTREAMEXCEPTION_SHMEMERROR(std::string text) : CT3INPUTSTREAMEXCEPTION(std::move(text)) {}
};

// Each message is one block. A disconnect is an error like any other failure: "SHM Disconnected err=-1".
class CT3INPUTSTREAM_SHMEM final : public t3inputstream::CT3INPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_SHMEM(ipc::sharedmemory::TCONNECTION connection) : connection_(std::move(connection)) {}

    void Close() override { ipc::sharedmemory::Close(connection_); }

private:
    t3inputstream::TDATABLOCK fetch() override;

    ipc::sharedmemory::TCONNECTION connection_;
    std::array<std::uint8_t, ipc::sharedmemory::largest_message> buffer_;
};

} // namespace t3inputstream_shmem

namespace t3outputstream_shmem {

// Collects bytes into messages. Data that cannot be sent is dropped, and no error is reported.
class CT3OUTPUTSTREAM_SHMEM final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit CT3OUTPUTSTREAM_SHMEM(ipc::sharedmemory::TCONNECTION connection) : connection_(std::move(connection)) {}

    // A buffer that has just become full is sent by the next call.
    void Write(std::span<const std::uint8_t> data) override;
    // Returns when the reader has taken the message.
    void Flush() override;
    void Close() override;
    void Release() override { ipc::sharedmemory::Close(connection_); }

private:
    ipc::sharedmemory::TCONNECTION connection_;
    std::array<std::uint8_t, ipc::sharedmemory::largest_message> buffer_;
    std::size_t filled_ = 0;
};

} // namespace t3outputstream_shmem
