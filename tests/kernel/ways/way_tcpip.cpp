#include "tests/kernel/ways/ways.h"

namespace stand_in {

namespace {

class SingleSockets final : public WayIn {
public:
    explicit SingleSockets(const Entrance& entrance) : sockets_(entrance.sockets), acceptor_(entrance.dispatcher) {
        sockets_.serve(dico_serviceid::SOCKET_T3_SINGLE, acceptor_);
    }

    std::string options() const override { return "/S" + sockets_.address() + " /P:" + std::to_string(sockets_.port()); }
    ipc::KernelAddress address() const override {
        return {
            .transport = ipc::TTRANSPORT_KIND::IPC_TCPIP, .host1 = sockets_.address(), .host2 = "", .port = sockets_.port()};
    }

private:
    Sockets& sockets_;
    dcsr_sockaccept_single::CDCSR_SOCKACCEPT_SINGLE acceptor_;
};

} // namespace

std::unique_ptr<WayIn> open_tcpip(const Entrance& entrance) { return std::make_unique<SingleSockets>(entrance); }

} // namespace stand_in
