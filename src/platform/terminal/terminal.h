// The terminal, files or pipes that the process reads its input from and writes its output to.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace platform {

inline constexpr int standard_input = 0;
inline constexpr int standard_output = 1;

// Gives the process an empty stream for each standard one that it was started without. Otherwise the next file or connection
// takes that one's number, and lines are written into it. Called before anything is opened.
void replace_missing_streams();

bool is_terminal(int descriptor);

// From now on no read or write ends or stops the process. These fail instead: a write to a pipe or connection whose reader is
// gone, a write beyond the limit on file sizes, a read of the terminal from the background.
void survive_lost_readers();
// The signals that are ignored for that. Programs that this one starts get them back.
std::span<const int> signals_of_failed_transfers();

// Shows a title on the terminal's window, without the control characters in it.
void set_terminal_title(int descriptor, std::string_view title);

// False when the descriptor is no terminal.
bool ring_bell(int descriptor);

// Parts this process from its controlling terminal; its streams stay as they are. False without one.
bool leave_terminal();

// All bytes, in one system call when the other side takes them so. What cannot be written is lost, and so is what a
// reader leaves waiting who stands still for a second: see impatient_output.h.
void write_output(int descriptor, std::string_view bytes);

// What one read gives, at most `count` bytes; nothing at the end of the input and when it cannot be read.
std::string read_input(int descriptor, std::size_t count);

} // namespace platform
