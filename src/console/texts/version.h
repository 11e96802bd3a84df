// The version of the program, and the banner: a line of text that distinguishes this process from others of its kind.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace version_info {

struct TVERSION {
    std::int32_t major;
    std::int32_t minor;
    std::int32_t build;
    std::int32_t protocol; // peers compare this number when they connect
};
inline constexpr TVERSION Version_Record{12, 0, 60, 280};

constexpr std::string_view Product_Text() { return "Norda"; }
constexpr std::string_view Version() { return "V12.00.060"; }
constexpr std::string_view Release() { return "A190308060-05"; }
constexpr std::string_view Release_Word() { return "RELEASE"; }
constexpr std::string_view Platform_Code() { return "w32"; } // this is the code that peers know
constexpr std::string_view Version_Digits() { return "12.00.060.05"; }
constexpr std::string_view Major_Text() { return "12"; }
constexpr std::string_view Sub_Build() { return "00"; }
constexpr std::string_view Patch() { return "05"; }
std::string Full_Version(); // "V12.00.060.s280"

// Returns ", \\SERVER" if the start arguments contain the name of a server, otherwise an empty text.
std::string Server_Suffix();

// The kind of the process, and all start arguments that differ from the default. `state` is the redundancy state. It is shown
// in a redundancy group, and also outside a group after it was not 0 for the first time. A value of 100 or more means the state
// minus 100. `active_passive` is 0 for active and 1 for passive.
std::string Banner(std::string_view workstation, std::string_view application, std::int32_t state, std::int32_t active_passive);
std::string Short_Banner(std::string_view workstation);

} // namespace version_info
