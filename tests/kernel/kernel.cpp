#include "tests/kernel/kernel.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "foundation/streams/memory_streams.h"
#include "messages/m/control.h"
#include "messages/m/roots.h"
#include "messages/packages.h"
#include "process/identity/service_ids.h"
#include "streams/core/data_streams.h"
#include "streams/tls/tls_streams.h"
#include "values/nrcalendar/clock.h"

namespace stand_in {

using namespace std::chrono_literals;
using stream_buf::dynamic::CSTREAMBUFFERDYNAMIC;

namespace {

// Initialises the units that a kernel needs, unless the test has done so.
void start_units() {
    if (!messages::find_class("M.CMESSAGE")) messages::register_packages();
    taskpool_pools::Create_Pools();
    if (!t3iostream_tls::TLS_Available) t3iostream_tls::Library_Startup();
}

// A filter that changes one bit in the last byte of the next write when `order` is set, and then clears `order`.
class Saboteur final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    Saboteur(CT3OUTPUTSTREAM& next, std::shared_ptr<std::atomic<bool>> order) : next_(next), order_(std::move(order)) {}

    void Write(std::span<const std::uint8_t> data) override {
        if (data.empty() || !*order_ || !order_->exchange(false)) return next_.Write(data);
        std::vector<std::uint8_t> damaged(data.begin(), data.end());
        damaged.back() ^= 1;
        next_.Write(damaged);
    }
    void Flush() override { next_.Flush(); }
    void Close() override { next_.Close(); }
    bool Takes_At_Once(std::size_t count) const override { return next_.Takes_At_Once(count); }
    t3outputstream::Held Bytes_Held() const override { return next_.Bytes_Held(); }

private:
    CT3OUTPUTSTREAM& next_;
    const std::shared_ptr<std::atomic<bool>> order_;
};

std::unique_ptr<m::CMESSAGE> unpack(const m::CPACKEDMESS& envelope) {
    stream_buf::memory::CSTREAMBUFFERMEMORY packed(envelope.packed.bytes());
    return messages::read_with_class<m::CMESSAGE>(packed);
}

} // namespace

std::unique_ptr<WayIn> open_way(Way way, const Entrance& entrance) {
    switch (way) {
    case Way::tcpip: return open_tcpip(entrance);
    case Way::dual: return open_dual(entrance);
    case Way::shared_memory: return open_shared_memory(entrance);
    }
    throw std::logic_error("no such way");
}

m::CANSCONNECT accepting() {
    m::CANSCONNECT answer;
    answer.info.client_id = 12;
    answer.info.process_word = 1012;
    answer.info.process_name = krvu::sbutf8::BOUNDED_32("Sample");
    return answer;
}

Kernel::Kernel(Answers answers, const std::string& address, std::int32_t port, Observer observer)
    : observer_(std::move(observer)), send_pool_((start_units(), taskpool_pools::Small_Stack())),
      receive_pool_(taskpool_pools::Big_Stack()), answers_(std::move(answers)), sockets_(address, port) {
    dispatcher_.Register(dico_serviceid::STREAM_KERNEL_CLIENT, *this);
    open(Way::tcpip);
    watchdog_ = std::jthread([this](const std::stop_token& stop) { send_watchdogs(stop); });
}

Kernel::~Kernel() {
    {
        const std::scoped_lock guard(lock_);
        closing_ = true;
    }
    cut();
    sockets_.close();
    ways_.clear();
    cut(); // connections that have arrived meanwhile
    std::unique_lock guard(lock_);
    changed_.wait(guard, [&] { return arriving_ == 0 && connections_.empty(); });
}

WayIn& Kernel::open(Way way) {
    if (!ways_.contains(way)) ways_[way] = open_way(way, {door_, sockets_});
    chosen_ = ways_[way].get();
    return *chosen_;
}

void Kernel::set_answers(Answers answers) {
    const std::scoped_lock guard(lock_);
    answers_ = std::move(answers);
}

// --- connections

void Kernel::admit(std::unique_ptr<t3streamchain::Stream_Chain> chain) {
    {
        const std::scoped_lock guard(lock_);
        if (!answers_.takes_connections || closing_) return;
        ++arriving_;
    }
    chain->Push_Output(std::make_unique<Saboteur>(chain->Top().output, damage_wanted_));
    dispatcher_.Dispatch_Stream(std::move(chain));
    const std::scoped_lock guard(lock_);
    --arriving_;
    changed_.notify_all();
}

void Kernel::Dispatch_Stream(std::unique_ptr<t3streamchain::Stream_Chain> chain) {
    t3datainputstream::TDATAINPUTSTREAM(chain->Top().input).Read_U32(); // its version; the process compares the two
    std::uint32_t version = 0;
    {
        const std::scoped_lock guard(lock_);
        version = answers_.protocol_version;
    }
    t3dataoutputstream_le::Write_U32(chain->Top().output, version);
    chain->Top().output.Flush();

    auto gate = std::make_unique<Gate>(chain->Top().output);
    Gate& kept_gate = *gate;
    chain->Push_Output(std::move(gate));
    const auto stream =
        std::make_shared<Stream>(dcsp_stream_queuedmsg::kernel_client, std::move(chain), "kernel " + std::to_string(port()),
                                 static_cast<dcsp_stream_queuedmsg::Receiver&>(*this));
    {
        const std::scoped_lock guard(lock_);
        connections_.push_back({stream, &kept_gate});
    }
    stream->Start_Tasks(workertask::Get_Task(send_pool_), workertask::Get_Task(receive_pool_));
}

