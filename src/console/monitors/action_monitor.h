// The action monitor: a diagnostic history of transactions or connections, which an operator switches on to see who opened,
// used and closed them, and where.
//
//     actionmonitor::TransactionMonitor monitor;
//     monitor.Switch_On(60);
//     monitor.Record_Transaction(id, "Find2 (TRUE)", false);
//     monitor.Dump_Transactions(0, "");
//
// An entry is open from its first action to its final one, and is then kept for some seconds more. Any thread may use a
// monitor; while it is off, recording costs next to nothing.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/containers/list_table.h"
#include "foundation/containers/ordered_table.h"
#include "process/locks/locks.h"
#include "values/nrcalendar/clock.h"

namespace actionmonitor {

// An action on a transaction, as often as it happened in a row.
struct CTRANDATAELM {
    nrcalendar::TTIME time = 0.0; // of its last occurrence
    std::string key;              // the thread, ";" and the calls
    std::string comment;
    std::int32_t count = 1;
};

struct CTRANELM {
    std::int32_t id = 0;
    table::linlist::TLINTABLE<CTRANDATAELM> actions;
    nrcalendar::TTIME last_time = 0.0;

    std::int32_t key() const { return id; }
    nrcalendar::TTIME end() const { return last_time; }
};

struct CCONNELM {
    std::uint32_t id = 0;
    nrcalendar::TTIME logon_time = 0.0; // 0.0: not yet, here and below
    std::string logon_key;
    nrcalendar::TTIME logoff_time = 0.0;
    std::string logoff_key;
    std::string comment;

    std::uint32_t key() const { return id; }
    nrcalendar::TTIME end() const { return logoff_time; }
};

// What both kinds of monitor have in common.
template <class Entry>
class CMONITOR {
public:
    // Ended entries are kept for `depth` seconds at least; with 0 they go at once. What was recorded before stays.
    void Switch_On(std::int32_t depth);
    // What was recorded can still be dumped.
    void Switch_Off() { on_ = false; }
    void Clear();

protected:
    using Id = decltype(Entry::id);

    // Lets `change(entry, now)` note an action in the open entry, which is made when there is none.
    void record(Id id, bool final, auto&& change);
    bool dump(Id id, std::string_view file_name) const;

    std::atomic<bool> on_ = false;
    std::atomic<std::int32_t> depth_ = 0;
    mutable synchro::TCRITICALSECTION lock_{synchro::LockPlace::none}; // guards what follows
    table::tree::TTREE<Entry> open_entries_;
    table::linlist::TLINTABLE<Entry> closed_entries_; // oldest first

private:
    std::vector<std::string> listing(Id id, bool with_rules) const;
};

class TransactionMonitor : public CMONITOR<CTRANELM> {
public:
    // Notes the calls that led here. After its final action the transaction has ended.
    void Record_Transaction(std::int32_t id, std::string_view comment, bool final);

    // Writes the history of one open transaction, or of all with id 0, to a new file, or to the console without a file name.
    // False when the file cannot be written.
    bool Dump_Transactions(std::int32_t id, std::string_view file_name) const { return dump(id, file_name); }
};

class ConnectionMonitor : public CMONITOR<CCONNELM> {
public:
    void Record_Connection(std::uint32_t id, std::string_view comment, bool logoff);
    // These two find only connections that are open, and nothing while the monitor is off.
    void Set_Connection_Comment(std::uint32_t id, std::string_view comment);
    nrcalendar::TTIME Logon_Time(std::uint32_t id) const; // 0.0 when there is none
    bool Dump_Connections(std::uint32_t id, std::string_view file_name) const { return dump(id, file_name); }
};

} // namespace actionmonitor
