#include "quillon/reports/handle_listing.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "foundation/text/numbers/image.h"
#include "foundation/text/patterns.h"
#include "process/texts/text_fields.h"
#include "quillon/reports/log.h"
#include "quillon/state/handle_registry.h"

namespace utility {

namespace {

using Selection = std::function<bool(const TTRANSDETAIL&)>;

std::string_view label_of(THANDLEKIND kind) {
    switch (kind) {
    case THANDLEKIND::SQL_INDEPENDENT: return "connect ";
    case THANDLEKIND::TRANSACTION: return "trans   ";
    case THANDLEKIND::SQL_DATABASE: return "dbase   ";
    default: return "table   ";
    }
}

void Show_Handle_Line(const TTRANSDETAIL& handle) {
    const TCONDETAIL& con = *handle.con;
    const std::string database = con.is_independent() ? "" : "Db " + std::string(con.database->definition.get()->name());
    Listing_Line("->" + database + " " + std::string(con.name) + std::string(label_of(handle.kind)) + handle.name + ": " +
                 handle.comment);
}

// Lists the selected handles. Returns whether there were any.
bool list(const Selection& is_wanted) {
    bool has_any = false;
    for (const auto& handle : Trans_Apply([](const TTRANSDETAIL& each) { return each.con->state != TCONNECTSTATE::ZOMBIE; })) {
        if (!is_wanted(*handle)) continue;
        Show_Handle_Line(*handle);
        has_any = true;
    }
    return has_any;
}

bool list_between_separators(const Selection& is_wanted) {
    Listing_Line(listing_separator);
    const bool has_any = list(is_wanted);
    if (!has_any) Listing_Line("No matching handles found.");
    Listing_Line(listing_separator);
    return has_any;
}

// Whether the handle is used for the rows of its table. For the connection of a script, the table only determines the database
// and the access right.
bool works_on_rows(const TTRANSDETAIL& handle) { return handle.table && handle.kind != THANDLEKIND::SQL_TABLE; }

// Writes a line about the object with this id, and returns the selection of its handles. Empty if there is no such object.
Selection select_object(std::uint32_t id) {
    if (const auto database = Lookup_Locked(id)) {
        Listing_Line("Showing handles in database " + Database_Heading(*database));
        return [=](const TTRANSDETAIL& handle) { return handle.con->database == database; };
    }
    if (const auto structure = Find_Structure(id)) {
        Listing_Line("Showing handles for tables with structure " + std::string(structure->name));
        return [=](const TTRANSDETAIL& handle) {
            return works_on_rows(handle) && handle.table->definition.get()->table.structure_id == id;
        };
    }
    if (const auto table = Find_Table(id)) {
        const auto definition = table->definition.get();
        Listing_Line("Showing handles for table " + std::string(definition->name()) + " (" +
                     std::string(definition->table.table_name) + ")");
        return [=](const TTRANSDETAIL& handle) { return works_on_rows(handle) && handle.table->id == id; };
    }
    Listing_Line("Database, table or structure definition with HOBJ" + number::image(id) + " not found!");
    return nullptr;
}

} // namespace

bool Show_Handle(std::string_view wanted, bool by_comment) {
    if (const std::optional<std::uint32_t> id = strutils::Parse_Unsigned(wanted)) {
        const Selection of_object = select_object(*id);
        if (of_object) list_between_separators(of_object);
        return of_object != nullptr;
    }
    return list_between_separators(
        [&](const TTRANSDETAIL& handle) { return fnmatch::Match_Name(by_comment ? handle.comment : handle.name, wanted); });
}

void Show_Handles_Of(const TCONDETAIL& con) {
    list([&](const TTRANSDETAIL& handle) { return handle.con.get() == &con; });
}

} // namespace utility
