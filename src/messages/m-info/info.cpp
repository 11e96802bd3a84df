#include "messages/m-info/info.h"

#include "foundation/text/numbers/image.h"

namespace m::info {

namespace {

constexpr std::size_t longest_mark = 4;

std::string direction_and_tab(std::string_view text, TMSGDIRECTION direction) {
    return std::string(Direction_Text(direction, Is_Local_Action(text))) + "\t";
}

} // namespace

std::string_view Direction_Text(TMSGDIRECTION direction, bool local_action) {
    if (!Short_Directions) return enumeration::image(direction);
    switch (direction) {
        using enum TMSGDIRECTION;
    case INMESSKNL: return "InMsg ";
    case OUTMESSKNL: return "OutMsg";
    case INMESSLOC: return "InMsgL ";
    case OUTMESSLOC: return "OutMsgL";
    case INMESSDISP: return local_action ? "InMsgL+" : "InMsg+";
    }
    throw errors::RANGE_ERROR("direction of a message");
}

bool Is_Local_Action(std::string_view text) {
    return text.find("M.X.CDOACTION") != text.npos || text.find("NRINPROCSRV.") != text.npos;
}

std::string Trace_Line(const CMESSAGE& message, TMSGDIRECTION direction, std::string_view extra) {
    std::string text = MsgInfo(message, direction);
    if (Names_Only) return text.append(extra);
    if (text.size() <= longest_mark) return text;
    return direction_and_tab(text, direction) + "prio:" + number::image(message.header.priority) + " " + text.append(extra);
}

std::string Trace_Text(std::string_view text, TMSGDIRECTION direction, std::string_view extra) {
    std::string line = Names_Only ? "" : direction_and_tab(text, direction);
    return line.append(text).append(extra);
}

} // namespace m::info
