// What the system expects of its operating system and this one does not have. Each facility answers as it would where it is
// missing.
#pragma once

#include <cerrno>
#include <cstdint>
#include <string_view>

namespace platform::absent {

// Whether the operating system has at least this version, in the numbering of the system's other platforms. This one is not
// part of it: its version is unknown.
constexpr bool version_is_at_least(unsigned /*major*/, unsigned /*minor*/) { return false; }

// The answer to every use of a facility.
inline constexpr int other_account = ENOSYS; // programs and threads run under the account of this process
inline constexpr bool new_console = false;   // a process cannot get a terminal that it was not started with
inline constexpr std::uint32_t window = 0;   // no process has one, nor graphical objects
inline constexpr int other_desktop = ENOSYS; // there is one desktop
inline constexpr std::string_view desktop_name = "Default";
inline constexpr int message_box_answer = 0;        // none is shown
inline constexpr std::string_view clipboard_text;   // nothing is kept for other programs
inline constexpr bool sound_file = false;           // none is played
inline constexpr bool user_sessions = false;        // a service cannot reach them
inline constexpr std::string_view system_directory; // nor the system's other folders without a counterpart
inline constexpr bool file_redirection = false;     // programs of 32 bits see the same files
inline constexpr int services_elsewhere = ENOSYS;   // on other computers none can be installed or deleted
// Nor do events of power or devices come.

} // namespace platform::absent
