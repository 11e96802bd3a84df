// The record of one dual stream. The stream's reader, its writer, the jobs of its channels and its watchdog share this record.
//
// When the writer flushes, its data becomes a numbered payload, which stays in the dirty list until the peer has acknowledged
// it. Only one channel, the write channel, sends payloads. When the write channel changes or gets a new connection, it starts
// again with the oldest payload in the list. So no connection ever has a gap, and the peer drops the payloads that it gets
// twice.
//
// Any thread may call any operation. The operations that do not wait may also be called under the console hub's lock. One lock
// guards the record. It is a leaf in the lock order: while it is held, no line is written and no socket is called.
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
    // Creates the stream with its statistics object, but without jobs.
    static std::shared_ptr<TSTREAM> Init_Stream(const Times& times, TCHANNELID preferred, std::uint32_t first_sequence);
    ~TSTREAM();

    const Times& times() const { return times_; }

    // --- for its users

    // Creates a payload of 1 to 32,768 bytes, and never waits. If the stream is closing, the payload is dropped.
    void put(std::span<const std::uint8_t> bytes);
    // Waits for the peer's next payload. Returns an empty payload at the end of the stream, and from then on.
    Bytes take();
    // Ends the input: the reader still gets the data that has arrived, and then the end. Writes no line.
    void end_input();
    // Called when the reader has gone. If the peer continues to send a lot of data, its connection is shut down.
    void drop_input();
    // Closes the stream normally: the write channel sends the remaining data, and each connection stays open until the peer has
    // closed its side or has been silent for too long. Later calls do nothing.
    void Disconnect_Stream();
    // Ends the input and every connection at once, and drops the data that has not been acknowledged. Writes no line.
    void Abort();
    // `Disconnect_Stream` calls the action once, without holding a lock. Set it before another thread can close the stream.
    void on_disconnect(std::function<void()> action) { on_disconnect_ = std::move(action); }

    bool is_closing() const;
    // Returns true when the stream is closing or its input has ended. The stream then accepts no new connection.
    bool is_over() const;
    PerChannel<bool> Channels_Up() const;
    // Returns the address of the peer on the accepting side, and an empty text on the connecting side.
    std::string Channel_Peer(TCHANNELID id) const;

    // Returns the size of the dirty list in bytes. Payloads that the write channel has sent on its current connection count as
    // sent.
    t3outputstream::Held unacknowledged() const;

    struct Statistics {
        std::int64_t blocks = 0; // flushed payloads
        std::int64_t size = 0;
    };
    Statistics statistics() const;
    void reset_statistics();

    // --- for the connecting side

    TCHANNELID preferred() const;
    // Waits until a channel has connected or both have failed. Returns false when both have failed.
    bool wait_for_start();
    // Waits for the given time. Returns false as soon as the stream is over.
    bool pause(std::chrono::milliseconds time);
    // The stream shuts this socket down when it closes, which ends every wait of the attempt. Returns false when the stream is
    // already over.
    bool begin_attempt(TCHANNELID id, const commsocket::TSOCKET& socket);
    void attempt_failed(TCHANNELID id);
    // Lets only one channel register the stream: waits while the other channel registers. A caller that gets no key must
    // register the stream and then call `end_turn`.
    std::optional<AttachKey> key_or_turn();
    void end_turn(std::optional<AttachKey> key);

    // --- for the accepting side

    // Takes over the socket for the channel's send job, and ends an earlier connection of the channel. If the stream is over,
    // the socket is closed.
    void Attach_Channel(const commsocket::TSOCKET& socket, TCHANNELID id, bool is_preferred);

    // --- for the send job of a channel

    // Marks the channel as connected, and gives the socket to its receive job.
    void begin_session(TCHANNELID id, const commsocket::TSOCKET& socket);
    // Waits for the next socket from `Attach_Channel`, and begins its session. Returns nothing when the stream has closed.
    std::optional<commsocket::TSOCKET> begin_attached_session(TCHANNELID id);
    // Waits until there are frames to send, and fills the buffer with them. Returns false when this connection will send
    // nothing more.
    bool next_frames(TCHANNELID id, Bytes& buffer);
    // Waits until the receive job no longer uses the socket, and closes it.
    void end_session(TCHANNELID id);
    // Ends the receive job, too.
    void end_jobs(TCHANNELID id);

    // --- for the receive job of a channel

    // Waits for the next session. Returns nothing after the last one.
    std::optional<commsocket::TSOCKET> next_session(TCHANNELID id);
    // Processes the frames. Waits while the reader is too slow, so that further data stays in the network.
    // Returns false when the reader has gone, and the peer still sends without end.
    bool received(TCHANNELID id, std::span<const Frame> frames);
    // The other channel takes over. If it is not connected, the input ends. The send job continues, because a peer that has
    // closed its side normally still reads.
    void connection_ended(TCHANNELID id);

    // --- for all jobs and the periodic actions

    // Ends the channel's connection, if there is one, in both directions.
    void shut_down(TCHANNELID id);
    // Simulates a timeout: the channel sends nothing for a while.
    void stall(TCHANNELID id);
    // One round of the watchdog. Returns false when there is nothing left to watch.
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
        std::optional<commsocket::TSOCKET> attached; // a new socket that waits for the send job
        bool jobs_ended = false;

        Phase phase = Phase::idle;
        commsocket::TSOCKET socket; // none while idle
        bool broken = false;        // the socket has been shut down
        Clock::time_point last_received;
        bool is_held_back = false; // its receive job waits for the reader
        Clock::time_point last_sent;
        Clock::time_point stalled_until;
        Sender sender = Sender::job;
        Bytes rest; // the part of the writer's last frame that the socket has not accepted
        platform::Event to_send{platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC};
    };

    // Actions that are decided under the lock, but must not happen under it. The destructor executes them, after the lock has
    // been released.
    class Later;

    TSTREAM(const Times& times, TCHANNELID preferred, std::uint32_t first_sequence);

    // The caller of these functions holds the lock.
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
    // These two functions release the lock. `fill` does not take it again.
    void send_at_once(TCHANNELID id, Guard& guard);
    void fill(TCHANNELID id, Bytes& buffer, Guard& guard);

    const Times times_;
    rti::executive::Registration statistics_object_;
    std::function<void()> on_disconnect_;
    platform::Event to_read_{platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC};

    mutable std::mutex lock_;         // guards what follows
    std::condition_variable changed_; // for all changes except payloads, which have their own events
    PerChannel<TCHANNEL> channels_;
    TCHANNELID write_channel_ = TCHANNELID::CHANNEL_A;
    TCHANNELID preferred_;
    bool started_ = false; // a channel has been up
    bool closing_ = false;
    bool disconnected_ = false; // by `Disconnect_Stream`; an abort only sets `closing_`
    std::optional<AttachKey> key_;
    bool registering_ = false;

    std::deque<Payload> dirty_; // oldest first
    std::uint32_t oldest_;      // the number of the first payload in `dirty_`
    std::size_t sent_ = 0;      // how many payloads of `dirty_` the write channel has sent on its current connection
    t3outputstream::Held bytes_;
    Statistics statistics_;

    std::deque<Bytes> input_;
    std::size_t input_size_ = 0; // in memory; without a reader, the size of all data that has arrived since
    std::size_t room_ = 16'384;  // its limit: small while the peer may still be refused, grows by what the reader takes
    bool nobody_reads_ = false;
    std::optional<std::uint32_t> last_delivered_;
    bool input_ended_ = false;
};

} // namespace t3iostream_dualtcpip
