// Facilities that the control system expects from an operating system, but that Linux does not have. Each constant or function
// here gives the answer of an operating system without the facility.
#pragma once

#include <cerrno>
#include <cstdint>
#include <string_view>

namespace platform::absent {

// Whether the operating system has at least this version. The version numbers are those of another operating system, so the
// answer is always False.
constexpr bool version_is_at_least(unsigned /*major*/, unsigned /*minor*/) { return false; }

// The answers to the use of each facility.
inline constexpr int other_account = ENOSYS; // programs and threads can only run under the account of this process
inline constexpr bool new_console = false;   // a process cannot open a new terminal
inline constexpr std::uint32_t window = 0;   // processes have no windows and no graphical objects
inline constexpr int other_desktop = ENOSYS; // there is only one desktop
inline constexpr std::string_view desktop_name = "Default";
inline constexpr int message_box_answer = 0;        // no message box is shown
inline constexpr std::string_view clipboard_text;   // there is no clipboard, so nothing is stored in it
inline constexpr bool sound_file = false;           // no sound file is played
inline constexpr bool user_sessions = false;        // a service cannot reach the sessions of users
inline constexpr std::string_view system_directory; // there are no such directories of the system
inline constexpr bool file_redirection = false;     // 32-bit programs see the same files as other programs
inline constexpr int services_elsewhere = ENOSYS;   // services cannot be installed or deleted on other computers
// The system also sends no events about power or devices.

} // namespace platform::absent
