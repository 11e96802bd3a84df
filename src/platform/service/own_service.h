// This process as a service of systemd: the reports to its manager, and the signals that come from there.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace platform::own_service {

// First of all, before any thread is made: one that has not blocked the manager's signals would end the process without a word.
// A manager has started the process when NOTIFY_SOCKET is set. The variable is taken away, so that programs which this one
// starts do not report in its place.
void start();
bool has_manager();
// For the main thread of a process that is no service after all: the signals end it as they end any program.
void unblock_signals();

// 0, or the system's error code when the manager's socket has no name that can be used.
int open();
// Lines such as "READY=1". False when they did not leave within a second.
bool report(std::string_view lines);

enum class Signal : std::uint8_t { terminate, interrupt, quit, hang_up };
// For one thread. Nothing once `end_waiting` has been called.
std::optional<Signal> wait_for_signal();
void end_waiting();

} // namespace platform::own_service
