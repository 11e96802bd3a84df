#include "quillon/pages/row_edit.h"

#include "quillon/pages/page_read.h"
#include "quillon/tables/rows/column_parameter.h"

namespace nrstruct_sql {

using m::o::TBROWSEREDIT;

bool RowEdit::writes(std::int32_t other) const {
    return action != TBROWSEREDIT::DELETE && (column == 0 || column == other) && Has_Column(table, other);
}

void Show_Edit(global::TUNIVAL& page, const RowEdit& edit) {
    std::int32_t column = 0;
    for (global::TUNIVALELEM& value : Page_Row(page, edit.row)) {
        const global::TCOLUMNKIND kind = edit.table.structure->columns[static_cast<std::size_t>(column++)].kind;
        if (edit.action == TBROWSEREDIT::DELETE) value = As_Deleted(kind, page.time);
        if (edit.writes(column)) value = As_Shown(edit.value(column), kind, page.time);
    }
}

} // namespace nrstruct_sql
