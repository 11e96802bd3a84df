#include "quillon/tables/structures.h"

#include <memory>
#include <utility>
#include <vector>

#include "quillon/reports/refresh.h"
#include "quillon/state/definitions.h"
#include "quillon/tables/tables.h"

namespace utility {

void Handle_Struct_Msg(const m::d::CSTRUCTMSG& message) {
    const std::uint32_t id = message.object.item.object_id;
    const std::size_t column_count = message.columns.size();
    structures().Insert(
        {id, std::make_shared<const CSTRUCTTYPDETAIL>(CSTRUCTTYPDETAIL{id, message.object.item.object_name, message.columns})});

    std::vector<std::shared_ptr<TTABLEDETAIL>> known_tables;
    tables().Iterate([&](const CDBTABLEOBJ& element) { known_tables.push_back(element.Det); });
    for (const auto& table : known_tables) {
        TTABLEDEFINITION definition = *table->definition.get();
        if (definition.table.structure_id == id) {
            Set_Table_Indexes(definition, column_count, ReportChanges::yes);
            table->definition.set(std::move(definition));
        }
        Refresh_Table({.table_id = table->id, .Comment = "Triggered by structure definition change", .refreshed = true});
    }
}

} // namespace utility
