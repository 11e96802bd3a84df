// A table for tests: its structure and its definition, as the kernel sends them.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "quillon/tables/structures.h"
#include "quillon/tables/tables.h"
#include "tests/quillon/nrstruct_sql/structure_column.h"

inline constexpr std::uint32_t structure_id = 0x80000007, table_id = 600, database_id = 500;

using StructureColumns = std::initializer_list<std::pair<std::string_view, global::TCOLUMNKIND>>;

inline void define_structure(StructureColumns columns) {
    m::d::CSTRUCTMSG message;
    message.object.item.object_id = structure_id;
    for (const auto& [name, kind] : columns) message.columns.push_back(structure_column(name, kind));
    utility::Handle_Struct_Msg(message);
}

// The definition of the table. By default, it can be read and written.
inline m::d::CDB_TABLEMSG table_message(std::string_view key_columns = "1") {
    m::d::CDB_TABLEMSG message;
    message.object.item.object_id = table_id;
    message.object.item.object_name = "Samples";
    message.object.item.database_id = database_id;
    message.table.structure_id = structure_id;
    message.table.access_right = utility::TTABLEDEFINITION::read_and_write;
    message.table.table_name = "t";
    message.table.key_columns = krvu::sbutf8::BOUNDED_32(key_columns);
    return message;
}
