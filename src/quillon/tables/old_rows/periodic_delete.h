// Deletes the old rows of tables that have a time depth, about once an hour.
//
// One thread handles the tables one after the other, each on a connection of its own. No client has asked for this, so rows are
// deleted only if there is no doubt. If anything is wrong with a table, a warning is logged, and the table is tried again an
// hour later. Browsers and triggers are not told.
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

// Returns the tables whose interval is over. Their next interval begins now.
std::vector<CCLEARTABLEOBJ> Due_Tables();

// Deletes the old rows of a table. Does nothing if the table has been deleted or defined again meanwhile, or if its database
// must not be used. Throws no exception.
void Clear_Table(const CCLEARTABLEOBJ& table);

// Starts the thread "backexec", which runs until the process ends. Once.
void Start_Periodic_Delete();

} // namespace utility
