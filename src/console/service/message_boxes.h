// Messages and questions for the operator. On this operating system there are no message boxes: the texts are written to the
// console as information lines, and the functions return without an answer.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace msgbox {

// `label` is the name of the kind of box, which is part of the line.
void Display(std::string_view title, std::string_view text, std::string_view label, std::uint32_t style);
void Show_Error(std::string_view title, std::string_view text);
void Show_Stop(std::string_view title, std::string_view text);

// Returns true if the answer is "YES".
bool Ask(std::string_view title, std::string_view text);

std::string Result_Name(std::int32_t result);

} // namespace msgbox

namespace wtsapi {

// Returns true if a service can show messages in the sessions of users.
bool Init();

} // namespace wtsapi
