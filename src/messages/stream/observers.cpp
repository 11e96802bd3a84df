#include "messages/stream/observers.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "console/hub/hub.h"
#include "messages/core/class_registry.h"
#include "messages/messdc/remote_console.h"
#include "messages/stream/queued_message_stream.h"
#include "streams/connection/stream_header.h"
#include "streams/core/thread_pools.h"

namespace dccono {

namespace {

using Stream = dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG;

// Anybody may connect to the listener, so no other class is ever decoded.
std::unique_ptr<m::CMESSAGE> read_start(root_stream::ROOT_STREAM& stream) {
    return messages::read_with_class<messdc::evv::CCONOSTART2>(stream);
}

constexpr dcsp_stream_queuedmsg::Protocol remote_console{
    .message_kind = 3, .value_frames = false, .traced = false, .read_only = &read_start, .queue_limit = 16 << 20};

// Anybody may connect to the listener, and each console adds to the time that a thread needs to write a line: every line is
// sent to it, and at its start and its end it takes the hub's lock.
constexpr std::size_t most_consoles = 64;

struct HubGuard {
    HubGuard() { cono::Lock(); }
    ~HubGuard() { cono::Unlock(); }
    HubGuard(const HubGuard&) = delete;
    HubGuard& operator=(const HubGuard&) = delete;
};

// While the hub's lock is held, the code here must not write a line, wait, or release the last reference to a stream.
class Observers final : public cono::Observer, public dcsd_stream::CDCSD_STREAM, public dcsp_stream_queuedmsg::Receiver {
public:
    void outputs_ready() override {
        if (std::exchange(offered_, true)) return;
        dcsd_stream_imp::Process_Dispatcher().Register(dico_serviceid::STREAM_CONO_OBSERVABLE, *this);
    }

    void Dispatch_Stream(std::unique_ptr<t3streamchain::Stream_Chain> chain) override { Start_Observable(std::move(chain)); }

    // Counts a new console, unless there are too many. It counts until `Disconnected` has returned.
    bool admit() {
        if (++consoles_ <= most_consoles) return true;
        --consoles_;
        return false;
    }

    void line(const cono::Line_Record& record) override {
        if (streams_.empty()) return;
        prepare(record);
        for (const auto& stream : streams_) stream->Send(prepared_);
        limit_all();
    }

    // The console asks for the lines. Under the lock, no line can be lost between the lines of the buffer and the next new one.
    void Message_Received(Stream& stream, std::unique_ptr<m::CMESSAGE>) override {
        if (stream.Messages_Received() != 0) return; // a second request is ignored, because it would delay all lines
        const auto held = stream.shared_from_this();
        // A thread that writes a line may have to wait for one console that starts, but not for all of them.
        const std::scoped_lock one_at_a_time(starting_);
        const HubGuard guard;
        for (const cono::Line_Record& record : cono::line_buffer()) {
            prepare(record);
            stream.Send(prepared_);
        }
        streams_.push_back(held);
        limit_all();
    }

    void Disconnected(Stream& stream, std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> reason) override {
        const auto held = stream.shared_from_this();
        {
            const HubGuard guard;
            std::erase(streams_, held);
        }
        if (!reason) stream.Abort_Transport(); // after an invalid message, the peer gets nothing more
        if (stream.overrun()) {
            cono::Put_Line("Remote console <" + stream.Name() + "> does not keep up. Closing stream.", cono::Line_Kind::W);
        }
        --consoles_;
    }

private:
    // Many consoles may connect at the same time. If more than this waits for all of them together, those that are furthest
    // behind are cut off.
    void limit_all() const {
        constexpr std::size_t most_waiting = 64 << 20;
        std::size_t waiting = 0;
        do {
            waiting = 0;
            std::pair<std::size_t, Stream*> furthest;
            for (const auto& stream : streams_) {
                if (stream->overrun()) continue;
                const std::size_t bytes = stream->Bytes_Waiting();
                waiting += bytes;
                furthest = std::max(furthest, {bytes, stream.get()});
            }
            if (waiting > most_waiting) furthest.second->Overrun();
        } while (waiting > most_waiting);
    }

    void prepare(const cono::Line_Record& record) {
        entry_.Line = record;
        prepared_.assign(remote_console, entry_);
    }

    bool offered_ = false;
    std::atomic<std::size_t> consoles_ = 0;
    std::mutex starting_; // needs no place in the lock order: only receive jobs take it, which hold no other lock then

    // Guarded by the hub's lock.
    std::vector<std::shared_ptr<Stream>> streams_; // those that have asked for the lines
    messdc::evv::CDMCONOENTRY entry_;              // `entry_` and `prepared_` are reused, so that they keep their memory
    dcsp_stream_queuedmsg::PreparedMessage prepared_;
};

Observers& observers() {
    static auto& all = *new Observers;
    return all;
}

} // namespace

void Start_Up() { cono::set_observer(&observers()); }

bool Start_Observable(std::unique_ptr<t3streamchain::Stream_Chain> chain) {
    std::string name = chain->Description();
    const auto stream = std::make_shared<Stream>(remote_console, std::move(chain), std::move(name), observers());
    if (observers().admit()) return stream->start_or_stop(taskpool_pools::Small_Stack(), taskpool_pools::Small_Stack());
    stream->Abort_Transport(); // so that nothing waits for the peer to close its side
    return false;
}

} // namespace dccono
