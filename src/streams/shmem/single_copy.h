// Keeps a process from running twice on one computer. Each copy registers under a name, as a mapping that lives as long as it
// does; a copy that finds its name taken says so and ends with code 8.
//
//     kernel    Global\Norda_Kernel_<port>_</DM>
//     client    Global\</DM><KIND><SERVER>_<port>_<WORKSTATION>[_C_|_S_]_<instance number>
//
//     mapping := window:u32  0:u32  interactive:u8  0:3 bytes  application:text(32)  desktop:text(80)  0:u32
//     text(N) := N:i32  length:i32  N bytes
//
// For one thread at a time.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "process/os/console_title.h"

namespace applsynchro {

// Ends a copy that is refused. Without one it ends at once.
inline std::atomic<void (*)(std::int32_t exit_code)> End_Process_Hook = nullptr;

// Registers a client of this server, once: a second call would find the process's own entry. Where no mapping can be made,
// nothing is checked.
void Attach_Process(std::string_view server);

// Registers a kernel. One that cannot make its mapping ends, too.
void Start_Kernel();
// The application of the kernel that is registered with this port and "/DM"; empty when there is none.
std::string Kernel_Running_Application();

// What a client's entry names as its window, when the process has no console.
void Set_Window_Handle(consolewin::TWINDOW window);

// Gives the registration up before the end of the process.
void Detach_Process();

} // namespace applsynchro
