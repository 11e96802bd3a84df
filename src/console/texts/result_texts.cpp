#include "console/texts/result_texts.h"

#include "console/texts/text_table.h"
#include "foundation/text/numbers/image.h"

using result_codes::TRESULTCODE;
using textcontainer::LANGUAGE;

namespace err_text {

namespace {

constexpr std::size_t rows = enumeration::code(TRESULTCODE::LOGON_AUTHSYSTEM_ERROR) + 1;

std::string built_in_text(TRESULTCODE code) {
    if (code == TRESULTCODE::QLN_OFF) return "QLN_DATABASE_OFF"; // its key in the language files
    if (!enumeration::is_listed(code)) return "ERROR_NR" + number::decimal(enumeration::code(code));
    return std::string(enumeration::image(code));
}

textcontainer::TextTable& table() {
    static auto& texts = *[] {
        std::vector<textcontainer::TextTable::Row> built_in;
        for (std::size_t code = 0; code < rows; ++code) {
            const std::string text = built_in_text(static_cast<TRESULTCODE>(code));
            built_in.push_back({text, text});
        }
        return new textcontainer::TextTable("ERR_CONST", std::move(built_in));
    }();
    return texts;
}

} // namespace

std::string Error_Text(TRESULTCODE code) {
    const std::size_t row = enumeration::code(code);
    return row < rows ? table().text(row) : built_in_text(code);
}

std::string Error_Text_In_Language(TRESULTCODE code, LANGUAGE language) {
    const std::size_t row = enumeration::code(code);
    return row < rows ? table().text(row, language) : built_in_text(code);
}

void Reset_Texts() { table().reset(); }

std::string Logon_Text(std::string_view key) { return textcontainer::Get_Text(key, "LOGON") + "!"; }

std::string Logon_Text(std::string_view key, LANGUAGE language) {
    return textcontainer::Get_Text_In_Language(key, "LOGON", language) + "!";
}

} // namespace err_text
