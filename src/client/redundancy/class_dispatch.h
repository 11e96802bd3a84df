// The kernels' announcements come in several classes, and handlers are registered for exact ones: so they are taken by family.
#pragma once

#include "messages/core/message.h"

namespace class_dispatch {

// Makes `Dispatch_Class` the client's class-dispatch hook.
void Install();

// Hands an announcement to the redundancy client. False for all other messages.
bool Dispatch_Class(const m::CMESSAGE& message);

} // namespace class_dispatch
