#include "client/redundancy/server_list.h"

#include <utility>

#include "client/redundancy/kernel_table.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"
#include "process/settings/settings.h"
#include "streams/sockets/socket.h"
#include "values/lines.h"

namespace rd::client {

namespace {

constexpr std::int32_t last_entry = 10;

std::string group_key(std::string_view group) { return registrykey::Base_Key() + "Redundancy\\" + std::string(group); }

std::string within(std::size_t longest, const std::string& path, std::string value) {
    if (value.size() <= longest) return value;
    cono::Put_Line("The setting " + path + " is longer than" + number::image(longest) + " bytes and is ignored.",
                   cono::Line_Kind::E);
    return {};
}

std::string name_of(std::int32_t number) {
    const std::string path = Kernel_Key(number) + "Name";
    return within(80, path, registrykey::Read_String(path, ""));
}

std::string address_of(std::int32_t number, const char* value_name) {
    const std::string path = Kernel_Key(number) + value_name;
    return within(32, path, krvu::sfutf8::Trim(registrykey::Read_String(path, "")));
}

::client::ServerAddresses addresses_of(std::int32_t number) {
    return {address_of(number, "IPAddr1"), address_of(number, "IPAddr2")};
}

} // namespace

std::string Kernel_Key(std::int32_t number) {
    return group_key(state::Get_Group_Name()) + "\\Kernel_" + number::decimal(number) + "\\";
}

std::optional<::client::Redundancy::Member> Get_Server(std::int32_t number) {
    if (number < 1 || number > last_entry) return std::nullopt;
    std::string name = name_of(number);
    if (name.empty()) return std::nullopt;
    return ::client::Redundancy::Member{std::move(name), addresses_of(number)};
}

std::optional<::client::ServerAddresses> Find_Server(std::string_view name) {
    for (std::int32_t number = 1; number <= last_entry; ++number) {
        const std::string listed = name_of(number);
        if (listed.empty()) break;
        if (state::upper_case(listed) == name) return addresses_of(number);
    }
    return std::nullopt;
}

std::int32_t Find_Index_By_Address(std::uint32_t address) {
    for (std::int32_t number = 1; number <= last_entry && address != 0; ++number) {
        const std::string listed = address_of(number, "IPAddr1");
        if (listed.empty()) break;
        if (commsocket::Resolve_Address(listed) == address) return number;
    }
    return 0;
}

std::string Find_Name_By_Address(std::uint32_t address) {
    const std::int32_t number = Find_Index_By_Address(address);
    return number == 0 ? "" : state::upper_case(name_of(number));
}

bool Group_Key_Exists(std::string_view group) {
    return registrykey::Count_Entries(group_key(group)) != registrykey::EntryCounts{};
}

} // namespace rd::client
