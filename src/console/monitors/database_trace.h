// The trace of the database manager. Each line goes to the console and to a text log: the log of the connection or database, or
// the log of the process if that one is not open. On the console, the trace lines have the kind P, which is written to the
// performance file but never shown on the screen.
//
//     qln_trace::Trace_Sql(log, connection.debug, [&] { return "ReadRecord: " + statement; });
//
// The text of a trace can be a string or a function that makes the string. Use a function if making the text takes time: it is
// called only if the trace is on.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "console/monitors/text_log.h"
#include "process/diagnostics/debug_categories.h"

namespace qln_trace {

// The debug category DBG.QUILLON and those below it. Before `Initialize` they are 0, which means "off".
struct Categories {
    std::int32_t quillon = 0;
    std::int32_t data = 0;
    std::int32_t sql_connect = 0;
    std::int32_t performance = 0;
};
extern Categories categories;

// Called at the start of the program, before there are other threads. Registers the categories. The first two are off unless
// they have already been switched on.
void Initialize();

inline bool Data_On() { return debuginfo::Is_On(categories.data); }
inline bool Sql_Connect_On() { return debuginfo::Is_On(categories.sql_connect); }
inline bool Performance_On() { return debuginfo::Is_On(categories.performance); }

// If the log is null or closed, the line goes to the log of the process.

void trace(textlog::CTEXTLOG* log, std::string_view text);

template <class Text>
concept TextOrMaker = std::convertible_to<Text, std::string_view> || std::is_invocable_r_v<std::string, Text>;

template <TextOrMaker Text>
void trace_made(textlog::CTEXTLOG* log, const Text& text) {
    if constexpr (std::convertible_to<Text, std::string_view>) {
        trace(log, text);
    } else {
        trace(log, text());
    }
}

// Writes the text if DBG.QUILLON is on and `on`, the caller's own switch, is true.
template <TextOrMaker Text>
void Trace_Sql(textlog::CTEXTLOG* log, bool on, const Text& text) {
    if (on && debuginfo::Is_On(categories.quillon)) trace_made(log, text);
}

// Writes the text if DBG.QUILLON.DATA is on.
template <TextOrMaker Text>
void Trace_Data(textlog::CTEXTLOG* log, const Text& text) {
    if (Data_On()) trace_made(log, text);
}

// Warnings and errors are always written. An error goes to the error file of the log, and with `also_main` also to its main
// file.
void Warning(textlog::CTEXTLOG* log, std::string_view text);
void Error(textlog::CTEXTLOG* log, std::string_view text, bool also_main);

} // namespace qln_trace
