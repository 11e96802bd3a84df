// Sends alarms, and entries for the system log, to the kernel, so that the operators of the whole system see them.
//
// Any thread may send an alarm. While there is no connection to the kernel, the alarm appears only on the console.
#pragma once

#include <string_view>

namespace systemalarms {

// Starts the unit. From now on, the SQL layer can send its alarms and reports.
void Initialize();

// Sends an alarm. The kernel gets only the first 200 bytes of the text.
void Send_Alarm(std::string_view text, bool is_error);

void Write_Log(std::string_view text, std::string_view source, bool flag);

} // namespace systemalarms
