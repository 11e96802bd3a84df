// Reads and writes property files, which contain the property sets of property_sets.h.
#pragma once

#include <string_view>

#include "base/errors.h"
#include "process/settings/property_sets.h"

namespace propio2 {

// Thrown for all errors with files.
using E_IO_ERROR = errors::Named<"PROPIO2.E_IO_ERROR">;

// The file is read as UTF-8, unless it begins with the byte-order mark of UTF-16.
propdata2::TPROPDATA Read_File(std::string_view name);
// Like `Read_File`, but returns an empty set if the file cannot be read.
propdata2::TPROPDATA Read_File_Or_Empty(std::string_view name);

// Writes lines of the form "key = value", or only the key if the value is empty, as ISO-8859-1 text. Special characters are not
// escaped: a value with line breaks or backslashes is different when it is read again. Missing directories are created.
void Write_File(const propdata2::TPROPDATA& set, std::string_view name);

} // namespace propio2
