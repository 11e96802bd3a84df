// Messages and questions for the operator. This operating system has no boxes to show them in: they are written as information
// lines, nobody answers, and nothing waits.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace msgbox {

// `label` names the kind of box in the line.
void Display(std::string_view title, std::string_view text, std::string_view label, std::uint32_t style);
void Show_Error(std::string_view title, std::string_view text);
void Show_Stop(std::string_view title, std::string_view text);

// True when the answer is "YES".
bool Ask(std::string_view title, std::string_view text);

std::string Result_Name(std::int32_t result);

} // namespace msgbox

namespace wtsapi {

// Whether a service can reach the sessions of users.
bool Init();

} // namespace wtsapi
