// Property files: the property sets of property_sets.h on disk.
#pragma once

#include <string_view>

#include "base/errors.h"
#include "process/settings/property_sets.h"

namespace propio2 {

// Every failure of a file.
using E_IO_ERROR = errors::Named<"PROPIO2.E_IO_ERROR">;

// The file is UTF-8 unless it begins with the mark of UTF-16.
propdata2::TPROPDATA Read_File(std::string_view name);
// The same, but an empty set for a file that cannot be read.
propdata2::TPROPDATA Read_File_Or_Empty(std::string_view name);

// Writes the lines "key = value", or the key alone without a value, as ISO-8859-1 text. Nothing is escaped: a value with line
// breaks or backslashes reads back as something else. Missing directories are created.
void Write_File(const propdata2::TPROPDATA& set, std::string_view name);

} // namespace propio2
