#include "process/threads/periodic_actions.h"
#include "streams/dualtcpip/acceptor.h"
#include "tests/kernel/ways/ways.h"

namespace stand_in {

namespace {

std::string following(const std::string& address) {
    const std::size_t last = address.rfind('.') + 1;
    return address.substr(0, last) + std::to_string(std::stoi(address.substr(last)) + 1);
}

class DualChannels final : public WayIn {
public:
    explicit DualChannels(const Entrance& entrance)
        : sockets_(entrance.sockets), second_address_(following(sockets_.address())), acceptor_(entrance.dispatcher) {
        periodic_actions::Enable(true); // the streams' watchdogs
        sockets_.listen_also(second_address_);
        sockets_.serve(dico_serviceid::SOCKET_T3_DUAL, acceptor_);
    }

    std::string options() const override {
        return "/S" + sockets_.address() + "," + second_address_ + " /P:" + std::to_string(sockets_.port());
    }
    ipc::KernelAddress address() const override {
        return {ipc::TTRANSPORT_KIND::IPC_DUALTCPIP, sockets_.address(), second_address_, sockets_.port()};
    }

private:
    Sockets& sockets_;
    const std::string second_address_;
    t3iostream_dualtcpip::CDCSR_SOCKACCEPT_T3DUAL acceptor_;
};

} // namespace

std::unique_ptr<WayIn> open_dual(const Entrance& entrance) { return std::make_unique<DualChannels>(entrance); }

} // namespace stand_in
