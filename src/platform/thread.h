// Creates threads. All threads of the program are created with this class.
//
// A thread has a name and a stack size. An exception that leaves the body of a thread is a fault of the program. It is caught
// and passed to the fatal-error report.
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
    // The minimum stack size. Sanitizers, libraries and fault reports need it, so smaller sizes are increased.
    static constexpr std::size_t smallest_stack = std::size_t{1} << 20;

    Thread() = default; // no thread
    // Starts the thread. Throws STORAGE_ERROR when the system cannot create another thread.
    Thread(std::string name, std::size_t stack_size, std::function<void()> body);
    Thread(Thread&&) noexcept = default;
    // If this object already has a thread, that thread continues to run without an owner.
    Thread& operator=(Thread&&) noexcept = default;
    // Does not end the thread: it continues to run.
    ~Thread() = default;

    bool joinable() const { return handle_ != nullptr; }
    // Waits until the thread ends. After that, this object has no thread.
    void join();

private:
    struct Handle;
    std::shared_ptr<Handle> handle_;
};

// The name of the calling thread. It is empty for the main thread.
std::string_view thread_name();

// A number that identifies the calling thread among the running threads of this process. It never changes during the life of
// the thread.
std::uint32_t thread_number();

// The text that identifies the calling thread in reports: "tdb_task_00A1B2C3", or only the eight digits for a thread without a
// name.
std::string thread_identity();

// Sets the function that handles an exception that leaves the body of a thread. It is called inside the `catch` block, with the
// thread's name as `place`, and may end the process. If no function is set, the exception is printed to standard error and the
// process ends with code 2.
using EscapeHandler = void (*)(std::string_view place) noexcept;
void set_escape_handler(EscapeHandler handler);

// Passes the exception that is being handled to the escape handler. A thread can call this itself to report another place than
// its name.
void report_escape(std::string_view place) noexcept;

} // namespace platform
