#include "console/texts/connect_result_texts.h"

#include "console/texts/text_table.h"

using result_codes::TANSCONNECTRESULT;

namespace kernel_err_text {

namespace {

textcontainer::TextTable& table() {
    static auto& texts = *[] {
        std::vector<textcontainer::TextTable::Row> built_in;
        for (const TANSCONNECTRESULT code : enumeration::values<TANSCONNECTRESULT>()) {
            const std::string name(enumeration::image(code));
            built_in.push_back({name, name.substr(3)});
        }
        return new textcontainer::TextTable("ERR_KERNEL_CONNECT", std::move(built_in));
    }();
    return texts;
}

} // namespace

std::string Connect_Result_Text(TANSCONNECTRESULT code) {
    enumeration::image(code); // throws a range error if this is not a valid code
    return table().text(enumeration::code(code));
}

} // namespace kernel_err_text
