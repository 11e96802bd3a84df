#include "quillon/records/definitions.h"

namespace utility {

using table::tree::TPROTECTEDTREE;

std::shared_ptr<const TTABLECOLUMNS> TTABLEDETAIL::current_columns() const {
    auto read = columns.get();
    if (!read || read->table != definition.get() || read->structure != Find_Structure(read->table->table.structure_id)) {
        return nullptr;
    }
    return read;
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
    return found ? found->Det : nullptr;
}
std::shared_ptr<TTABLEDETAIL> Find_Table(std::uint32_t id) {
    const auto found = tables().Find(id);
    return found ? found->Det : nullptr;
}

mess32::TOBJBASEINFO Db_Object_Info(const mess32::TOBJDESCRIPTION& object, const global::TUNIVAL& value) {
    mess32::TOBJBASEINFO info = object.info;
    info.object_id = object.item.object_id;
    info.object_name = object.item.object_name;
    info.long_text = object.item.long_text;
    info.object_type = object.item.object_type;
    info.value = value;
    return info;
}

} // namespace utility
