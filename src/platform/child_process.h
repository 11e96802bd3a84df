// Other programs: starting them, reading what they write, waiting for their end.
//
// A program gets the descriptors 0, 1 and 2 and no other, whatever this process has open at that moment. Every program is
// collected when it ends, also one that nobody waits for, without a signal handler: libraries of this process may have children
// of their own.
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

// Takes what a program writes, in the order written.
using OutputSink = std::function<void(std::span<const std::uint8_t>)>;

struct ProgramStart {
    static constexpr int inherited = -1; // the stream of this process
    static constexpr int nowhere = -2;   // an empty input, an output that is dropped

    std::vector<std::string> words; // the program's name and its arguments
    std::string program;            // the program to start under that name; empty: the one that the name means
    std::string directory;          // empty: that of this process
    bool own_session = false;       // away from this process's terminal: its inherited streams lead nowhere
    std::array<int, 3> streams{inherited, inherited, inherited};
    std::array<OutputSink, 2> sinks; // for standard output and standard error; an empty one leaves the stream as it is
};

// The words of a command line: blanks separate them, except between double quotes, which are dropped.
std::vector<std::string> split_command_line(std::string_view line);

class ChildProcess {
public:
    explicit ChildProcess(ProgramStart start);
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;
    // A program that still runs goes on.
    ~ChildProcess();

    // 0, or the system's error code when there is no program.
    int error() const { return error_; }
    std::int32_t id() const { return id_; }

    // Hands the program's output to the sinks until it ends, and gives its exit code: 128 plus the signal's number when a
    // signal has ended it. Nothing when the time is over; without a limit, never. Raises std::system_error when the system
    // cannot tell.
    std::optional<std::int32_t> wait(std::optional<std::chrono::milliseconds> limit);

    // Ends the program at once; 0 or the system's error code.
    int kill();

private:
    int launch(const ProgramStart& start);
    bool transfer(std::optional<std::chrono::steady_clock::time_point> deadline);

    std::array<OutputSink, 2> sinks_;
    std::array<Descriptor, 2> outputs_;
    std::int32_t id_ = 0; // 0: none, or collected
    int error_ = 0;
};

// Any process of this computer. The first one waits for its end and is False when there is no such process.
bool wait_for_process(std::int32_t id);
bool process_exists(std::int32_t id);

} // namespace platform
