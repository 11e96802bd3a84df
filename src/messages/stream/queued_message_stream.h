// Sends and receives messages over one stream chain.
//
//     frame         := 4:u32 message                              remote consoles use 3 instead of 4
//                    | 5:u32 clientId:u32 idClient:u32 message    a new value (M.O.NV or a descendant) for one client: the two
//                                                                 numbers replace those of the message
//     message       := name:text leading fields header fields     see messages/core/class_registry.h
//
// Frames have neither a length nor an end mark. So a reader that finds an unknown kind or class cannot continue, and the
// connection ends.
//
//     auto stream = std::make_shared<CDCSP_STREAM_QUEUEDMSG>(kernel_client, std::move(chain), name, receiver);
//     stream->Start_Tasks(std::move(send_worker), std::move(receive_worker)); // or `Stop`, when there are none
//     stream->Send(message);                                                  // any thread; never waits for the peer
//     stream->Send_End();
//
// If the transport can take a message at once, the sending thread writes it itself, so that no other thread has to wake up. The
// send job writes the messages that have to wait, up to the end record, and then closes its direction normally. The peer
// answers by closing the other direction, which ends the receive job. The owner and both jobs share the stream. When the last
// of them releases it, the connection is closed.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>

#include "foundation/streams/memory_streams.h"
#include "messages/core/message.h"
#include "messages/stream/room.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/run_time_information.h"
#include "process/threads/worker_pools.h"
#include "streams/core/memory_input_stream.h"
#include "streams/core/stream_chain.h"
#include "streams/core/typed_stream.h"

namespace dcsp_stream_queuedmsg {

class CDCSP_STREAM_QUEUEDMSG;

// The user of the stream. Both functions are called on the thread of the receive job, except that `Stop` calls `Disconnected`
// itself. An exception that leaves them on the receive job's thread is a fault that ends the process.
class Receiver {
public:
    virtual void Message_Received(CDCSP_STREAM_QUEUEDMSG& stream, std::unique_ptr<m::CMESSAGE> message) = 0;

    // The connection has ended. Called exactly once after `Start_Tasks` or `Stop`; the receiver is not used any more after this
    // call. If a message could not be decoded, this has been reported, and `reason` is null.
    virtual void Disconnected(CDCSP_STREAM_QUEUEDMSG& stream,
                              std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> reason) = 0;

protected:
    ~Receiver() = default;
};

// The differences between the kinds of connections.
struct Protocol {
    std::uint32_t message_kind; // the first word of a message's frame
    bool value_frames;          // whether frames of kind 5 are understood
    bool traced;                // whether debug categories can show the messages
    // For connections where anybody may be the peer: reads a message with its class, and refuses every class that such a peer
    // need not send. Refused bytes are not shown. Null: all classes are accepted.
    std::unique_ptr<m::CMESSAGE> (*read_only)(root_stream::ROOT_STREAM& stream) = nullptr;
    // For peers that must not slow down the sending threads: these only queue, and frames that wait together are sent together.
    // If more than this number of bytes would wait, the connection is aborted as overrun. 0: no limit.
    std::size_t queue_limit = 0;
};
inline constexpr Protocol kernel_client{4, true, true};

// A message in the form in which it is queued. So it is serialised only once for many streams of one protocol.
class PreparedMessage {
public:
    void assign(const Protocol& protocol, const m::CMESSAGE& message);
    std::span<const std::uint8_t> record() const { return record_.Data(); }

private:
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC record_;
};

class CDCSP_STREAM_QUEUEDMSG final : public std::enable_shared_from_this<CDCSP_STREAM_QUEUEDMSG> {
public:
    // The peer's name is part of thread names, trace lines, the debug categories "DBG.<name>.MSG.IN" and "DBG.<name>.MSG.OUT",
    // and the run-time-information object "Stream_QueuedMsg::<name>". The receiver must live until its `Disconnected` is
    // called.
    CDCSP_STREAM_QUEUEDMSG(const Protocol& protocol, std::unique_ptr<t3streamchain::Stream_Chain> chain, std::string name,
                           Receiver& receiver);
    ~CDCSP_STREAM_QUEUEDMSG();

    // Starts both jobs. Messages that were queued before are sent.
    void Start_Tasks(workertask::Task_Record send_task, workertask::Task_Record receive_task);
    // Ends a connection whose jobs cannot be started.
    void Stop();
    // Calls `Start_Tasks` with threads of these pools, or `Stop` when there are not enough threads. Returns false after `Stop`.
    bool start_or_stop(const std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>& send_pool,
                       const std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>& receive_pool);

    // Each of these functions writes or queues one record and returns. The messages of one thread are sent in its order.
    // Messages after the end record are dropped. If the serialisation of a message throws, the caller gets the exception, and
    // nothing is queued.
    void Send(const m::CMESSAGE& message);
    void Send(const PreparedMessage& message); // not traced
    void Send_End();
    // `value_message` contains a value message with its class's name, as `messages::write_with_class` writes it. The same bytes
    // can be sent to many clients.
    void Forward(std::span<const std::uint8_t> value_message, std::uint32_t client_id, std::uint32_t value_client_id);

