// Delivers answers to the objects that wait for them. A unit with such objects registers `CommonDSTransHandlerDirect` as the
// handler for the classes of these answers.
#pragma once

#include "messages/core/message.h"

namespace dstranshandler {

// Start of the unit: registers its debug category.
void Initialize();

// Passes an answer to the object whose key is in the message header. Does nothing for a message without a key.
void CommonDSTransHandlerDirect(const m::CMESSAGE& message);

} // namespace dstranshandler
