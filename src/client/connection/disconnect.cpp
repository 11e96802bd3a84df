#include "client/connection/disconnect.h"

#include <chrono>
#include <string>
#include <thread>
#include <utility>

#include "client/connection/connection_slot.h"
#include "client/connection/exit_process.h"
#include "client/connection/reconnect.h"
#include "client/connection/send.h"
#include "client/dispatch/hooks.h"
#include "client/dispatch/message_queue.h"
#include "client/put_line.h"
#include "client/redundancy/redundancy.h"
#include "client/transactions/transaction_store.h"
#include "console/faults/fatal_report.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "messages/m/connection.h"
#include "process/arguments/arguments.h"

namespace client {

namespace {

using cono::Line_Kind;
using t3inputstream::CT3INPUTSTREAMEXCEPTION;

constexpr std::chrono::seconds time_for_notice{1};

void end_transactions() {
    if (const auto store = transstore::data::pgTransStoreData()) store->Close_Store();
    transstore::data::Set_pgTransStoreData(nullptr);
}

// Ends the slot's connection, and tells the kernel if `farewell` says so. `none` means that the connection is lost.
void leave_kernel(TCONNECTIONSLOT& slot, TCONNECTIONSTATE next, Farewell farewell) {
    if (farewell != Farewell::none) Send_Disconnect(0, slot.Number, false);
    slot.Outgoing.set({});
    slot.State = next; // now, because the end of the process does not wait for a slot that is not connected
    const auto stream = std::exchange(slot.Stream, nullptr);
    if (!stream) return;
    if (farewell == Farewell::send_and_wait) std::this_thread::sleep_for(time_for_notice);
    // The send job writes the messages that are still queued, and then closes the connection. A lost connection is aborted
    // immediately. Otherwise, a kernel that neither reads nor answers would keep both jobs and the queue alive.
    stream->Send_End();
    if (farewell == Farewell::none) stream->Abort_Transport();
}

struct KernelLeft final : runnableaction::CRUNNABLEACTION {
    explicit KernelLeft(std::int32_t its_connection) : connection(its_connection) {}
    void Run() override {
        if (const auto hook = Kernel_Left_Hook.load()) hook(connection);
    }
    const std::int32_t connection;
};

void tell_group(const TCONNECTIONSLOT& slot) {
    if (!redundancy().Is_In_Group()) return;
    redundancy().SetCSIfHot(slot.KernelName);
    if (arguments::Group_Multicast) redundancy().Send_BCReqInfo();
    rd::Trace("Calling RD.Client.DisconnectFromKernel_CALLBACK to set bConnectIfHotFound to True");
    redundancy().DisconnectFromKernel_CALLBACK();
}

// Called when the process has lost its kernel.
void restore_or_end(TCONNECTIONSLOT& slot, const CT3INPUTSTREAMEXCEPTION* reason) {
    if (!arguments::Offline_Allowed) {
        end_transactions();
        Disconnect(slot.Number, Farewell::none, reason);
        cono::Put_Line("ExitProcess - Disconnected", Line_Kind::E);
        Exit_Process(enumeration::code(errortolog::ERROR_KIND::KERNEL_ERROR));
    } else if (slot.AnswerPending && redundancy().Is_In_Group() && !arguments::Group_Multicast) {
        FreeConnect(slot.Number, 0, false); // this kernel does not accept the process: try the next one immediately
        RestoreConnect(slot.Number, 0);
    } else {
        FreeConnect(slot.Number, slot.connectionSqId, true);
    }
}

} // namespace

void Send_Disconnect(std::int32_t header_word_2, std::uint8_t slot, bool wait) {
    m::CDISCONNECT notice;
    notice.header.headerInt2 = header_word_2;
    Send_Message(notice, {.priority = highest_priority, .slot = slot});
    if (wait) std::this_thread::sleep_for(time_for_notice);
}

bool FreeConnect(std::uint8_t slot_number, std::int32_t connection_number, bool stream_lost) {
    TCONNECTIONSLOT& slot = Connection_Slot(slot_number);
    const synchro::Guard guard(slot.Lock);
    if (connection_number != 0 && connection_number != slot.connectionSqId) return false;
    const TCONNECTIONSTATE state = slot.State;
    client::Put_Line("CLIENT.FreeConnect status=" + std::string(enumeration::image(state)) +
                         " connectionSqId = " + number::image(connection_number) + " from " + taskname::Get(),
                     Line_Kind::I);
    if (state != TCONNECTIONSTATE::CONNECTED) return state == TCONNECTIONSTATE::WAITINGFORRECONNECT;

    end_transactions();
    leave_kernel(slot, TCONNECTIONSTATE::WAITINGFORRECONNECT, stream_lost ? Farewell::none : Farewell::send_and_wait);
    tell_group(slot);
    constexpr std::uint32_t behind_all = 0;
    Post_Runnable_Action(std::make_shared<KernelLeft>(slot.connectionSqId), behind_all);
    return true;
}

void Disconnect(std::uint8_t slot_number, Farewell farewell, const CT3INPUTSTREAMEXCEPTION* reason) {
    TCONNECTIONSLOT& slot = Connection_Slot(slot_number);
    const synchro::Guard guard(slot.Lock);
    if (slot.State == TCONNECTIONSTATE::NOTCONNECTED) return;

    const bool connected = slot.State == TCONNECTIONSTATE::CONNECTED;
    cono::Put_Line(std::string("CLIENT.Disconnect from Norda Server START (") +
                       (connected ? "Connected" : "WaitingForReconnect") + ")",
                   Line_Kind::I);
    leave_kernel(slot, TCONNECTIONSTATE::NOTCONNECTED, farewell);
    slot.connectionSqId = 0;
    slot.RestoreToKnlIdx = 0;
    slot.RedundancyGroup.clear();
    slot.KernelName.clear();
    cono::Put_Line("CLIENT - Disconnect from Norda Server. " + (reason ? "Reason = " + reason->Message() + ". " : "") +
                       "Task = " + taskname::Get(),
                   Line_Kind::I);
}

void On_Stream_Disconnected(const dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream,
                            const CT3INPUTSTREAMEXCEPTION* reason) {
    if (reason) cono::Put_Line(reason->Message(), Line_Kind::E);
    TCONNECTIONSLOT& slot = Connection_Slot(0);
    const synchro::Guard guard(slot.Lock);
    if (slot.Stream.get() == &stream) restore_or_end(slot, reason);
}

} // namespace client