void Kernel::Disconnected(Stream& stream, std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION>) {
    const std::scoped_lock guard(lock_);
    std::erase_if(connections_, [&](const Connection& connection) { return connection.stream.get() == &stream; });
    changed_.notify_all();
}

Kernel::Connection Kernel::connection() {
    const std::scoped_lock guard(lock_);
    if (connections_.empty()) throw std::logic_error("no process is connected");
    return connections_.back();
}

void Kernel::fall_silent() {
    const std::scoped_lock guard(lock_);
    silent_ = true;
}

void Kernel::close() {
    const std::scoped_lock guard(lock_);
    if (!connections_.empty()) connections_.back().stream->Send_End();
}

void Kernel::cut() {
    sockets_.cut();
    for (const auto& [way, way_in] : ways_) way_in->cut();
    const std::scoped_lock guard(lock_);
    for (const Connection& connection : connections_) connection.stream->Abort_Transport();
}

bool Kernel::wait_for_end(std::chrono::milliseconds limit) {
    std::unique_lock guard(lock_);
    return changed_.wait_for(guard, limit, [&] { return arriving_ == 0 && connections_.empty(); });
}

// --- messages from the process

void Kernel::Message_Received(Stream& stream, std::unique_ptr<m::CMESSAGE> message) {
    std::unique_ptr<m::CMESSAGE> envelope;
    if (const auto* const packed = dynamic_cast<const m::CPACKEDMESS*>(message.get())) {
        auto inside = unpack(*packed);
        envelope = std::exchange(message, std::move(inside));
    }
    if (observer_) observer_(*message);
    if (const auto* const request = dynamic_cast<const m::CCONNECTMESS*>(message.get())) answer(stream, *request);
    if (const auto reply = performance_variable.answer(*message)) stream.Send(*reply);
    inbox_.put(std::move(message), std::move(envelope));
    if (const std::int64_t rate = reading_rate_; rate > 0)
        std::this_thread::sleep_for(std::chrono::microseconds(1s) * stream.Last_Frame_Size() / rate);
}

void Kernel::answer(Stream& stream, const m::CCONNECTMESS& request) {
    const std::scoped_lock guard(lock_);
    if (silent_ || !answers_.connect) return;
    m::CANSCONNECT answer = *answers_.connect;
    if (answer.info.server_time == 0.0) answer.info.server_time = nrcalendar::Clock();
    stream.Send(answer);
    watchdog_period_ = std::chrono::seconds(request.watchdog_period);
    new_period_ = true;
    changed_.notify_all();
}

void Kernel::send_watchdogs(const std::stop_token& stop) {
    std::unique_lock guard(lock_);
    while (!stop.stop_requested()) {
        const auto wait = watchdog_period_ > 0s ? watchdog_period_ : 24h;
        if (changed_.wait_for(guard, stop, wait, [&] { return std::exchange(new_period_, false); })) continue;
        if (stop.stop_requested() || silent_ || connections_.empty()) continue;
        m::WD watchdog;
        watchdog.time = nrcalendar::Clock();
        connections_.back().stream->Send(watchdog);
    }
}

void Kernel::fail_without(std::string_view name) {
    throw std::runtime_error("no " + std::string(name) + " has come, but:" + inbox_.left_over());
}

// --- messages to the process

void Kernel::send(const m::CMESSAGE& message) { connection().stream->Send(message); }

void Kernel::send_value(const m::o::NV& value, std::uint32_t client_id, std::uint32_t value_client_id) {
    CSTREAMBUFFERDYNAMIC bytes;
    messages::write_with_class(bytes, value);
    connection().stream->Forward(bytes.Data(), client_id, value_client_id);
}

void Kernel::send_from(std::uint32_t process, m::CMESSAGE& message) {
    message.header.clientId = process;
    CSTREAMBUFFERDYNAMIC packed;
    messages::write_with_class(packed, message);

    m::CPACKEDMESS envelope;
    envelope.header = message.header;
    if (const auto* const from_user = dynamic_cast<const m::CUSERMESS*>(&message)) envelope.TID = from_user->TID;
    envelope.packed = controlledblob::CBLOB::Create(packed.Data());
    send(envelope);
}

void Kernel::wait_for_room(std::size_t size) { connection().stream->Wait_For_Room(size, patience); }

void Kernel::send_bytes(std::span<const std::uint8_t> bytes) {
    const Connection current = connection();
    current.gate->write_after(current.stream->Messages_Queued(), bytes);
}

std::uint32_t Kernel::begin_transaction(m::CMESSAGE& request, std::uint8_t kind) {
    const std::scoped_lock guard(lock_);
    request.header.transKind = kind;
    request.header.transNr = ++last_transaction_;
    return last_transaction_;
}

} // namespace stand_in
