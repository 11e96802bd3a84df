// Who gets which messages.
//
//     client::Register_Handler<m::CCOMMANDMESS, harkcmd::On_Command>();
//
// Before the message-processing thread starts, and later on that thread alone: nothing is locked.
#pragma once

#include <concepts>
#include <cstdint>
#include <typeinfo>

#include "messages/core/message.h"

namespace client {

using Handler = void (*)(const m::CMESSAGE& message);

// The handlers of one class are called in the order of their registration; a repeated one is registered once.
void Register_Handler(const std::type_info& message_class, Handler handler);

// For messages of exactly this class; the handler takes it or a parent.
template <std::derived_from<m::CMESSAGE> Message, auto handler>
void Register_Handler() {
    Register_Handler(typeid(Message), [](const m::CMESSAGE& message) { handler(static_cast<const Message&>(message)); });
}

// Calls the message's handlers and gives their number.
std::int32_t Call_Handlers(const m::CMESSAGE& message);

} // namespace client
