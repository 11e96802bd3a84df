#include "console/texts/event_errors.h"

#include "base/checked.h"
#include "console/texts/text_container.h"

namespace eventerrorcodes {

std::string Event_Error_Text(EVENT_ERROR_CODE code) {
    constexpr std::string_view section = "EVENT_ERROR_CODES";
    const std::string_view name = enumeration::image(code);
    return textcontainer::Text_Exists(name, section) ? textcontainer::Get_Text(name, section) : std::string(name);
}

EVENT_ERROR_CODE From_Trans_Status(result_codes::TTRANSSTATUS status) {
    using enum result_codes::TTRANSSTATUS;
    switch (status) {
    case TR_SUCCESS: return EVENT_ERROR_CODE::ERR_NO_ERROR;
    case TR_ABORT: return EVENT_ERROR_CODE::ERR_TRANS_ABORT;
    case TR_ERROR: return EVENT_ERROR_CODE::ERR_TRANS_ERROR;
    case TR_IGNORED: return EVENT_ERROR_CODE::ERR_TRANS_IGNORED;
    }
    checked::fail("transaction status outside its range");
}

} // namespace eventerrorcodes
