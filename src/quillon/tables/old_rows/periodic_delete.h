// Tables with a time depth lose their old rows, about once an hour.
//
// One thread clears them one after the other, each on a connection of its own. Nobody has asked for it, so it deletes only
// where nothing is in doubt: whatever is wrong with a table costs a warning line, and the table waits for its next hour.
// Neither browsers nor triggers are told.
#pragma once

#include <atomic>
#include <chrono>
#include <vector>

#include "quillon/state/definitions.h"

namespace utility {

// Only tests change them.
inline std::atomic<std::chrono::milliseconds> periodic_delete_interval = std::chrono::milliseconds(3'600'000); // of one table
inline std::atomic<std::chrono::milliseconds> pause_between_scans = std::chrono::milliseconds(600'000);
inline std::atomic<std::chrono::milliseconds> pause_between_tables = std::chrono::milliseconds(60'000);

// The tables whose interval is over; their next one begins now.
std::vector<CCLEARTABLEOBJ> Due_Tables();

// Deletes the old rows of one of them, unless it has been deleted or defined anew meanwhile, or its database is not to be used.
// Raises nothing.
void Clear_Table(const CCLEARTABLEOBJ& table);

// Starts the thread "backexec", which runs until the process ends. Once.
void Start_Periodic_Delete();

} // namespace utility
