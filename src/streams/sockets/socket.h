// The socket layer: all parts of the program use these operations for TCP and UDP.
//
// A `TSOCKET` belongs to its user, who may copy it freely: all copies mean the same socket. An operation that fails reports the
// reason in one line, which names the call and the socket, and then returns the failure. Only one failure throws: the use of a
// `TSOCKET` that has no open socket throws E_WSA_ENOTSOCK, also after another thread has closed the socket. If a thread waits
// on a socket while another one closes it, the wait ends with a disconnect or a failure.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"
#include "foundation/text/bounded_text.h"
#include "platform/network/socket.h"
#include "platform/network/socket_options.h"

namespace commsocket {

namespace common {
using E_WSA_ENOTSOCK = errors::Named<"COMMSOCKET.COMMON.E_WSA_ENOTSOCK">;
}

enum class TSOCKETKIND : std::uint8_t { ST_UDP, ST_TCP };

// Failures of a socket with this `ObjId` are not reported.
inline constexpr std::uint32_t unreported = 0xFFFFFFFF;

struct TSOCKET {
    platform::Socket Handle{}; // none before the socket is open
    TSOCKETKIND Kind = TSOCKETKIND::ST_TCP;
    krvu::sbutf8::BOUNDED_200 Host{}; // the host to connect to, the own address (empty: any), or the peer of an accepted socket
    std::int32_t Port = 0;
    std::uint32_t ObjId = 0; // chosen by the owner; hooks and reports get it
};

// --- failures

// Gets the report of every failure, on the thread where it occurred. Set it once, before the first socket is used. Without a
// hook, nothing is reported.
using ErrorHook = void (*)(std::uint32_t ObjId, std::string_view text);
inline std::atomic<ErrorHook> Error_Hook = nullptr;

// Gets the report of one call instead of the hook.
using Error_Sink = std::function<void(std::string_view text)>;

// `call_text` says what has failed; `code` is a number of `platform/network/socket_error.h`, or 0.
void Report_Error(std::string_view call_text, int code, std::uint32_t ObjId, const Error_Sink& sink = nullptr);

// Returns, for example, "10.0.0.5:3000 (handle: 344, objId: 7)".
std::string Socket_Image(const TSOCKET& socket);

// --- names and addresses. `index` starts at 1. The functions return an empty text for what they do not find.

std::string Get_Host_Name();
std::size_t Local_Address_Count();
std::string Local_Address_Image(std::size_t index);

// Returns the address in network byte order, or 0 for an unknown host. Failures are not reported.
std::uint32_t Resolve_Address(const std::string& host);
std::string Address_Image(std::uint32_t address);

std::string Host_Address_Image(const std::string& host);
std::string Dotted_Address(const std::string& host);
std::string Host_Name_Of(const std::string& dotted);

// --- the life of a socket

bool OpenSocketCon(TSOCKET& socket);
bool CloseSocketCon(const TSOCKET& socket);

using TSHUTDOWNMODE = platform::ShutdownMode;
bool ShutdownSocketCon(const TSOCKET& socket, TSHUTDOWNMODE mode);

// A host is a name or a dotted address. A port outside 0 to 65535 throws a range error.
bool Connect(const TSOCKET& socket);
bool BindSocketCon(TSOCKET& socket, std::string_view host, std::int32_t port, bool reuse);
bool Listen(const TSOCKET& socket);
// Waits for the next connection. If that fails, `client` gets no socket, its other fields stay as they were, and `error` gets
// the number of the reason.
bool WaitForClient(const TSOCKET& listener, TSOCKET& client, int* error = nullptr);

// These functions report no failures: they return an empty text or 0 for what is not known.
std::string Local_Name(const platform::Socket& handle);
std::string Local_Name_Image(const TSOCKET& socket);
std::uint16_t Local_Port(const platform::Socket& handle);
std::string Peer_Address_Image(const TSOCKET& socket);
std::uint16_t Peer_Port(const TSOCKET& socket);
std::uint32_t Peer_Address(const TSOCKET& socket);
std::string Handle_Peer_Image(const platform::Socket& handle);

// --- data

struct TTRANSFER {
    std::size_t Count = 0;
    bool Disconnected = false; // the peer has closed the connection
    bool Success = false;      // if nothing else is set: the socket's own timeout has expired

    bool operator==(const TTRANSFER&) const = default;
};
TTRANSFER Receive(const TSOCKET& socket, std::span<std::uint8_t> buffer, const Error_Sink& sink = nullptr);
// Makes one system call, which may send only a part of the bytes.
TTRANSFER Send(const TSOCKET& socket, std::span<const std::uint8_t> bytes, const Error_Sink& sink = nullptr);

struct NonBlockingTransfer : TTRANSFER {
    bool Would_Block = false;
};
NonBlockingTransfer Receive_Non_Blocking(const TSOCKET& socket, std::span<std::uint8_t> buffer);
NonBlockingTransfer Send_Non_Blocking(const TSOCKET& socket, std::span<const std::uint8_t> bytes);

// The sender of a datagram.
struct TDGRAMSOURCE {
    platform::EndPoint::Bytes Address{}; // for the answer
    krvu::sbutf8::BOUNDED_200 Host{};
    std::int32_t Port = 0;
};
struct Datagram {
    std::size_t Count = 0;
    bool Success = false;
};
Datagram RecvFromSocketCon(const TSOCKET& socket, std::span<std::uint8_t> buffer, TDGRAMSOURCE& source);
bool Send_To(const TSOCKET& socket, std::span<const std::uint8_t> datagram, const platform::EndPoint::Bytes& address);
bool Send_To_Host(const TSOCKET& socket, std::span<const std::uint8_t> datagram, const std::string& host, std::int32_t port);
bool Send_Broadcast(const TSOCKET& socket, std::span<const std::uint8_t> datagram, std::int32_t port);

// --- waiting

using TSELECTMODE = platform::WaitFor;

struct Selected {
    bool Ready = false; // also at the end of the connection
    bool Success = false;
};
// With a timeout of 0, the function only checks and does not wait.
Selected Select_Socket(const TSOCKET& socket, TSELECTMODE mode, std::chrono::milliseconds timeout);

struct TSOCKETSET {
    bool Used = true;
    std::vector<TSOCKET> Sockets{};
    std::vector<bool> Ready{}; // one for each socket, filled by `Select_Set`
};
Selected Select_Set(TSOCKETSET& read, TSOCKETSET& write, std::chrono::milliseconds timeout);

// --- options. The level is the protocol layer to which the option belongs.

using TOPTIONNAME = platform::SocketOptionName;
using TOPTION = platform::SocketOption;
using TSOCKETLEVEL = platform::SocketLevel;
using TIOCTLREQUEST = platform::SocketRequest;

bool Set_Socket_Option(const TSOCKET& socket, TSOCKETLEVEL level, const TOPTION& option);
// The field `Name` selects the option. If the call fails, the other fields stay as they were.
bool Get_Socket_Option(const TSOCKET& socket, TSOCKETLEVEL level, TOPTION& option);
bool Io_Control(const TSOCKET& socket, TIOCTLREQUEST& request);

} // namespace commsocket
