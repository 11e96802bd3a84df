#include "console/texts/text_container.h"

#include <algorithm>
#include <cstdio>

#include "console/texts/text_container_data.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "process/identity/process_kind.h"
#include "process/os/files_and_process.h"
#include "process/texts/text_fields.h"
#include "values/lines.h"

using krvu::sfutf8::From_UTF32;
using krvu::sfutf8::utils::To_Lower;
using strutils::in_quotes;
using namespace std::string_literals;

namespace textcontainer {

namespace {

constexpr std::string_view modules[] = {"KNL", "QLN", "K02", "K03", "K04", "K05", "K06", "K07", "K08", "K09",
                                        "K10", "K11", "K12", "K13", "K14", "K15", "K16", "K17", "K18", "K19"};

// A text, or the warning if it was not found.
struct Found {
    const CTEXT* text = nullptr;
    std::string warning;
};

std::string section_name(const Contents& all, std::string_view section) {
    return section.empty() ? all.current_section : To_Lower(section);
}

const CLANGUAGE* find_language(const Contents& all, std::string_view section) {
    const CSECTION* const found = all.sections.Get(section);
    return found ? found->Languages.Get(all.current_language) : nullptr;
}

Found find(const Contents& all, std::string_view key, std::string_view section) {
    const std::string name = section_name(all, section);
    if (!all.sections.Get(name)) {
        return {nullptr, "TextContainer: Section: " + in_quotes(name) + " for string: " + in_quotes(key) + " not found."};
    }
    const CLANGUAGE* const language = find_language(all, name);
    if (!language) {
        return {nullptr, "TextContainer: Current language: " + std::string(enumeration::image(all.current_language)) +
                             " is not supported."};
    }
    const CTEXT* const text = language->Texts.Search(To_Lower(key));
    if (!text) return {nullptr, "TextContainer: String: " + in_quotes(key) + " not found in section: " + in_quotes(name) + "."};
    return {text, {}};
}

[[noreturn]] void end_building(std::string_view message, std::int32_t exit_code) {
    std::fwrite(message.data(), 1, message.size(), stdout);
    std::fflush(stdout);
    os_services::Terminate_Self(exit_code);
}

void enter_error_index(Contents& all, const std::string& index, const std::string& key) {
    const CERRIDX* const known = all.error_indexes.Get(index);
    if (known && (known->Section != all.current_section || known->Key != key)) {
        end_building("Duplicitne meno indexu chyby " + index, 3);
    }
    all.error_indexes.Insert({index, all.current_section, key});
}

} // namespace

Contents& contents() {
    static auto& all = *new Contents;
    return all;
}

LANGUAGE spoken(LANGUAGE language) {
    if (!enumeration::is_listed(language)) checked::fail("language outside its range");
    constexpr prockind::TPROCESSKIND speaks_all{2};
    return language >= LANGUAGE::RUSSIAN && prockind::Own_Kind != speaks_all ? LANGUAGE::ENGLISH : language;
}

ERROR_INDEX Parse_Error_Index(std::string_view text) {
    // The text is checked by bytes. If one of its first four characters has several bytes, it is not a valid index anyway.
    if (text.size() < 5 || std::string_view("EWI").find(text[0]) == std::string_view::npos) throw ERRINDEXERROR();
    const std::string_view module = text.substr(1, 3);
    const std::optional<std::int32_t> number = strutils::Parse_Integer(text.substr(4));
    if (std::ranges::find(modules, module) == std::end(modules) || !number || *number < 0) throw ERRINDEXERROR();
    return {text[0], std::string(module), *number};
}

std::string Error_Index_Image(const ERROR_INDEX& index) {
    return index.Severity + index.Module + strutils::Decimal_Image_Padded(index.Number, 5, '0');
}

std::string Get_Text(std::string_view key, std::string_view section, std::string_view parameter) {
    Contents& all = contents();
    const synchro::Guard guard(all.lock);
    const Found found = find(all, key, section);
    if (!found.text) {
        if (all.loaded) cono::Put_Line(found.warning, cono::Line_Kind::W);
        return "..!?";
    }
    return parameter.empty() ? found.text->Text : krvu::sfutf8::Replace(found.text->Text, "%1", parameter, true);
}

std::string Get_Text_UTF32(std::u32string_view key, std::u32string_view section, std::u32string_view parameter) {
    return Get_Text(From_UTF32(key), From_UTF32(section), From_UTF32(parameter));
}

std::string Get_Text_In_Language(std::string_view key, std::string_view section, LANGUAGE language) {
    return Get_Text_In_Language(key, section, {}, language);
}

std::string Get_Text_In_Language(std::string_view key, std::string_view section, std::string_view parameter,
                                 LANGUAGE language) {
    const synchro::Guard guard(contents().lock);
    contents().current_language = spoken(language);
    return Get_Text(key, section, parameter);
}

std::string Get_Text_By_Index(std::string_view index, std::string_view parameter) {
    const synchro::Guard guard(contents().lock);
    const CERRIDX* const found = contents().error_indexes.Get(index);
    return found ? Get_Text(found->Key, found->Section, parameter) : "?ErrMsg: " + std::string(index);
}

bool Text_Exists(std::string_view key, std::string_view section) {
    const synchro::Guard guard(contents().lock);
    return find(contents(), key, section).text != nullptr;
}

std::int32_t Text_Count(std::string_view section) {
    const synchro::Guard guard(contents().lock);
    const CLANGUAGE* const language = find_language(contents(), section_name(contents(), section));
    return language ? static_cast<std::int32_t>(language->Texts.Count()) : 0;
}

bool Select_Section(std::string_view name) {
    Contents& all = contents();
    const synchro::Guard guard(all.lock);
    all.current_section = To_Lower(name);
    if (all.sections.Get(all.current_section)) return all.armed = true;
    all.current_section.clear();
    return false;
}

bool Select_Section(std::u32string_view name) { return Select_Section(From_UTF32(name)); }

std::string Next_Text() {
    Contents& all = contents();
    const synchro::Guard guard(all.lock);
    if (all.armed) {
        all.armed = false;
        all.walked.Clear();
        if (!all.sections.Get(all.current_section)) return "?S: " + all.current_section;
        const CLANGUAGE* const language = find_language(all, all.current_section);
        if (!language) return "? Current language not supported.";
        all.walked = language->Texts;
    }
    std::optional<CTEXT> next = all.walked.Remove_First();
    return next ? std::move(next->Text) : "?S: " + all.current_section + ", GetNext";
}

void Clear() {
    const synchro::Guard guard(contents().lock);
    contents().sections.Clear();
    contents().error_indexes.Clear();
}

void Begin_Section(std::string_view name) {
    Contents& all = contents();
    const synchro::Guard guard(all.lock);
    all.current_section = To_Lower(name);
    if (!all.sections.Get(all.current_section)) {
        all.sections.Insert({all.current_section, {}});
    } else if (all.current_section != "global") {
        end_building("\r\nSekcia " + std::string(name) + " uz existuje.", 1);
    }
}

void Add_Text(LANGUAGE language, std::string_view key, const std::optional<ERROR_INDEX>& index, std::string_view text) {
    if (!enumeration::is_listed(language)) checked::fail("language outside its range");
    Contents& all = contents();
    const synchro::Guard guard(all.lock);
    if (all.current_section.empty()) end_building("\r\nChyba meno sekcie.", 1);
    CSECTION* const section = all.sections.Get(all.current_section);
    if (!section) end_building("\r\nZapis do neexistujucej sekcie. Interna chyba.", 2);

    CTEXT added{To_Lower(key), index ? Error_Index_Image(*index) : ""s, std::string(text)};
    if (index) enter_error_index(all, added.Error_Index, added.Key);
    CLANGUAGE* texts = section->Languages.Get(language);
    if (!texts) texts = &section->Languages.Insert({language, {}});
    if (!added.Key.empty() && texts->Texts.Search(added.Key)) {
        end_building("\r\nDuplicitny string v sekcii : " + added.Key, 1);
    }
    texts->Texts.Add(std::move(added));
}

void Set_File_Language(LANGUAGE language) {
    const synchro::Guard guard(contents().lock);
    contents().file_language = spoken(language);
}

} // namespace textcontainer
