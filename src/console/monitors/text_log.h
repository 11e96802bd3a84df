// Text logs: plain files beside the console's own, one pair for the process and one for each database that wants its own.
//
// A log lies in the directory "trace" of an application: "NAME.log" for traces and warnings, "NAME_ERR.log" for errors. A line
// is its local time, the text and CR LF. A file that grows too large becomes "NAME_prev.log" or "NAME_ERR_prev.log", in place
// of an older one, and a new one begins.
//
// Any number of threads may write to a log, also while it is opened again or closed. A line that cannot be written is lost.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "process/locks/locks.h"

namespace textlog {

class CTEXTLOG {
public:
    // Lines are written only while this is True.
    bool Enabled() const { return enabled_.load(std::memory_order_relaxed); }

private:
    mutable synchro::TCRITICALSECTION lock_{synchro::LockPlace::none}; // of all below; changes of `enabled_`, too
    std::atomic<bool> enabled_ = false;
    std::string main_; // the paths without ".log"
    std::string error_;
    std::uint64_t size_limit_ = 0; // bytes

    friend bool Open(CTEXTLOG&, std::int32_t, std::string_view, std::string_view);
    friend void Close(CTEXTLOG&);
    friend void put_line(CTEXTLOG&, std::string_view, std::string_view, bool, bool);
    friend std::string Main_Path(const CTEXTLOG&);
    friend std::string Error_Path(const CTEXTLOG&);
};

// Opens the log of that name (a "." or a separator in it becomes "_") below the application directory, or opens it again.
// Directories are created. A file may be 1 MiB larger than `size_mb` MiB before it is put away. False when the files cannot be
// written; the log is then closed, but has the paths that it tried. A path of more than 256 bytes is a LENGTH_ERROR, which
// leaves the log as it was.
bool Open(CTEXTLOG& log, std::int32_t size_mb, std::string_view sub_directory, std::string_view name);
void Close(CTEXTLOG& log);

// Error lines go to the error file, and with `also_main` to the main file as well.
void Put_Line(CTEXTLOG& log, std::string_view text, bool to_error, bool also_main);
// The same with the year in the time.
void Put_Line_Long(CTEXTLOG& log, std::string_view text, bool to_error, bool also_main);

std::string Main_Path(const CTEXTLOG& log);
std::string Error_Path(const CTEXTLOG& log);

// The log of the process.
CTEXTLOG& Default_Log();

} // namespace textlog
