// The files from which the text container is filled, and the list of its error texts for people to review.
//
//     file    = version:i32 sub-version:i32 language:u8 {section}
//     section = name:text count:i32 count*block
//     block   = language:u8 count:i32 count*(key:text error-index:text text:text)
//     text    = first:i32 last:i32 bytes
#pragma once

#include <string_view>

#include "console/texts/text_container.h"

namespace textcontainer {

// Takes the place of what the container holds. The current language is then the process's, or the file's own when it has no
// texts in that. A file that ends early gives its whole texts; one that cannot be opened ends the process with code 1.
//
// END_ERROR when it ends inside its header; a range error or ERRINDEXERROR for what is malformed. What came before stays.
void Load_Language_File(std::string_view name);

// Prints a third of the number of its texts on the standard output.
void Save_Language_File(std::string_view name);

// A line "key;index;text" for each text that has an error index, below the names of their sections.
void Export_Indexed_Texts(std::string_view name, LANGUAGE language);

} // namespace textcontainer
