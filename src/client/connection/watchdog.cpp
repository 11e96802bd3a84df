#include "client/connection/watchdog.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>

#include "client/connection/client_information.h"
#include "client/connection/disconnect.h"
#include "client/connection/kernel_stream.h"
#include "client/connection/reconnect.h"
#include "client/connection/send.h"
#include "client/put_line.h"
#include "console/faults/fatal_report.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "process/arguments/arguments.h"
#include "process/os/files_and_process.h"

namespace client {

namespace {

using cono::Line_Kind;
using errortolog::ERROR_KIND;

constexpr std::string_view task_name = "CLIENT.tSendWatchDog_Task";

// The number of ticks between two signs of life. Without a watchdog period, only figures about the process are sent, every 60
// ticks.
std::int32_t period_of(const TCONNECTIONSLOT& slot) { return slot.WDPeriod > 0 ? slot.WDPeriod : 60; }

void Send_WD() {
    m::WD sign_of_life;
    Send_Message(sign_of_life, {.priority = highest_priority});
    Send_Client_Info();
}

void give_up_kernel(TCONNECTIONSLOT& slot) {
    if (arguments::Offline_Allowed) {
        FreeConnect(slot.Number, slot.connectionSqId, true);
        return;
    }
    cono::Put_Line("ExitProcess(ErrorToLog.WD_ERROR)", Line_Kind::E);
    os_services::Terminate_Self(enumeration::code(ERROR_KIND::WD_ERROR));
}

// Tries to reconnect at every eleventh tick.
void restore(const TCONNECTIONSLOT& slot) {
    if (reconnection_ticks < 10) {
        ++reconnection_ticks;
        return;
    }
    RestoreConnect(slot.Number, slot.connectionSqId);
    reconnection_ticks = 0;
}

} // namespace

void Watchdog::Tick() {
    TCONNECTIONSLOT& slot = Connection_Slot(slot_);
    const synchro::Guard guard(slot.Lock);
    const bool changed = slot.connectionSqId != connection_number_;
    connection_number_ = slot.connectionSqId;
    if (changed && slot.State != TCONNECTIONSTATE::NOTCONNECTED) greet_new_connection(slot);
    switch (slot.State) {
    case TCONNECTIONSTATE::NOTCONNECTED: break;
    case TCONNECTIONSTATE::CONNECTED: watch_kernel(slot); break;
    case TCONNECTIONSTATE::WAITINGFORRECONNECT: restore(slot); break;
    }
}

void Watchdog::greet_new_connection(const TCONNECTIONSLOT& slot) {
    reconnection_ticks = 0;
    ticks_ = period_of(slot); // the first keep-alive goes out as soon as the process has its id
    taskname::Set(std::string(task_name) + " Server_Name= " + slot.Server1);
    cono::Put_Line(taskname::Get() + " change SqId status = " + std::string(enumeration::image(slot.State.load())),
                   Line_Kind::I);
}

void Watchdog::watch_kernel(TCONNECTIONSLOT& slot) {
    const bool has_watchdog = slot.WDPeriod > 0;
    if (has_watchdog && slot.Stream->Silence(receive_tick()) > std::int64_t{2000} * slot.WDPeriod) return give_up_kernel(slot);
    if (ticks_ < period_of(slot) || slot.ClientId == 0) {
        ++ticks_;
        return;
    }
    ticks_ = 0;
    if (has_watchdog) {
        Send_WD();
    } else {
        Send_Client_Info();
    }
}

void tSendWatchDog_Task(std::uint8_t slot, const std::stop_token& stop) {
    taskname::Set(task_name);
    cono::Put_Line(taskname::Get() + " started", Line_Kind::I);
    cono::Put_Line(taskname::Get() + ".Start kernelId=" + number::image(slot), Line_Kind::I);
    try {
        Watchdog watchdog(slot);
        std::mutex mutex;
        std::condition_variable_any stopped;
        std::unique_lock guard(mutex);
        for (;;) {
            stopped.wait_for(guard, stop, std::chrono::seconds(1), [] { return false; });
            if (stop.stop_requested()) break;
            watchdog.Tick();
        }
    } catch (...) {
        errortolog::Task_Crash(ERROR_KIND::THREAD_CRASH, std::current_exception(), "SendWatchDog_Task");
    }
    client::Put_Line(taskname::Get() + " END.", Line_Kind::D);
}

} // namespace client
