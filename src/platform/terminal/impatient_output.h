// An output that does not block the process when its reader stops reading, for example a pager, a terminal after Ctrl-S, or a
// dead terminal session.
//
// A write waits only as long as the reader makes progress. After that, lines are discarded without waiting. When the output has
// room again, the next write first prints "N lines were not shown."
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/descriptor.h"

namespace platform {

// Only one thread may use it at a time.
class ImpatientOutput {
public:
    // Does not take ownership of the descriptor, and does not make it non-blocking, because the shell and other programs share
    // it.
    explicit ImpatientOutput(int descriptor, std::chrono::milliseconds patience = std::chrono::seconds(1))
        : descriptor_(descriptor), patience_(patience) {}

    // Writes the bytes in a single system call if the system accepts them all at once. Bytes that cannot be written are lost.
    void write(std::string_view bytes);

private:
    enum class Kind : std::uint8_t { FILE, PIPE, TERMINAL, SOCKET };

    void look_at_target();
    bool has_room(std::chrono::milliseconds limit) const;
    int unread() const;
    bool write_some(std::string_view& bytes) const;
    bool write_patiently(std::string_view& bytes) const;
    bool resume();

    const int descriptor_;
    const std::chrono::milliseconds patience_;

    // Identifies the file to which the descriptor leads.
    std::uint64_t device_ = 0;
    std::uint64_t node_ = 0;
    Kind kind_ = Kind::FILE;
    Descriptor non_blocking_; // a second descriptor for a pipe or terminal, if the system allows to open it again

    bool stalled_ = false;
    std::uint64_t lines_left_out_ = 0;
};

} // namespace platform
