#include "streams/shmem/rendezvous.h"

#include <atomic>
#include <chrono>
#include <string>
#include <utility>

#include "base/errors.h"
#include "foundation/text/numbers/image.h"
#include "process/diagnostics/assertions.h"
#include "streams/shmem/named_memory.h"

namespace shmem_rendezvous {

using namespace shmem2_native;
using platform::SharedEvent;
using shmem2_streams::Channels;
using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;

namespace {

constexpr std::chrono::milliseconds patience{5000};

std::string base_name(std::int32_t port) {
    return "Global\\KRV_SHM_NRCLIENT_3F88DE68D4554AA398062D6D98809D81_" + number::decimal(port);
}

struct Names {
    Names(std::int32_t port, std::uint32_t number)
        : to_client(base_name(port) + "_" + number::decimal(number) + "SC"),
          to_kernel(base_name(port) + "_" + number::decimal(number) + "CS") {}

    const std::string to_client;
    const std::string to_kernel;
};

std::atomic_ref<std::uint32_t> counter_in(const platform::View& view) {
    return std::atomic_ref(shmem::utils::To_Address<std::uint32_t>(view));
}

// Opens the event, or creates it if the other side has not done so yet. Returns null after a failure, which has been reported.
std::unique_ptr<SharedEvent> event_named(const std::string& name) {
    auto found = SharedEvent::create(name, platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC);
    if (!found.object) assertutils::Report(number::decimal(found.code), true);
    return std::move(found.object);
}

bool comes_in_time(const SharedEvent& event) {
    return platform::wait_for_first({&event}, patience).by == platform::Woken::By::ENTRY;
}

} // namespace

// --- the client

Chain connect(std::int32_t port) {
    const auto mapping = shmem::utils::Open_Mapping(base_name(port));
    if (mapping.Failed) return nullptr;
    const auto counter = shmem::utils::Map_View(*mapping.Value, sizeof(std::uint32_t));
    if (counter.Failed) {
        assertutils::Report(counter.Message, true);
        return nullptr;
    }
    const auto wake_up = SharedEvent::open(base_name(port) + "E").object;
    if (!wake_up) return nullptr;

    const Names names(port, ++counter_in(*counter.Value));
    const auto kernel_ready = event_named(names.to_client + "_INIT");
    if (!kernel_ready || wake_up->set() != 0 || !comes_in_time(*kernel_ready)) return nullptr;

    const auto channels = std::make_shared<Channels>();
    TSM2S& in = channels->incoming;
    TSM2S& out = channels->outgoing;
    if (!Open_Channel(in, names.to_client) || !Open_Channel(out, names.to_kernel) || !Create_Space_Event(in, names.to_client) ||
        !Create_Data_Events(out, names.to_kernel) || !Open_Data_Objects(in, names.to_client) ||
        !Open_Space_Objects(out, names.to_kernel)) {
        return nullptr;
    }
    const auto client_ready = event_named(names.to_kernel + "_INIT");
    return client_ready && client_ready->set() == 0 ? make_chain(channels) : nullptr;
}

// --- the kernel

Acceptor::Acceptor(std::int32_t port, dcsd_stream::CDCSD_STREAM& dispatcher) : port_(port), dispatcher_(dispatcher) {
    // Both objects may exist already: clients that are waiting for an earlier kernel may still hold them.
    mapping_ = shmem::utils::Create_Mapping(base_name(port), sizeof(std::uint32_t), false).Value;
    if (mapping_) counter_ = shmem::utils::Map_View(*mapping_, sizeof(std::uint32_t)).Value;
    const std::uint32_t last_number = counter_ ? counter_in(*counter_).load() : 0;
    if (counter_) wake_up_ = event_named(base_name(port) + "E");
    if (!wake_up_) throw errors::PROGRAM_ERROR("no shared memory for port " + number::decimal(port));
    thread_ = platform::Thread("shm_accept", 0, [this, last_number] { serve_clients(last_number); });
}

Acceptor::~Acceptor() {
    {
        const std::scoped_lock guard(lock_);
        ending_ = true;
        for (const Client& client : clients_) {
            if (client.awaited) client.awaited->set();
        }
    }
    wake_up_->set();
    thread_.join();
    abort_connections();
    for (Client& client : clients_) client.thread.join();
}

void Acceptor::abort_connections() {
    const std::scoped_lock guard(lock_);
    for (const Client& client : clients_) {
        if (const auto channels = client.channels.lock()) channels->abort();
    }
}

// Wake-ups that arrive together count as one, so each wake-up serves all numbers that have been drawn.
void Acceptor::serve_clients(std::uint32_t last_number) {
    while (platform::wait_for_first({wake_up_.get()}).by == platform::Woken::By::ENTRY) {
        const std::scoped_lock guard(lock_);
        if (ending_) return;
        clients_.remove_if([](Client& client) {
            const bool over = client.served && client.channels.expired();
            if (over) client.thread.join();
            return over;
        });
        for (const std::uint32_t drawn = counter_in(*counter_).load(); last_number != drawn;) {
            Client& client = clients_.emplace_back();
            client.thread =
                platform::Thread("shm_client", 0, [this, &client, number = ++last_number] { serve(client, number); });
        }
    }
}

void Acceptor::serve(Client& client, std::uint32_t number) {
    if (Chain chain = meet(client, number)) dispatcher_.Dispatch_Stream(std::move(chain));
    const std::scoped_lock guard(lock_);
    client.served = true;
}

Chain Acceptor::meet(Client& client, std::uint32_t number) {
    // Both events are kept open from here on. The kernel may be here before the client has created the first event, because
    // another client has woken it. And the client sets and closes the second event without waiting.
    const Names names(port_, number);
    const auto kernel_ready = event_named(names.to_client + "_INIT");
    const auto client_ready = event_named(names.to_kernel + "_INIT");
    const auto channels = std::make_shared<Channels>();
    TSM2S& in = channels->incoming;
    TSM2S& out = channels->outgoing;
    if (kernel_ready && client_ready && Create_Channel(out, names.to_client) && Create_Channel(in, names.to_kernel) &&
        Create_Data_Events(out, names.to_client) && Create_Space_Event(in, names.to_kernel) && kernel_ready->set() == 0 &&
        wait_for(client, *client_ready) && Open_Data_Objects(in, names.to_kernel) && Open_Space_Objects(out, names.to_client)) {
        const std::scoped_lock guard(lock_);
        client.channels = channels;
        if (!ending_) return make_chain(channels);
    }
    channels->abort(); // otherwise, a client that was only slow would wait for ever
    return nullptr;
}

bool Acceptor::wait_for(Client& client, const SharedEvent& ready) {
    std::unique_lock guard(lock_);
    if (ending_) return false;
    client.awaited = &ready;
    guard.unlock();
    const bool in_time = comes_in_time(ready);
    guard.lock();
    client.awaited = nullptr;
    return in_time && !ending_;
}

} // namespace shmem_rendezvous
