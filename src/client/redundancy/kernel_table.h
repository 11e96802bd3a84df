// What the kernels of the process's redundancy group have announced, and which of them is hot.
//
// Entries never expire. When a second kernel announces that it is hot, the table is cleared and all kernels are asked again.
// They are asked at most once a second: both hot kernels would answer, and their answers would cause the next request.
//
// Any thread may call these functions, even while it holds the lock of a connection slot, because they do not take that lock.
// They do not throw, whatever a datagram contains.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "client/redundancy/redundancy.h"
#include "messages/m-bcast/broadcasts.h"
#include "values/nrcalendar/clock.h"

namespace rd::state {

// Sets the name of the process's group. Call it before the first message. Without it, the process belongs to no group.
void Init(std::string_view group);
bool Is_In_Group();
std::string Get_Group_Name();

// Stores what a kernel of the group has announced about itself. If this changes the table, writes the table to the log and
// returns true.
bool Receive_Info(const m::bcast::CBCINFO& message);

// --- the hot kernel; a name is empty when there is none

std::string Get_Hot_Name();
std::string Get_Ready_Hot_Name();
bool Is_Hot_Ready();
std::optional<::client::ServerAddresses> Get_Hot_Addresses();

// These functions record that the hot kernel is no longer hot. `SetCSIfHot` does this only if the kernel has this name; upper
// and lower case are equal.
void SetCSIfHot(std::string_view name);
void SetCurrentHotasCS();

// --- the group

// Asks all processes to announce themselves. Does nothing if the group's kernels are listed in the settings.
void Send_BCReqInfo();
void FreeRDInfo();

struct Heard {
    std::string Name;
    nrcalendar::TTIME Last_Update; // by the computer's own clock
};
// Returns the kernels in the order of their first announcements.
std::vector<Heard> Kernels();
// Returns the last announcement of this kernel.
std::optional<m::bcast::CBCINFO_1_1_REDUNDKRNL> Kernel_Info(std::string_view name);

// Whether a standby kernel has a state number above `number`.
bool Standby_Above(std::int32_t number);
// Whether a standby kernel has a state number above 0, or a kernel in the state RS_SS has one above `number`.
bool Standby_Or_SS_Above(std::int32_t number);

// Writes the table to the log. The entry number `changed`, counted from 1, is marked.
void Print_Table(std::size_t changed, std::string_view title);

// Returns the name in upper case, for comparisons. A name that is not valid text is returned unchanged.
std::string upper_case(std::string_view name);

} // namespace rd::state
