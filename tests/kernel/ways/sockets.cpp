#include "tests/kernel/ways/sockets.h"

#include <stdexcept>
#include <utility>

#include "streams/sockets/tcp_sockets.h"

namespace stand_in {

Sockets::Sockets(std::string address, std::int32_t port) : address_(std::move(address)), port_(port) { listen_also(address_); }

void Sockets::listen_also(const std::string& address) {
    commsocket::TSOCKET listener;
    if (!commsocket::OpenSocketCon(listener) || !commsocket::BindSocketCon(listener, address, port_, true) ||
        !commsocket::Listen(listener)) {
        listener.Handle.close();
        throw std::runtime_error("cannot listen on " + address + ":" + std::to_string(port_));
    }
    if (port_ == 0) port_ = commsocket::Local_Port(listener.Handle);
    listeners_.push_back(listener);
    accepting_.emplace_back([this, listener] { accept_connections(listener); });
}

void Sockets::serve(const dico_serviceid::TSERVICEID& service, dcsd_sockaccept::CDCSD_SOCKACCEPT& acceptor) {
    const std::scoped_lock guard(lock_);
    acceptors_[service] = &acceptor;
}

void Sockets::accept_connections(const commsocket::TSOCKET& listener) try {
    commsocket::TSOCKET socket;
    while (commsocket::WaitForClient(listener, socket)) {
        const std::scoped_lock guard(lock_);
        for (Accepted& earlier : accepted_) {
            if (earlier.handed_on && earlier.thread.joinable()) earlier.thread.join();
        }
        Accepted& accepted = accepted_.emplace_back(Accepted{std::exchange(socket, {})});
        accepted.thread = std::jthread([this, &accepted] { hand_on(accepted); });
    }
} catch (const commsocket::common::E_WSA_ENOTSOCK&) {
    // The listener has been closed.
}

void Sockets::hand_on(Accepted& accepted) {
    dcsd_sockaccept::CDCSD_SOCKACCEPT* acceptor = nullptr;
    dico_commsock::Set_No_Delay(accepted.socket, true);
    // Otherwise, up to 32 MB could wait on this side for a kernel that reads slowly.
    commsocket::Set_Socket_Option(accepted.socket, commsocket::TSOCKETLEVEL::SOCKET_LEVEL,
                                  {.Name = commsocket::TOPTIONNAME::RECEIVE_BUFFER, .Size = 1 << 20});
    if (dico_serviceid::TSERVICEID service{}; dico_commsock::Receive_Exact(accepted.socket, service)) {
        const std::scoped_lock guard(lock_);
        if (acceptors_.contains(service)) acceptor = acceptors_[service];
    }
    if (acceptor) {
        acceptor->DispatchSockAccept(accepted.socket);
    } else {
        commsocket::CloseSocketCon(accepted.socket);
    }
    const std::scoped_lock guard(lock_);
    accepted.handed_on = true;
}

void Sockets::cut() {
    const std::scoped_lock guard(lock_);
    for (const Accepted& accepted : accepted_) accepted.socket.Handle.shutdown(platform::ShutdownMode::SH_BOTH);
}

void Sockets::close() {
    for (const commsocket::TSOCKET& listener : std::exchange(listeners_, {})) commsocket::CloseSocketCon(listener);
    accepting_.clear();
    cut();
    for (Accepted& accepted : accepted_) {
        if (accepted.thread.joinable()) accepted.thread.join();
    }
}

} // namespace stand_in
