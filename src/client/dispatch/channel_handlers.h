// Message handlers that also get the channel on which the message has arrived.
#pragma once

#include <cstddef>
#include <cstdint>
#include <typeinfo>

#include "client/dispatch/channel.h"

namespace unicomdisp {

// `option` is the value that the caller passes to `Dispatch`.
using Handler = void (*)(const unicom::TCOMCHANNELHANDLE& channel, const m::CMESSAGE& message, std::int32_t option);

inline constexpr std::size_t most_handlers = 1000;

// Registers a handler for messages of exactly this class, not for derived classes. Call this before messages are processed,
// because the table has no lock. Throws a PROGRAM_ERROR when the table is full.
void Register(const std::type_info& message_class, Handler handler);

// Calls the message's handlers in the order of their registration. Returns their number.
std::int32_t Dispatch(const unicom::TCOMCHANNELHANDLE& channel, const m::CMESSAGE& message, std::int32_t option);

} // namespace unicomdisp
