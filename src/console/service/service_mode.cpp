#include "console/service/service_mode.h"

#include <cerrno>
#include <mutex>

#include "base/checked.h"
#include "base/enumeration.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "platform/event.h"
#include "platform/power_source.h"
#include "platform/service/own_service.h"
#include "platform/thread.h"
#include "process/arguments/arguments.h"
#include "process/os/files_and_process.h"
#include "process/os/system_forms.h"
#include "values/lines.h"

namespace mainservice {

namespace own_service = platform::own_service;

namespace {

constexpr std::int32_t no_manager = ENOTCONN;

struct Service {
    // These events are never reset, because otherwise a stop request could be lost if it comes immediately after the start.
    platform::Event Started{platform::EventState::NOT_SIGNALLED, platform::EventReset::MANUAL};
    platform::Event Stop_Requested{platform::EventState::NOT_SIGNALLED, platform::EventReset::MANUAL};
    std::atomic<PowerCallback> power_callback = nullptr;
    std::atomic<bool> has_run = false;

    std::recursive_mutex lock; // protects the members below, and keeps the reports in order
    TSERVICESTATUS status;
    std::uint32_t check_points = 0;
};

Service& service() {
    static Service& the_service = *new Service;
    return the_service;
}

// The text that is sent to the service manager. It does not contain the exit code, because the manager gets that from the
// process.
std::string report_of(const TSERVICESTATUS& status) {
    const std::string more_time = "EXTEND_TIMEOUT_USEC=" + number::decimal(std::uint64_t{status.wait_hint} * 1000);
    switch (status.current_state) {
    case State::start_pending: return more_time + "\nSTATUS=Starting";
    case State::running: return "READY=1\nSTATUS=Running";
    case State::stop_pending: return "STOPPING=1\n" + more_time + "\nSTATUS=Stopping";
    default: return "STOPPING=1\nSTATUS=Stopped";
    }
}

bool is_ending(State state) { return state == State::stop_pending || state == State::stopped; }

void say_that_stop_came() { cono::Put_Line("STOP or SHUTDOWN command was received from Service Manager.", cono::Line_Kind::I); }

void stop() {
    Control_Handler(Control::stop);
    if (service().has_run) return;
    // The process is still starting. While the main thread connects to the kernel, it holds the lock of the connection, and
    // there is no connection yet that must be closed. So the process can end here.
    say_that_stop_came();
    Report_Stopped(0);
    os_services::Terminate_Self(0);
}

void Service_Main() {
    using enum own_service::Signal;
    service().Started.set();
    while (const auto signal = own_service::wait_for_signal()) {
        const auto event = signal == interrupt ? ConsoleEvent::ctrl_c
                           : signal == quit    ? ConsoleEvent::ctrl_break
                                               : ConsoleEvent::close;
        if (signal == terminate || !Console_Handler(event)) stop();
    }
}

void tServiceExec_Task() {
    taskname::Set("tServiceExec_Task");
    const std::int32_t error = Run_Dispatcher();
    if (error == no_manager) {
        arguments::Service_Mode = 0;
        service().Started.set();
    } else if (error != 0) {
        Report_Error("Error StartServiceCtrlDispatcher", error);
        Service_Main(); // the manager receives no reports, but can still stop the process
    }
}

std::uint32_t on_power_event(PowerEvent event) {
    const PowerCallback callback = service().power_callback;
    if (callback && event == PowerEvent::suspend) callback(env_notifications_power::CEN_APMSUSPEND{});
    if (callback && event == PowerEvent::resumed_alone) callback(env_notifications_power::CEN_APMRESUME{});
    if (callback && event == PowerEvent::status_change) {
        env_notifications_power::CEN_APMPOWERSTATUSCHANGE change;
        change.AC_Line_Status = enumeration::code(platform::power_source());
        callback(change);
    }
    switch (event) {
    case PowerEvent::suspend:
    case PowerEvent::resumed:
    case PowerEvent::status_change:
    case PowerEvent::resumed_alone:
    case PowerEvent::setting_change: return 0;
    }
    return not_handled;
}

} // namespace

bool In_Service_Mode() { return arguments::Service_Mode != 0; }

void decide_mode() {
    if (!own_service::has_manager()) arguments::Service_Mode = 0;
    if (!In_Service_Mode()) own_service::unblock_signals();
}

void Start_Service_Mode(std::int32_t wait_hint, PowerCallback power_callback) {
    service().power_callback = power_callback;
    platform::Thread("servexec", 12'000'000, tServiceExec_Task);
    service().Started.wait(std::nullopt);
    Report_Start_Pending(wait_hint);
}

void Wait_For_Stop() {
    Report_Running();
    service().Stop_Requested.wait(std::nullopt);
    say_that_stop_came();
}

TSERVICESTATUS Status() {
    const std::scoped_lock guard(service().lock);
    return service().status;
}

bool Set_Status(State state, std::int32_t exit_code, std::int32_t wait_hint) {
    if (exit_code < 0 || wait_hint < 0) checked::fail("a negative number in a service's status");
    if (!In_Service_Mode()) return true;
    Service& own = service();
    const std::scoped_lock guard(own.lock);
    if (is_ending(own.status.current_state) && !is_ending(state)) return false;
    constexpr std::uint32_t stop_shutdown_and_power = 69, specific_error = 1066;
    own.status = {
        .current_state = state,
        .controls_accepted = state == State::start_pending ? 0 : stop_shutdown_and_power,
        .exit_code = exit_code == 0 ? 0 : specific_error,
        .specific_exit_code = static_cast<std::uint32_t>(exit_code),
        .check_point = state == State::running || state == State::stopped ? 0 : ++own.check_points,
        .wait_hint = static_cast<std::uint32_t>(wait_hint),
    };
    if (state == State::running) own.has_run = true;
    return own_service::report(report_of(own.status));
}

bool Report_Start_Pending(std::int32_t wait_hint) {
    const std::scoped_lock guard(service().lock);
    return service().status.current_state == State::running || Set_Status(State::start_pending, 0, wait_hint);
}

bool Report_Running() { return Set_Status(State::running, 0, 0); }

bool Report_Stop_Pending(std::int32_t wait_hint) { return Set_Status(State::stop_pending, 0, wait_hint); }

void Report_Stopped(std::int32_t exit_code) {
    Set_Status(State::stopped, exit_code, 0);
    own_service::end_waiting();
}

std::int32_t Run_Dispatcher() {
    if (!own_service::has_manager()) return no_manager;
    if (const int error = own_service::open()) return error;
    Service_Main();
    return 0;
}

std::uint32_t Control_Handler(Control control, PowerEvent event) {
    switch (control) {
    case Control::stop:
    case Control::shutdown:
        Service_Operations_Abort = true;
        Report_Stop_Pending(10'000);
        service().Stop_Requested.set();
        return 0;
    case Control::interrogate: return 0;
    case Control::power_event: return on_power_event(event);
    default: return not_handled;
    }
}

bool Console_Handler(ConsoleEvent event) { return event <= ConsoleEvent::close; }

std::string error_text(std::string_view text, std::int32_t code) {
    return std::string(text) + " Error:" + number::image(code) + " " +
           os_services_windows::Format_System_Error(code == already_running ? EALREADY : code);
}

void Report_Error(std::string_view text, std::int32_t code) { cono::Put_Line(error_text(text, code), cono::Line_Kind::E); }

} // namespace mainservice
