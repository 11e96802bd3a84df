// The logs of earlier runs, which are in the same directory as the current one. "QLN-SELF.prev.log" is the log of the previous
// run. It exists until the kernel has received it or the next run begins. "QLN-SELF.his.log" contains the logs of all runs
// before.
//
// A log is deleted only after its lines have been copied to another file. Failures are reported by `Screen::warn`.
#pragma once

#include <string>
#include <string_view>

#include "console/hub/screen.h"

namespace cono {

struct LogPaths {
    std::string current;
    std::string previous;
    std::string history;
    std::string overflow; // the last log that became too large

    LogPaths(std::string_view directory, std::string_view name);
};

// Appends the lines of the file `source`, if it exists, to `target`, which is created if necessary. Returns false if this
// fails; `target` then has the same size as before.
bool Append_Copy(const std::string& source, const std::string& target, const Screen& screen);

// Renames the log of the previous run. Called before this run writes its first line. If the log of the run before that cannot
// be copied to the history, no file is changed.
void put_previous_log_away(const LogPaths& paths, const Screen& screen);

// Returns the end of the log of the previous run: at most 20480 unchanged bytes, which begin and end with a complete character.
// `log_begun` says if this run has already written to its own log. The returned log is moved to the history, so that it is
// returned only once.
std::string take_previous_log(const LogPaths& paths, bool log_begun, const Screen& screen);

} // namespace cono
