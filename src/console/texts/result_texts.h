// Texts for the result codes, and the texts of the logon.
//
// If there is no language file, the text of a code is its name. Every byte has a text: "ERROR_NR" and the number if there is no
// such code.
#pragma once

#include <string>
#include <string_view>

#include "console/texts/result_codes.h"
#include "console/texts/text_container.h"

namespace err_text {

std::string Error_Text(result_codes::TRESULTCODE code);
// All later texts are also in this language.
std::string Error_Text_In_Language(result_codes::TRESULTCODE code, textcontainer::LANGUAGE language);

// Call this after a language file has been loaded. The texts are then read again from the container.
void Reset_Texts();

// The text has a "!" at its end.
std::string Logon_Text(std::string_view key);
std::string Logon_Text(std::string_view key, textcontainer::LANGUAGE language);

} // namespace err_text
