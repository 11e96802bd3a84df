// What the kernels of the process's redundancy group have announced, and which of them is hot.
//
// Entries never expire. When a second kernel calls itself hot, all is forgotten and the group is asked anew: at most once a
// second, as both would answer, and their answers would lead to the next request.
//
// Any thread may use all of this, also under the lock of a connection slot; nothing here takes that lock. Whatever a datagram
// has brought, nothing raises.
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

// Before the first message. Without it the process belongs to no group.
void Init(std::string_view group);
bool Is_In_Group();
std::string Get_Group_Name();

// Takes in what a kernel of the group says of itself. True when that has changed the table, which is then shown.
bool Receive_Info(const m::bcast::CBCINFO& message);

// --- the hot kernel; a name is empty when there is none

std::string Get_Hot_Name();
std::string Get_Ready_Hot_Name();
bool Is_Hot_Ready();
std::optional<::client::ServerAddresses> Get_Hot_Addresses();

// It is not hot any more: if it has this name, in any letter case, or whichever it is.
void SetCSIfHot(std::string_view name);
void SetCurrentHotasCS();

// --- the group

// Asks all processes who they are, unless the group is that of a list in the settings.
void Send_BCReqInfo();
void FreeRDInfo();

struct Heard {
    std::string Name;
    nrcalendar::TTIME Last_Update; // by the computer's own clock
};
// In the order in which they were first heard.
std::vector<Heard> Kernels();
// Its last announcement.
std::optional<m::bcast::CBCINFO_1_1_REDUNDKRNL> Kernel_Info(std::string_view name);

// Whether a standby kernel has a greater state number.
bool Standby_Above(std::int32_t number);
// Whether a standby kernel has a state number above 0, or a kernel in the state RS_SS a greater one than this.
bool Standby_Or_SS_Above(std::int32_t number);

// Writes the table. The entry `changed`, from 1, is marked.
void Print_Table(std::size_t changed, std::string_view title);

// Names are compared so in some places. One that is no valid text stays as it is.
std::string upper_case(std::string_view name);

} // namespace rd::state
