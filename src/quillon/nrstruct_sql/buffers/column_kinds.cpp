#include "quillon/nrstruct_sql/buffers/column_kinds.h"

#include <array>

#include "base/errors.h"

namespace nrstruct_sql {

using global::TCOLUMNKIND;
using global::TUNIVALKIND;

const ColumnForm& Form_Of(TCOLUMNKIND kind) {
    static constexpr BufferForm integer{SQL_C_SBIGINT, sizeof(SQLBIGINT)};
    static constexpr BufferForm real = real_form;
    static constexpr BufferForm time{SQL_C_TYPE_TIMESTAMP, sizeof(SQL_TIMESTAMP_STRUCT)};
    static constexpr BufferForm text{SQL_C_WCHAR, sizeof(SQLWCHAR)};
    static constexpr std::array<ColumnForm, 7> forms{{
        {TUNIVALKIND::BO, integer, SQL_INTEGER, 0, 0},
        {TUNIVALKIND::INT, integer, SQL_INTEGER, 0, 0},
        {TUNIVALKIND::RE, real, SQL_DOUBLE, 0, 0},
        {TUNIVALKIND::TMA, time, SQL_TYPE_TIMESTAMP, 23, 3}, // "2024-01-02 03:04:05.678": a smaller size loses the milliseconds
        {TUNIVALKIND::TMR, real, SQL_DOUBLE, 0, 0},
        {TUNIVALKIND::TXT, text, SQL_VARCHAR, 0, 0},
        {TUNIVALKIND::INT, integer, SQL_INTEGER, 0, 0},
    }};
    const std::size_t place = enumeration::code(kind);
    if (place >= forms.size()) throw errors::RANGE_ERROR("no such column kind");
    return forms[place];
}

TCOLUMNKIND Column_Kind_Of(TUNIVALKIND kind) {
    switch (kind) {
    case TUNIVALKIND::BO: return TCOLUMNKIND::BOOL;
    case TUNIVALKIND::INT: return TCOLUMNKIND::INT;
    case TUNIVALKIND::RE: return TCOLUMNKIND::REAL;
    case TUNIVALKIND::TMA: return TCOLUMNKIND::TIMA;
    case TUNIVALKIND::TMR: return TCOLUMNKIND::TIMR;
    case TUNIVALKIND::TXT: return TCOLUMNKIND::TEXT;
    default: return TCOLUMNKIND::HOBJ_TYPE;
    }
}

} // namespace nrstruct_sql
