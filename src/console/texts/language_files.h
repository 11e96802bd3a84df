// Reads and writes language files, which contain the texts of the text container, and writes a list of its error texts for
// people who review them.
//
//     file    = version:i32 sub-version:i32 language:u8 {section}
//     section = name:text count:i32 count*block
//     block   = language:u8 count:i32 count*(key:text error-index:text text:text)
//     text    = first:i32 last:i32 bytes
#pragma once

#include <string_view>

#include "console/texts/text_container.h"

namespace textcontainer {

// Replaces the contents of the container. The current language is then the language of the process, or that of the file if the
// file has no texts in the language of the process. If the file ends too early, its complete texts are used. If it cannot be
// opened, the process ends with exit code 1.
//
// Throws END_ERROR if the file ends in its header, and a range error or ERRINDEXERROR if its contents are invalid. The texts
// before the fault are then in the container.
void Load_Language_File(std::string_view name);

// Writes the contents of the container to a file. It also prints a third of the number of texts on the standard output.
void Save_Language_File(std::string_view name);

// Writes a line "key;index;text" for each text that has an error index. The name of the section comes before its texts.
void Export_Indexed_Texts(std::string_view name, LANGUAGE language);

} // namespace textcontainer
