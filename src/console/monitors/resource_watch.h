// The resource watch: which locks, events and mutexes the process has, and where they were created.
//
// Management consoles ask the run-time-information object "RTI:CRTIP_ResourceWatch": "info" counts them by type, "list" shows
// them. The lines go to the console.
#pragma once

namespace resourcewatch_rtm {

// Called once, before there is a second thread. Objects that exist by then stay unknown to the watch.
void Start();

} // namespace resourcewatch_rtm
