// Registers the handlers of messages.
//
//     client::Register_Handler<m::CCOMMANDMESS, harkcmd::On_Command>();
//
// Register handlers before the message-processing thread starts, or later on that thread: the table has no lock.
#pragma once

#include <concepts>
#include <cstdint>
#include <typeinfo>

#include "messages/core/message.h"

namespace client {

using Handler = void (*)(const m::CMESSAGE& message);

// The handlers of one class are called in the order of their registration. Registering a handler again has no effect.
void Register_Handler(const std::type_info& message_class, Handler handler);

// Registers a handler for messages of exactly this class, not for derived classes. The handler's parameter has this class or a
// base class.
template <std::derived_from<m::CMESSAGE> Message, auto handler>
void Register_Handler() {
    Register_Handler(typeid(Message), [](const m::CMESSAGE& message) { handler(static_cast<const Message&>(message)); });
}

// Calls the message's handlers and returns their number.
std::int32_t Call_Handlers(const m::CMESSAGE& message);

} // namespace client
