// All message classes of the system.
#pragma once

namespace messages {

// Registers the classes of every package. Called once at start, before any thread runs.
void register_packages();

} // namespace messages
