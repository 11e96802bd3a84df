// Entries of the system log, and the filter with which a client asks for them.
//
//     filter = pattern:text * 6  mode:byte * 6  severity:bool * 5  log type:bool * 10  override:word32
//
// Up to six conditions compare texts of an entry with patterns, as `fnmatch::Match_Pattern` does. Users can see and type the
// first two conditions as a text: "Tank* OR Pump*". In this text, "*" stands for a condition that is not used.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/enumeration.h"
#include "foundation/text/bounded_text.h"
#include "foundation/text/patterns.h"
#include "foundation/text/unbounded_text.h"
#include "messages/records/configuration_records.h"

namespace sqlrec32 {

ENUMERATION(TLOGTYPE, std::uint8_t, ALARM_LOG, SYSTEM_LOG, PROCES_LOG, LNK_LOG, OPERATOR_LOG, EVENTMSG_LOG, LOGONLOGOFF_LOG,
            DATAEXPORT_LOG, CHANGEVALUE_LOG, POSTMORTEMDATA_LOG)

ENUMERATION(TLOGSEVERITY, std::uint8_t, INFO_LOG, WARNING_LOG, ALARM_LOG, CRITICALALARM_LOG, ERROR)

// An entry of the system log.
struct TLOGREC {
    std::uint32_t word_1 = 0;
    BOUNDED_64 text_2;
    double time = 0.0;
    TLOGTYPE log_type = TLOGTYPE::ALARM_LOG;
    BOUNDED_128 text_5;
    BOUNDED_128 text_6;
    BOUNDED_80 text_7;
    BOUNDED_80 text_8;
    BOUNDED_200 text_9;
    TLOGSEVERITY severity = TLOGSEVERITY::INFO_LOG;
    std::int32_t number_11 = 0;
    std::array<std::uint32_t, 4> words_12{0xFFFFFF, 0, 0xFFFFFF, 0};

    void fields(auto&& f) {
        f(word_1, text_2, time, log_type, text_5, text_6, text_7, text_8, text_9, severity, number_11, words_12);
    }
    bool operator==(const TLOGREC&) const = default;
};

} // namespace sqlrec32

namespace filterproc {

// Whether a condition is unused, must be met, or belongs to those of which at least one must be met.
enum class TMODE : std::uint8_t { UNUSED, AND, OR };

struct TFILTER {
    std::array<std::string, 6> patterns;
    std::array<TMODE, 6> modes{};
    // An entry does not pass if its severity or its log type is switched off or has no switch.
    std::array<bool, 5> severities{true, true, true, true, true};
    std::array<bool, 10> log_types{true, true, true, true, true, true, true, true, true, true};
    std::uint32_t override_word = 0; // not 0: the log types and the first two conditions are ignored

    void fields(auto&& f) { f(patterns, modes, severities, log_types, override_word); }
    bool operator==(const TFILTER&) const = default;
};

// Returns the first two conditions as text.
std::string Build(const TFILTER& filter);
// Sets the first two conditions and leaves the others as they are. If the word between the two is neither "AND" nor "OR", both
// are unused.
void Parse(TFILTER& filter, std::string_view text);

// Returns false when nothing is set, so that every entry passes.
bool Is_Active(const TFILTER& filter);

// The compiled regular expressions of a filter's patterns. They can be used only with this filter.
using TCOMPILED = std::array<fnmatch::RegexpHandle, 6>;
TCOMPILED Compile(const TFILTER& filter);

bool Matches(const sqlrec32::TLOGREC& entry, const TFILTER& filter, const TCOMPILED& compiled);

} // namespace filterproc
