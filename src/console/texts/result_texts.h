// The texts of the result codes, and those of the logon.
//
// Without a language file a code's text is its name. Every byte has one: "ERROR_NR" and its number where there is no code.
#pragma once

#include <string>
#include <string_view>

#include "console/texts/result_codes.h"
#include "console/texts/text_container.h"

namespace err_text {

std::string Error_Text(result_codes::TRESULTCODE code);
// The language stays that of all later texts.
std::string Error_Text_In_Language(result_codes::TRESULTCODE code, textcontainer::LANGUAGE language);

// After a language file has been loaded: the next text is looked up again.
void Reset_Texts();

// With "!" behind it.
std::string Logon_Text(std::string_view key);
std::string Logon_Text(std::string_view key, textcontainer::LANGUAGE language);

} // namespace err_text
