#include "client/connection/connection_slot.h"

#include <array>
#include <string_view>

#include "base/checked.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "values/global/value_id.h"

namespace client {

TCONNECTIONSLOT& Connection_Slot(std::uint8_t number) {
    static auto& Connections = *[] {
        auto* const slots = new std::array<TCONNECTIONSLOT, 16>;
        for (std::size_t i = 0; i < slots->size(); ++i) (*slots)[i].Number = static_cast<std::uint8_t>(i);
        return slots;
    }();
    const std::size_t index = global::Slot_Index(number);
    if (index >= Connections.size()) checked::fail("no such connection slot");
    return Connections[index];
}

std::string client_and_process(const m::CCONNECTMESS& request) {
    const auto& code = request.process_code;
    return std::string(std::string_view(request.client_name)) + "." + krvu::sfutf8::From_UTF32({code.data(), code.size()});
}

std::string Client_Process_Name(std::uint8_t number) {
    TCONNECTIONSLOT& slot = Connection_Slot(number);
    const synchro::Guard guard(slot.Lock);
    const m::CCONNECTMESS& request = slot.ConnectMsg;
    std::string name = client_and_process(request);
    if (request.instance_number != 0) name += "[" + number::image(request.instance_number) + "]";
    return name;
}

} // namespace client
