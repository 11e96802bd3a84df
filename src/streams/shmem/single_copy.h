// Prevents a process from running twice on one computer. Each copy registers under a name: it creates a mapping with this name,
// which exists as long as the process. A copy that finds its name taken reports this and ends with code 8.
//
//     kernel    Global\Norda_Kernel_<port>_</DM>
//     client    Global\</DM><KIND><SERVER>_<port>_<WORKSTATION>[_C_|_S_]_<instance number>
//
//     mapping := window:u32  0:u32  interactive:u8  0:3 bytes  application:text(32)  desktop:text(80)  0:u32
//     text(N) := N:i32  length:i32  N bytes
//
// Only one thread at a time may use it.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "process/os/console_title.h"

namespace applsynchro {

// Ends a copy that is refused. Without a hook, the process ends at once.
inline std::atomic<void (*)(std::int32_t exit_code)> End_Process_Hook = nullptr;

// Registers this process as a client of the server. Call it only once: a second call would find the process's own registration.
// If the mapping cannot be created, nothing is checked.
void Attach_Process(std::string_view server);

// Registers a kernel. A kernel that cannot create its mapping ends, too.
void Start_Kernel();
// Returns the application name of the kernel that is registered with this port and "/DM", or an empty text when there is none.
std::string Kernel_Running_Application();

// Sets the window that a client's registration names if the process has no console.
void Set_Window_Handle(consolewin::TWINDOW window);

// Removes the registration before the end of the process.
void Detach_Process();

} // namespace applsynchro
