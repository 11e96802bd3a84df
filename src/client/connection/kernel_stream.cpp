#include "client/connection/kernel_stream.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <memory>
#include <thread>
#include <utility>

#include "client/connection/disconnect.h"
#include "client/connection/receive.h"
#include "client/connection/send.h"
#include "client/dispatch/message_queue.h"
#include "console/texts/version.h"
#include "foundation/text/numbers/image.h"
#include "process/arguments/arguments.h"
#include "process/texts/transaction_kinds.h"
#include "streams/core/thread_pools.h"
#include "streams/tls/tls_settings.h"

namespace client {

namespace {

using dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG;

// The blocks of an upload can arrive faster than the disk can write them, and the message queue has no limit. So while the
// queue contains several megabytes of messages of this size, this function delays the reading of the next message. The delay is
// so short that the watchdog does not take the kernel for silent.
void let_processing_catch_up(std::int64_t message_size) {
    using namespace std::chrono_literals;
    constexpr std::int64_t most_bytes = 4 << 20, least_size = 256;
    const auto is_behind = [&] { return Queue_Count() * std::max(message_size, least_size) > most_bytes; };
    if (!is_behind()) return;
    const auto end = std::chrono::steady_clock::now() + 100ms;
    while (is_behind() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(500us);
}

// All streams to a kernel share this receiver. A new stream may receive messages before it is stored in the slot. These
// messages wait for the slot's lock, which the caller of `Open_Stream` holds.
class FromKernel final : public dcsp_stream_queuedmsg::Receiver {
public:
    void Message_Received(CDCSP_STREAM_QUEUEDMSG& stream, std::unique_ptr<m::CMESSAGE> message) override {
        const std::uint8_t kind = message->header.transKind;
        On_Stream_Message(stream, std::move(message));
        if (kind <= transstore::last_kind && transstore::Kind(kind).receiver != transstore::Side::NONE)
            let_processing_catch_up(stream.Last_Frame_Size());
    }
    void Disconnected(CDCSP_STREAM_QUEUEDMSG& stream, std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> reason) override {
        On_Stream_Disconnected(stream, reason.get());
    }
};
constinit FromKernel from_kernel;

} // namespace

std::chrono::seconds patience() {
    const std::int32_t period = arguments::Watchdog_Period;
    return std::chrono::seconds(2 * std::int64_t{period > 0 ? period : 60});
}

std::int32_t next_connection_number() {
    static std::atomic<std::int32_t> Connection_Counter = 0;
    return ++Connection_Counter;
}

TCONNECTRESULT Open_Stream(TCONNECTIONSLOT& slot, std::int32_t connection_number) {
    const ipc::KernelAddress address{slot.Transport.kind, slot.Server1, slot.Server2, arguments::Server_Port};
    const std::string own_description = client_and_process(slot.ConnectMsg) + " " + version_info::Full_Version();
    auto [result, chain] =
        ipc::connect_to_kernel(address, slot.Transport.packed, tls_params::Get_Params(tls_params::TTLSROLE::TLS_CLIENT_CONNECT),
                               own_description, patience());
    if (result != TCONNECTRESULT::CROK) return result;

    std::string name = "KERNEL" + number::decimal(slot.Number) + " " + chain->Description();
    const auto stream = std::make_shared<CDCSP_STREAM_QUEUEDMSG>(dcsp_stream_queuedmsg::kernel_client, std::move(chain),
                                                                 std::move(name), from_kernel);
    stream->Set_Last_Receive_Tick(receive_tick());
    if (!stream->start_or_stop(taskpool_pools::Small_Stack(), taskpool_pools::Big_Stack()))
        return TCONNECTRESULT::CRCONNECTERROR;
    slot.Stream = stream;
    slot.connectionSqId = connection_number;
    slot.AnswerPending = true;
    slot.State = TCONNECTIONSTATE::CONNECTED;
    return result;
}

void Send_Connect_Request(TCONNECTIONSLOT& slot) {
    Send_On(*slot.Stream, slot.ConnectMsg, {.priority = highest_priority, .slot = slot.Number});
    slot.Outgoing.set({slot.Stream, slot.connectionSqId});
}

} // namespace client
