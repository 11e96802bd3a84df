// The position codes, which say at which step a database operation is.
//
// Every operation writes the code of its current step into its connection's record, before and after each ODBC call, and
// leaves it there. The watchdogs and the listing of connections print the code's image, "D_EXECDIRECT7". The codes of one
// operation follow each other, so who passes a list of codes passes the first one:
//
//     connection.position = D_EXECDIRECT(7);
//     connection.position = first + 2;
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"

namespace nrstruct_sql {

enum class Position : std::uint16_t { D_NONE = 0 };

constexpr Position operator+(Position position, int steps) { return static_cast<Position>(static_cast<int>(position) + steps); }

// The codes of one operation, numbered as their labels go up.
struct PositionGroup {
    struct Labels {
        std::int8_t first = 0;
        std::int8_t last = -1;
        constexpr int count() const { return last - first + 1; }
    };

    std::string_view operation;
    std::uint16_t first; // the code of the first label
    std::array<Labels, 3> labels;

    // The code of a label. Throws a range error for a label that the operation does not have.
    constexpr Position operator()(int label) const {
        int code = first;
        for (const Labels& run : labels) {
            if (label >= run.first && label <= run.last) return static_cast<Position>(code + label - run.first);
            code += run.count();
        }
        throw errors::RANGE_ERROR("no such position");
    }
    constexpr int count() const { return labels[0].count() + labels[1].count() + labels[2].count(); }
};

// The label "00", of the step before step 0.
inline constexpr int before_0 = -1;

inline constexpr PositionGroup D_COUNTRECORD{"COUNTRECORD", 1, {{{1, 15}}}};
inline constexpr PositionGroup D_PREPARESELECTSTMT{"PREPARESELECTSTMT", 16, {{{before_0, 44}, {51, 59}, {71, 90}}}};
inline constexpr PositionGroup D_READPAGE{"READPAGE", 91, {{{before_0, 20}}}};
inline constexpr PositionGroup D_POSITIONEDUPDATE{"POSITIONEDUPDATE", 113, {{{0, 44}}}};
inline constexpr PositionGroup D_POSITIONEDDELETE{"POSITIONEDDELETE", 158, {{{0, 8}}}};
inline constexpr PositionGroup D_POSITIONEDINSERT{"POSITIONEDINSERT", 167, {{{0, 23}}}};
inline constexpr PositionGroup D_EVENTREAD{"EVENTREAD", 191, {{{0, 17}}}};
inline constexpr PositionGroup D_READRECORD{"READRECORD", 209, {{{0, 23}, {31, 45}, {71, 90}}}};
inline constexpr PositionGroup D_INSERTRECORD{"INSERTRECORD", 268, {{{0, 25}}}};
inline constexpr PositionGroup D_UPDATERECORD{"UPDATERECORD", 294, {{{0, 23}, {31, 45}}}};
inline constexpr PositionGroup D_DELETERECORD{"DELETERECORD", 333, {{{0, 13}, {31, 45}}}};
inline constexpr PositionGroup D_PARAMETRIZESQL{"PARAMETRIZESQL", 362, {{{1, 9}}}};
inline constexpr PositionGroup D_SALOGON{"SALOGON", 371, {{{0, 6}}}};
inline constexpr PositionGroup D_OPENDATABASE{"OPENDATABASE", 378, {{{0, 26}}}};
inline constexpr PositionGroup D_CLOSEDATABASE{"CLOSEDATABASE", 405, {{{0, 9}}}};
inline constexpr PositionGroup D_EXECDIRECT{"EXECDIRECT", 415, {{{0, 11}}}};
inline constexpr PositionGroup D_EXECPERIODICDELETE{"EXECPERIODICDELETE", 427, {{{0, 22}}}};
inline constexpr PositionGroup D_EXECPROC{"EXECPROC", 450, {{{0, 24}}}};
inline constexpr PositionGroup D_PREPARESQLSTMT{"PREPARESQLSTMT", 475, {{{0, 22}, {71, 90}}}};
inline constexpr PositionGroup D_FETCHSQLSTMT{"FETCHSQLSTMT", 518, {{{0, 26}}}};
inline constexpr PositionGroup D_BINDSQLSTMT{"BINDSQLSTMT", 545, {{{1, 25}}}};
inline constexpr PositionGroup D_READBLOB{"READBLOB", 570, {{{0, 11}, {31, 45}}}};
inline constexpr PositionGroup D_UPDATEBLOB{"UPDATEBLOB", 597, {{{0, 24}, {31, 45}}}};

// The name of a code: "D_NONE", "D_PREPARESELECTSTMT00", "D_UPDATEBLOB45". Throws a range error for a number that is no code.
std::string Image(Position position);

} // namespace nrstruct_sql
