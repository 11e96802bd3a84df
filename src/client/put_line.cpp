#include "client/put_line.h"

#include "process/diagnostics/debug_categories.h"

namespace client {

void Put_Line(std::string_view text, cono::Line_Kind kind) {
    if (kind != cono::Line_Kind::D || debuginfo::Is_On(Category)) cono::Put_Line(text, kind);
}

} // namespace client
