// The record of one dual stream, which its reader, its writer, the jobs of its channels and its watchdog share.
//
// What the writer flushes becomes a numbered payload and stays in the dirty list until the peer has acknowledged it. Only the
// write channel sends payloads. Whenever it changes or gets a new connection it begins again with the oldest one, so no
// connection ever carries a gap, and the peer drops what it gets twice.
//
// Any thread may call any operation, also under the console hub's lock unless the operation waits. One leaf lock guards the
// record: no line is written and no socket is called under it.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "base/errors.h"
#include "foundation/streams/output_stream.h"
#include "platform/event.h"
#include "process/diagnostics/run_time_information.h"
#include "streams/dualtcpip/channels.h"
#include "streams/dualtcpip/frames.h"
#include "streams/dualtcpip/handshake.h"
#include "streams/sockets/socket.h"

namespace t3iostream_dualtcpip {

using INTERNAL_ERROR_DSTREAM_DUALTCPIP = errors::Named<"T3IOSTREAM_DUALTCPIP.INTERNAL_ERROR_DSTREAM_DUALTCPIP">;

class TSTREAM {
public:
    // With its statistics object, and without jobs.
    static std::shared_ptr<TSTREAM> Init_Stream(const Times& times, TCHANNELID preferred, std::uint32_t first_sequence);
    ~TSTREAM();

    const Times& times() const { return times_; }

    // --- for its users

    // Makes a payload of 1 to 32,768 bytes, and never waits. A closing stream drops it.
    void put(std::span<const std::uint8_t> bytes);
    // Waits for the peer's next payload. Empty at the end, and from then on.
    Bytes take();
    // The reader gets what has arrived, and then the end. Writes no line.
    void end_input();
    // The reader has gone. A peer that goes on to send much is cut off.
    void drop_input();
    // Closes the stream in order: the write channel sends what is left, and each connection lasts until the peer has closed its
    // side, or has been silent for too long. Later calls do nothing.
    void Disconnect_Stream();
    // Ends the input and every connection at once, and drops what has not been acknowledged. Writes no line.
    void Abort();
    // Called once by `Disconnect_Stream`, under no lock. To be set before another thread can close the stream.
    void on_disconnect(std::function<void()> action) { on_disconnect_ = std::move(action); }

    bool is_closing() const;
    // Closing, or at the end of its input: it takes no new connection.
    bool is_over() const;
    PerChannel<bool> Channels_Up() const;
    // The address from which an accepted connection has come; empty on the connecting side.
    std::string Channel_Peer(TCHANNELID id) const;

    // The bytes of the dirty list. Those that the write channel has sent on its present connection count as sent.
    t3outputstream::Held unacknowledged() const;

    struct Statistics {
        std::int64_t blocks = 0; // flushed payloads
        std::int64_t size = 0;
    };
    Statistics statistics() const;
    void reset_statistics();

    // --- for the connecting side

    TCHANNELID preferred() const;
    // Waits until a channel has connected, or both have failed: false.
    bool wait_for_start();
    // Waits so long, but not once the stream is over: false.
    bool pause(std::chrono::milliseconds time);
    // The stream shuts this socket down when it closes, which ends every wait of the attempt. False when it is over already.
    bool begin_attempt(TCHANNELID id, const commsocket::TSOCKET& socket);
    void attempt_failed(TCHANNELID id);
    // The key lock: waits while the other channel registers. A caller that gets no key registers itself, and then ends its
    // turn.
    std::optional<AttachKey> key_or_turn();
    void end_turn(std::optional<AttachKey> key);

    // --- for the accepting side

    // Takes over the socket for the channel's send job, and ends an earlier connection of the channel. A stream that is over
    // closes it.
    void Attach_Channel(const commsocket::TSOCKET& socket, TCHANNELID id, bool is_preferred);

    // --- for the send job of a channel

    // The channel is up, and its receive job gets the socket.
    void begin_session(TCHANNELID id, const commsocket::TSOCKET& socket);
    // The same with the next socket of `Attach_Channel`, for which it waits; none when the stream has closed.
    std::optional<commsocket::TSOCKET> begin_attached_session(TCHANNELID id);
    // Waits until there are frames to send, and fills the buffer. False: this connection will send no more.
    bool next_frames(TCHANNELID id, Bytes& buffer);
    // Waits until the receive job has left the socket, and closes it.
    void end_session(TCHANNELID id);
    // Ends the receive job, too.
    void end_jobs(TCHANNELID id);

