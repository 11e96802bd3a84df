#include "messages/stream/queued_message_stream.h"

#include <algorithm>
#include <new>
#include <utility>

#include "base/checked.h"
#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/task_name.h"
#include "messages/core/class_registry.h"
#include "messages/m-o/values.h"
#include "platform/event.h"
#include "platform/thread.h"
#include "streams/core/data_streams.h"
#include "values/lines.h"

namespace dcsp_stream_queuedmsg {

using cono::Line_Kind;
using stream_buf::dynamic::CSTREAMBUFFERDYNAMIC;
using t3inputstream::CT3INPUTSTREAMEXCEPTION;

namespace {

constexpr std::uint32_t value_kind = 5;

constexpr std::chrono::milliseconds look_again{1}; // a transport does not report when it has sent or released its bytes

// Records of the send queue: the length of a frame as U32, and the frame. The end record is only the length 0.
void begin_record(CSTREAMBUFFERDYNAMIC& record) { root_stream::put(record, std::uint32_t{0}); }

void complete_record(CSTREAMBUFFERDYNAMIC& record) {
    const auto length = checked::to<std::uint32_t>(record.Length() - sizeof(std::uint32_t));
    std::ranges::copy(root_stream::to_bytes(length), record.Data().begin());
}

// Shows management consoles that this connection exists. The object has no commands.
class CRTIP_STREAM_QUEUEDMSG final : public rti::CDMRTIPROCESS {
public:
    explicit CRTIP_STREAM_QUEUEDMSG(const std::string& name) : name_("Stream_QueuedMsg::" + name) {}
    std::string Get_Name() const override { return name_; }
    std::string Process_Command(std::string_view) override {
        cono::Put_Line(name_ + " Unknown command.", Line_Kind::I);
        cono::Put_Line(name_ + "   Commands:", Line_Kind::I);
        cono::Put_Line(name_, Line_Kind::I);
        return {};
    }

private:
    const std::string name_;
};

} // namespace

void PreparedMessage::assign(const Protocol& protocol, const m::CMESSAGE& message) {
    record_.Reset();
    begin_record(record_);
    put(record_, protocol.message_kind);
    messages::write_with_class(record_, message);
    complete_record(record_);
}

// Keeps the stream alive while it runs one of the stream's jobs.
class CDCSP_STREAM_QUEUEDMSG::Job final : public workertask::TJOB {
public:
    using Body = void (CDCSP_STREAM_QUEUEDMSG::*)();
    Job(std::shared_ptr<CDCSP_STREAM_QUEUEDMSG> stream, std::string name, Body body)
        : stream_(std::move(stream)), name_(name + " <" + stream_->name_ + ">"), body_(body) {}

