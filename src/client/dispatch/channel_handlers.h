// Handlers of messages that also want to know the channel that a message came through.
#pragma once

#include <cstddef>
#include <cstdint>
#include <typeinfo>

#include "client/dispatch/channel.h"

namespace unicomdisp {

// `option` is what the caller of `Dispatch` gives.
using Handler = void (*)(const unicom::TCOMCHANNELHANDLE& channel, const m::CMESSAGE& message, std::int32_t option);

inline constexpr std::size_t most_handlers = 1000;

// For messages of exactly this class. Before messages are processed: nothing is locked. A PROGRAM_ERROR when the table is full.
void Register(const std::type_info& message_class, Handler handler);

// Calls the message's handlers in the order of their registration and gives their number.
std::int32_t Dispatch(const unicom::TCOMCHANNELHANDLE& channel, const m::CMESSAGE& message, std::int32_t option);

} // namespace unicomdisp
