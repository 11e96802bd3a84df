// Passes the kernels' announcements to the redundancy client. The announcements have several classes with a common base class.
// Handlers can only be registered for exact classes, so this unit checks for the base class instead.
#pragma once

#include "messages/core/message.h"

namespace class_dispatch {

// Makes `Dispatch_Class` the client's class-dispatch hook.
void Install();

// Passes an announcement to the redundancy client. Returns false for all other messages.
bool Dispatch_Class(const m::CMESSAGE& message);

} // namespace class_dispatch
