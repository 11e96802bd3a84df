#include "quillon/nrstruct_sql/positions.h"

#include <algorithm>
#include <span>

#include "foundation/text/numbers/image.h"

namespace nrstruct_sql {

namespace {

constexpr std::array groups{D_COUNTRECORD,      D_PREPARESELECTSTMT,  D_READPAGE,   D_POSITIONEDUPDATE, D_POSITIONEDDELETE,
                            D_POSITIONEDINSERT, D_EVENTREAD,          D_READRECORD, D_INSERTRECORD,     D_UPDATERECORD,
                            D_DELETERECORD,     D_PARAMETRIZESQL,     D_SALOGON,    D_OPENDATABASE,     D_CLOSEDATABASE,
                            D_EXECDIRECT,       D_EXECPERIODICDELETE, D_EXECPROC,   D_PREPARESQLSTMT,   D_FETCHSQLSTMT,
                            D_BINDSQLSTMT,      D_READBLOB,           D_UPDATEBLOB};

// Checks that the groups of codes have no gaps. Returns the end of the last group, or 0 if a group does not begin where the
// previous one ends.
consteval int end_of_codes() {
    int next = 1;
    for (const PositionGroup& group : groups) {
        if (group.first != next) return 0;
        next += group.count();
    }
    return next;
}
static_assert(end_of_codes() == 637);

std::string label_of(const PositionGroup& group, int index) {
    for (const PositionGroup::Labels& run : group.labels) {
        if (index < run.count()) {
            const int label = run.first + index;
            return label == before_0 ? "00" : number::decimal(label);
        }
        index -= run.count();
    }
    return {};
}

} // namespace

std::string Image(Position position) {
    const int code = static_cast<int>(position);
    if (code == 0) return "D_NONE";
    if (code >= end_of_codes()) throw errors::RANGE_ERROR("no such position");
    const auto after = std::ranges::upper_bound(groups, code, {}, &PositionGroup::first);
    const PositionGroup& group = *std::prev(after);
    return "D_" + std::string(group.operation) + label_of(group, code - group.first);
}

} // namespace nrstruct_sql
