// The system log: entries to write, requests for entries, and alarms of this program.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"
#include "messages/records/log_filter.h"

namespace m::log {

using namespace krvu::sbutf8;
using messages::List;

// Writes an entry.
struct CLOGWRITEMSG : CMESSAGE {
    std::uint32_t sender_id = 0; // the id of the sender's connection
    BOUNDED_200 text;
    BOUNDED_80 source;
    std::uint8_t kind = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(sender_id, text, source, kind);
    }
    bool operator==(const CLOGWRITEMSG&) const = default;
};

// An alarm of this program. Its class gives the severity. The system itself has no class `SystemAlarm`.
struct SystemAlarm : CMESSAGE {
    std::string extra_text;
    BOUNDED_200 alarm_text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(extra_text, alarm_text);
    }
    bool operator==(const SystemAlarm&) const = default;
};
struct CSYSTEMERROR : SystemAlarm {
    bool operator==(const CSYSTEMERROR&) const = default;
};
struct CSYSTEMWARNING : SystemAlarm {
    bool operator==(const CSYSTEMWARNING&) const = default;
};

struct CDATAEXPORTLOGWRITEMSG : CMESSAGE {
    std::string text_1;
    std::string text_2;
    std::int32_t number_3 = 0;
    std::string text_4;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text_1, text_2, number_3, text_4);
    }
    bool operator==(const CDATAEXPORTLOGWRITEMSG&) const = default;
};

struct CLOGREC : CMESSAGE {
    sqlrec32::TLOGREC entry;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(entry);
    }
    bool operator==(const CLOGREC&) const = default;
};

ENUMERATION(TLOGLISTSTATE, std::uint8_t, NEWLOGLIST, CONTINUESLOGLIST, LASTLOGLIST, LASTLOGLIST_UNCOMPLETED)

// A block of the requested entries.
struct CLOGDATA : CMESSAGE {
    std::uint32_t word_1 = 0;
    std::int32_t number_2 = 0;
    TLOGLISTSTATE state = TLOGLISTSTATE::NEWLOGLIST;
    bool flag_4 = false;
    List<sqlrec32::TLOGREC> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, number_2, state, flag_4, entries);
    }
    bool operator==(const CLOGDATA&) const = default;
};

struct CGETLOG : CMESSAGE {
    std::uint8_t code_1 = 0;
    std::int32_t number_2 = 0;
    std::uint32_t word_3 = 0;
    std::uint8_t code_4 = 0;
    std::array<double, 2> reals_5{};
    bool flag_7 = true;
    std::int32_t number_8 = 0;
    bool flag_9 = false;
    List<std::uint32_t> words_10;
    filterproc::TFILTER filter;

    void leading(auto&& f) { f(words_10.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(code_1, number_2, word_3, code_4, reals_5, flag_7, number_8, flag_9, words_10, filter);
    }
    bool operator==(const CGETLOG&) const = default;
};

} // namespace m::log
