#include "client/redundancy/kernel_table.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <tuple>
#include <utility>

#include "client/redundancy/broadcast.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "process/arguments/arguments.h"
#include "process/locks/locks.h"
#include "process/threads/periodic_actions.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/pictures.h"

namespace rd::state {

using Info = m::bcast::CBCINFO_1_1_REDUNDKRNL;
using mess32::TRDSTATE;
using std::chrono::steady_clock;
using synchro::Guard;

namespace {

struct Entry {
    Info info;
    nrcalendar::TTIME Last_Update = 0.0;
};

struct Table {
    synchro::TCRITICALSECTION lock{synchro::LockPlace::redundancy_state}; // guards what follows
    std::string Own_Group;
    std::vector<Entry> RDInfo;
    std::size_t Hot_Index = 0; // from 1; 0: none

    // For the request that is sent when two kernels are hot.
    steady_clock::time_point earliest_request{};
    bool request_waits = false;

    Info* hot() { return Hot_Index == 0 ? nullptr : &RDInfo[Hot_Index - 1].info; }
    // Counted from 1; 0 for a kernel that has not announced itself.
    std::size_t index_of(std::string_view name) const {
        const auto found = std::ranges::find_if(RDInfo, [&](const Entry& entry) { return entry.info.Name == name; });
        return found == RDInfo.end() ? 0 : static_cast<std::size_t>(found - RDInfo.begin()) + 1;
    }
};

Table& table() {
    static Table& only = *new Table;
    return only;
}

// --- two hot kernels

// Returns false if the last request was sent less than a second ago.
bool ask_again_if_due() {
    const Guard guard(table().lock);
    const auto now = steady_clock::now();
    if (now < table().earliest_request) return false;
    table().earliest_request = now + std::chrono::seconds(1);
    table().request_waits = false;
    Trace("Send_BCReqInfo !!!", 2);
    Send_BCReqInfo();
    return true;
}

// This request must never be dropped. If one of the two hot kernels has died, the table may contain the dead one as hot, and
// only new answers correct that.
struct LateRequest final : periodic_actions::CPACTION {
    bool Execute() override { return ask_again_if_due(); }
};

void start_afresh() {
    Trace("TOO MANY HOTs !!!", 2);
    FreeRDInfo();
    if (!arguments::Group_Multicast || table().request_waits || ask_again_if_due()) return;
    table().request_waits = true;
    periodic_actions::Add(std::make_unique<LateRequest>());
}

// --- announcements

bool differ(const Info& left, const Info& right) {
    const auto state_of = [](const Info& info) {
        return std::tie(info.GroupName, info.IPAddr1, info.IPAddr2, info.State, info.NotReady, info.StateNumber);
    };
    return state_of(left) != state_of(right) || !nrcalendar::Equal(left.StateTime, right.StateTime);
}

// Updates the index of the hot kernel. Returns false if this kernel is a second hot one.
bool elect(std::size_t index, TRDSTATE state) {
    std::size_t& hot = table().Hot_Index;
    if (state != TRDSTATE::RS_HS) {
        if (hot == index) hot = 0;
        return true;
    }
    if (hot == 0) hot = index;
    return hot == index;
}

void drop_hot(std::string_view title) {
    table().hot()->State = TRDSTATE::RS_CS;
    Print_Table(std::exchange(table().Hot_Index, 0), title);
}

// --- the table's lines

std::string time_image(nrcalendar::TTIME time) try {
    return nrcalendar::Image(time, "dd-mm-rrrr hh:mi:ss.mss ", nrcalendar::Local_Offset());
} catch (const errors::Failure&) {
    return "? "; // not a valid time
}

std::string line_of(const Entry& entry) {
    const Info& info = entry.info;
    std::string line = "[RDInfo] ";
    for (const std::string_view text : std::initializer_list<std::string_view>{info.Name, info.HostName, info.InfoText,
                                                                               info.GroupName, info.IPAddr1, info.IPAddr2}) {
        line.append(text).append(";");
    }
    return line + "stateTime = " + time_image(info.StateTime) + ";" + enumeration::image_or_number(info.State) + ";" +
           number::image(info.StateNumber) + ";" + std::string(boolean::image(info.NotReady)) +
           ";lastUpdateTime(NC) = " + time_image(entry.Last_Update);
}

bool any_above(TRDSTATE state, std::int32_t number) {
    return std::ranges::any_of(
        table().RDInfo, [&](const Entry& entry) { return entry.info.State == state && entry.info.StateNumber > number; });
}

} // namespace

void Init(std::string_view group) {
    const Guard guard(table().lock);
    table().Own_Group = group;
    table().RDInfo.clear();
    table().Hot_Index = 0;
}

bool Is_In_Group() { return !Get_Group_Name().empty(); }

std::string Get_Group_Name() {
    const Guard guard(table().lock);
    return table().Own_Group;
}

bool Receive_Info(const m::bcast::CBCINFO& message) {
    const auto* const info = dynamic_cast<const Info*>(&message);
    Table& all = table();
    const Guard guard(all.lock);
    if (!info || all.Own_Group.empty() || info->GroupName != all.Own_Group) return false;
    if (!info->IsKernel) {
        Trace("Receiv CBCInfo_1_1_redundKrnl'Class from NON KERNEL HOST=(" + std::string(info->AddrText) + ")", 1);
        return false;
    }

    std::size_t index = all.index_of(info->Name);
    bool changed = index == 0 || differ(all.RDInfo[index - 1].info, *info);
    if (index == 0) {
        all.RDInfo.emplace_back();
        index = all.RDInfo.size();
    }
    all.RDInfo[index - 1] = {*info, nrcalendar::Raw_Clock()};
    if (!elect(index, info->State)) {
        start_afresh();
        changed = true;
    }
    if (changed) Print_Table(index, "");
    return changed;
}

std::string Get_Hot_Name() {
    const Guard guard(table().lock);
    return table().hot() ? std::string(table().hot()->Name) : "";
}

std::string Get_Ready_Hot_Name() {
    const Guard guard(table().lock);
    return Is_Hot_Ready() ? Get_Hot_Name() : "";
}

bool Is_Hot_Ready() {
    const Guard guard(table().lock);
    return table().hot() && !table().hot()->NotReady;
}

std::optional<::client::ServerAddresses> Get_Hot_Addresses() {
    const Guard guard(table().lock);
    const Info* const hot = table().hot();
    if (!hot) return std::nullopt;
    return ::client::ServerAddresses{std::string(hot->IPAddr1), std::string(hot->IPAddr2)};
}

void SetCSIfHot(std::string_view name) {
    const Guard guard(table().lock);
    if (table().hot() && upper_case(table().hot()->Name) == upper_case(name)) drop_hot("SetCSIfHot");
}

void SetCurrentHotasCS() {
    const Guard guard(table().lock);
    if (table().hot()) drop_hot("SetCurrentHotasCS");
}

void Send_BCReqInfo() {
    if (!arguments::Group_Multicast) return;
    Trace("Send_BCReqInfo...", 3);
    broadcast::SendBroadcast(m::bcast::CBCREQINFO{});
}

void FreeRDInfo() {
    const Guard guard(table().lock);
    Trace("FreeRDInfo...");
    table().RDInfo.clear();
    table().Hot_Index = 0;
}

std::vector<Heard> Kernels() {
    const Guard guard(table().lock);
    std::vector<Heard> kernels;
    for (const Entry& entry : table().RDInfo) kernels.push_back({std::string(entry.info.Name), entry.Last_Update});
    return kernels;
}

std::optional<Info> Kernel_Info(std::string_view name) {
    const Guard guard(table().lock);
    const std::size_t index = table().index_of(name);
    if (index == 0) return std::nullopt;
    return table().RDInfo[index - 1].info;
}

bool Standby_Above(std::int32_t number) {
    const Guard guard(table().lock);
    return any_above(TRDSTATE::RS_SBS, number);
}

bool Standby_Or_SS_Above(std::int32_t number) {
    const Guard guard(table().lock);
    return any_above(TRDSTATE::RS_SBS, 0) || any_above(TRDSTATE::RS_SS, number);
}

void Print_Table(std::size_t changed, std::string_view title) {
    const Table& all = table();
    const Guard guard(table().lock);
    if (!title.empty()) Trace(title, 3);
    if (all.Own_Group.empty()) return Trace("Kernel isn't in RD group");
    Trace("Entries = " + number::image(all.RDInfo.size()));
    for (std::size_t index = 1; index <= all.RDInfo.size(); ++index) {
        Trace(line_of(all.RDInfo[index - 1]) + (index == changed ? "; CHANGED" : ""));
    }
}

std::string upper_case(std::string_view name) {
    return krvu::sfutf8::Is_Valid(name) ? krvu::sfutf8::utils::To_Upper(name) : std::string(name);
}

} // namespace rd::state
