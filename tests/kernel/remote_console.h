// A stand-in for a remote console, to which a process sends the lines that it writes.
//
//     RemoteConsole console({.host1 = "127.0.0.1", .port = start_listener(kernel)});   // connects to the process
//     auto console = RemoteConsole::called(kernel, call_request());                    // the process connects
//     console.start();
//     console.read_until("Successfully Connected");
//
// A console reads from its connection only while `next` or `read_until` runs. The message classes must be registered.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "messages/messdc/remote_console.h"
#include "streams/connection/transport.h"
#include "streams/core/typed_stream.h"
#include "tests/kernel/kernel.h"

namespace stand_in {

// Tells the process that is connected to the kernel to listen for consoles, and returns the port that the process has chosen.
std::int32_t start_listener(Kernel& kernel);

// A request that tells a process to connect to a console of this test program. It contains two addresses, so a test may change
// its transport to the dual one.
messdc::CMSGDC_CONNECT_REQUEST call_request();

class RemoteConsole {
public:
    // The constructor connects to a process that listens. `called` sends the request to a process and waits until that process
    // connects. Both throw std::runtime_error when there is no connection.
    explicit RemoteConsole(const ipc::KernelAddress& listener, bool packed = false, const tls_params::TTLSPARAMS& tls = {});
    static RemoteConsole called(Kernel& kernel, messdc::CMSGDC_CONNECT_REQUEST request);

    const t3streamchain::Stream_Chain& chain() const { return *chain_; }

    // Asks the process to send its lines.
    void start();
    void send(std::uint32_t frame_kind, const m::CMESSAGE& message);
    void send_bytes(std::span<const std::uint8_t> bytes);

    // Waits for the next line. Returns nullopt when the connection has ended. Throws std::runtime_error when the line's
    // sequence number does not follow that of the line before.
    std::optional<cono::Line_Record> next();
    // Reads lines until one contains this text, and returns that line. Throws std::runtime_error when the connection ends
    // before.
    cono::Line_Record read_until(std::string_view text);

private:
    explicit RemoteConsole(std::unique_ptr<t3streamchain::Stream_Chain> chain);

    std::unique_ptr<t3streamchain::Stream_Chain> chain_;
    std::unique_ptr<t3stream_typedstream_wrapper::CT3STREAM_TO_TYPEDSTREAM> stream_;
    std::optional<std::int64_t> last_sequence_;
};

} // namespace stand_in
