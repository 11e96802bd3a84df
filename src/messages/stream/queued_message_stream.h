// Messages over one stream chain, in both directions.
//
//     frame         := 4:u32 message                              remote consoles use 3 in place of 4
//                    | 5:u32 clientId:u32 idClient:u32 message    a new value (M.O.NV or a descendant) for one client: the two
//                                                                 numbers replace those of the message
//     message       := name:text leading fields header fields     see messages/core/class_registry.h
//
// Frames have neither length nor end mark, so a reader that meets an unknown kind or class cannot go on: the connection ends.
//
//     auto stream = std::make_shared<CDCSP_STREAM_QUEUEDMSG>(kernel_client, std::move(chain), name, receiver);
//     stream->Start_Tasks(std::move(send_worker), std::move(receive_worker)); // or `Stop`, when there are none
//     stream->Send(message);                                                  // any thread; never waits for the peer
//     stream->Send_End();
//
// A message that can leave at once is written by its sender, so that no other thread has to wake up for it. The send job writes
// what has to wait, up to the end record, and then closes its direction in order; the peer answers by closing the other one,
// which ends the receive job. The owner and both jobs hold the stream; the last of them to let go closes the connection.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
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

// The side above. Both calls come on the thread of the receive job; what escapes them is a fault that ends the process.
class Receiver {
public:
    virtual void Message_Received(CDCSP_STREAM_QUEUEDMSG& stream, std::unique_ptr<m::CMESSAGE> message) = 0;

    // The end of the connection, exactly once after `Start_Tasks` or `Stop`. The receiver is not used any more after this call.
    // No reason is given for what could not be decoded, which has been reported.
    virtual void Disconnected(CDCSP_STREAM_QUEUEDMSG& stream,
                              std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> reason) = 0;

protected:
    ~Receiver() = default;
};

// What tells the kinds of connections apart.
struct Protocol {
    std::uint32_t message_kind; // the first word of a message's frame
    bool value_frames;          // whether frames of kind 5 are understood
    bool traced;                // whether debug categories can show the messages
    // For a peer that may be anybody: reads a message with its class, and refuses all but what such a peer has to say. Bytes
    // that are refused are not shown. Null: all classes.
    std::unique_ptr<m::CMESSAGE> (*read_only)(root_stream::ROOT_STREAM& stream) = nullptr;
    // For a peer that must cost its senders nothing: they only queue, and frames that wait together leave together. When more
    // than so many bytes would wait, the stream is overrun. 0: no limit.
    std::size_t queue_limit = 0;
};
inline constexpr Protocol kernel_client{4, true, true};

// A message in the form in which it is queued, so that it is serialised once for many streams of one protocol.
class PreparedMessage {
public:
    void assign(const Protocol& protocol, const m::CMESSAGE& message);
    std::span<const std::uint8_t> record() const { return record_.Data(); }

private:
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC record_;
};

class CDCSP_STREAM_QUEUEDMSG final : public std::enable_shared_from_this<CDCSP_STREAM_QUEUEDMSG> {
public:
    // The peer's name stands in thread names, trace lines, the debug categories "DBG.<name>.MSG.IN" and "DBG.<name>.MSG.OUT",
    // and the run-time-information object "Stream_QueuedMsg::<name>". The receiver must live until it is told of the end.
    CDCSP_STREAM_QUEUEDMSG(const Protocol& protocol, std::unique_ptr<t3streamchain::Stream_Chain> chain, std::string name,
                           Receiver& receiver);
    ~CDCSP_STREAM_QUEUEDMSG();

    // Starts both jobs. What was queued before is sent.
    void Start_Tasks(workertask::Task_Record send_task, workertask::Task_Record receive_task);
    // Ends a connection whose jobs cannot be started.
    void Stop();
    // The one or the other, with threads of these pools. False when it had to stop.
    bool start_or_stop(const std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>& send_pool,
                       const std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>& receive_pool);

    // These write or queue one record and return. Messages of one thread leave in its order; what comes after the end record is
    // dropped. What the message's serialisation raises reaches the caller, and nothing is queued.
    void Send(const m::CMESSAGE& message);
    void Send(const PreparedMessage& message); // not traced
    void Send_End();
    // The bytes are those of a value message with its class's name (`messages::write_with_class`); one copy can go to many
    // clients.
    void Forward(std::span<const std::uint8_t> value_message, std::uint32_t client_id, std::uint32_t value_client_id);

