#include "streams/connection/listener.h"

#include <exception>
#include <memory>
#include <string>
#include <utility>

#include "console/faults/fatal_report.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "platform/network/socket_error.h"
#include "platform/process_figures.h"
#include "process/diagnostics/debug_categories.h"
#include "process/os/files_and_process.h"
#include "streams/connection/connection_failure.h"
#include "streams/core/thread_pools.h"
#include "streams/sockets/tcp_sockets.h"
#include "values/lines.h"

namespace ipc::server {

using commsocket::TSOCKET;
using errortolog::ERROR_KIND;

namespace {

constexpr std::string_view task_name = "IPC.SERVER.ListenTcpIPClients_Tsk";

void report(const std::string& text) { cono::Put_Line(std::string(task_name) + ": " + text, cono::Line_Kind::E); }

class TTASKCONTEXT_ACCEPT final : public workertask::TJOB {
public:
    TTASKCONTEXT_ACCEPT(TSOCKET socket, dcsd_sockaccept::CDCSD_SOCKACCEPT& dispatcher)
        : Socket_(std::move(socket)), Dispatcher_(dispatcher) {}

    // If nobody takes over the socket, it is closed when the job is destroyed.
    void Execute() override try {
        taskname::Set("IPC.SERVER.TTaskContext_Accept");
        Dispatcher_.DispatchSockAccept(Socket_);
    } catch (...) {
        report_connection_failure("Connection from " + std::string(Socket_.Host), "TTcpIpResolve_Task");
    }

private:
    const TSOCKET Socket_;
    dcsd_sockaccept::CDCSD_SOCKACCEPT& Dispatcher_;
};

} // namespace

void Unit_Start() { debuginfo::Set(debuginfo::Register("DBG.IPC.SERVER"), true, true); }

std::optional<std::int32_t> TLISTENER::Start_Listener(std::int32_t port) {
    const auto bound = dico_commsock::CreateListenSocket(Listen_Socket_, port);
    if (!bound) return std::nullopt;
    Listen_Socket_.Port = port_ = *bound;
    try {
        Listener_Task_ = {"listener", 64'000, [this] { ListenTcpIPClients_Tsk(); }};
    } catch (const errors::STORAGE_ERROR&) {
        Listen_Socket_.Handle.close(); // the system cannot create another thread
        return std::nullopt;
    }
    return bound;
}

void TLISTENER::Stop_Listener() {
    {
        const std::scoped_lock guard(lock_);
        Stop_ = true;
        Listen_Socket_.Handle.close(); // ends the accept call that is waiting
    }
    stopping_.notify_all();
    if (Listener_Task_.joinable()) Listener_Task_.join();
}

bool TLISTENER::stopped() {
    const std::scoped_lock guard(lock_);
    return Stop_;
}

void TLISTENER::pause() {
    std::unique_lock guard(lock_);
    stopping_.wait_for(guard, pause_, [&] { return Stop_; });
}

void TLISTENER::ListenTcpIPClients_Tsk() try {
    taskname::Set(task_name);
    try {
        accept_connections();
    } catch (const commsocket::common::E_WSA_ENOTSOCK&) {
        if (!stopped()) throw;
    }
} catch (...) {
    errortolog::Task_Crash(ERROR_KIND::THREAD_CRASH, std::current_exception(), task_name);
}

void TLISTENER::accept_connections() {
    for (std::int32_t failures = 0; !stopped();) {
        TSOCKET client;
        int error = 0;
        if (commsocket::WaitForClient(Listen_Socket_, client, &error)) {
            hand_over(std::move(client));
            failures = 0;
            continue;
        }
        if (stopped()) return;
        if (error != platform::socket_error::no_descriptors) ++failures;
        report("WaitForClient error" + number::image(failures));
        if (failures < 3) {
            pause();
        } else {
            listen_again();
            failures = 0;
        }
    }
}

void TLISTENER::hand_over(TSOCKET client) {
    // Otherwise, callers that send nothing could use up all descriptors or threads, and the process could open no files, logs
    // or databases.
    const bool may_stay = !platform::descriptors_run_short(client.Handle.number()) && taskpool_pools::has_room_for_callers();
    dico_commsock::Set_No_Delay(client, true);
    dico_commsock::notice_lost_peer(client);
    workertask::Task_Record task = may_stay ? workertask::Get_Task(taskpool_pools::Small_Stack()) : workertask::Task_Record();
    if (workertask::Is_Valid(task)) {
        workertask::Run_Job(std::move(task), std::make_unique<TTASKCONTEXT_ACCEPT>(std::move(client), Dispatcher_));
    } else {
        commsocket::CloseSocketCon(client);
    }
}

void TLISTENER::listen_again() {
    for (int attempt = 1; attempt <= 10; ++attempt) {
        if (replace_socket()) return report("CreateListenSocket OK");
        report("error relistening");
        pause();
        if (stopped()) return;
    }
    report("exit process");
    os_services::Terminate_Self(1);
}

bool TLISTENER::replace_socket() {
    report("CloseSocketCon");
    Listen_Socket_.Handle.close();
    report("CreateListenSocket");
    TSOCKET fresh;
    if (!dico_commsock::CreateListenSocket(fresh, port_)) return false;
    const std::scoped_lock guard(lock_);
    if (!Stop_) Listen_Socket_ = std::move(fresh);
    return true;
}

} // namespace ipc::server
