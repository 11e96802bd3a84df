// Delivers answers to the objects that wait for them. A unit that waits registers the handler for its answers' classes.
#pragma once

#include "messages/core/message.h"

namespace dstranshandler {

// Start of the unit: registers its debug category.
void Initialize();

// Does nothing for a message that answers no such request.
void CommonDSTransHandlerDirect(const m::CMESSAGE& message);

} // namespace dstranshandler
