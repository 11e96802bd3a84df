// The console of this process: the title of its terminal. There are no windows to find, show or hide.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/absent.h"

namespace consolewin {

// Without a terminal there is no title: setting it does nothing, and it reads as empty.
void Set_Title(std::string_view title);
std::string Get_Title();

using TWINDOW = std::uint32_t; // as processes tell each other; 0 for none

constexpr TWINDOW Find_Own_Window() { return platform::absent::window; }
constexpr void Minimize_Console() {}
constexpr void Hide_Console() {}
constexpr void Show_Window(TWINDOW /*window*/) {}

} // namespace consolewin