    // What the queue and the transport hold in memory.
    std::size_t Bytes_Waiting() const;
    // The kernel's queue has no limit. Who sends much waits between its messages, under no lock, until fewer than `limit` bytes
    // are before the next one. Up to 7 MiB that the peer only has to acknowledge do not count: they are in nobody's way, and a
    // peer with nothing to say acknowledges once a second.
    Room Wait_For_Room(std::size_t limit, std::chrono::milliseconds time);

    // Writes a frame at once. Only for a connection whose send job does not run, and without a flush.
    void Write_Frame(const m::CMESSAGE& message);

    // Gives the connection up, from any thread: the receive job sees its end, and what is still queued is dropped.
    void Abort_Transport() const { chain_->Abort(); }

    // Gives the connection up for a peer that does not keep up. Nothing more is queued.
    void Overrun();
    bool overrun() const { return overrun_; }
    const std::string& Name() const { return name_; }
    const t3streamchain::Stream_Chain& chain() const { return *chain_; }
    std::int64_t Bytes_Out() const { return adapter_.Bytes_Written(); }
    std::int64_t Bytes_In() const { return adapter_.Bytes_Read(); }
    // Of the message that the receiver is being given.
    std::int64_t Last_Frame_Size() const { return Bytes_In() - frame_start_; }
    std::uint64_t Messages_Queued() const { return messages_queued_; }
    std::uint64_t Messages_Received() const { return messages_received_; }

    // The silence of the peer, in milliseconds of one steady clock. Who uses the stream notes when it has received something.
    void Set_Last_Receive_Tick(std::int64_t tick);
    void Note_Receive(std::int64_t tick);
    std::int64_t Silence(std::int64_t tick);
    // A figure for diagnostics.
    std::int64_t Longest_Receive_Gap(std::int64_t tick); // with the silence that lasts until `tick`

private:
    // A debug category as long as the object lives.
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
    std::size_t bytes_before_the_next() const;
    void append(std::span<const std::uint8_t> record);
    void note_written(std::size_t bytes);
    void end_waiting();
    bool write_at_once(std::span<const std::uint8_t> frame);
    void report_lost(const errors::Failure& failure);
    void trace(const Category& category, std::string_view direction, const m::CMESSAGE& message) const;

    const Protocol protocol_;
    const std::string name_;
    Receiver& receiver_;

    // The end of the connection takes these down from the last to the first.
    const Category all_incoming_{"DBG.MSG.IN"}; // consoles expect to find the plain names, too
    const Category all_outgoing_{"DBG.MSG.OUT"};
    const Category incoming_;
    const Category outgoing_;
    const std::unique_ptr<t3streamchain::Stream_Chain> chain_;
    t3stream_typedstream_wrapper::CT3STREAM_TO_TYPEDSTREAM adapter_;
    t3inputstream_mem::CT3INPUTSTREAM_MEM send_queue_{synchro::LockPlace::send_queue};
    std::mutex write_lock_; // held while a frame is written
    // The records that are queued and not yet written. Before the send job begins, after the end record and after a failure it
    // is never 0, and then nobody else writes.
    std::atomic<std::uint32_t> unwritten_ = 1;
    std::atomic<bool> overrun_ = false;
    const rti::executive::Registration information_;

    std::atomic<std::size_t> queued_bytes_ = 0;
    std::atomic<std::uint32_t> waiting_for_room_ = 0; // threads
    std::mutex room_lock_;                            // guards what follows
    std::condition_variable room_changed_;
    bool sending_ended_ = false;

    std::int64_t frame_start_ = 0; // of the receive job
    std::atomic<std::uint64_t> messages_queued_ = 0;
    std::atomic<std::uint64_t> messages_received_ = 0;

    std::mutex gap_lock_; // guards what follows
    std::int64_t Last_Receive_Tick_ = 0;
    std::int64_t Max_Receive_Gap_ = 0;
};

} // namespace dcsp_stream_queuedmsg
