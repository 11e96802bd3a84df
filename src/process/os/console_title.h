// The title of the terminal in which this process runs. The functions for console windows do nothing on this platform.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/absent.h"

namespace consolewin {

// Without a terminal, `Set_Title` does nothing and `Get_Title` returns an empty text.
void Set_Title(std::string_view title);
std::string Get_Title();

using TWINDOW = std::uint32_t; // the form in messages between processes; 0 means "no window"

constexpr TWINDOW Find_Own_Window() { return platform::absent::window; }
constexpr void Minimize_Console() {}
constexpr void Hide_Console() {}
constexpr void Show_Window(TWINDOW /*window*/) {}

} // namespace consolewin
