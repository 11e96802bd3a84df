// A stand-in for a remote console: the other side of the connection on which a process sends its lines.
//
//     RemoteConsole console({.host1 = "127.0.0.1", .port = start_listener(kernel)});   // it calls the process
//     auto console = RemoteConsole::called(kernel, call_request());                    // the process calls it
//     console.start();
//     console.read_until("Successfully Connected");
//
// It reads only while it is asked for a line: in between it stands still. The message classes must be registered.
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

// Has the connected process listen on a port of its choice.
std::int32_t start_listener(Kernel& kernel);

// To one of the consoles that wait on this computer. It has both addresses, so the transport may be changed.
messdc::CMSGDC_CONNECT_REQUEST call_request();

class RemoteConsole {
public:
    // Both are a std::runtime_error when no connection comes about.
    explicit RemoteConsole(const ipc::KernelAddress& listener, bool packed = false, const tls_params::TTLSPARAMS& tls = {});
    static RemoteConsole called(Kernel& kernel, messdc::CMSGDC_CONNECT_REQUEST request);

    const t3streamchain::Stream_Chain& chain() const { return *chain_; }

    // Asks for the lines.
    void start();
    void send(std::uint32_t frame_kind, const m::CMESSAGE& message);
    void send_bytes(std::span<const std::uint8_t> bytes);

    // Waits for the next line; none at the end of the connection. A std::runtime_error when its sequence number does not follow
    // the last one.
    std::optional<cono::Line_Record> next();
    // The next line that has this text in it. A std::runtime_error when the connection ends before.
    cono::Line_Record read_until(std::string_view text);

private:
    explicit RemoteConsole(std::unique_ptr<t3streamchain::Stream_Chain> chain);

    std::unique_ptr<t3streamchain::Stream_Chain> chain_;
    std::unique_ptr<t3stream_typedstream_wrapper::CT3STREAM_TO_TYPEDSTREAM> stream_;
    std::optional<std::int64_t> last_sequence_;
};

} // namespace stand_in
