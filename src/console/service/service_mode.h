// The process as a service: it tells its manager how far it is, and ends in order when that asks for it.
//
//     Start_Service_Mode(hint, nullptr);
//     ... connect ...
//     Wait_For_Stop();
//     ... take leave ...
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

// The start argument /X asks for it. `decide_mode`, right after the arguments, takes that back when no manager has started the
// process.
bool In_Service_Mode();
void decide_mode();

using PowerCallback = std::unique_ptr<env_notifications::CENVANSWER> (*)(const env_notifications::CENVNOTIFICATION&);

// Starts the thread "servexec", and reports that the start may take so many milliseconds. Until the process has reported that
// it runs, a stop ends it at once with code 0: it may be waiting for the kernel for minutes.
void Start_Service_Mode(std::int32_t wait_hint, PowerCallback power_callback);
// Reports that it runs, and waits.
void Wait_For_Stop();

// Set by a stop: the operations on other services give up.
inline std::atomic<bool> Service_Operations_Abort = false;

// --- reports: True when the manager has got them, or when the process is no service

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

// A range error for a negative number. A service that has begun to stop never starts or runs again: that gives False.
bool Set_Status(State state, std::int32_t exit_code, std::int32_t wait_hint);
bool Report_Start_Pending(std::int32_t wait_hint); // nothing once it runs
bool Report_Running();
bool Report_Stop_Pending(std::int32_t wait_hint);
void Report_Stopped(std::int32_t exit_code);

// --- what the manager asks

// Serves its requests on the calling thread until the service has stopped, and gives 0; or at once the system's error code.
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
// 0 or `not_handled`.
std::uint32_t Control_Handler(Control control, PowerEvent event = {});

enum class ConsoleEvent : std::uint32_t { ctrl_c, ctrl_break, close, log_off = 5, shutdown };
// True when the event does not end the process.
bool Console_Handler(ConsoleEvent event);

// "OpenService(x) Error: 2 No such file or directory", and the same as an error line.
std::string error_text(std::string_view text, std::int32_t code);
void Report_Error(std::string_view text, std::int32_t code);

// The code for starting a service that runs; all others are the operating system's.
inline constexpr std::int32_t already_running = 1056;

} // namespace mainservice