    void Execute() override {
        taskname::Set(name_);
        try {
            (*stream_.*body_)();
        } catch (...) {
            platform::report_escape("DCSP_Stream.NRClient." + name_);
        }
    }

private:
    const std::shared_ptr<CDCSP_STREAM_QUEUEDMSG> stream_;
    const std::string name_;
    const Body body_;
};

CDCSP_STREAM_QUEUEDMSG::CDCSP_STREAM_QUEUEDMSG(const Protocol& protocol, std::unique_ptr<t3streamchain::Stream_Chain> chain,
                                               std::string name, Receiver& receiver)
    : protocol_(protocol), name_(std::move(name)), receiver_(receiver), incoming_("DBG." + name_ + ".MSG.IN"),
      outgoing_("DBG." + name_ + ".MSG.OUT"), chain_(std::move(chain)), adapter_(chain_->Top().input, chain_->Top().output),
      information_(rti::executive::Register(std::make_shared<CRTIP_STREAM_QUEUEDMSG>(name_))) {}

CDCSP_STREAM_QUEUEDMSG::~CDCSP_STREAM_QUEUEDMSG() { rti::executive::Unregister(information_); }

void CDCSP_STREAM_QUEUEDMSG::Start_Tasks(workertask::Task_Record send_task, workertask::Task_Record receive_task) {
    const auto self = shared_from_this();
    auto send = std::make_unique<Job>(self, "IPC_SendToClient_Tsk", &CDCSP_STREAM_QUEUEDMSG::send_job);
    auto receive = std::make_unique<Job>(self, "IPC_ReceivFromClient_Tsk", &CDCSP_STREAM_QUEUEDMSG::receive_job);
    workertask::Run_Job(std::move(send_task), std::move(send));
    workertask::Run_Job(std::move(receive_task), std::move(receive));
}

void CDCSP_STREAM_QUEUEDMSG::Stop() {
    chain_->Top().output.Close();
    end_waiting();
    Abort_Transport();
    receiver_.Disconnected(*this, nullptr);
}

bool CDCSP_STREAM_QUEUEDMSG::start_or_stop(const std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>& send_pool,
                                           const std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>& receive_pool) {
    workertask::Task_Record send = workertask::Get_Task(send_pool);
    workertask::Task_Record receive = Is_Valid(send) ? workertask::Get_Task(receive_pool) : workertask::Task_Record{};
    if (Is_Valid(receive)) {
        Start_Tasks(std::move(send), std::move(receive));
        return true;
    }
    workertask::Return_Task(std::move(send));
    Stop();
    return false;
}

// --- sending

void CDCSP_STREAM_QUEUEDMSG::Send(const m::CMESSAGE& message) {
    trace(outgoing_, "STREAM OUT: ", message);
    PreparedMessage prepared;
    prepared.assign(protocol_, message);
    Send(prepared);
}

void CDCSP_STREAM_QUEUEDMSG::Send(const PreparedMessage& message) { queue(message.record()); }

void CDCSP_STREAM_QUEUEDMSG::Forward(std::span<const std::uint8_t> value_message, std::uint32_t client_id,
                                     std::uint32_t value_client_id) {
    CSTREAMBUFFERDYNAMIC record;
    begin_record(record);
    root_stream::Writer{record}(value_kind, client_id, value_client_id);
    record.Write(value_message);
    complete_record(record);
    queue(record.Data());
}

void CDCSP_STREAM_QUEUEDMSG::queue(std::span<const std::uint8_t> record) {
    const auto frame = record.subspan(sizeof(std::uint32_t));
    if (protocol_.queue_limit != 0) {
        if (overrun_) return;
        if (Bytes_Waiting() + frame.size() > protocol_.queue_limit) return Overrun();
        send_queue_.Append(record);
    } else if (!write_at_once(frame)) {
        send_queue_.Append(record);
    }
    messages_queued_.fetch_add(1, std::memory_order_relaxed);
}

void CDCSP_STREAM_QUEUEDMSG::Overrun() {
    overrun_ = true;
    Abort_Transport();
}

// The end record is never counted as written. So after it, no sender writes any more.
void CDCSP_STREAM_QUEUEDMSG::Send_End() {
    send_queue_.Append(root_stream::to_bytes(std::uint32_t{0}));
    end_waiting();
}

bool CDCSP_STREAM_QUEUEDMSG::write_at_once(std::span<const std::uint8_t> frame) try {
    std::unique_lock writing(write_lock_, std::defer_lock);
    // Another sender releases the lock sooner than the send job could be woken, so it is worth waiting. The send job may hold
    // the lock until the peer reads, but then bytes are queued, and the wait ends.
    platform::yield_until([&] { return queued_bytes() != 0 || writing.try_lock(); });
    if (!writing || queued_bytes() != 0 || !senders_may_write_ || !chain_->Top().output.Takes_At_Once(frame.size()))
        return false;
    senders_may_write_ = false;
    adapter_.Write(frame);
    chain_->Top().output.Flush();
    senders_may_write_ = true;
    return true;
} catch (const errors::Failure& failure) {
    report_lost(failure);
    return true;
}

void CDCSP_STREAM_QUEUEDMSG::Write_Frame(const m::CMESSAGE& message) {
    put(adapter_, protocol_.message_kind);
    messages::write_with_class(adapter_, message);
}

void CDCSP_STREAM_QUEUEDMSG::Send_Loop() {
    t3datainputstream::TDATAINPUTSTREAM records(send_queue_);
    {
        const std::scoped_lock writing(write_lock_);
        senders_may_write_ = true;
    }
    while (const std::size_t length = records.Read_U32()) {
        const std::size_t record = sizeof(std::uint32_t) + length;
        const std::scoped_lock writing(write_lock_);
        for (std::size_t rest = length; rest > 0;) {
            const auto piece = records.Read_View(rest);
            adapter_.Write(piece);
            rest -= piece.size();
        }
        const bool more_follow = protocol_.queue_limit != 0 && queued_bytes() > record;
        if (!more_follow) chain_->Top().output.Flush();
        wait_for_transport();
        note_written(record);
    }
}

void CDCSP_STREAM_QUEUEDMSG::send_job() try {
    Send_Loop();
    const std::scoped_lock writing(write_lock_);
    chain_->Top().output.Close();
} catch (const errors::Failure& failure) {
    report_lost(failure);
}

// A stream below has failed, as some do when the peer has disconnected. The receive job reports the end of the connection.
void CDCSP_STREAM_QUEUEDMSG::report_lost(const errors::Failure& failure) {
    cono::Put_Line("Sending to <" + name_ + "> has failed. Message = " + failure.what(), Line_Kind::E);
    end_waiting();
    Abort_Transport();
}

// --- what was sent, and when

std::size_t CDCSP_STREAM_QUEUEDMSG::queued_bytes() const {
    const std::uint64_t written = written_; // read first, because it never exceeds the other number
    return send_queue_.Appended() - written;
}

std::size_t CDCSP_STREAM_QUEUEDMSG::Bytes_Waiting() const {
    const std::size_t queued = queued_bytes(); // read first, because bytes move from the queue to the transport meanwhile
    const t3outputstream::Held held = chain_->Top().output.Bytes_Held();
    return queued + held.unsent + held.sent;
}

// For transports that do not wait for the network while they write.
void CDCSP_STREAM_QUEUEDMSG::wait_for_transport() {
    while (chain_->Top().output.Bytes_Held().unsent > t3outputstream::most_unsent) {
        std::unique_lock guard(progress_lock_);
        if (progress_.wait_for(guard, look_again, [&] { return sending_ended_; })) return;
    }
}

void CDCSP_STREAM_QUEUEDMSG::note_written(std::size_t bytes) {
    const std::scoped_lock guard(progress_lock_);
    written_ += bytes;
    for (; !times_.empty() && times_.front().place <= written_; times_.pop_front()) *times_.front().value = rt_util::Now();
    progress_.notify_all();
}

void CDCSP_STREAM_QUEUEDMSG::end_waiting() {
    const std::scoped_lock guard(progress_lock_);
    sending_ended_ = true;
    progress_.notify_all();
}

TimeToCome CDCSP_STREAM_QUEUEDMSG::When_Written() {
    const auto time = std::make_shared<std::atomic<std::int64_t>>(not_yet);
    const std::scoped_lock guard(progress_lock_);
    if (const std::uint64_t place = send_queue_.Appended(); place == written_) {
        *time = rt_util::Now();
    } else {
        times_.push_back({place, time});
    }
    return time;
}

bool CDCSP_STREAM_QUEUEDMSG::Wait_Until(const TimeToCome& time, std::chrono::milliseconds most) {
    std::unique_lock guard(progress_lock_);
    progress_.wait_for(guard, most, [&] { return *time != not_yet || sending_ended_; });
    return *time != not_yet;
}

// The size of the large messages that are still in the queue. The caller holds the lock.
std::size_t CDCSP_STREAM_QUEUEDMSG::large_data() {
    const std::uint64_t end = send_queue_.Appended(); // a message behind it was not sent, or its sender has written it
    std::erase_if(large_data_, [&](const auto& message) { return message.place <= written_ || message.place > end; });
    std::size_t size = 0;
    for (const auto& message : large_data_) size += message.value;
    return size;
}

Room CDCSP_STREAM_QUEUEDMSG::Wait_For_Room(std::size_t size, std::chrono::milliseconds time) {
    using Clock = std::chrono::steady_clock;
    constexpr std::size_t most_large_data = 1 << 20, most_in_transport = 8 << 20;
    const Clock::time_point end = Clock::now() + time;
    for (;;) {
        const t3outputstream::Held held = chain_->Top().output.Bytes_Held();
        const bool is_behind = held.unsent + held.sent >= most_in_transport;
        std::unique_lock guard(progress_lock_);
        if (sending_ended_) return Room::ended;
        if (!is_behind && large_data() < most_large_data) {
            large_data_.push_back({send_queue_.Appended() + size, size});
            return Room::free;
        }
        const Clock::time_point now = Clock::now();
        if (now >= end) return Room::full;
        progress_.wait_until(guard, is_behind ? std::min(end, now + look_again) : end);
    }
}

// --- receiving

std::unique_ptr<m::CMESSAGE> CDCSP_STREAM_QUEUEDMSG::Read_Message() {
    const auto kind = root_stream::get<std::uint32_t>(adapter_);
    if (kind == protocol_.message_kind) {
        return protocol_.read_only ? protocol_.read_only(adapter_) : messages::read_with_class<m::CMESSAGE>(adapter_);
    }
    if (kind != value_kind || !protocol_.value_frames) throw messages::UNKNOWN_CLASS("unknown kind of frame");

    const auto client_id = root_stream::get<std::uint32_t>(adapter_);
    const auto value_client_id = root_stream::get<std::uint32_t>(adapter_);
    auto value = messages::read_with_class<m::o::NV>(adapter_);
    value->header.clientId = client_id;
    value->idClient = value_client_id;
    return value;
}

std::unique_ptr<CT3INPUTSTREAMEXCEPTION> CDCSP_STREAM_QUEUEDMSG::Receive_Loop() {
    for (;;) {
        std::unique_ptr<m::CMESSAGE> message;
        try {
            adapter_.Reset();
            frame_start_ = Bytes_In();
            message = Read_Message();
        } catch (const std::bad_alloc&) {
            throw;
        } catch (const errors::STORAGE_ERROR&) {
            throw;
        } catch (const std::exception&) {
            // Only a failure of the stream itself leaves a reason. Without one, the peer has sent an invalid frame.
            auto reason = adapter_.Last_Error();
            if (!reason) report_undecodable();
            return reason;
        }
        trace(incoming_, "STREAM IN: ", *message);
        receiver_.Message_Received(*this, std::move(message));
        messages_received_.fetch_add(1, std::memory_order_relaxed);
    }
}

void CDCSP_STREAM_QUEUEDMSG::report_undecodable() const {
    cono::Put_Line("ReceivMessage - Unknown Message. Task:" + taskname::Get(), Line_Kind::E);
    if (protocol_.read_only) return;
    const auto bytes = adapter_.Captured_Bytes();
    const std::string_view raw(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    cono::Put_Line("CMessage'Class'Input EXCEPTION. Raw data: " +
                       krvu::sfutf8::From_Encoded(raw, charencoding::ENCODING::ISO_8859_1),
                   Line_Kind::E);
}

void CDCSP_STREAM_QUEUEDMSG::receive_job() {
    auto reason = Receive_Loop();
    Send_End(); // otherwise, the send job of a lost connection would wait for ever
    receiver_.Disconnected(*this, std::move(reason));
}

void CDCSP_STREAM_QUEUEDMSG::trace(const Category& category, std::string_view direction, const m::CMESSAGE& message) const {
    if (!protocol_.traced || !category.is_on()) return;
    cono::Put_Line(std::string(direction) + std::string(messages::External_Name(message)) + " <" + name_ + ">", Line_Kind::I);
}

// --- the peer's silence

void CDCSP_STREAM_QUEUEDMSG::Set_Last_Receive_Tick(std::int64_t tick) {
    const std::scoped_lock guard(gap_lock_);
    Last_Receive_Tick_ = tick;
}

void CDCSP_STREAM_QUEUEDMSG::Note_Receive(std::int64_t tick) {
    const std::scoped_lock guard(gap_lock_);
    Max_Receive_Gap_ = std::max(Max_Receive_Gap_, tick - Last_Receive_Tick_);
    Last_Receive_Tick_ = tick;
}

std::int64_t CDCSP_STREAM_QUEUEDMSG::Silence(std::int64_t tick) {
    const std::scoped_lock guard(gap_lock_);
    return tick - Last_Receive_Tick_;
}

std::int64_t CDCSP_STREAM_QUEUEDMSG::Longest_Receive_Gap(std::int64_t tick) {
    const std::scoped_lock guard(gap_lock_);
    Max_Receive_Gap_ = std::max(Max_Receive_Gap_, tick - Last_Receive_Tick_);
    return Max_Receive_Gap_;
}

} // namespace dcsp_stream_queuedmsg
