// Runs the process as a service: reports its state to the service manager, and ends it properly when the manager requests this.
//
//     Start_Service_Mode(hint, nullptr);
//     ... connect ...
//     Wait_For_Stop();
//     ... close the connection ...
//     Report_Stopped(0);
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/containers/notifications.h"
#include "platform/service/service_manager.h"

namespace mainservice {

using platform::service_manager::State;

inline constexpr std::string_view Service_Name = "Norda";

// The start argument /X selects the service mode. `decide_mode` is called immediately after the arguments have been read. It
// switches the service mode off if the process was not started by a service manager.
bool In_Service_Mode();
void decide_mode();

using PowerCallback = std::unique_ptr<env_notifications::CENVANSWER> (*)(const env_notifications::CENVNOTIFICATION&);

// Starts the thread "servexec", and reports that the start can take `wait_hint` milliseconds. If a stop request comes before
// the process has reported that it is running, the process ends immediately with exit code 0, because it could otherwise wait
// for the kernel for minutes.
void Start_Service_Mode(std::int32_t wait_hint, PowerCallback power_callback);
// Reports that the process is running, and waits for a stop request.
void Wait_For_Stop();

// Set by a stop request. It aborts the operations on other services (service_control.h).
inline std::atomic<bool> Service_Operations_Abort = false;

// --- reports; they return true if the manager has received them or if the process is not a service

struct TSERVICESTATUS {
    std::uint32_t service_type = 16;
    State current_state = State::unknown;
    std::uint32_t controls_accepted = 0;
    std::uint32_t exit_code = 0;
    std::uint32_t specific_exit_code = 0;
    std::uint32_t check_point = 0;
    std::uint32_t wait_hint = 0;
    bool operator==(const TSERVICESTATUS&) const = default;
};
TSERVICESTATUS Status();

// Throws a range error for a negative number. A service that is stopping or has stopped cannot start or run again: the function
// then returns false and changes nothing.
bool Set_Status(State state, std::int32_t exit_code, std::int32_t wait_hint);
bool Report_Start_Pending(std::int32_t wait_hint); // has no effect if the process is already running
bool Report_Running();
bool Report_Stop_Pending(std::int32_t wait_hint);
void Report_Stopped(std::int32_t exit_code);

// --- requests of the manager

// Handles the requests of the manager on the calling thread. Returns 0 when the service has stopped, or immediately an error
// code of the operating system if there is no connection to the manager.
std::int32_t Run_Dispatcher();

enum class Control : std::uint32_t { stop = 1, interrogate = 4, shutdown = 5, device_event = 11, power_event = 13 };
enum class PowerEvent : std::uint32_t {
    suspend = 4,
    resumed = 7,
    status_change = 10,
    resumed_alone = 18,
    setting_change = 32787
};
inline constexpr std::uint32_t not_handled = 120;
// Returns 0 or `not_handled`.
std::uint32_t Control_Handler(Control control, PowerEvent event = {});

enum class ConsoleEvent : std::uint32_t { ctrl_c, ctrl_break, close, log_off = 5, shutdown };
// Returns true if the event does not end the process.
bool Console_Handler(ConsoleEvent event);

// Both make a text like "OpenService(x) Error: 2 No such file or directory". `Report_Error` writes it as an error line.
std::string error_text(std::string_view text, std::int32_t code);
void Report_Error(std::string_view text, std::int32_t code);

// The error code for the start of a service that is already running. All other codes are those of the operating system.
inline constexpr std::int32_t already_running = 1056;

} // namespace mainservice
