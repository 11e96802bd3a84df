#include "process/arguments/options.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <utility>

#include "base/errors.h"
#include "foundation/text/bounded_text.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/integer_literal.h"
#include "process/arguments/arguments.h"
#include "process/arguments/help.h"
#include "process/arguments/parsing.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/memory_dumps.h"
#include "process/identity/client_names.h"
#include "process/locks/locks.h"
#include "process/os/files_and_process.h"
#include "process/texts/text_fields.h"
#include "values/lines.h"
#include "values/nrcalendar/calendar.h"

namespace argset {

namespace {

using krvu::sfutf8::utils::Equal_Ignore_Case;

// --- values

std::int32_t whole_integer(std::string_view value) {
    const std::optional<std::int32_t> number = integer_literal::whole(value);
    if (!number) throw errors::RANGE_ERROR("no integer");
    return *number;
}

std::int32_t in_range(std::int32_t number, std::int32_t low, std::int32_t high) {
    if (number < low || number > high) throw errors::RANGE_ERROR("number outside its range");
    return number;
}
constexpr std::int32_t largest = std::numeric_limits<std::int32_t>::max();

// --- actions for several options. Options that only other kinds of processes use have no effect, but their values are checked.

void no_action(std::string_view) {}

void incomplete(std::string_view) { throw errors::RANGE_ERROR("an option that needs another character"); }

template <std::int32_t bytes>
void check_length(std::string_view value) {
    krvu::sbutf8::Bounded<bytes> text(value);
}

void check_number(std::string_view value) { Get_Integer(value); }
void check_whole_number(std::string_view value) { whole_integer(value); }

template <auto& setting, auto constant>
void set_to(std::string_view) {
    setting = constant;
}

template <auto& setting>
void set_number(std::string_view value) {
    setting = Get_Integer(value);
}

// --- actions of single options

// The kinds of processes for which some options have another effect.
constexpr int time_zone_setter = 2, first_with_wide_console = 2, last_with_wide_console = 5;

void show_help(std::string_view) {
    const int kind = static_cast<int>(prockind::Own_Kind);
    const bool is_wide = kind >= first_with_wide_console && kind <= last_with_wide_console;
    arguments::Start_Message = cmdhelp::Show_Help(prockind::Own_Kind, is_wide ? 160 : 80);
}

template <bool on>
void switch_categories(std::string_view pattern) {
    debuginfo::Set_By_Pattern(pattern, on, true);
}

template <processdumper::DumpKind kind>
void watch_for_dumps(std::string_view) {
    processdumper::Start_Watch(kind);
}

void set_first_instance(std::string_view name) {
    arguments::Kernel_Instance_Given = true;
    if (!name.empty()) arguments::Kernel_Instance_Names[0] = name;
}

void set_selected_instance(std::string_view name) {
    arguments::Kernel_Instance_Names[static_cast<std::size_t>(arguments::Selected_Slot)] = name;
}

void select_slot(std::string_view value) { arguments::Selected_Slot = in_range(whole_integer(value), 0, 15); }

void set_database_watchdog(std::string_view value) {
    arguments::Database_Watchdog_Timeout = integer_literal::at_start(value).value_or(0);
}

void set_free_connection_attempts(std::string_view value) {
    arguments::Free_Connection_Attempts = std::max(integer_literal::at_start(value).value_or(0), 0);
}

void set_archive_size(std::string_view value) {
    in_range(Get_Integer(value), 0, largest);
    arguments::Offline_Allowed = true;
}

void check_archive_mode(std::string_view value) { in_range(Get_Integer(value), 1, 3); }

void set_language(std::string_view code) {
    using enum arguments::TLANGUAGE;
    static constexpr std::pair<std::string_view, arguments::TLANGUAGE> languages[]{
        {"SK", SK}, {"CZ", CZ}, {"GB", EN}, {"EN", EN}, {"RU", RU}, {"KZ", KZ}, {"RS", RS}};
    check_length<80>(code);
    for (const auto& [name, language] : languages) {
        if (Equal_Ignore_Case(code, name)) arguments::Language = language;
    }
}

void set_port(std::string_view value) { arguments::Server_Port = in_range(Get_Integer(value), 0, 65535); }

void set_redundancy_group(std::string_view group) {
    if (group.empty()) incomplete(group);
    arguments::Redundancy_Group = group;
}

void set_listed_redundancy_group(std::string_view group) {
    set_redundancy_group(group);
    arguments::Group_Multicast = false;
}

void set_servers(std::string_view names) {
    const std::size_t comma = names.find(',');
    arguments::Server_Name = names.substr(0, comma);
    if (comma != names.npos) arguments::Second_Server_Name = names.substr(comma + 1);
}

void set_time_zone(std::string_view hours) {
    if (static_cast<int>(prockind::Own_Kind) != time_zone_setter) throw errors::RANGE_ERROR("no waiting time");
    nrcalendar::Set_Local_Offsets(in_range(whole_integer(hours), -12, 12) * 3600, nrcalendar::Summer_Time_Shift());
}

void set_waiting_time(std::string_view value) {
    constexpr std::int32_t reserve = 9;
    const std::int32_t seconds = Get_Integer(value);
    if (seconds >= largest - reserve + 1) throw errors::RANGE_ERROR("waiting time too long");
    arguments::Server_Wait_Time = seconds;
    arguments::Server_Wait_Limit = seconds + reserve;
}

void set_workstation(std::string_view value) {
    arguments::Workstation_Name = value;
    const std::size_t comma = value.find(',');
    if (value.empty()) {
        const krvu::sbutf8::BOUNDED_64 host(os_services::Get_Local_Host_Name(false));
        arguments::Workstation_Name = uniqclientname::Make(host);
    } else if (comma != value.npos) {
        arguments::Workstation_Name = value.substr(0, comma);
        if (comma + 1 < value.size()) arguments::Workstation_Number = Get_Integer(value.substr(comma + 1));
    }
}

void set_service_mode(std::string_view value) {
    if (krvu::sfutf8::Char_Count(value) == 3) return; // options like "/XMLC" are for other processes of the system
    arguments::Service_Mode = in_range(Get_Integer(value), 0, 4);
}

// --- the table

enum class Match : std::uint8_t {
    WHOLE,          // the argument consists of the prefix and this name
    START,          // the argument begins with the prefix and this name
    START_AND_MORE, // as START, and a value must follow
    SLASH_AND_MORE, // as START_AND_MORE, and the prefix must be "/"
};

struct Option {
    std::string_view name;
    Match match;
    void (*action)(std::string_view value); // `value` is the text after the name
};

// The first matching row is used.
constexpr auto options = [] {
    using namespace arguments;
    using enum Match;
    using enum processdumper::DumpKind;
    return std::to_array<Option>({
        {"?", START, show_help},
        {"h", START, show_help},
        {"A", WHOLE, incomplete},
        {"AD", START, check_length<80>},
        {"AN", START, check_length<64>},
        {"AO", START, check_length<64>},
        {"AP", START, check_length<32>},
        {"B", START, check_number},
        {"CT", WHOLE, set_to<Take_Server_Time, false>},
        {"Child=", SLASH_AND_MORE, check_whole_number},
        {"D", WHOLE, incomplete},
        {"DP", WHOLE, set_to<Message_Trace, true>},
        {"DPR", WHOLE, set_to<Message_Trace_Mode, 0>},
        {"DPP", WHOLE, set_to<Message_Trace_Mode, 1>},
        {"DPA", WHOLE, set_to<Message_Trace_Mode, 2>},
        {"DW", START, set_to<Keep_Console_Window, true>},
        {"DM", START, set_first_instance},
        {"DUMP", WHOLE, watch_for_dumps<NORMAL>},
        {"DUMP_MEDIUM", WHOLE, watch_for_dumps<MEDIUM>},
        {"DUMP_FULL", WHOLE, watch_for_dumps<FULL>},
        {"DBSH", WHOLE, set_to<Shared_Database, true>},
        {"DBS", START_AND_MORE, set_number<Text_Column_Limit>},
        {"DBD", START, set_number<Queue_Log_Threshold>},
        {"E", WHOLE, incomplete},
        {"E+", START, switch_categories<true>},
        {"E-", START, switch_categories<false>},
        {"E", START, switch_categories<true>},
        {"FM", WHOLE, no_action},
        {"FS", START_AND_MORE, check_number},
        {"FI", START_AND_MORE, check_number},
        {"F", START, set_number<Watchdog_Period>},
        {"G", START, check_length<80>},
        {"K", WHOLE, incomplete},
        {"KDI", START_AND_MORE, check_length<80>},
        {"KD", START, set_database_watchdog},
        {"KS", START, set_free_connection_attempts},
        {"KX", START, set_to<Offline_Allowed, true>},
        {"KA", START, set_archive_size},
        {"KM", START, check_archive_mode},
        {"KC", START, check_length<32>},
        {"L", START, set_language},
        {"NQ", WHOLE, set_to<Quote_Identifiers, false>},
        {"P", WHOLE, incomplete},
        {"P:", START, set_port},
        {"R", WHOLE, incomplete},
        {"RO", START, set_to<Read_Only_Databases, true>},
        {"RD", START, set_redundancy_group},
        {"RF", START, set_listed_redundancy_group},
        {"Random=", SLASH_AND_MORE, check_whole_number},
        {"S", START, set_servers},
        {"TPP", START, set_to<Use_TCP_Packed, true>},
        {"TP", WHOLE, set_to<Use_TCP, true>},
        {"TP", START, no_action},
        {"TZ", START, set_time_zone},
        {"T", START, set_waiting_time},
        {"W", START, set_workstation},
        {"XP", WHOLE, no_action},
        {"XA", START, no_action},
        {"X", START, set_service_mode},
        {"Z", WHOLE, incomplete},
        {"ZS", START, select_slot},
        {"ZN", START_AND_MORE, set_selected_instance},
    });
}();

bool matches(const Option& option, std::string_view argument) {
    const std::string_view text = argument.substr(1);
    if (!text.starts_with(option.name)) return false;
    const bool has_value = text.size() > option.name.size();
    switch (option.match) {
    case Match::WHOLE: return !has_value;
    case Match::START: return true;
    case Match::START_AND_MORE: return has_value;
    case Match::SLASH_AND_MORE: return has_value && argument.starts_with('/');
    }
    return false;
}

// --- options outside the table

void set_application(std::string_view argument) {
    if (!arguments::Application_Name.get().empty()) {
        cono::Put_Line("Cannot use parameter '/C' together with '@'. '/C' ignored.", cono::Line_Kind::W);
    } else if (krvu::sfutf8::Char_Count(argument) >= 4) {
        arguments::Application_Name = argument.substr(2);
    }
}

void set_spin_count(std::string_view value) {
    const std::int32_t count = strutils::Integer_Or_Default(value, -1);
    synchro::Set_Spin_Count(count);
    cono::Put_Line("CSSPINCOUNT =" + number::image(count), cono::Line_Kind::I);
}

} // namespace

void apply_option(std::string_view argument, bool Accept_Application_Option) {
    const std::size_t sign = argument.find('=');
    if (sign != argument.npos && Equal_Ignore_Case(argument.substr(0, sign), "--CSSPINCOUNT")) {
        return set_spin_count(argument.substr(sign + 1));
    }
    if (Accept_Application_Option && argument[1] == 'C') return set_application(argument);
    const auto option = std::ranges::find_if(options, [&](const Option& row) { return matches(row, argument); });
    if (option != options.end()) option->action(argument.substr(1 + option->name.size()));
}

} // namespace argset
