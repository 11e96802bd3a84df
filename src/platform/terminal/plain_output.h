// Output for code that must not allocate memory: the heaps, and everything else below `operator new`.
#pragma once

#include <array>
#include <cstddef>
#include <string_view>

namespace platform {

// Writes to standard error without a buffer. Text that cannot be written is lost.
void write_error(std::string_view text) noexcept;

// Writes a file from its beginning. An object with static storage can be used before any constructor has run. The file is
// closed only by `close`, because there is no destructor.
class PlainFile {
public:
    // Creates the file; an existing file is replaced. `path` is in the operating system's form. Returns 0 or the system's error
    // code.
    int create(const char* path) noexcept;
    bool is_open() const noexcept { return open_; }

    // Bytes stay in a buffer until it is full. The bytes of one call are never split. Therefore, if the process is killed, the
    // file ends with the complete bytes of a call. Bytes that cannot be written are lost.
    void write(std::string_view bytes) noexcept;
    void close() noexcept;

private:
    void flush() noexcept;

    bool open_ = false;
    int descriptor_ = 0;
    std::size_t waiting_ = 0;
    std::array<char, 16 * 1024> buffer_{};
};

} // namespace platform
