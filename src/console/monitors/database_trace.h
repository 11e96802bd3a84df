// The trace of the database manager's work: each line goes to the console (kind P is never shown there, only written to the
// performance file) and to a text log, that of the connection or database concerned or else that of the process.
//
//     qln_trace::Trace_Sql(log, connection.debug, [&] { return "ReadRecord: " + statement; });
//
// A trace takes a text or, where the text costs anything, a callable that makes it: a trace that is off makes none.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "console/monitors/text_log.h"
#include "process/diagnostics/debug_categories.h"

namespace qln_trace {

// The debug categories DBG.QUILLON and those below it; 0, which is off, before the start of the unit.
struct Categories {
    std::int32_t quillon = 0;
    std::int32_t data = 0;
    std::int32_t sql_connect = 0;
    std::int32_t performance = 0;
};
extern Categories categories;

// Start of the unit, before other threads run: registers the categories. The first two are off unless somebody has switched
// them.
void Initialize();

inline bool Data_On() { return debuginfo::Is_On(categories.data); }
inline bool Sql_Connect_On() { return debuginfo::Is_On(categories.sql_connect); }
inline bool Performance_On() { return debuginfo::Is_On(categories.performance); }

// A log that is null or closed stands for that of the process.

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

// While DBG.QUILLON is on, and `on`, the caller's own switch.
template <TextOrMaker Text>
void Trace_Sql(textlog::CTEXTLOG* log, bool on, const Text& text) {
    if (on && debuginfo::Is_On(categories.quillon)) trace_made(log, text);
}

// While DBG.QUILLON.DATA is on.
template <TextOrMaker Text>
void Trace_Data(textlog::CTEXTLOG* log, const Text& text) {
    if (Data_On()) trace_made(log, text);
}

// These two are always written. An error goes to the log's error file, and with `also_main` to its main file as well.
void Warning(textlog::CTEXTLOG* log, std::string_view text);
void Error(textlog::CTEXTLOG* log, std::string_view text, bool also_main);

} // namespace qln_trace
