// This process as a service of systemd: reports to the service manager, and receives its signals.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace platform::own_service {

// Prepares for a service manager, if the environment variable NOTIFY_SOCKET shows that there is one. Must be called before any
// thread is created: the manager's signals are blocked here, and a thread that has not blocked them would let them end the
// process without a report. Also removes the variable, so that programs that this process starts do not report in its place.
void start();
bool has_manager();
// Called by the main thread when the process does not run as a service after all. The signals then end the process as usual.
void unblock_signals();

// Opens the connection to the manager. Returns 0 or the system's error code, for example when the name of the manager's socket
// is invalid.
int open();
// Sends lines such as "READY=1" to the manager. Returns False when they could not be sent within a second.
bool report(std::string_view lines);

enum class Signal : std::uint8_t { terminate, interrupt, quit, hang_up };
// Waits for the next signal of the manager. Only one thread may call this. Returns nothing after `end_waiting` has been called.
std::optional<Signal> wait_for_signal();
void end_waiting();

} // namespace platform::own_service
