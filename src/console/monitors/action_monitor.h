// The action monitor: stores a history of transactions or connections for diagnostics. An operator switches it on to see who
// opened, used and closed them, and where in the code.
//
//     actionmonitor::TransactionMonitor monitor;
//     monitor.Switch_On(60);
//     monitor.Record_Transaction(id, "Find2 (TRUE)", false);
//     monitor.Dump_Transactions(0, "");
//
// An entry is open from its first to its final action. After that it is kept for some seconds. Any thread can use a monitor.
// While the monitor is off, recording takes almost no time.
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

// An action on a transaction. `count` says how often it happened in succession.
struct CTRANDATAELM {
    nrcalendar::TTIME time = 0.0; // of its last occurrence
    std::string key;              // the thread, ";" and the call chain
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
    nrcalendar::TTIME logon_time = 0.0; // 0.0 if there was no logon yet; `logoff_time` likewise
    std::string logon_key;
    nrcalendar::TTIME logoff_time = 0.0;
    std::string logoff_key;
    std::string comment;

    std::uint32_t key() const { return id; }
    nrcalendar::TTIME end() const { return logoff_time; }
};

// The common part of both kinds of monitors.
template <class Entry>
class CMONITOR {
public:
    // Closed entries are kept for at least `depth` seconds; with 0 they are not kept. Older contents of the monitor are not
    // deleted.
    void Switch_On(std::int32_t depth);
    // The recorded entries are kept and can still be dumped.
    void Switch_Off() { on_ = false; }
    void Clear();

protected:
    using Id = decltype(Entry::id);

    // Calls `change(entry, now)`, which stores an action in the open entry of this id. If there is no open entry, a new one is
    // created.
    void record(Id id, bool final, auto&& change);
    bool dump(Id id, std::string_view file_name) const;

    std::atomic<bool> on_ = false;
    std::atomic<std::int32_t> depth_ = 0;
    mutable synchro::TCRITICALSECTION lock_{synchro::LockPlace::none}; // protects the members below
    table::tree::TTREE<Entry> open_entries_;
    table::linlist::TLINTABLE<Entry> closed_entries_; // oldest first

private:
    std::vector<std::string> listing(Id id, bool with_rules) const;
};

class TransactionMonitor : public CMONITOR<CTRANELM> {
public:
    // Stores an action with the call chain of the caller. The final action closes the entry of the transaction.
    void Record_Transaction(std::int32_t id, std::string_view comment, bool final);

    // Writes the history of one open transaction, or of all transactions if the id is 0. It is written to a new file, or to the
    // console if there is no file name. Returns false if the file cannot be written.
    bool Dump_Transactions(std::int32_t id, std::string_view file_name) const { return dump(id, file_name); }
};

class ConnectionMonitor : public CMONITOR<CCONNELM> {
public:
    void Record_Connection(std::uint32_t id, std::string_view comment, bool logoff);
    // Both use only open connections, and do nothing while the monitor is off.
    void Set_Connection_Comment(std::uint32_t id, std::string_view comment);
    nrcalendar::TTIME Logon_Time(std::uint32_t id) const; // 0.0 if the connection is not found
    bool Dump_Connections(std::uint32_t id, std::string_view file_name) const { return dump(id, file_name); }
};

} // namespace actionmonitor
