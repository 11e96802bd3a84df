// Threads: every thread of the program is made here.
//
// A thread has a name, a stack size and a guarded body: what escapes the body is a fault of the program and is handed to the
// fatal-error report.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace platform {

class Thread {
public:
    // Smaller stacks are raised to this size: sanitizers, libraries and the reports of faults need it.
    static constexpr std::size_t smallest_stack = std::size_t{1} << 20;

    Thread() = default; // no thread
    // Starts the thread. STORAGE_ERROR when the system has no more of them.
    Thread(std::string name, std::size_t stack_size, std::function<void()> body);
    Thread(Thread&&) noexcept = default;
    // What a handle held before goes its own way.
    Thread& operator=(Thread&&) noexcept = default;
    // Dropping the handle leaves the thread running.
    ~Thread() = default;

    bool joinable() const { return handle_ != nullptr; }
    // Waits for the end of the body; the handle then holds no thread.
    void join();

private:
    struct Handle;
    std::shared_ptr<Handle> handle_;
};

// The name that the calling thread was created with; empty for the main thread.
std::string_view thread_name();

// A number that no other living thread of the process has; the same for the whole life of the thread.
std::uint32_t thread_number();

// What identifies the calling thread in reports: "tdb_task_00A1B2C3", or the eight digits alone for a thread without a name.
std::string thread_identity();

// What gets an exception that escapes a thread's body, inside the handler, with the thread's name as the place. It does not
// return when it ends the process. While the slot is empty the exception's text goes to standard error and the process ends
// with code 2.
using EscapeHandler = void (*)(std::string_view place) noexcept;
void set_escape_handler(EscapeHandler handler);

// Hands over the exception that is being handled, for a body that names another place.
void report_escape(std::string_view place) noexcept;

} // namespace platform
