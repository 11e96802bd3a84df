// What the operators of the whole system must see: alarms, and entries of the kernel's system log.
//
// Any thread may raise an alarm. While there is no connection to the kernel, only the console shows it.
#pragma once

#include <string_view>

namespace systemalarms {

// Start of the unit: the SQL layer raises its alarms and sends its reports from now on.
void Initialize();

// The kernel gets the first 200 bytes.
void Send_Alarm(std::string_view text, bool is_error);

void Write_Log(std::string_view text, std::string_view source, bool flag);

} // namespace systemalarms
