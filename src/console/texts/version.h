// Which build this is, and the banner: one line that tells this process from others of its kind.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace version_info {

struct TVERSION {
    std::int32_t major;
    std::int32_t minor;
    std::int32_t build;
    std::int32_t protocol; // what peers compare before they talk to each other
};
inline constexpr TVERSION Version_Record{12, 0, 60, 280};

constexpr std::string_view Product_Text() { return "Norda"; }
constexpr std::string_view Version() { return "V12.00.060"; }
constexpr std::string_view Release() { return "A190308060-05"; }
constexpr std::string_view Release_Word() { return "RELEASE"; }
constexpr std::string_view Platform_Code() { return "w32"; } // peers know this one
constexpr std::string_view Version_Digits() { return "12.00.060.05"; }
constexpr std::string_view Major_Text() { return "12"; }
constexpr std::string_view Sub_Build() { return "00"; }
constexpr std::string_view Patch() { return "05"; }
std::string Full_Version(); // "V12.00.060.s280"

// ", \\SERVER", when the start arguments name one.
std::string Server_Suffix();

// The process's kind and what differs from a default start. `state` is the redundancy state; it is shown in a redundancy group,
// and always after it has once been other than 0. 100 more than a state is that state, shown from then on. `active_passive` is
// 0 for active, 1 for passive.
std::string Banner(std::string_view workstation, std::string_view application, std::int32_t state, std::int32_t active_passive);
std::string Short_Banner(std::string_view workstation);

} // namespace version_info
