// Starts other programs, reads their output and waits for their end.
//
// A started program gets only the descriptors 0, 1 and 2, whatever other files this process has open. Every program is reaped
// when it ends, even if nobody waits for it, so no zombie processes remain. This is done without a handler for SIGCHLD, because
// libraries in this process may have child processes of their own.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/descriptor.h"

namespace platform {

// Receives the output of a program, in the order in which the program writes it.
using OutputSink = std::function<void(std::span<const std::uint8_t>)>;

struct ProgramStart {
    static constexpr int inherited = -1; // the program uses the stream of this process
    static constexpr int nowhere = -2;   // /dev/null: an input is empty, an output is discarded

    std::vector<std::string> words; // the program's name and its arguments
    std::string program;            // the file to execute; when empty, it is found by the first of the `words`
    std::string directory;          // the working directory; when empty, that of this process
    bool own_session = false;       // starts a new session without a terminal; its inherited streams become /dev/null
    std::array<int, 3> streams{inherited, inherited, inherited};
    std::array<OutputSink, 2> sinks; // for standard output and standard error; an empty sink leaves the stream unchanged
};

// Splits a command line into words. Blanks separate the words, except between double quotes. The quotes are removed.
std::vector<std::string> split_command_line(std::string_view line);

class ChildProcess {
public:
    explicit ChildProcess(ProgramStart start);
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;
    // Does not end the program: if it is still running, it continues.
    ~ChildProcess();

    // 0, or the system's error code if the program could not be started.
    int error() const { return error_; }
    std::int32_t id() const { return id_; }

    // Passes the output of the program to the sinks until the program ends, and returns its exit code. If a signal has ended
    // the program, the exit code is 128 plus the number of the signal. Returns nothing when the time limit is over; without a
    // limit, the call waits for ever. Throws std::system_error when the system cannot report the end of the program.
    std::optional<std::int32_t> wait(std::optional<std::chrono::milliseconds> limit);

    // Kills the program. Returns 0 or the system's error code.
    int kill();

private:
    int launch(const ProgramStart& start);
    bool transfer(std::optional<std::chrono::steady_clock::time_point> deadline);

    std::array<OutputSink, 2> sinks_;
    std::array<Descriptor, 2> outputs_;
    std::int32_t id_ = 0; // 0 when there is no program, or when it has been reaped
    int error_ = 0;
};

// These two functions take the id of any process on this computer. `wait_for_process` waits for the end of the process. It
// returns False when there is no such process.
bool wait_for_process(std::int32_t id);
bool process_exists(std::int32_t id);

} // namespace platform
