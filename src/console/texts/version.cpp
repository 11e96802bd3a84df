#include "console/texts/version.h"

#include <array>
#include <atomic>

#include "foundation/text/numbers/image.h"
#include "process/arguments/arguments.h"
#include "process/identity/process_kind.h"

namespace version_info {

namespace {

std::atomic<bool> State_Shown = false;

std::string after(std::string_view lead, std::string_view text) {
    return text.empty() ? std::string() : std::string(lead).append(text);
}

std::string kind_text() { return prockind::Own_Kind_Name().append(" (").append(Platform_Code()).append(")"); }

std::string workstation_number_text(std::int32_t active_passive) {
    const std::int32_t number = arguments::Workstation_Number;
    if (number == 0) return {};
    return "[" + number::decimal(number) + "]" + (active_passive == 0 ? " Active" : active_passive == 1 ? " Passive" : "");
}

std::string state_text(std::int32_t state, bool in_group) {
    static constexpr std::array<std::string_view, 6> names{"HS", "SBS", "CS", "SS", "FS", "TS"};
    if (state != 0) State_Shown = true;
    if (state >= 100) state -= 100;
    if (!in_group && !State_Shown) return {};
    const auto index = static_cast<std::uint32_t>(state);
    return index < names.size() ? after(" ", names[index]) : number::image(state);
}

std::string instance_text() { return after(" /DM", arguments::Kernel_Instance_Names[0].get()); }

} // namespace

std::string Full_Version() { return std::string(Version()) + ".s" + number::decimal(Version_Record.protocol); }

std::string Server_Suffix() { return after(", \\\\", arguments::Server_Name.get()); }

std::string Banner(std::string_view workstation, std::string_view application, std::int32_t state,
                   std::int32_t active_passive) {
    const std::string group = arguments::Redundancy_Group;
    std::string banner = kind_text() + after(" - ", application) + Server_Suffix() + after(" - ", workstation) +
                         workstation_number_text(active_passive) + after(arguments::Group_Multicast ? " /RD" : " /RF", group) +
                         state_text(state, !group.empty()) + instance_text();
    if (arguments::Server_Port != 3119) banner += " /P:" + number::decimal<std::int32_t>(arguments::Server_Port);
    if (arguments::Use_TCP) banner += " /TP";
    if (arguments::Use_TCP_Packed) banner += " (pack)";
    return banner;
}

std::string Short_Banner(std::string_view workstation) { return kind_text() + after(" - ", workstation) + instance_text(); }

} // namespace version_info
