#include "streams/dualtcpip/shared_stream.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/text/numbers/image.h"
#include "streams/dualtcpip/diagnostics.h"
#include "streams/dualtcpip/watchdog.h"
#include "values/lines.h"

namespace t3iostream_dualtcpip {

using commsocket::TSOCKET;
using std::chrono::milliseconds;
using enum TCHANNELSTATE;

namespace {

// Waking the send job costs more than sending a small payload directly. The send job sends large payloads, while the writer
// creates the next one.
constexpr std::size_t largest_sent_at_once = 8'192;
// The send job collects this many bytes for one call of the socket. The last payload may go beyond this limit.
constexpr std::size_t batch_size = 65'536;

// The peer may send faster than the reader reads, and nothing else limits it. While this much data waits for the reader, the
// channel that has brought it is not read. Reading continues when half of the data is gone, and not earlier, because each stop
// costs a wake-up.
constexpr std::size_t most_input = 1 << 20;
// After the reader has gone, data that is still in the network can arrive, but never this much. So a peer that sends more is
// not about to close its side.
constexpr std::size_t most_without_a_reader = 32 << 20;
// Adds the overhead of each payload, because a payload may have only a single byte.
std::size_t size_in_memory(const Bytes& payload) { return payload.size() + 64; }

} // namespace

class TSTREAM::Later {
public:
    Later() = default;
    Later(const Later&) = delete;
    Later& operator=(const Later&) = delete;
    ~Later() {
        // Failures are not reported here: the send job may have closed the socket meanwhile.
        for (const platform::Socket& socket : to_shut_down) socket.shutdown(platform::ShutdownMode::SH_BOTH);
        if (!switch_line.empty()) trace(switch_line);
    }

