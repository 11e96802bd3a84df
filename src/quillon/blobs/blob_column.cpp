#include "quillon/blobs/blob_column.h"

#include <algorithm>

#include "quillon/nrstruct_sql/diagnostics.h"

namespace nrstruct_sql {

namespace {

bool is_digit(char byte) { return byte >= '0' && byte <= '9'; }

// Databases accept every character outside ASCII as a letter.
bool is_plain_name(std::string_view name) {
    const auto is_allowed = [](char byte) {
        return (byte & 0x80) != 0 || (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z') || is_digit(byte) ||
               byte == '_' || byte == '$' || byte == '#';
    };
    return !is_digit(name.front()) && std::ranges::all_of(name, is_allowed);
}

} // namespace

std::optional<std::string> Blob_Column_Text(const TBLOBPLACE& place, std::string_view operation_name,
                                            const Operation& operation) {
    const TDBCONNECTION& connection = operation.connection;
    const bool quotes_names = QuoteIdentifier(connection, "A") != "A";
    if (!place.column.empty() && (quotes_names || is_plain_name(place.column)))
        return QuoteIdentifier(connection, place.column);
    refuse(connection,
           std::string(operation_name) + ": table " + place.table.qualified_name + ", \"" + std::string(place.column) +
               "\" is no column name, aborting operation.",
           operation.caller);
    return std::nullopt;
}

} // namespace nrstruct_sql
