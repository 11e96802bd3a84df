// The user-facing texts of the process in several languages, read from a language file.
//
//     textcontainer::Get_Text("no_connection", "errors", server_name)
//
// A text stands in a section and language under its key, and may carry an error index, "EQLN00042", that finds it without them.
// Sections and keys are found in any letter case, error indexes are exact. Where a section argument is empty, the current one
// is meant. The current section, the current language and the walk of `Next_Text` belong to the whole process; any thread may
// use all of this.
//
// A process that loads no language file has an empty container: look-ups then give their not-found texts, and callers show what
// they have built in. Look-ups never fail; once a file has been loaded, one that finds nothing writes a warning.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/enumeration.h"
#include "base/errors.h"

namespace textcontainer {

// One byte in language files.
ENUMERATION(LANGUAGE, std::uint8_t, SLOVAK, CZECH, ENGLISH, RUSSIAN, KAZAKHSTAN, SERBIAN)

using ERRINDEXERROR = errors::Named<"TEXTCONTAINER.ERRINDEXERROR">;

// --- error indexes

struct ERROR_INDEX {
    char Severity = 'E'; // or 'W', 'I'
    std::string Module;  // three characters
    std::int32_t Number = 0;
    bool operator==(const ERROR_INDEX&) const = default;
};
// ERRINDEXERROR for a text that is none.
ERROR_INDEX Parse_Error_Index(std::string_view text);
std::string Error_Index_Image(const ERROR_INDEX& index);

// --- look-ups

// The text in the current language, with every "%1" replaced by the parameter unless that is empty; "..!?" when it is missing.
std::string Get_Text(std::string_view key, std::string_view section = {}, std::string_view parameter = {});
std::string Get_Text_UTF32(std::u32string_view key, std::u32string_view section = {}, std::u32string_view parameter = {});

// The same; the language stays the current one for all later look-ups. Only processes of kind 2 speak the languages from
// RUSSIAN on: for others they are ENGLISH.
std::string Get_Text_In_Language(std::string_view key, std::string_view section, LANGUAGE language);
std::string Get_Text_In_Language(std::string_view key, std::string_view section, std::string_view parameter, LANGUAGE language);

// "?ErrMsg: " and the index when no text carries it.
std::string Get_Text_By_Index(std::string_view index, std::string_view parameter = {});

// These two never write a warning.
bool Text_Exists(std::string_view key, std::string_view section = {});
std::int32_t Text_Count(std::string_view section = {});

// Makes a section the current one and starts the walk through its texts; False, and no current section, when it does not exist.
bool Select_Section(std::string_view name);
bool Select_Section(std::u32string_view name);

// The section's next text, or one that begins with "?" when there is no further one.
std::string Next_Text();

// --- building. What contradicts itself ends the process, with a message on the standard output: the texts are part of the
// program, and it is their author who sees it.

void Clear();
// Only "global" may be begun again.
void Begin_Section(std::string_view name);
// Adds a text to the section that was begun.
void Add_Text(LANGUAGE language, std::string_view key, const std::optional<ERROR_INDEX>& index, std::string_view text);
// The language to show when a loaded file lacks the wanted one.
void Set_File_Language(LANGUAGE language);

} // namespace textcontainer
