#include "quillon/state/definitions.h"

#include <algorithm>
#include <utility>

namespace utility {

using table::tree::TPROTECTEDTREE;

namespace {

bool is_same_table(const TTABLEDEFINITION& one, const TTABLEDEFINITION& other) {
    return one.database_id() == other.database_id() && one.table.table_name == other.table.table_name &&
           one.table.structure_id == other.table.structure_id;
}

bool begins(const CSTRUCTTYPDETAIL& earlier, const CSTRUCTTYPDETAIL& later) {
    const auto is_same = [](const sqlrec32::TSTRUCTITEMDATA& one, const sqlrec32::TSTRUCTITEMDATA& other) {
        return one.column_name == other.column_name && one.kind == other.kind;
    };
    return std::ranges::mismatch(earlier.columns, later.columns, is_same).in1 == earlier.columns.end();
}

} // namespace

bool Have_Same_Columns(const TTABLEDEFINITIONS& earlier, const TTABLEDEFINITIONS& later) {
    if (earlier.table != later.table && !is_same_table(*earlier.table, *later.table)) return false;
    if (earlier.structure == later.structure) return true;
    const auto& last = later.structure ? later.structure : later.withdrawn;
    return !last || (earlier.structure && begins(*earlier.structure, *last));
}

bool Still_Hold(const TTABLEDEFINITIONS& earlier, const TTABLEDEFINITIONS& later) {
    return earlier.table->table.key_columns == later.table->table.key_columns && Have_Same_Columns(earlier, later);
}

TTABLEDEFINITIONS TTABLEDETAIL::definitions() const {
    TTABLEDEFINITIONS result{.table = definition.get(), .structure = nullptr};
    if (auto found = structures().Find(result.table->table.structure_id))
        (found->is_withdrawn ? result.withdrawn : result.structure) = std::move(found->Det);
    return result;
}

std::shared_ptr<const TTABLECOLUMNS> TTABLEDETAIL::current_columns() const {
    auto read = columns.get();
    const auto current = definitions();
    return read && read->table == current.table && read->structure == current.structure ? read : nullptr;
}

TPROTECTEDTREE<CSTRUCTTYP>& structures() {
    static TPROTECTEDTREE<CSTRUCTTYP>& registry = *new TPROTECTEDTREE<CSTRUCTTYP>;
    return registry;
}
TPROTECTEDTREE<CDBTABLEOBJ>& tables() {
    static TPROTECTEDTREE<CDBTABLEOBJ>& registry = *new TPROTECTEDTREE<CDBTABLEOBJ>;
    return registry;
}
TPROTECTEDTREE<CCLEARTABLEOBJ>& periodic_deletes() {
    static TPROTECTEDTREE<CCLEARTABLEOBJ>& registry = *new TPROTECTEDTREE<CCLEARTABLEOBJ>;
    return registry;
}

std::shared_ptr<const CSTRUCTTYPDETAIL> Find_Structure(std::uint32_t id) {
    const auto found = structures().Find(id);
    return found && !found->is_withdrawn ? found->Det : nullptr;
}
std::shared_ptr<TTABLEDETAIL> Find_Table(std::uint32_t id) {
    const auto found = tables().Find(id);
    return found ? found->Det : nullptr;
}

mess32::TOBJBASEINFO Db_Object_Info(const mess32::TOBJDESCRIPTION& object, const global::TUNIVAL& value) {
    mess32::TOBJBASEINFO info; // its other fields keep their defaults, whatever `object.info` contains
    info.object_id = object.item.object_id;
    info.object_name = object.item.object_name;
    info.long_text = object.item.long_text;
    info.short_text = object.item.short_text;
    info.object_type = object.item.object_type;
    info.value = value;
    info.word_1 = object.item.word_b;
    return info;
}

} // namespace utility
