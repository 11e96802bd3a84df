// An output whose reader cannot stop the writer by standing still: a pager, Ctrl-S, a terminal session that is dead.
//
// A write waits only as long as the reader makes progress. After that, lines are left out without any waiting. The first write
// that finds room again is preceded by a line end and "N lines were not shown."
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/descriptor.h"

namespace platform {

// For one thread at a time.
class ImpatientOutput {
public:
    // The descriptor stays the caller's, and stays as it is: the shell and other programs share it.
    explicit ImpatientOutput(int descriptor, std::chrono::milliseconds patience = std::chrono::seconds(1))
        : descriptor_(descriptor), patience_(patience) {}

    // In one system call when the other side takes the bytes so. What fails is lost.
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

    // What the descriptor leads to.
    std::uint64_t device_ = 0;
    std::uint64_t node_ = 0;
    Kind kind_ = Kind::FILE;
    Descriptor non_blocking_; // a second opening of a pipe or terminal, where that is allowed

    bool stalled_ = false;
    std::uint64_t lines_left_out_ = 0;
};

} // namespace platform