    // --- for its receive job

    // Waits for the next session; none after the last one.
    std::optional<commsocket::TSOCKET> next_session(TCHANNELID id);
    // Waits while the reader is behind, so that what follows stays in the network.
    void received(TCHANNELID id, std::span<const Frame> frames);
    // The other channel takes over, or the input ends. The send job goes on: a peer that closes in order still reads.
    void connection_ended(TCHANNELID id);

    // --- for all jobs and the periodic actions

    // Ends the channel's connection, if there is one, in both directions.
    void shut_down(TCHANNELID id);
    // The channel sends nothing for a while.
    void stall(TCHANNELID id);
    // One round of the watchdog. False when it has nothing left to watch.
    bool watch();

private:
    using Clock = std::chrono::steady_clock;
    using Guard = std::unique_lock<std::mutex>;
    using Payload = std::shared_ptr<const Bytes>;

    enum class Phase : std::uint8_t { idle, connecting, session };
    // Who is writing to the socket.
    enum class Sender : std::uint8_t { nobody, job, writer };

    struct TCHANNEL {
        TCHANNELSTATE state = TCHANNELSTATE::CHSINITIAL;
        std::string peer;
        std::optional<commsocket::TSOCKET> attached; // waits for the send job
        bool jobs_ended = false;

        Phase phase = Phase::idle;
        commsocket::TSOCKET socket; // none while idle
        bool broken = false;        // it is shut down
        Clock::time_point last_received;
        bool is_held_back = false; // its receive job waits for the reader
        Clock::time_point last_sent;
        Clock::time_point stalled_until;
        Sender sender = Sender::job;
        Bytes rest; // of a frame that the writer has begun
        platform::Event to_send{platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC};
    };

    // What was decided under the lock, and is done or written when this object ends behind it.
    class Later;

    TSTREAM(const Times& times, TCHANNELID preferred, std::uint32_t first_sequence);

    // The caller of these holds the lock.
    bool over() const { return closing_ || input_ended_; }
    bool has_unsent(TCHANNELID id) const { return id == write_channel_ && sent_ < dirty_.size(); }
    void Switch_Write_Channel(TCHANNELID id, std::string_view reason, Later& later);
    void bring_up(TCHANNELID id, const commsocket::TSOCKET& socket, Later& later);
    void break_connection(TCHANNELID id, Later& later);
    const Payload& next_unsent();
    void rewind();
    void acknowledge(std::uint32_t acknowledgement);
    void hold_back(TCHANNELID id);
    void put_end();
    // These two leave it for a while.
    void send_at_once(TCHANNELID id, Guard& guard);
    void fill(TCHANNELID id, Bytes& buffer, Guard& guard);

    const Times times_;
    rti::executive::Registration statistics_object_;
    std::function<void()> on_disconnect_;
    platform::Event to_read_{platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC};

    mutable std::mutex lock_;         // guards what follows
    std::condition_variable changed_; // everything but payloads: they have the events
    PerChannel<TCHANNEL> channels_;
    TCHANNELID write_channel_ = TCHANNELID::CHANNEL_A;
    TCHANNELID preferred_;
    bool started_ = false; // a channel has been up
    bool closing_ = false;
    bool disconnected_ = false; // an abort closes it, too
    std::optional<AttachKey> key_;
    bool registering_ = false;

    std::deque<Payload> dirty_; // oldest first
    std::uint32_t oldest_;      // the number of its first payload
    std::size_t sent_ = 0;      // how many of them the write channel has sent on its present connection
    t3outputstream::Held bytes_;
    Statistics statistics_;

    std::deque<Bytes> input_;
    std::size_t input_size_ = 0; // in memory; without a reader, what has come since
    std::size_t room_ = 16'384;  // for it; it grows by what the reader takes, as strangers send before they are refused
    bool nobody_reads_ = false;
    std::optional<std::uint32_t> last_delivered_;
    bool input_ended_ = false;
};

} // namespace t3iostream_dualtcpip
