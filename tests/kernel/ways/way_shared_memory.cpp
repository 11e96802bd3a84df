#include "streams/shmem/rendezvous.h"
#include "tests/kernel/ways/ways.h"

namespace stand_in {

namespace {

// The shared-memory objects are created in the directory that the program uses for them at this moment; see
// tests/support/test_settings.h.
class SharedMemory final : public WayIn {
public:
    explicit SharedMemory(const Entrance& entrance) : port_(entrance.sockets.port()), acceptor_(port_, entrance.dispatcher) {}

    std::string options() const override { return "/P:" + std::to_string(port_); }
    ipc::KernelAddress address() const override { return {ipc::TTRANSPORT_KIND::IPC_SHAREDMEMORY2, "", "", port_}; }
    void cut() override { acceptor_.abort_connections(); }

private:
    const std::int32_t port_;
    shmem_rendezvous::Acceptor acceptor_;
};

} // namespace

std::unique_ptr<WayIn> open_shared_memory(const Entrance& entrance) { return std::make_unique<SharedMemory>(entrance); }

} // namespace stand_in
