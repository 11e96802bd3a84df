// The standard input and output of the process: a terminal, files or pipes.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace platform {

inline constexpr int standard_input = 0;
inline constexpr int standard_output = 1;
inline constexpr int standard_error = 2;

// Opens /dev/null for each standard stream that the process was started without. Otherwise, the next file or connection would
// get the number of this stream, and output would be written into it. To be called before anything else is opened.
void replace_missing_streams();

bool is_terminal(int descriptor);

// From now on, the following operations return an error instead of ending or stopping the process: writing to a pipe or
// connection whose reader has gone, writing beyond the limit on file sizes, and reading from the terminal in the background.
// Writing to the terminal in the background always works, even after `stty tostop`.
void survive_lost_readers();
// Returns the signals that `survive_lost_readers` ignores. Programs that this process starts get their default actions again.
std::span<const int> signals_of_failed_transfers();

// Sets the title of the terminal's window. Control characters in the title are left out.
void set_terminal_title(int descriptor, std::string_view title);

// Returns False when the descriptor is not a terminal.
bool ring_bell(int descriptor);

// Detaches this process from its controlling terminal. Its open streams do not change. Returns False when there is no
// controlling terminal.
bool leave_terminal();

// Writes all bytes, in a single system call if the system accepts them all at once. Bytes that cannot be written are lost.
// Bytes are also lost when the reader makes no progress for a second (see impatient_output.h).
void write_output(int descriptor, std::string_view bytes);

// Returns the bytes of one read, at most `count`. Returns an empty text at the end of the input and after an error.
std::string read_input(int descriptor, std::size_t count);

} // namespace platform
