#include "quillon/tables/structures.h"

#include <memory>
#include <utility>

#include "quillon/reports/refresh.h"
#include "quillon/state/definitions.h"
#include "quillon/tables/tables.h"

namespace utility {

void Handle_Struct_Msg(const m::d::CSTRUCTMSG& message) {
    const std::uint32_t id = message.object.item.object_id;
    const std::size_t column_count = message.columns.size();
    structures().Insert(
        {id, std::make_shared<const CSTRUCTTYPDETAIL>(CSTRUCTTYPDETAIL{id, message.object.item.object_name, message.columns})});

    for (const auto& table : Tables_With_Structure(id)) {
        TTABLEDEFINITION definition = *table->definition.get();
        Set_Table_Indexes(definition, column_count, ReportChanges::yes);
        table->definition.set(std::move(definition));
    }
    Refresh_All_Tables("Triggered by structure definition change");
}

} // namespace utility
