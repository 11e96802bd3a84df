// Text logs: text files in addition to the files of the console. The process has one text log, and each database can have its
// own.
//
// A log consists of two files in the directory "trace" of an application: "NAME.log" for traces and warnings, and
// "NAME_ERR.log" for errors. Each line contains the local time, the text and CR LF. If a file becomes too large, it is renamed
// to "NAME_prev.log" or "NAME_ERR_prev.log", which replaces the older file with this name, and a new file begins.
//
// Several threads can write to a log at the same time, also while it is opened again or closed. If a line cannot be written, it
// is lost.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "process/locks/locks.h"

namespace textlog {

class CTEXTLOG {
public:
    // Lines are written only while this returns true.
    bool Enabled() const { return enabled_.load(std::memory_order_relaxed); }

private:
    // Protects the members below. It is also held to change `enabled_`.
    mutable synchro::TCRITICALSECTION lock_{synchro::LockPlace::none};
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

// Opens or reopens the log with this name in the application directory. A "." or a path separator in the name becomes "_".
// Missing directories are created. A file is renamed when it is larger than `size_mb` + 1 MiB. Returns false if the files
// cannot be written: the log is then closed, but it keeps the new paths. Throws LENGTH_ERROR if a path has more than 256 bytes;
// the log is then unchanged.
bool Open(CTEXTLOG& log, std::int32_t size_mb, std::string_view sub_directory, std::string_view name);
void Close(CTEXTLOG& log);

// With `to_error`, the line goes to the error file, and with `also_main` also to the main file.
void Put_Line(CTEXTLOG& log, std::string_view text, bool to_error, bool also_main);
// Like `Put_Line`, but the time also contains the year.
void Put_Line_Long(CTEXTLOG& log, std::string_view text, bool to_error, bool also_main);

std::string Main_Path(const CTEXTLOG& log);
std::string Error_Path(const CTEXTLOG& log);

// The log of the process.
CTEXTLOG& Default_Log();

} // namespace textlog
