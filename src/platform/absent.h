// What the system expects of its operating system and this one does not have. Each facility answers as it would where it is
// missing.
#pragma once

#include <cerrno>
#include <string_view>

namespace platform::absent {

// Whether the operating system has at least this version, in the numbering of the system's other platforms. This one is not
// part of it: its version is unknown.
constexpr bool version_is_at_least(unsigned /*major*/, unsigned /*minor*/) { return false; }

// The answer to every use of a facility.
inline constexpr bool sound = false; // nothing is played
inline constexpr bool shutdown = false;
inline constexpr bool shell = false;
inline constexpr std::string_view clipboard_text;
inline constexpr std::string_view special_folder; // nor has the system directories of its own
inline constexpr bool file_redirection = false;
inline constexpr int delete_at_restart = ENOSYS;
inline constexpr int other_account = ENOSYS; // programs run under that of this process
inline constexpr bool new_console = false;   // none can be had or left
inline constexpr int other_desktop = ENOSYS;
inline constexpr std::string_view desktop_name = "Default";
inline constexpr int message_box_answer = 0; // none is shown
inline constexpr bool user_sessions = false;
inline constexpr int services_of_other_computers = ENOSYS;
// Nor is there a power status to read, and no events of power or devices come.

} // namespace platform::absent
