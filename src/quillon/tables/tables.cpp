#include "quillon/tables/tables.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "console/monitors/text_log.h"
#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "quillon/reports/system_alarms.h"
#include "quillon/state/column_list.h"
#include "quillon/state/databases.h"

namespace utility {

using global::TCOLUMNKIND;

namespace {

void log_definition(const std::string& text) { textlog::Put_Line(textlog::Default_Log(), text, false, false); }

// For each structure, the ids of the tables that were defined with it. They may have been deleted or have another structure
// now. A plant can have thousands of structures, so a new definition of one must not go through all tables.
std::map<std::uint32_t, std::set<std::uint32_t>>& tables_of_structures() {
    static auto& ids = *new std::map<std::uint32_t, std::set<std::uint32_t>>;
    return ids;
}

// Returns the column that contains the times of the rows. Returns null if old rows are not to be deleted; if the definition is
// wrong, the reason is logged.
const sqlrec32::TSTRUCTITEMDATA* time_column(const TTABLEDEFINITION& definition, const CSTRUCTTYPDETAIL& structure) {
    const sqlrec32::TDBTABLEDATA& table = definition.table;
    const std::string label = "Error: table " + std::string(definition.name());
    if (table.time_depth == 0 || table.DB_DeepCol == 0) return nullptr;
    if (table.time_depth < 0) {
        log_definition(label + " has time depth" + number::image(table.time_depth) + ", no rows are deleted");
        return nullptr;
    }
    if (table.DB_DeepCol < 0 || std::cmp_greater(table.DB_DeepCol, structure.columns.size())) {
        log_definition(label + " has DB_DeepCol=" + number::image(table.DB_DeepCol) + " but structure definition with HOBJ" +
                       number::image(table.structure_id) + " has size of" + number::image(structure.columns.size()));
        return nullptr;
    }
    const sqlrec32::TSTRUCTITEMDATA& column = structure.columns[static_cast<std::size_t>(table.DB_DeepCol - 1)];
    if (column.kind == TCOLUMNKIND::TIMA || column.kind == TCOLUMNKIND::HOBJ_TYPE) return &column;
    const std::string text = label + " has time-depth column " + std::string(std::string_view(column.column_name)) + " type " +
                             enumeration::image_or_number(column.kind) + ", expecting Absolute time!";
    textlog::Put_Line(textlog::Default_Log(), text, true, false);
    systemalarms::Send_Alarm(text, false);
    return nullptr;
}

std::optional<CCLEARTABLEOBJ> periodic_delete(const std::shared_ptr<TTABLEDETAIL>& table, const CSTRUCTTYPDETAIL& structure) {
    const auto definition = table->definition.get();
    const auto database = Lookup_Locked(definition->database_id());
    const auto* const column = database ? time_column(*definition, structure) : nullptr;
    if (!column) return std::nullopt;
    return CCLEARTABLEOBJ{.HOBJ = table->id,
                          .Det = table,
                          .definition = definition,
                          .time_column = column->column_name,
                          .last_run = rt_util::Now(),
                          .database = database};
}

} // namespace

void Set_Table_Indexes(TTABLEDEFINITION& definition, std::size_t column_count, ReportChanges report) {
    const auto derive = [&](std::vector<std::int32_t>& positions, std::string_view what, std::string_view list,
                            BelowFirst below_first) {
        auto derived = Parse_Column_List(what, definition.name(), column_count, list, below_first);
        if (report == ReportChanges::yes && derived != positions) Log_Columns_Updated(what, definition.name());
        positions = std::move(derived);
    };
    derive(definition.key_columns, "keys", definition.table.key_columns, BelowFirst::refuse);
    derive(definition.optional_columns, "optional indexes", definition.table.optional_columns, BelowFirst::drop);
    derive(definition.not_null_columns, "not null indexes", definition.table.not_null_columns, BelowFirst::drop);
}

std::vector<std::shared_ptr<TTABLEDETAIL>> Tables_With_Structure(std::uint32_t structure_id) {
    std::vector<std::shared_ptr<TTABLEDETAIL>> found;
    for (const std::uint32_t id : tables_of_structures()[structure_id]) {
        auto table = Find_Table(id);
        if (table && table->definition.get()->table.structure_id == structure_id) found.push_back(std::move(table));
    }
    return found;
}

void Handle_Table_Msg(const m::d::CDB_TABLEMSG& message) {
    TTABLEDEFINITION definition;
    definition.object = message.object;
    definition.table = message.table;
    const std::uint32_t id = message.object.item.object_id;
    const auto structure = Find_Structure(message.table.structure_id);
    if (structure) {
        Set_Table_Indexes(definition, structure->columns.size(), ReportChanges::no);
    } else {
        log_definition("Error: structure definition with HOBJ" + number::image(message.table.structure_id) + " for table " +
                       std::string(definition.name()) + " not found!");
    }

    // This must be the first change: as long as another thread finds the table in this list, the definition there is still
    // valid.
    periodic_deletes().Remove(id);
    std::shared_ptr<TTABLEDETAIL> table = Find_Table(id);
    if (table) {
        table->definition.set(std::move(definition));
    } else {
        table = std::make_shared<TTABLEDETAIL>(id, std::move(definition));
        tables().Insert({id, table});
    }
    tables_of_structures()[message.table.structure_id].insert(id);

    if (!structure) return;
    if (auto element = periodic_delete(table, *structure)) periodic_deletes().Insert(*std::move(element));
}

} // namespace utility
