// The logs of earlier runs beside the current one: "QLN-SELF.prev.log" of the run before, until the kernel has taken it or the
// next run begins, and "QLN-SELF.his.log" of all before that.
//
// No log is deleted before another file holds its lines. Failures are warnings on the screen.
#pragma once

#include <string>
#include <string_view>

#include "console/hub/screen.h"

namespace cono {

struct LogPaths {
    std::string current;
    std::string previous;
    std::string history;
    std::string overflow; // what has grown too large

    LogPaths(std::string_view directory, std::string_view name);
};

// Appends the lines of a file, if there is one, to another, which may be new. False when that fails; the other then has
// the size that it had.
bool Append_Copy(const std::string& source, const std::string& target, const Screen& screen);

// Moves the last run's log to its place, when this run is about to write its first line. When the one before cannot be put into
// the history, all files stay where they are.
void put_previous_log_away(const LogPaths& paths, const Screen& screen);

// The end of the last run's log as it stands in the file, at most 20480 bytes of it, which begin and end with whole characters;
// `log_begun` tells whether this run has written its own already. The log then goes into the history, so that it is given out
// once.
std::string take_previous_log(const LogPaths& paths, bool log_begun, const Screen& screen);

} // namespace cono
