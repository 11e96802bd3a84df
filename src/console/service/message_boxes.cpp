#include "console/service/message_boxes.h"

#include <array>

#include "foundation/text/numbers/image.h"
#include "platform/absent.h"
#include "values/lines.h"

namespace msgbox {

void Display(std::string_view /*title*/, std::string_view text, std::string_view label, std::uint32_t /*style*/) {
    cono::Put_Line("Displaying " + std::string(label) + ":" + std::string(text), cono::Line_Kind::I);
}

void Show_Error(std::string_view title, std::string_view text) { Display(title, text, "errorstop", 48); }

void Show_Stop(std::string_view title, std::string_view text) { Display(title, text, "stop", 8209); }

bool Ask(std::string_view /*title*/, std::string_view text) {
    cono::Put_Line("Asking question on console:" + std::string(text), cono::Line_Kind::I);
    const std::string answer = Result_Name(platform::absent::message_box_answer);
    cono::Put_Line("Response is " + answer, cono::Line_Kind::I);
    return answer == "YES";
}

std::string Result_Name(std::int32_t result) {
    constexpr std::array buttons{"OK", "CANCEL", "ABORT", "RETRY", "IGNORE", "YES", "NO"};
    if (result >= 1 && result <= std::ssize(buttons)) return buttons[static_cast<std::size_t>(result - 1)];
    if (result == 32000) return "TIMEOUT";
    if (result == 32001) return "ASYNC";
    return "unknown(" + number::image(result) + ")";
}

} // namespace msgbox

bool wtsapi::Init() {
    if (!platform::absent::user_sessions) cono::Put_Line("Kernel32.dll not available", cono::Line_Kind::I);
    return platform::absent::user_sessions;
}