    // Returns how many bytes the queue and the transport hold in memory.
    std::size_t Bytes_Waiting() const;
    // The kernel's queue has no limit. So a thread that sends a lot of data calls this function before each such message, with
    // the message's size, and without holding a lock that others need. It waits until less than 1 MiB of such data is in the
    // queue. All other messages do not count, so they cannot keep anybody waiting for ever. Only one thread at a time may do
    // this, until it has sent its message. Several small messages can share one call. The size must not be larger than what is
    // then sent: otherwise, the data does not count, and the queue has no limit again.
    //
    // A transport that keeps data in memory until the peer has acknowledged it may have 8 MiB of it. That is not less, because
    // a peer that has nothing to send acknowledges only once a second.
    Room Wait_For_Room(std::size_t size, std::chrono::milliseconds time);

    // Returns the time at which everything that was sent before this call has been written to the network.
    TimeToCome When_Written();
    // Waits until that time has come, but not longer than `most`; not at all if this is negative. Returns whether it has come.
    bool Wait_Until(const TimeToCome& time, std::chrono::milliseconds most);

    // Writes a frame at once, without a flush. Only for a connection whose send job does not run.
    void Write_Frame(const m::CMESSAGE& message);

    // Aborts the connection. Any thread may call it. The receive job sees the end, and everything that is still queued is
    // dropped.
    void Abort_Transport() const { chain_->Abort(); }

    // Aborts the connection because the peer is too slow. After that, nothing more is queued.
    void Overrun();
    bool overrun() const { return overrun_; }
    const std::string& Name() const { return name_; }
    const t3streamchain::Stream_Chain& chain() const { return *chain_; }
    std::int64_t Bytes_Out() const { return adapter_.Bytes_Written(); }
    std::int64_t Bytes_In() const { return adapter_.Bytes_Read(); }
    // The size of the message that the receiver is processing.
    std::int64_t Last_Frame_Size() const { return Bytes_In() - frame_start_; }
    std::uint64_t Messages_Queued() const { return messages_queued_; }
    std::uint64_t Messages_Received() const { return messages_received_; }

    // The silence of the peer, in milliseconds of one steady clock. The user of the stream calls `Note_Receive` when it has
    // received something.
    void Set_Last_Receive_Tick(std::int64_t tick);
    void Note_Receive(std::int64_t tick);
    std::int64_t Silence(std::int64_t tick);
    // A figure for diagnostics.
    std::int64_t Longest_Receive_Gap(std::int64_t tick); // includes the silence that lasts until `tick`

private:
    // A debug category that exists as long as this object.
    class Category {
    public:
        explicit Category(const std::string& name) : index_(debuginfo::Register(name)) {}
        ~Category() { debuginfo::Unregister(index_); }
        Category(const Category&) = delete;
        Category& operator=(const Category&) = delete;
        bool is_on() const { return debuginfo::Is_On(index_); }

    private:
        const std::int32_t index_;
    };
    class Job;

    void send_job();
    void receive_job();
    void Send_Loop();
    std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> Receive_Loop();
    std::unique_ptr<m::CMESSAGE> Read_Message();
    void report_undecodable() const;
    void queue(std::span<const std::uint8_t> record);
    std::size_t queued_bytes() const;
    void wait_for_transport();
    std::size_t large_data();
    void note_written(std::size_t bytes);
    void end_waiting();
    bool write_at_once(std::span<const std::uint8_t> frame);
    void report_lost(const errors::Failure& failure);
    void trace(const Category& category, std::string_view direction, const m::CMESSAGE& message) const;

    const Protocol protocol_;
    const std::string name_;
    Receiver& receiver_;

    // The order matters: at the end of the connection, these members are destroyed from the last to the first.
    const Category all_incoming_{"DBG.MSG.IN"}; // consoles also expect the names without the peer
    const Category all_outgoing_{"DBG.MSG.OUT"};
    const Category incoming_;
    const Category outgoing_;
    const std::unique_ptr<t3streamchain::Stream_Chain> chain_;
    t3stream_typedstream_wrapper::CT3STREAM_TO_TYPEDSTREAM adapter_;
    t3inputstream_mem::CT3INPUTSTREAM_MEM send_queue_{synchro::LockPlace::send_queue};
    std::atomic<std::uint64_t> written_ = 0; // how many bytes of the queue were written
    std::mutex write_lock_;                  // held while a frame is written; guards what follows
    bool senders_may_write_ = false;         // not before the send job begins, and not after a failure
    std::atomic<bool> overrun_ = false;
    const rti::executive::Registration information_;

    // Something that is reached when so many bytes of the queue were written.
    template <class T>
    struct Mark {
        std::uint64_t place;
        T value;
    };
    std::mutex progress_lock_; // guards what follows
    std::condition_variable progress_;
    bool sending_ended_ = false;
    std::deque<Mark<std::shared_ptr<std::atomic<std::int64_t>>>> times_; // that somebody wants to know
    std::deque<Mark<std::size_t>> large_data_;                           // the sizes of the messages that have got room

    std::int64_t frame_start_ = 0; // only for the receive job
    std::atomic<std::uint64_t> messages_queued_ = 0;
    std::atomic<std::uint64_t> messages_received_ = 0;

    std::mutex gap_lock_; // guards what follows
    std::int64_t Last_Receive_Tick_ = 0;
    std::int64_t Max_Receive_Gap_ = 0;
};

} // namespace dcsp_stream_queuedmsg
