#include "console/monitors/action_monitor.h"

#include <optional>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "platform/thread.h"
#include "process/diagnostics/assertions.h"
#include "process/os/text_files.h"
#include "values/lines.h"
#include "values/nrcalendar/pictures.h"

namespace actionmonitor {

namespace {

using nrcalendar::TTIME;
using number::decimal;
using number::image;
using synchro::Guard;
using Lines = std::vector<std::string>;

// The actions that the entry of a transaction keeps. Without a limit, a transaction that stays open would fill the memory.
constexpr std::size_t most_actions = 1000;

std::string time_image(TTIME time) { return nrcalendar::Image(time, "hh:mi:ss.mss dd-mm-rrrr", nrcalendar::Local_Offset()); }

// Replaces the characters that a field of a line must not contain.
std::string Set_Field(std::string_view text) {
    std::string field(text);
    for (char& byte : field) {
        if (byte == ';') byte = '|';
        if (byte == '\r' || byte == '\n') byte = ' ';
    }
    return field;
}

// The texts of a dump, and the lines for one entry.
template <class Entry>
struct Form;

template <>
struct Form<CTRANELM> {
    static constexpr const char* thing = "transaction";
    static constexpr const char* things = " transaction(s)";
    static constexpr const char* header = "ID;time;task;traceback;comment;count;";

    static void put(const CTRANELM& entry, Lines& lines) {
        for (const CTRANDATAELM& action : entry.actions) {
            lines.push_back(decimal(entry.id) + ";" + time_image(action.time) + ";" + action.key + ";" + action.comment + ";" +
                            decimal(action.count) + ";");
        }
    }
};

template <>
struct Form<CCONNELM> {
    static constexpr const char* thing = "connection";
    static constexpr const char* things = " connection(s) and";
    static constexpr const char* header =
        "ID;logon_time;logon_task;logon_traceback;logoff_time;logoff_task;logoff_traceback;comment;";

    static void put(const CCONNELM& entry, Lines& lines) {
        const auto moment = [](TTIME time, const std::string& key) {
            return time == 0.0 ? ";;;" : time_image(time) + ";" + key + ";";
        };
        lines.push_back(decimal(entry.id) + ";" + moment(entry.logon_time, entry.logon_key) +
                        moment(entry.logoff_time, entry.logoff_key) + entry.comment + ";");
    }
};

} // namespace

template <class Entry>
void CMONITOR<Entry>::Switch_On(std::int32_t depth) {
    depth_ = depth;
    on_ = true;
}

template <class Entry>
void CMONITOR<Entry>::Clear() {
    const Guard guard(lock_);
    open_entries_.Clear();
    closed_entries_.Clear();
}

template <class Entry>
void CMONITOR<Entry>::record(Id id, bool final, auto&& change) {
    const Guard guard(lock_);
    const TTIME now = nrcalendar::Clock();
    const std::int32_t depth = depth_;
    while (!closed_entries_.Is_Empty() && nrcalendar::Less_Equal(closed_entries_.Head()->end(), now - depth)) {
        closed_entries_.Remove_First();
    }
    Entry* entry = open_entries_.Get(id);
    if (!entry) {
        Entry opened;
        opened.id = id;
        entry = &open_entries_.Insert(std::move(opened));
    }
    change(*entry, now);
    if (!final) return;
    std::optional<Entry> ended = open_entries_.Remove(id);
    if (depth != 0) closed_entries_.Add(std::move(*ended));
}

template <class Entry>
Lines CMONITOR<Entry>::listing(Id id, bool with_rules) const {
    using Words = Form<Entry>;
    Lines lines;
    const auto rule = [&] {
        if (with_rules) lines.emplace_back(105, '=');
    };
    const std::string now = time_image(nrcalendar::Clock());
    const Guard guard(lock_);
    lines.push_back("Time " + now + " :" + image(open_entries_.Count()) + Words::things + " (+" +
                    image(closed_entries_.Count()) + " in history with depth" + image(depth_.load()) +
                    " s). ON = " + std::string(boolean::image(on_)) + ".");
    rule();
    lines.emplace_back(Words::header);
    if (id != 0) {
        const Entry* entry = open_entries_.Get(id);
        if (entry) Words::put(*entry, lines);
        lines.push_back("(find " + std::string(Words::thing) + image(id) + (entry ? " - SUCCESSFUL)" : " - FAILED)"));
    } else {
        open_entries_.Iterate([&](const Entry& entry) { Words::put(entry, lines); });
        if (!closed_entries_.Is_Empty()) rule();
        for (const Entry& entry : closed_entries_) Words::put(entry, lines);
    }
    rule();
    return lines;
}

template <class Entry>
bool CMONITOR<Entry>::dump(Id id, std::string_view file_name) const {
    if (file_name.empty()) {
        for (const std::string& line : listing(id, true)) cono::Put_Line(line, cono::Line_Kind::D);
        return true;
    }
    try {
        txtfiles::TFILE file = txtfiles::Create(file_name, charencoding::OUTPUT_ENCODING::OCEUTF_8_WITH_BOM);
        for (const std::string& line : listing(id, false)) txtfiles::Put_Line(file, line);
        txtfiles::Close(file);
        return true;
    } catch (const platform::NAME_ERROR&) {
    } catch (const platform::DEVICE_ERROR&) {
    }
    return false;
}

template class CMONITOR<CTRANELM>;
template class CMONITOR<CCONNELM>;

// These functions store the call chain from their caller on, so they must not be inlined.

[[gnu::noinline]] void TransactionMonitor::Record_Transaction(std::int32_t id, std::string_view comment, bool final) {
    if (!on_) return;
    std::string key = platform::thread_identity() + ";" + assertutils::Traceback_Image(1);
    record(id, final, [&](CTRANELM& transaction, TTIME now) {
        transaction.last_time = now;
        CTRANDATAELM* const last = transaction.actions.Tail();
        if (last && last->key == key) {
            last->time = now;
            last->comment = Set_Field(comment);
            ++last->count;
        } else {
            transaction.actions.Add({now, std::move(key), Set_Field(comment)});
            if (transaction.actions.Count() > most_actions) transaction.actions.Remove_First();
        }
    });
}

[[gnu::noinline]] void ConnectionMonitor::Record_Connection(std::uint32_t id, std::string_view comment, bool logoff) {
    if (!on_) return;
    std::string key = platform::thread_identity() + ";" + assertutils::Traceback_Image(1);
    record(id, logoff, [&](CCONNELM& connection, TTIME now) {
        connection.comment = Set_Field(comment);
        (logoff ? connection.logoff_time : connection.logon_time) = now;
        (logoff ? connection.logoff_key : connection.logon_key) = std::move(key);
    });
}

void ConnectionMonitor::Set_Connection_Comment(std::uint32_t id, std::string_view comment) {
    if (!on_) return;
    const Guard guard(lock_);
    if (CCONNELM* const connection = open_entries_.Get(id)) connection->comment = Set_Field(comment);
}

TTIME ConnectionMonitor::Logon_Time(std::uint32_t id) const {
    if (!on_) return 0.0;
    const Guard guard(lock_);
    const CCONNELM* const connection = open_entries_.Get(id);
    return connection ? connection->logon_time : 0.0;
}

} // namespace actionmonitor