    std::vector<platform::Socket> to_shut_down;
    std::string switch_line;
};

TSTREAM::TSTREAM(const Times& times, TCHANNELID preferred, std::uint32_t first_sequence)
    : times_(times), preferred_(preferred), oldest_(first_sequence) {}

std::shared_ptr<TSTREAM> TSTREAM::Init_Stream(const Times& times, TCHANNELID preferred, std::uint32_t first_sequence) {
    std::shared_ptr<TSTREAM> stream(new TSTREAM(times, preferred, first_sequence));
    stream->statistics_object_ = rti::executive::Register(make_statistics_object(stream));
    return stream;
}

TSTREAM::~TSTREAM() {
    if (statistics_object_.index != 0) rti::executive::Unregister(statistics_object_);
}

// --- sending

void TSTREAM::put(std::span<const std::uint8_t> bytes) {
    Payload payload = std::make_shared<const Bytes>(bytes.begin(), bytes.end());
    Guard guard(lock_);
    if (closing_) return;
    dirty_.push_back(std::move(payload));
    bytes_.unsent += bytes.size();
    ++statistics_.blocks;
    statistics_.size += std::ssize(bytes);

    const TCHANNELID id = write_channel_;
    TCHANNEL& channel = channels_[id];
    if (channel.sender == Sender::nobody && channel.rest.empty() && sent_ + 1 == dirty_.size() &&
        bytes.size() <= largest_sent_at_once) {
        send_at_once(id, guard);
        if (channel.rest.empty() && !has_unsent(id) && !channel.broken && !closing_) return;
    }
    guard.unlock();
    channel.to_send.set();
}

// The send job sends what the socket does not accept here. It also detects and reports a failure.
void TSTREAM::send_at_once(TCHANNELID id, Guard& guard) {
    TCHANNEL& channel = channels_[id];
    const Clock::time_point now = Clock::now();
    if (now < channel.stalled_until) return;
    const auto sequence = static_cast<std::uint32_t>(oldest_ + sent_);
    const Bytes& payload = *next_unsent();
    Bytes frame;
    frame.reserve(largest_frame - largest_payload + payload.size());
    append_frame(frame, {last_delivered_, sequence, payload});
    channel.last_sent = now;
    channel.sender = Sender::writer; // so the session cannot end meanwhile

    guard.unlock();
    const std::size_t taken = channel.socket.Handle.send_at_once(frame).count;
    frame.erase(frame.begin(), frame.begin() + static_cast<std::ptrdiff_t>(taken));
    guard.lock();

    channel.sender = Sender::nobody;
    channel.rest = std::move(frame);
}

bool TSTREAM::next_frames(TCHANNELID id, Bytes& buffer) {
    TCHANNEL& channel = channels_[id];
    for (;;) {
        Guard guard(lock_);
        const Clock::time_point now = Clock::now();
        Clock::time_point next_look = now + times_.keep_alive;
        if (channel.sender != Sender::writer) {
            channel.sender = Sender::job;
            if (channel.broken) return false;
            next_look = std::max(channel.stalled_until, channel.last_sent + times_.keep_alive);
            if (now >= channel.stalled_until) {
                const bool has_bytes = !channel.rest.empty() || has_unsent(id);
                if (!has_bytes && closing_) return false;
                if (has_bytes || now >= next_look) {
                    channel.last_sent = now;
                    fill(id, buffer, guard);
                    return true;
                }
            }
            channel.sender = Sender::nobody;
        }
        guard.unlock();
        channel.to_send.wait(std::chrono::ceil<milliseconds>(next_look - now));
    }
}

// Releases the lock before it copies the payloads, and does not take it again.
void TSTREAM::fill(TCHANNELID id, Bytes& buffer, Guard& guard) {
    Bytes& rest = channels_[id].rest;
    buffer.assign(rest.begin(), rest.end());
    rest.clear();
    Frame frame{last_delivered_, static_cast<std::uint32_t>(oldest_ + sent_)};
    std::vector<Payload> payloads;
    for (std::size_t size = 0; has_unsent(id) && size < batch_size; size += payloads.back()->size()) {
        payloads.push_back(next_unsent());
    }
    guard.unlock();

    for (const Payload& payload : payloads) {
        frame.payload = *payload;
        append_frame(buffer, frame);
        ++frame.sequence;
    }
    if (buffer.empty()) append_frame(buffer, frame);
}

const TSTREAM::Payload& TSTREAM::next_unsent() {
    const Payload& payload = dirty_[sent_++];
    bytes_.unsent -= payload->size();
    bytes_.sent += payload->size();
    return payload;
}

void TSTREAM::rewind() {
    sent_ = 0;
    bytes_.unsent += std::exchange(bytes_.sent, 0);
}

void TSTREAM::acknowledge(std::uint32_t acknowledgement) {
    const std::size_t count = acknowledged_count(acknowledgement, oldest_, dirty_.size());
    for (std::size_t i = 0; i < count; ++i) {
        (i < sent_ ? bytes_.sent : bytes_.unsent) -= dirty_.front()->size();
        dirty_.pop_front();
    }
    oldest_ += static_cast<std::uint32_t>(count);
    sent_ -= std::min(sent_, count);
}

void TSTREAM::Switch_Write_Channel(TCHANNELID id, std::string_view reason, Later& later) {
    write_channel_ = id;
    rewind();
    channels_[id].to_send.set();
    later.switch_line = "Write channel switch to " + image(id) + " Reason: " + std::string(reason) +
                        " Msgs re-sent =" + number::image(dirty_.size());
}

// --- receiving

bool TSTREAM::received(TCHANNELID id, std::span<const Frame> frames) {
    std::vector<Bytes> payloads;
    payloads.reserve(frames.size());
    for (const Frame& frame : frames) payloads.emplace_back(frame.payload.begin(), frame.payload.end());

    Guard guard(lock_);
    channels_[id].last_received = Clock::now();
    const bool reader_may_wait = input_.empty();
    const std::size_t size_before = input_size_;
    for (std::size_t i = 0; i < frames.size(); ++i) {
        if (frames[i].acknowledgement) acknowledge(*frames[i].acknowledgement);
        if (payloads[i].empty()) continue;
        if (nobody_reads_) input_size_ += size_in_memory(payloads[i]);
        if (input_ended_ || !is_next(frames[i].sequence, last_delivered_)) continue;
        input_size_ += size_in_memory(payloads[i]);
        input_.push_back(std::move(payloads[i]));
        last_delivered_ = frames[i].sequence;
    }
    const bool wake = reader_may_wait && !input_.empty();
    // The other channel is still read: it transfers the acknowledgements and the keep-alive frames.
    const bool is_ahead = input_size_ > std::max(size_before, room_);
    const bool is_wanted = !nobody_reads_ || input_size_ <= room_;
    guard.unlock();
    if (wake) to_read_.set();
    if (is_wanted && is_ahead) hold_back(id);
    return is_wanted;
}

// Waits even if the connection is lost meanwhile: the data that it has brought can still be read, and the next connection waits
// until this one has ended.
void TSTREAM::hold_back(TCHANNELID id) {
    Guard guard(lock_);
    TCHANNEL& channel = channels_[id];
    channel.is_held_back = true;
    changed_.wait(guard, [&] { return input_size_ <= room_ / 2 || input_ended_; });
    channel.is_held_back = false;
    channel.last_received = Clock::now();
}

Bytes TSTREAM::take() {
    for (;; to_read_.wait(std::nullopt)) {
        const Guard guard(lock_);
        if (!input_.empty()) {
            Bytes payload = std::move(input_.front());
            input_.pop_front();
            const std::size_t size = size_in_memory(payload);
            const bool may_hold_back = input_size_ > room_ / 2;
            input_size_ -= size;
            room_ = std::min(room_ + size, most_input);
            if (may_hold_back && input_size_ <= room_ / 2) changed_.notify_all();
            return payload;
        }
        if (input_ended_) return {};
    }
}

void TSTREAM::put_end() {
    input_ended_ = true;
    to_read_.set();
    changed_.notify_all();
}

void TSTREAM::end_input() {
    const Guard guard(lock_);
    put_end();
}

void TSTREAM::drop_input() {
    std::deque<Bytes> unread;
    const Guard guard(lock_);
    put_end();
    input_.swap(unread);
    input_size_ = 0;
    room_ = most_without_a_reader;
    nobody_reads_ = true;
}

// --- connecting

TCHANNELID TSTREAM::preferred() const {
    const Guard guard(lock_);
    return preferred_;
}

bool TSTREAM::wait_for_start() {
    Guard guard(lock_);
    changed_.wait(guard,
                  [&] { return started_ || (channels_.a.state == CHSDISCONNECTED && channels_.b.state == CHSDISCONNECTED); });
    return started_;
}

bool TSTREAM::pause(milliseconds time) {
    Guard guard(lock_);
    return !changed_.wait_for(guard, time, [&] { return over(); });
}

bool TSTREAM::begin_attempt(TCHANNELID id, const TSOCKET& socket) {
    const Guard guard(lock_);
    if (over()) return false;
    channels_[id].phase = Phase::connecting;
    channels_[id].socket = socket;
    return true;
}

void TSTREAM::attempt_failed(TCHANNELID id) {
    const Guard guard(lock_);
    channels_[id].phase = Phase::idle;
    channels_[id].socket = {};
    channels_[id].state = CHSDISCONNECTED;
    changed_.notify_all();
}

std::optional<AttachKey> TSTREAM::key_or_turn() {
    Guard guard(lock_);
    changed_.wait(guard, [&] { return !registering_; });
    registering_ = !key_;
    return key_;
}

void TSTREAM::end_turn(std::optional<AttachKey> key) {
    const Guard guard(lock_);
    key_ = key;
    registering_ = false;
    changed_.notify_all();
}

// --- accepting

void TSTREAM::Attach_Channel(const TSOCKET& socket, TCHANNELID id, bool is_preferred) {
    std::string peer = commsocket::Peer_Address_Image(socket);
    std::optional<TSOCKET> unused = socket;
    Later later;
    if (const Guard guard(lock_); !over()) {
        channels_[id].peer = std::move(peer);
        if (is_preferred) preferred_ = id;
        std::swap(channels_[id].attached, unused);
        break_connection(id, later); // the peer has given up the earlier connection, even if this side has not noticed
        changed_.notify_all();
    }
    if (unused) unused->Handle.close();
}

// If a socket was attached before the stream closed, it is still used: the last data may be waiting for it.
std::optional<TSOCKET> TSTREAM::begin_attached_session(TCHANNELID id) {
    Later later;
    Guard guard(lock_);
    TCHANNEL& channel = channels_[id];
    changed_.wait(guard, [&] { return channel.attached || closing_; });
    std::optional<TSOCKET> socket = std::exchange(channel.attached, std::nullopt);
    if (socket) bring_up(id, *socket, later);
    return socket;
}

// --- sessions

void TSTREAM::begin_session(TCHANNELID id, const TSOCKET& socket) {
    Later later;
    const Guard guard(lock_);
    bring_up(id, socket, later);
}

void TSTREAM::bring_up(TCHANNELID id, const TSOCKET& socket, Later& later) {
    TCHANNEL& channel = channels_[id];
    channel.phase = Phase::session;
    channel.socket = socket;
    channel.broken = false;
    channel.state = CHSCONNECTED;
    channel.last_received = channel.last_sent = Clock::now();
    channel.stalled_until = {};
    channel.rest.clear();
    started_ = true;
    if (channels_[other(id)].state != CHSCONNECTED) {
        Switch_Write_Channel(id, "INIT", later);
    } else if (write_channel_ == id) {
        rewind();
    }
    changed_.notify_all();
}

std::optional<TSOCKET> TSTREAM::next_session(TCHANNELID id) {
    Guard guard(lock_);
    const TCHANNEL& channel = channels_[id];
    changed_.wait(guard, [&] { return is_up(channel.state) || channel.jobs_ended; });
    if (channel.jobs_ended) return std::nullopt;
    return channel.socket;
}

void TSTREAM::connection_ended(TCHANNELID id) {
    Later later;
    const Guard guard(lock_);
    if (!is_up(channels_[id].state)) throw INTERNAL_ERROR_DSTREAM_DUALTCPIP("a channel ends that is not up");
    channels_[id].state = CHSDISCONNECTED;
    if (is_up(channels_[other(id)].state)) {
        // In a closing stream, the other channel has already announced its end, and this channel sends the remaining data.
        if (write_channel_ == id && !closing_) Switch_Write_Channel(other(id), "disconnected", later);
    } else if (!channels_.a.attached && !channels_.b.attached) {
        put_end();
    }
    changed_.notify_all();
}

void TSTREAM::end_session(TCHANNELID id) {
    Guard guard(lock_);
    TCHANNEL& channel = channels_[id];
    changed_.wait(guard, [&] { return !is_up(channel.state); });
    channel.phase = Phase::idle;
    const TSOCKET socket = std::exchange(channel.socket, {});
    guard.unlock();
    commsocket::CloseSocketCon(socket);
}

void TSTREAM::end_jobs(TCHANNELID id) {
    const Guard guard(lock_);
    channels_[id].jobs_ended = true;
    changed_.notify_all();
}

// --- ends

void TSTREAM::break_connection(TCHANNELID id, Later& later) {
    TCHANNEL& channel = channels_[id];
    if (channel.phase == Phase::idle) return;
    later.to_shut_down.push_back(channel.socket.Handle);
    if (channel.phase != Phase::session) return;
    channel.broken = true;
    channel.to_send.set();
}

void TSTREAM::shut_down(TCHANNELID id) {
    Later later;
    const Guard guard(lock_);
    if (channels_[id].phase == Phase::session) break_connection(id, later);
}

void TSTREAM::stall(TCHANNELID id) {
    const Guard guard(lock_);
    channels_[id].stalled_until = Clock::now() + times_.stall;
}

void TSTREAM::Disconnect_Stream() {
    {
        Later later;
        const Guard guard(lock_);
        if (std::exchange(disconnected_, true)) return;
        closing_ = true;
        for (const TCHANNELID id : both_channels) {
            if (channels_[id].phase == Phase::connecting) break_connection(id, later);
            channels_[id].to_send.set();
        }
        changed_.notify_all();
    }
    if (on_disconnect_) std::exchange(on_disconnect_, nullptr)();
    trace("DualTcpIp stream: STREAM DISCONNECTED.");
}

void TSTREAM::Abort() {
    Later later;
    const Guard guard(lock_);
    closing_ = true;
    put_end();
    acknowledge(static_cast<std::uint32_t>(oldest_ + dirty_.size() - 1));
    for (const TCHANNELID id : both_channels) {
        break_connection(id, later);
        if (channels_[id].attached) later.to_shut_down.push_back(channels_[id].attached->Handle);
    }
}

bool TSTREAM::watch() {
    Later later;
    Guard guard(lock_);
    const Clock::time_point now = Clock::now();
    Watched watched{{}, {}, write_channel_, preferred_, closing_};
    for (const TCHANNELID id : both_channels) {
        watched.state[id] = channels_[id].state;
        // While a channel is held back, nothing is read from it, so its peer does not count as silent.
        const Clock::time_point heard = channels_[id].is_held_back ? now : channels_[id].last_received;
        watched.silence[id] = std::chrono::floor<milliseconds>(now - heard);
    }
    const Verdict verdict = judge(watched, times_);

    bool goes_on = !closing_;
    for (const TCHANNELID id : both_channels) {
        TCHANNEL& channel = channels_[id];
        channel.state = verdict.state[id];
        // A send job must not wait for ever either. Without this check, it could do so when the peer has closed its side, or in
        // a connect that began while the stream was closing.
        const bool is_stuck = channel.phase == Phase::session ? watched.silence[id] > times_.shutdown : closing_;
        if (verdict.shut_down[id] || is_stuck) break_connection(id, later);
        goes_on = goes_on || channel.phase != Phase::idle || channel.attached;
    }
    if (!verdict.switch_reason.empty()) Switch_Write_Channel(other(write_channel_), verdict.switch_reason, later);
    guard.unlock();

    for (const TCHANNELID id : both_channels) {
        if (!verdict.shut_down[id]) continue;
        cono::Put_Line("DualTCPIP::TWD_Task [ch =" + image(id) + "] timeout exceeded 60s. Calling ShutdownSocketCon.",
                       cono::Line_Kind::I);
    }
    return goes_on;
}

// --- facts

bool TSTREAM::is_closing() const {
    const Guard guard(lock_);
    return closing_;
}

bool TSTREAM::is_over() const {
    const Guard guard(lock_);
    return over();
}

PerChannel<bool> TSTREAM::Channels_Up() const {
    const Guard guard(lock_);
    return {is_up(channels_.a.state), is_up(channels_.b.state)};
}

std::string TSTREAM::Channel_Peer(TCHANNELID id) const {
    const Guard guard(lock_);
    return channels_[id].peer;
}

t3outputstream::Held TSTREAM::unacknowledged() const {
    const Guard guard(lock_);
    return bytes_;
}

TSTREAM::Statistics TSTREAM::statistics() const {
    const Guard guard(lock_);
    return statistics_;
}

void TSTREAM::reset_statistics() {
    const Guard guard(lock_);
    statistics_ = {};
}

} // namespace t3iostream_dualtcpip
