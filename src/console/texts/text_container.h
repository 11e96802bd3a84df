// The text container: texts for users in several languages, which are read from a language file.
//
//     textcontainer::Get_Text("no_connection", "errors", server_name)
//
// A text belongs to a section and a language, and has a key. It can also have an error index, for example "EQLN00042", with
// which it can be found without the section and the key. The letter case is ignored in sections and keys, but not in error
// indexes. An empty section argument means the current section. The current section, the current language and the position of
// `Next_Text` are the same for the whole process. Any thread can use these functions.
//
// If a process loads no language file, the container is empty. A search then returns a text that says "not found", and the
// caller uses its built-in text. A search never fails. If a language file was loaded, a search without a result writes a
// warning.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/enumeration.h"
#include "base/errors.h"

namespace textcontainer {

// The languages; a language is one byte in language files.
ENUMERATION(LANGUAGE, std::uint8_t, SLOVAK, CZECH, ENGLISH, RUSSIAN, KAZAKHSTAN, SERBIAN)

using ERRINDEXERROR = errors::Named<"TEXTCONTAINER.ERRINDEXERROR">;

// --- error indexes

struct ERROR_INDEX {
    char Severity = 'E'; // or 'W', 'I'
    std::string Module;  // three characters
    std::int32_t Number = 0;
    bool operator==(const ERROR_INDEX&) const = default;
};
// Throws ERRINDEXERROR if the text is not an error index.
ERROR_INDEX Parse_Error_Index(std::string_view text);
std::string Error_Index_Image(const ERROR_INDEX& index);

// --- look-ups

// Returns the text in the current language, or "..!?" if it does not exist. Every "%1" in the text is replaced by the
// parameter, unless the parameter is empty.
std::string Get_Text(std::string_view key, std::string_view section = {}, std::string_view parameter = {});
std::string Get_Text_UTF32(std::u32string_view key, std::u32string_view section = {}, std::u32string_view parameter = {});

// Like `Get_Text`, but first changes the current language, also for all later calls. Only processes of kind 2 use the languages
// from RUSSIAN on. Other processes use ENGLISH instead.
std::string Get_Text_In_Language(std::string_view key, std::string_view section, LANGUAGE language);
std::string Get_Text_In_Language(std::string_view key, std::string_view section, std::string_view parameter, LANGUAGE language);

// Returns "?ErrMsg: " and the index if no text has this error index.
std::string Get_Text_By_Index(std::string_view index, std::string_view parameter = {});

// Both never write a warning.
bool Text_Exists(std::string_view key, std::string_view section = {});
std::int32_t Text_Count(std::string_view section = {});

// Selects the current section, and sets `Next_Text` to its first text. If the section does not exist, returns false, and there
// is no current section.
bool Select_Section(std::string_view name);
bool Select_Section(std::u32string_view name);

// Returns the next text of the section, or a text that begins with "?" if there are no more texts.
std::string Next_Text();

// --- building the container. If the texts contradict each other (for example, if a key exists twice), the process ends with a
// message on the standard output. These texts are part of the program, so only their author can cause this.

void Clear();
// Starts a new section. Only the section "global" can be started more than once.
void Begin_Section(std::string_view name);
// Adds a text to the section that was started last.
void Add_Text(LANGUAGE language, std::string_view key, const std::optional<ERROR_INDEX>& index, std::string_view text);
// Sets the language that is used if a loaded file does not contain the wanted one.
void Set_File_Language(LANGUAGE language);

} // namespace textcontainer
