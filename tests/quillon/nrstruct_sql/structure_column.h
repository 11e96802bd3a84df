// Makes columns of a structure for tests of table operations.
#pragma once

#include <string_view>

#include "messages/records/configuration_records.h"

inline sqlrec32::TSTRUCTITEMDATA structure_column(std::string_view name, global::TCOLUMNKIND kind = global::TCOLUMNKIND::INT) {
    sqlrec32::TSTRUCTITEMDATA column;
    column.column_name = krvu::sbutf8::BOUNDED_32(name);
    column.kind = kind;
    return column;
}
