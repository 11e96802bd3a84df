#include "quillon/diagnostics/harkcmd.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <exception>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "client/connection/connection_slot.h"
#include "client/connection/send.h"
#include "console/hub/hub.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/line_parser.h"
#include "foundation/text/numbers/image.h"
#include "process/texts/text_fields.h"
#include "quillon/diagnostics/connect_listing.h"
#include "quillon/diagnostics/performance_watchdog.h"
#include "quillon/reports/durations.h"
#include "quillon/reports/handle_listing.h"
#include "quillon/state/handle_registry.h"

namespace harkcmd {

namespace {

using krvu::sfutf8::utils::To_Upper;
using mess32::TTRANSSTATUS;

using Arguments = std::span<const std::string>; // the words after the command

struct Outcome {
    TTRANSSTATUS status;
    std::string text = {};
};

Outcome done(bool has_worked = true) { return {has_worked ? TTRANSSTATUS::TR_SUCCESS : TTRANSSTATUS::TR_ERROR}; }
Outcome error(std::string text) { return {TTRANSSTATUS::TR_ERROR, std::move(text)}; }
Outcome ignored(std::string text) { return {TTRANSSTATUS::TR_IGNORED, std::move(text)}; }
Outcome too_many_arguments() { return error("Invalid number of arguments"); }

bool is_keyword(const std::string& word, std::string_view keyword) { return To_Upper(word) == keyword; }

std::optional<std::int32_t> seconds_of(const std::string& word) {
    const std::optional<std::int32_t> seconds = strutils::Parse_Integer(word);
    return seconds >= 0 ? seconds : std::nullopt;
}

// --- listings

// Without arguments, or with "DETAIL" alone, a listing is about all databases.
bool names_no_database(Arguments arguments) {
    return arguments.empty() || (arguments.size() == 1 && is_keyword(arguments[0], "DETAIL"));
}

Outcome Show_Handle(Arguments arguments) {
    if (arguments.size() > 2) return too_many_arguments();
    if (arguments.size() == 2 && !is_keyword(arguments[1], "INFO")) {
        return error("Expected 'INFO' as second argument, found " + arguments[1]);
    }
    return done(utility::Show_Handle(arguments.empty() ? "*" : arguments[0], arguments.size() == 2));
}

Outcome Show_Connect(Arguments arguments) {
    if (arguments.size() > 3) return too_many_arguments();
    if (names_no_database(arguments)) return done(utility::Show_Connect("*", 0, !arguments.empty()));
    if (arguments.size() == 1) return done(utility::Show_Connect(arguments[0], 0, false));
    if (arguments.size() == 2 && is_keyword(arguments[1], "DETAIL")) return done(utility::Show_Connect(arguments[0], 0, true));

    const std::optional<std::int32_t> connection = strutils::Parse_Integer(arguments[1]);
    if (!connection) return error("Expected 'DETAIL' or connect ID as second argument, found " + arguments[1]);
    if (arguments.size() == 3 && !is_keyword(arguments[2], "DETAIL")) {
        return error("Expected 'DETAIL' as third argument, found " + arguments[2]);
    }
    return done(utility::Show_Connect(arguments[0], *connection, arguments.size() == 3));
}

Outcome Time_Statistics(Arguments arguments) {
    if (arguments.size() > 2) return too_many_arguments();
    if (names_no_database(arguments)) return done(utility::Time_Statistics("*", !arguments.empty()));
    if (arguments.size() == 2 && !is_keyword(arguments[1], "DETAIL")) {
        return error("Expected 'DETAIL' as second argument, found " + arguments[1]);
    }
    return done(utility::Time_Statistics(arguments[0], arguments.size() == 2));
}

// --- limits for slow requests. It is not an error if the mask fits no database.

template <bool (*set_limit)(const utility::TSETWATCHDOG&)>
Outcome Set_Watchdog(Arguments arguments) {
    if (arguments.size() == 3 && !is_keyword(arguments[2], "NONTRANS"))
        return error("Expected 'NONTRANS', found " + arguments[2]);
    if (arguments.size() != 2 && arguments.size() != 3)
        return error("Expecting 2 arguments, found" + number::image(arguments.size()));
    const std::optional<std::int32_t> seconds = seconds_of(arguments[1]);
    if (!seconds) return error("Expected a non-negative integer as 'seconds', found " + arguments[1]);
    set_limit({.mask = arguments[0], .seconds = *seconds, .only_outside_transactions = arguments.size() == 3});
    return done();
}

// --- monitors

// The commands for both monitors have the same syntax. But for connections, nothing is recorded, and no report can be written.
enum class Monitored : bool { transactions, connections };

std::optional<std::int32_t> monitored_id(const std::string& word) {
    if (is_keyword(word, "ALL")) return 0;
    std::uint32_t id = 0;
    const auto [end, failure] = std::from_chars(word.data(), word.data() + word.size(), id);
    if (failure != std::errc() || end != word.data() + word.size()) return std::nullopt;
    return static_cast<std::int32_t>(id);
}

std::string Report_File_Argument(Arguments arguments) {
    if (arguments.size() != 3) return {};
    const std::string& path = arguments[2];
    return path.size() >= 2 && path.starts_with('"') && path.ends_with('"') ? path.substr(1, path.size() - 2) : path;
}

template <Monitored monitored>
Outcome Monitor(Arguments arguments) {
    constexpr bool has_history = monitored == Monitored::transactions;
    const std::string expected = "Expected 'SHOW | ON | OFF | RESET' as first argument";
    if (arguments.empty()) return error(expected + "!");
    const std::string action = To_Upper(arguments[0]);
    const auto wrong_number = [&] { return error("Invalid number of arguments for " + arguments[0] + "!"); };
    const auto wrong_value = [&] { return error("Invalid argument '" + arguments[1] + "' for " + arguments[0] + "!"); };

    if (action == "ON") {
        if (arguments.size() != 2) return wrong_number();
        const std::optional<std::int32_t> depth = seconds_of(arguments[1]);
        if (!depth) return wrong_value();
        if (has_history) utility::Monitor_Trans_Start(*depth);
        return done();
    }
    if (action == "OFF" || action == "RESET") {
        if (arguments.size() != 1) return wrong_number();
        if (has_history) action == "OFF" ? utility::Monitor_Trans_Stop() : utility::Monitor_Trans_Reset();
        return done();
    }
    if (action != "SHOW") return error(expected + ", found " + arguments[0] + "!");
    if (arguments.size() != 2 && arguments.size() != 3) return wrong_number();
    const std::optional<std::int32_t> id = monitored_id(arguments[1]);
    if (!id) return wrong_value();
    const std::string file = Report_File_Argument(arguments);
    return has_history && utility::Monitor_Trans_Dump(*id, file) ? done()
                                                                 : error("Cannot write report to file '" + file + "'!");
}

// --- the commands

struct Command {
    std::string_view name;
    std::string_view syntax;
    std::string_view description;
    Outcome (*execute)(Arguments arguments);
};

constexpr std::string_view watchdog_syntax = "database_mask seconds [NONTRANS]";
constexpr std::string_view monitor_syntax = "SHOW {ALL|<id>} [<file_path>] | ON <history_depth_sec> | OFF | RESET";

constexpr Command Command_Table[] = {
    {"SHOW_HANDLE", "[table/database/structure_definition HOBJ] or [table_mask [INFO]]", "Show info about open handles",
     Show_Handle},
    {"SHOW_CONNECT", "[database_HOBJ [connect/transaction ID]] or [database_mask [connect_ID]] [DETAIL]",
     "Show info about database connect(s)", Show_Connect},
    {"SET_WATCHDOG", watchdog_syntax, "Set performance watchdog for duration of database operations (0=off)",
     Set_Watchdog<utility::Start_Perf_Watchdog>},
    {"SET_WATCHDOG_QUEUE", watchdog_syntax,
     "Set performance watchdog for duration of database operations including time spent waiting in queues (0=off)",
     Set_Watchdog<utility::Set_Watchdog_Queue>},
    {"MONITOR_TRANS", monitor_syntax, "Show info of transaction actions", Monitor<Monitored::transactions>},
    {"MONITOR_CONNECTS", monitor_syntax, "Show info of connection actions", Monitor<Monitored::connections>},
    {"TIME_STATISTICS", "database_mask [DETAIL]", "Show time statistics about databases / tables", Time_Statistics},
};

// Throws if the line contains no word, or if its first word is too long for a command.
Outcome execute(const std::string& line) {
    const line_parser::TTOKENLIST tokens = line_parser::Parse(line);
    const krvu::sbutf8::BOUNDED_20 name(To_Upper(line_parser::Token(tokens, 0)));
    const auto command = std::ranges::find(Command_Table, std::string_view(name), &Command::name);
    if (command == std::end(Command_Table)) return ignored("Unknown command!");
    return command->execute(Arguments(tokens).subspan(1));
}

void answer(const m::CCOMMANDMESS& request, const Outcome& outcome) {
    m::CTRANSSTATUS plain;
    m::CTRANSANSWER with_text;
    with_text.answer = outcome.text;
    m::CTRANSSTATUS& message = outcome.text.empty() ? plain : with_text;
    message.header = request.header;
    message.status = {request.TID, outcome.status, mess32::TRESULTCODE::OK, 0, {}};
    client::Send_Message(message, {.is_answer = true});
}

} // namespace

void Handle_Command(const m::CCOMMANDMESS& request) {
    if (request.command.empty()) return answer(request, ignored("Empty command - ignored!"));
    try {
        cono::Put_Line("Receiv HARK Command : " + request.command, cono::Line_Kind::I);
        const Outcome outcome = execute(krvu::sfutf8::From_UTF8_Or_Default(request.command));
        if (request.TID != 0) answer(request, outcome);
    } catch (const std::exception& failure) {
        const std::string name = errors::name_of(failure);
        cono::Put_Line("Exception in HARK Command : " + request.command + " Exception name - " + name, cono::Line_Kind::E);
        answer(request, ignored("Exception  - " + name));
    }
}

void Handle_Get_Supported(const m::vct::CGETSUPPORTEDCOMANDS& request) {
    const auto slot = static_cast<std::uint8_t>(request.header.clientId >> 28);
    m::vct::CSUPPORTEDCOMMANDS supported;
    supported.header = request.header;
    supported.answeringClientId = client::Connection_Id(slot);
    for (const Command& command : Command_Table) {
        supported.entries.push_back(
            {krvu::sbutf8::BOUNDED_32(command.name), std::string(command.syntax), std::string(command.description)});
    }
    client::Send_Addressed(supported, {.id = request.replyTo}, {.is_answer = true});
}

} // namespace harkcmd
