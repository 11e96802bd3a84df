#include "streams/dualtcpip/acceptor.h"

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "foundation/containers/indexed_set.h"
#include "streams/core/thread_pools.h"
#include "streams/dualtcpip/channel_jobs.h"
#include "streams/dualtcpip/diagnostics.h"
#include "streams/dualtcpip/dual_streams.h"

namespace t3iostream_dualtcpip {

using commsocket::TSOCKET;

// The streams that are not closed yet, by their keys.
class CDCSR_SOCKACCEPT_T3DUAL::Registry {
public:
    AttachKey Register(std::weak_ptr<TSTREAM> stream) {
        const std::scoped_lock guard(lock_);
        const std::uint32_t low = streams_.Add({std::move(stream), key_counter_});
        return {low, key_counter_++};
    }

    void Unregister(AttachKey key) {
        const std::scoped_lock guard(lock_);
        streams_.Delete(key.low);
    }

    std::shared_ptr<TSTREAM> find(AttachKey key) {
        const std::scoped_lock guard(lock_);
        const Entry* const entry = streams_.Find(key.low);
        return entry && entry->counter == key.high ? entry->stream.lock() : nullptr;
    }

private:
    struct Entry {
        std::weak_ptr<TSTREAM> stream;
        std::uint32_t counter;
    };

    std::mutex lock_; // a leaf in the lock order; guards what follows
    fastset::FASTSET<Entry, std::uint32_t, "T3IOSTREAM_DUALTCPIP.PKGDUALTCPIPCONN"> streams_{1};
    std::uint32_t key_counter_ = 0;
};

struct CDCSR_SOCKACCEPT_T3DUAL::Greeting {
    const TSOCKET& socket;
    Handshake handshake;
    TCHANNELID channel{};
    TPREFERENCE preference{};
    TSTAGE stage{};

    bool read() {
        if (!read(channel)) return false;
        trace(channel, "");
        if (!read(preference)) return false;
        trace(" isPrefered =" + std::string(enumeration::image(preference)));
        return read(stage);
    }

    // Each of the three fields has two valid values.
    template <class Field>
    bool read(Field& field) const {
        const std::optional<std::uint8_t> byte = handshake.receive_byte();
        if (!byte || *byte > 1) return false;
        field = static_cast<Field>(*byte);
        return true;
    }

    void attach_to(TSTREAM& stream) const { stream.Attach_Channel(socket, channel, preference == TPREFERENCE::ISPREF); }
};

namespace {

std::optional<TSOCKET> next_attached(TSTREAM& stream, TCHANNELID channel) {
    std::optional<TSOCKET> socket = stream.begin_attached_session(channel);
    if (socket) trace("*** ATTACHED ***   channel =" + image(channel));
    return socket;
}

} // namespace

CDCSR_SOCKACCEPT_T3DUAL::CDCSR_SOCKACCEPT_T3DUAL(dcsd_stream::CDCSD_STREAM& dispatcher, const Times& times)
    : dispatcher_(dispatcher), times_(times), registry_(std::make_shared<Registry>()) {}

void CDCSR_SOCKACCEPT_T3DUAL::DispatchSockAccept(const TSOCKET& socket) {
    Greeting greeting{socket, Handshake(socket, times_.greeting)};
    if (greeting.read() && (greeting.stage == TSTAGE::psRegister ? register_stream(greeting) : attach(greeting))) return;
    socket.Handle.shutdown(platform::ShutdownMode::SH_BOTH);
    commsocket::CloseSocketCon(socket);
}

bool CDCSR_SOCKACCEPT_T3DUAL::register_stream(const Greeting& greeting) {
    trace(greeting.channel, "register");
    const std::shared_ptr<TSTREAM> stream = TSTREAM::Init_Stream(times_, TCHANNELID::CHANNEL_ANY, Random_Sequence());
    if (!taskpool_pools::has_room_for_callers() || !Start_Jobs(stream, next_attached)) {
        greeting.handshake.send_key({});
        return false;
    }
    // From here on, the destructor of the chain closes the stream.
    auto chain = std::make_unique<t3streamchain::Stream_Chain>(std::make_unique<CT3INPUTSTREAM_DTCPIP>(stream),
                                                               std::make_unique<CT3OUTPUTSTREAM_DTCPIP>(stream),
                                                               "DUAL TCP/IP " + image(greeting.channel));
    const AttachKey key = registry_->Register(stream);
    stream->on_disconnect([registry = registry_, key] { registry->Unregister(key); });
    if (!greeting.handshake.send_key(key)) return false;
    trace(" composite written");

    greeting.attach_to(*stream);
    start_debug_task(stream);
    dispatcher_.Dispatch_Stream(std::move(chain));
    return true;
}

bool CDCSR_SOCKACCEPT_T3DUAL::attach(const Greeting& greeting) {
    trace(greeting.channel, "attach");
    const std::optional<AttachKey> key = greeting.handshake.receive_key();
    if (!key) return false;
    const std::shared_ptr<TSTREAM> stream = registry_->find(*key);
    const bool is_welcome = stream && !stream->is_over();
    // The answer must be sent before the first frame. If the stream closes in between, `Attach_Channel` closes the socket.
    if (!greeting.handshake.send_byte(is_welcome ? 1 : 0) || !is_welcome) return false;
    greeting.attach_to(*stream);
    return true;
}

} // namespace t3iostream_dualtcpip
