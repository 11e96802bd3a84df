#include "tests/kernel/remote_console.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <stdexcept>
#include <string>
#include <utility>

#include "streams/connection/listener.h"
#include "streams/connection/socket_dispatcher.h"
#include "streams/connection/stream_header.h"
#include "streams/dualtcpip/acceptor.h"
#include "tests/kernel/console.h"

namespace stand_in {

using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;

namespace {

// Accepts the connections of processes that have been told to connect to a console. It has two ports, one for each network of a
// dual connection.
class Switchboard final : dcsd_stream::CDCSD_STREAM {
public:
    Switchboard() {
        streams_.Set_Description("console");
        streams_.Register(dico_serviceid::STREAM_CONO_BOOTSTRAP, *this);
        sockets_.Register(dico_serviceid::SOCKET_T3_SINGLE, single_);
        sockets_.Register(dico_serviceid::SOCKET_T3_DUAL, dual_);
        port1 = first_.Start_Listener(0).value();
        port2 = second_.Start_Listener(0).value();
    }

    Chain take(std::uint32_t connect_id) {
        std::unique_lock guard(lock_);
        if (!changed_.wait_for(guard, Kernel::patience, [&] { return calls_.contains(connect_id); })) {
            throw std::runtime_error("no call has come with the id of the request");
        }
        return std::move(calls_.extract(connect_id).mapped());
    }

    std::int32_t port1 = 0;
    std::int32_t port2 = 0;
    std::atomic<std::uint32_t> last_id = 0x01020300;

private:
    void Dispatch_Stream(Chain chain) override {
        const std::uint32_t connect_id = t3datainputstream::TDATAINPUTSTREAM(chain->Top().input).Read_U32();
        const std::scoped_lock guard(lock_);
        calls_[connect_id] = std::move(chain);
        changed_.notify_all();
    }

    dcsd_stream_imp::CDCSD_STREAM_IMP streams_;
    dcsr_sockaccept_single::CDCSR_SOCKACCEPT_SINGLE single_{streams_};
    t3iostream_dualtcpip::CDCSR_SOCKACCEPT_T3DUAL dual_{streams_};
    dcsd_sockaccept_imp::CDCSD_SOCKACCEPT_IMP sockets_;
    ipc::server::TLISTENER first_{sockets_};
    ipc::server::TLISTENER second_{sockets_};

    std::mutex lock_; // guards what follows
    std::condition_variable changed_;
    std::map<std::uint32_t, Chain> calls_;
};

// Never destroyed, because nobody waits for the threads that accept its connections.
Switchboard& switchboard() {
    static auto& instance = *new Switchboard;
    return instance;
}

Chain call(const ipc::KernelAddress& listener, bool packed, const tls_params::TTLSPARAMS& tls) try {
    Chain chain = ipc::open_transport(listener);
    if (!chain) throw std::runtime_error("nobody listens");
    stream_header::connect(*chain, {"console", tls, packed, dico_serviceid::STREAM_CONO_OBSERVABLE});
    chain->Top().output.Flush();
    return chain;
} catch (const errors::END_ERROR& failure) {
    throw std::runtime_error(failure.what());
}

} // namespace

std::int32_t start_listener(Kernel& kernel) {
    messdc::CMSGDC_STARTLISTEN_REQUEST request;
    request.Port_Kind = messdc::TPORTKIND::CTAUTOPORT;
    request.Requester = console_id;
    const auto answer = kernel.ask<messdc::CMSGDC_STARTLISTEN_RESPONSE>(request);
    if (answer->Status != messdc::TLISTENSTATUS::CSOK) throw std::runtime_error("the process does not listen");
    return answer->Port;
}

messdc::CMSGDC_CONNECT_REQUEST call_request() {
    messdc::CMSGDC_CONNECT_REQUEST request;
    request.Transport = ipc::TTRANSPORT_KIND::IPC_TCPIP;
    request.Requester = console_id;
    request.ConnectId = ++switchboard().last_id;
    request.Address1 = "127.0.0.1";
    request.Port1 = switchboard().port1;
    request.Address2 = "127.0.0.2";
    request.Port2 = switchboard().port2;
    return request;
}

RemoteConsole::RemoteConsole(Chain chain)
    : chain_(std::move(chain)), stream_(std::make_unique<t3stream_typedstream_wrapper::CT3STREAM_TO_TYPEDSTREAM>(
                                    chain_->Top().input, chain_->Top().output)) {}

RemoteConsole::RemoteConsole(const ipc::KernelAddress& listener, bool packed, const tls_params::TTLSPARAMS& tls)
    : RemoteConsole(call(listener, packed, tls)) {}

RemoteConsole RemoteConsole::called(Kernel& kernel, messdc::CMSGDC_CONNECT_REQUEST request) {
    if (!kernel.ask<messdc::CMSGDC_CONNECT_RESP>(request)->Accepted) throw std::runtime_error("the process does not call");
    return RemoteConsole(switchboard().take(request.ConnectId));
}

void RemoteConsole::start() { send(3, messdc::evv::CCONOSTART2{}); }

void RemoteConsole::send(std::uint32_t frame_kind, const m::CMESSAGE& message) {
    put(*stream_, frame_kind);
    messages::write_with_class(*stream_, message);
    chain_->Top().output.Flush();
}

void RemoteConsole::send_bytes(std::span<const std::uint8_t> bytes) {
    stream_->Write(bytes);
    chain_->Top().output.Flush();
}

std::optional<cono::Line_Record> RemoteConsole::next() try {
    if (root_stream::get<std::uint32_t>(*stream_) != 3) throw std::runtime_error("a frame of another kind");
    cono::Line_Record line = std::move(messages::read_with_class<messdc::evv::CDMCONOENTRY>(*stream_)->Line);
    if (last_sequence_ && line.sequence != *last_sequence_ + 1) {
        throw std::runtime_error("line " + std::to_string(line.sequence) + " follows " + std::to_string(*last_sequence_));
    }
    last_sequence_ = line.sequence;
    return line;
} catch (const errors::END_ERROR&) {
    return std::nullopt;
}

cono::Line_Record RemoteConsole::read_until(std::string_view text) {
    while (auto line = next()) {
        if (line->text.find(text) != std::string::npos) return *line;
    }
    throw std::runtime_error("the connection has ended without \"" + std::string(text) + "\"");
}

} // namespace stand_in
